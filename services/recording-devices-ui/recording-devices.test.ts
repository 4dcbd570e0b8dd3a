/*
 * Tests the device panels against a simulated engine, from the state of a row down to the tree of
 * hubs. Each test starts with a new engine, a new recording and the device Q8-0001 already in it.
 * Tests change the hardware through the simulation, wait with settle() until engine and device
 * manager have caught up, and then read the view models. Time moves only when a test advances the
 * engine's clock.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { newRecording, type RecordingWithDevices } from 'libs/device-manager/testing/recording-with-devices';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { PhysicalDeviceInfoModel } from 'libs/varn-devices/physical-device-info';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AddDeviceVMState } from './add-device-model';
import { getDeviceFeedbackMessage } from './device-feedback';
import { type DeviceTreeItem, usedQuellanRDevices } from './device-tree';
import { anyDeviceHasError, RecordingDevicesState } from './devices-panel-model';

// Vitest hoists this call above the imports, so the modules under test already load with the
// silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
vi.stubGlobal('window', {});

/**
 * Assigned anew before each test, so nothing carries over from one test to the next.
 */
let engine: TestEngine;
let devices: DevicesImpl;
let recording: RecordingWithDevices;
let deviceManager: DeviceManager;
let state: RecordingDevicesState;

// The order matters: the hardware must be found before a recording can be made with it, and the
// state needs the recording's device manager. The device is added last, through the same helper
// that the tests use.
beforeEach(async () => {
  engine = startEngine();
  devices = await findHardware(engine);
  recording = await newRecording(engine, devices);
  deviceManager = recording.deviceManager;
  setProjectUndoHistory(new UndoHistory());
  // Only the members that these tests reach are given. The empty reconnectToDevice is there to be
  // spied on.
  state = new RecordingDevicesState(partialImpl({ deviceManager, reconnectToDevice() {} }), devices);
  await add('Q8-0001');
});
// The recording goes first, while the engine that it works with still runs.
afterEach(async () => {
  await recording.dispose();
  await engine.stop();
});

/**
 * A serial number that is not among the found devices adds an empty list and raises no error, so a
 * misspelt one shows only in later expectations.
 */
async function add(serial: string): Promise<void> {
  deviceManager.addPhysicalDevices(devices.all.filter(({ info }) => info.serial === serial));
  await settle();
}
/**
 * The engine settles twice, because the effects of the device manager can give it new work.
 */
async function settle(): Promise<void> {
  await engine.settle();
  await deviceManager.completeEffects();
  await engine.settle();
}

test('a row says what its device records and why it cannot', async () => {
  // A function and not a constant, because listItems() may make a new item once other hardware is
  // connected.
  const row = () => state.listItems()[0]!;
  expect([row().signalsSummary, row().deviceIsUsable, row().canSwapDevice]).toEqual(['8 signals', true, true]);
  expect(row().signalsDetail).toMatch(/^ECG, EMG, /);
  expect([row().hardwareStatusMessages, anyDeviceHasError(deviceManager, devices)]).toEqual([[], false]);
  // Asking twice gives the same object: the items are cached for each proxy as long as container
  // and hardware stay the same.
  expect(row()).toBe(row());

  simulation.unplug('Q8-0001');
  await settle();
  expect([row().deviceIsUsable, anyDeviceHasError(deviceManager, devices)]).toEqual([false, true]);
  expect(row().hardwareStatusMessages).toMatchObject([
    { level: 'warn', message: expect.stringMatching(/^Device not/) },
  ]);
  // A device may still turn up while the search runs, so the missing one counts as no error yet
  // and its message disappears. Editing is blocked for the same time.
  devices.updateSearchStatus({ type: 'started' });
  expect([row().hardwareStatusMessages, anyDeviceHasError(deviceManager, devices)]).toEqual([[], false]);
  expect(state.canEditDevices).toBe(false);
});

test('a unit that comes when the recording has begun without it says that nothing of it is recorded', async () => {
  await add('Q4-0001');
  simulation.unplug('Q8-0001');
  await settle();
  // Each row is reduced to whether it is usable and how many messages it has, so [false, 1] is an
  // unusable device with one message.
  const rows = () => state.listItems().map(row => [row.deviceIsUsable, row.hardwareStatusMessages.length]);
  // Sampling begins with Q8-0001 unplugged and Q4-0001 present. Replugging during the recording
  // does not make the first usable; that takes until sampling has stopped.
  await deviceManager.setSampling(true);
  await engine.clock.advance(1);
  simulation.replug('Q8-0001');
  await settle();
  expect(rows()).toEqual([
    [false, 1],
    [true, 0],
  ]);
  expect(state.listItems()[0]!.hardwareStatusMessages[0]!.message).toMatch('Nothing of this device is recorded');
  await deviceManager.setSampling(false);
  await settle();
  expect(rows()).toEqual([
    [true, 0],
    [true, 0],
  ]);
});

test('"Refresh" looks for what has been connected since, and then connects the recording with it', async () => {
  const reconnected = vi.spyOn(state.recording, 'reconnectToDevice');
  const refreshed = state.refreshDevices();
  // Checked before the clock moves: the search is under way and the recording has not been
  // reconnected. Afterwards [[false]] stands for exactly one call, with false as its argument.
  expect([state.isSearching, reconnected.mock.calls]).toEqual([true, []]);
  await engine.clock.advance(1);
  await refreshed;
  expect([state.isSearching, reconnected.mock.calls]).toEqual([false, [[false]]]);
});

test('another unit takes the place of a device', async () => {
  const [row] = state.listItems();
  simulation.unplug('Q4-0001');
  await settle();
  // The list of compatible devices is refreshed by hand here, as the swap button does before it
  // opens its popup.
  row!.refreshCompatibleDevices();
  expect(row!.compatibleDevices.map(({ device }) => device.info.serial)).not.toContain('Q4-0001');
  const chosen = row!.compatibleDevices.find(({ device }) => device.info.serial === 'Q4-0002')!;
  row!.swapCurrentDeviceWithCompatibleDevice(chosen.device.info);
  await settle();
  expect(row!.compatibleDevices.filter(({ selected }) => selected).map(({ device }) => device.info.serial)).toEqual([
    'Q4-0002',
  ]);
  // The recording keeps the 8 signals of the first device, but the new one has only 4 inputs, so 4
  // of them are enabled.
  expect(row!.signalsSummary).toBe('8 signals (4 enabled)');
  expect(row!.hardwareStatusMessages).toEqual([]);
});

test('other hardware says what it records under the names of before', async () => {
  // Something has to be recorded first, since the message compares the new hardware with signal
  // names already in use. Recording once more with the new unit clears it.
  await deviceManager.setSampling(true);
  await engine.clock.advance(1);
  await deviceManager.setSampling(false);
  await settle();
  const [row] = state.listItems();
  const messages = () => row!.hardwareStatusMessages.map(({ message }) => message);
  expect(messages()).toEqual([]);
  const chosen = row!.compatibleDevices.find(({ device }) => device.info.serial === 'Q8-0002')!;
  row!.swapCurrentDeviceWithCompatibleDevice(chosen.device.info);
  await settle();
  expect(messages()).toEqual([expect.stringMatching('"Respiration" records pH')]);
  await deviceManager.setSampling(true);
  await engine.clock.advance(1);
  await deviceManager.setSampling(false);
  await settle();
  expect(messages()).toEqual([]);
});

const info = (known: object) => new PhysicalDeviceInfoModel(known).info;
const kText = { deviceError: 'Hot' };
// Several cases set more than one flag, to fix which one decides the text. With kvrError and
// needsRestart together only the device's own text appears, while connectionError with
// needsRestart gives the advice first and the device's text after it.
test.each([
  [{ ...kText, kvrError: true, needsRestart: true }, /^Hot$/],
  [{ ...kText, inUseByCompatibleApplication: true }, /another application.*Refresh \(or just "Start"\)/],
  [{ ...kText, connectionError: true }, /^Device message: Hot\. Try clicking Refresh$/],
  [{ ...kText, connectionError: true, needsRestart: true }, /not responding.*Refresh\. Device message: Hot$/],
  [{ needsRestart: true }, /not responding.*click Refresh$/],
  [kText, /^Hot$/],
])('a device with %j says what to do', (known, expected) => {
  expect(getDeviceFeedbackMessage(info(known), { hasCompatibleDevices: false })?.message).toMatch(expected);
});
test('a device that is well says nothing', () => {
  expect(getDeviceFeedbackMessage(info({}), { hasCompatibleDevices: true })).toBeUndefined();
});

test('free devices stand under their hubs, and those ticked are added', async () => {
  const suppress = vi.fn();
  const adding = new AddDeviceVMState(deviceManager, devices, { setSuppressAddDefaultDevicesToRecording: suppress });
  const show = (item: DeviceTreeItem): unknown =>
    item.kind === 'device' ? item.device.info.serial : { [item.containerDeviceSerial]: item.children.map(show) };
  // Q8-0001 is absent because the recording already has it. The hub appears only as a container
  // around its device, ahead of the devices that have no hub.
  expect(adding.getDeviceTree().map(show)).toEqual([
    { 'RSER-RKV-0001': ['RSER-0002'] },
    'Q8-0002',
    'Q4-0001',
    'Q4-0002',
    'T4-0001',
  ]);
  // Each device is set explicitly, ticked or not, so the result does not depend on what was
  // selected before.
  for (const device of adding.all) adding.setHardwareSelected(device, device.info.serial.startsWith('Q4'));
  expect(adding.allSelected.map(device => adding.getDeviceInputsMessage(device.info))).toEqual([
    '4 analog/digital inputs',
    '4 analog/digital inputs',
  ]);
  // One of them becomes part of the recording in another way.
  await add('Q4-0001');
  // Q4-0001 is now in the recording and no longer free, so of the two ticked devices one stays
  // selected, which is enough to add.
  await deviceManager.emit({ type: 'hardware scan completed' });
  expect([adding.selectedIds.size, adding.canAddDevices]).toEqual([1, true]);
  adding.dispose();
  // Default devices are held back while the dialog's state lives, and disposing of it lifts that
  // again.
  expect(suppress.mock.calls).toEqual([[true], [false]]);
});

test('hubs that lead into each other end the way up', () => {
  const hub = (serial: string, parentSerial: string, ...childrenSerials: string[]) => ({
    serial,
    parentSerial,
    childrenSerials,
  });
  // The unit leads to A, A to B, and B back to A. With two hubs the loop makes at most three
  // steps, A, B, A, and the set keeps each once.
  expect([...usedQuellanRDevices([hub('A', 'B', 'unit'), hub('B', 'A', 'A')], ['unit'])]).toEqual(['A', 'B']);
});
