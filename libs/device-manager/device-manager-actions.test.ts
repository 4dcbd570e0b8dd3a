/*
 * Runs the undoable device commands of a recording on simulated hardware and checks what undo and
 * redo bring back. The hooks give every test its own engine, hardware, recording and history, and
 * make that history the project's, where the commands leave their actions. Results are mostly
 * compared as plain snapshots or written forms, not as objects, since an undo may build new ones.
 * Several tests also turn an action into text and read it back, to prove that it carries
 * everything it needs.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { RecordingUserAction } from 'libs/undohistory/owned-actions';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { areReactionsPaused } from 'libs/utility/reaction-pauser';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { newRecording, type RecordingWithDevices } from './testing/recording-with-devices';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// Gives code that looks at `window` an object to find.
vi.stubGlobal('window', {});

let engine: TestEngine;
let hardware: DevicesImpl;
let recording: RecordingWithDevices;
let history: UndoHistory;

// The order is fixed: the hardware is found through the engine, and the recording is built on
// both.
beforeEach(async () => {
  engine = startEngine();
  hardware = await findHardware(engine);
  recording = await newRecording(engine, hardware);
  history = new UndoHistory();
  setProjectUndoHistory(history);
});
// Taken down in reverse: the recording is disposed of while its engine still runs.
afterEach(async () => {
  setProjectUndoHistory();
  await recording.dispose();
  await engine.stop();
});

const devices = () => recording.deviceManager;
/**
 * Throws the serial number, so a wrong one in a test fails here by name and not later as
 * `undefined`.
 */
const unit = (serial: string) => {
  const found = hardware.all.find(({ info }) => info.serial === serial);
  if (!found) throw new Error(serial);
  return found;
};
const add = (...serials: string[]) => devices().uaAddDevices(serials.map(unit)) as unknown as Promise<void>;
/**
 * Looks the id up at the moment of the call, as a place can hold another device after a command.
 */
const idOf = (place: number) => devices().deviceProxies[place]!.id;
/** All that users see of the devices and their signals. */
const state = () => ({
  devices: devices().deviceProxies.map(({ lastUsedPhysicalDeviceInfo, enabled, isPrimary }) =>
    [lastUsedPhysicalDeviceInfo.serial, enabled && 'on', isPrimary && 'primary'].filter(Boolean).join(' '),
  ),
  signals: recording.dataset.signals.recorded.map(({ displayName, subject, streamSettings }) => {
    // Written as name/subject/rate. A signal without settings ends in "undefined" and does not
    // throw.
    const settings = streamSettings?.settingsSys.unwrapOrUndefined() as { samplesPerSec: { value: number } };
    return `${displayName}/${subject.name}/${settings?.samplesPerSec.value}`;
  }),
  multiRate: devices().multiRate,
});

// Each row holds a name, the change, the part of the state to look at, and what it must be. The
// changes are functions because the table is built before any device exists. Choosing hardware
// that another device uses swaps the two, and one rate for all also turns multi-rate off.
test.each<[string, () => unknown, (now: ReturnType<typeof state>) => unknown, unknown]>([
  ['adding', () => add('Q4-0002'), now => now.devices.at(-1), 'Q4-0002 on'],
  ['clearing', () => devices().uaClearAllDevices(), now => now.devices, []],
  ['disabling', () => devices().uaSetDeviceEnabled(idOf(1), false), now => now.devices[1], 'T4-0001'],
  ['another primary device', () => devices().uaSetPrimaryDevice(idOf(1)), now => now.devices[1], 'T4-0001 on primary'],
  [
    'other hardware',
    () => devices().uaSwitchHardwareForDevice(idOf(1), unit('Q4-0002').info),
    now => now.devices,
    ['Q4-0001 on primary', 'Q4-0002 on'],
  ],
  [
    "another device's hardware",
    () => devices().uaSwitchHardwareForDevice(idOf(0), unit('T4-0001').info),
    now => now.devices,
    ['T4-0001 on primary', 'Q4-0001 on'],
  ],
  ['multi-rate off', () => devices().uaApplyMultiRate(false), now => now.multiRate, false],
  [
    'one rate for all',
    () => devices().uaApplyAllSignalSamplingRate(200),
    now => [now.multiRate, new Set(now.signals.map(signal => signal.split('/')[2]))],
    [false, new Set(['200'])],
  ],
])('%s is undone and done again', async (_name, change, look, expected) => {
  await add('Q4-0001', 'T4-0001');
  await devices().uaApplyMultiRate(true);
  // Name, subject and rate are moved away from what a new device brings, so an undo that merely
  // added the devices again would fail.
  const [first, second] = recording.dataset.signals.recorded;
  first!.setName('Heart');
  recording.dataset.subjects.setMultiSubject(true);
  second!.setSubject(recording.dataset.subjects.collection.add('Ann'));
  const { streamSettings } = second!;
  streamSettings!.updateSetting(streamSettings!.streamSettingPath('.samplesPerSec'), 4000);
  // The snapshot must not be taken while effects of these changes are still under way.
  await devices().completeEffects();
  const before = state();
  // The first signal has a new name, an unnamed subject and 1000 samples per second; the second
  // keeps its name but has its own subject and rate.
  expect(before.signals.slice(0, 2)).toEqual(['Heart//1000', 'Respiration/ann/4000']);

  await change();
  // Serves twice: the row's expectation is checked on it, and each redo must lead back to exactly
  // this.
  const after = state();
  expect(look(after)).toEqual(expected);
  await history.undo();
  expect(state()).toEqual(before);
  await history.redo();
  expect(state()).toEqual(after);

  // As after the program was started again.
  const action = storedAndRead(history.nextUndo!);
  // Called on the action that was read back, so the history and its live objects play no part.
  await action.performUndo();
  expect(state()).toEqual(before);
  await action.performRedo();
  expect(state()).toEqual(after);
});

test('of several devices, the one that was unplugged since it was chosen is named, and the others are added', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // Both are picked while plugged in, so the command receives a device that has gone in the
  // meantime.
  const chosen = ['Q4-0001', 'Q4-0002'].map(unit);
  simulation.unplug('Q4-0002');
  await engine.settle();
  await devices().uaAddDevices(chosen);
  // One failure does not stop the rest, and the user hears only of the device that is missing.
  expect(state().devices).toEqual(['Q4-0001 on primary']);
  expect(getNotificationsStore().notifications.map(({ options }) => options.title)).toEqual([
    'Quellan Q4 (simulated) Q4-0002 was not added',
  ]);
});

/**
 * Going through JSON text drops every reference to live objects, and the second context shares
 * nothing with the first. The action that comes out does not know its recording until it is given
 * one.
 */
function storedAndRead(action: object) {
  const record = JSON.stringify(writeUserAction(action as RecordingUserAction, new PersistenceContextImpl()));
  const read = readSimpleUserAction(JSON.parse(record), new PersistenceContextImpl()) as RecordingUserAction;
  read.setActionSubject(recording);
  return read;
}

test('a default device brings its signals to the chart, also when it is added again to what it has recorded', async () => {
  const told: (readonly object[])[] = [];
  // Gathers the signals each event reports as added; `void` discards the number that `push`
  // returns.
  recording.dataset.register(event => void (event.type === 'recorded signals changed' && told.push(event.added)));
  await devices().uaAddAnyDefaultDevices();
  // As many signals are announced as the dataset holds.
  expect(told.flat()).toHaveLength(recording.dataset.signals.length);
  const first = storedAndRead(history.nextUndo!);
  const sampling = devices().setSampling(true);
  // Simulated time has to move before the start is awaited, so the promise is kept until then.
  await engine.clock.advance(1);
  await sampling;
  await devices().setSampling(false);
  await engine.settle();
  expect(recording.dataset.blocks).toHaveLength(1);
  // Empties the very array the listener writes to, so only what follows is counted.
  told.length = 0;
  // Done again on a recording that now holds a block of data, the action must still announce
  // signals.
  await first.performDo();
  expect(told).not.toEqual([]);

  await devices().uaClearAllDevices();
  // The clearing may have announced something too; that is left out of the count.
  told.length = 0;
  await devices().uaAddAnyDefaultDevices();
  await storedAndRead(history.nextUndo!).performDo();
  expect(told, 'data that were there before have their lanes').toEqual([]);
});

test('outputs have their subjects again when a clearing is undone', async () => {
  await add('Q4-0001');
  const { subjects } = recording.dataset;
  subjects.setAllChannelsSubject('Ann');
  const [output] = subjects.getAllOutputSubjects();
  // Gives the output a subject of its own choosing, so there is something for the clearing to
  // lose.
  subjects.setOutputSubjects([output!.withNewSubject(subjects.allChannelsSubject)]);
  const stored = subjects.outputSubjects.map(one => one.write());
  await devices().uaClearAllDevices();
  // Shows that the clearing really took the subjects, without which the undo would prove nothing.
  expect(subjects.outputSubjects).toEqual([]);
  await storedAndRead(history.nextUndo!).performUndo();
  expect(subjects.outputSubjects.map(one => one.write())).toEqual(stored);
});

test('an undo leads back to hardware that is gone, which the device then waits for', async () => {
  await add('Q4-0001', 'Q4-0002');
  // The first device lets go of Q4-0001, which is then unplugged while no device uses it.
  await devices().uaSwitchHardwareForDevice(idOf(0), unit('T4-0001').info);
  simulation.unplug('Q4-0001');
  await engine.settle();
  await history.undo();
  const [first] = devices().deviceProxies;
  // The undo succeeds all the same: the device has no hardware, but remembers which one it belongs
  // to.
  expect(first).toMatchObject({ physicalDevice: undefined, lastUsedPhysicalDeviceInfo: { serial: 'Q4-0001' } });
  simulation.replug('Q4-0001');
  await engine.settle();
  // The same object as before the replugging is asked: it found its hardware again without another
  // command.
  expect([first!.canSample, first!.displayName]).toEqual([true, 'Quellan Q4 (simulated) Q4-0001']);
});

test('devices that cannot be added leave no action, and no reaction waiting', async () => {
  // The failure is expected, so its output is kept off the console until the end of the test.
  const onOutput = (['error', 'warn'] as const).map(kind => vi.spyOn(console, kind).mockImplementation(() => {}));
  await add('Q4-0001');
  const done = history.nextUndo;
  // The device is already in the recording, so nothing is left to add and the whole command fails.
  await expect(add('Q4-0001')).rejects.toThrow('the add devices action failed to add any devices');
  // The last action is still the first adding, and reactions paused for the command are running
  // again despite the error.
  expect([history.nextUndo, areReactionsPaused()]).toEqual([done, false]);
  for (const spy of onOutput) spy.mockRestore();
});

test('nothing is undone while the recording samples, whichever the chart shows', async () => {
  await add('Q4-0001');
  const getProjectModelById = () => undefined;
  setGlobalProjectInstance({ anyActiveChartView: { recording }, getProjectModelById });
  // The control case: before sampling, the same action is not blocked.
  expect(history.nextUndo?.blockUndoRedo).toBeUndefined();
  const start = devices().setSampling(true);
  await engine.clock.advance(1);
  await start;
  // Once with the recording in the active chart and once with no chart: the block must come from
  // the recording's sampling, not from what is shown.
  for (const shown of [{ recording }, undefined]) {
    setGlobalProjectInstance({ anyActiveChartView: shown, getProjectModelById });
    expect(history.nextUndoCandidate?.blockUndoRedo).toBe('Action is disabled while sampling');
  }
  const stop = devices().setSampling(false);
  await engine.clock.advance(1);
  await stop;
  // The hooks do not reset the project, so the test takes its own one away.
  setGlobalProjectInstance();
});
