/*
 * Checks a recording's device manager against a test engine with simulated hardware. Before a
 * test, a new engine starts, its hardware is searched, and a recording is made whose device
 * manager the tests mostly drive. Tests change the devices through that manager or the hardware
 * through `simulation`, and then let the change arrive before they look: `completeEffects` for
 * settings and signals, `engine.settle` for hardware that comes or goes, `engine.clock.advance`
 * for sampling. The cleanup uses the same shared variables, so a test that puts another recording
 * into them hands over its disposal, and one that makes further recordings disposes of them
 * itself.
 */
import { AlertTypes, RecordMode, SysEventType, TMessageFlags } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { DevicesImpl } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { simulation } from 'libs/zorbel/index';
import type { SysDeviceEvent } from 'libs/zorbel-sys/zorbel-types';
import { autorun } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DeviceManager } from './device-manager';
import { newRecording, type RecordingWithDevices } from './testing/recording-with-devices';

// Vitest moves this call above the imports, so the device manager already loads with the silent
// log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// Unlike the mock above, this runs after the imports, so it serves code that looks up `window`
// when called, not while its module loads.
vi.stubGlobal('window', {});

let engine: TestEngine;
let hardware: DevicesImpl;
let recording: RecordingWithDevices;
let devices: DeviceManager;

// The search comes before the recording, so that its units are already known when the recording is
// made. One test reverses this order on purpose.
beforeEach(async () => {
  engine = startEngine();
  hardware = await findHardware(engine);
  recording = await newRecording(engine, hardware);
  devices = recording.deviceManager;
});
afterEach(async () => {
  // The stop is requested, then the clock moves, and only then is the answer awaited, because
  // sampling proceeds with the engine's clock.
  const stopped = devices.setSampling(false);
  await engine.clock.advance(1);
  await stopped;
  await recording.dispose();
  await engine.stop();
});

const unit = (serial: string) => hardware.all.filter(({ info }) => info.serial === serial);
/**
 * The default is evaluated at the call, so it follows `devices` when a test replaces it. Adding
 * returns before the settings are fetched and the signals have followed; the wait covers both.
 */
const add = async (serial: string, to = devices) => {
  to.addPhysicalDevices(unit(serial));
  await to.completeEffects();
};
/**
 * Answers whether the engine did it. The promise is held while the clock moves, for the reason
 * given in the cleanup.
 */
const sample = async (on: boolean, on_ = devices) => {
  const answer = on_.setSampling(on);
  await engine.clock.advance(1);
  return answer;
};
/**
 * One rate for each input, not for each device: a Q8 gives eight entries, a Q4 four.
 */
const rates = () =>
  devices.deviceProxies.flatMap(({ id }) => devices.deviceStreamSettings(id)).map(stream => stream.samplesPerSec.value);

test('a new recording gets the most capable device, and further ones take its rate', async () => {
  const added = await devices.addAnyDefaultDevices(false);
  expect(added.map(({ physInfo }) => physInfo.serial)).toEqual(['Q8-0001']);
  expect(recording.dataset.signals.recorded).toHaveLength(8);
  expect(rates()).toEqual(Array(8).fill(1000));
  // The manager has a device by now, so it returns before choosing one.
  expect(await devices.addAnyDefaultDevices(false)).toEqual([]);
  expect(devices.unusedPhysicalDevices).toHaveLength(hardware.all.length - 1);

  devices.applyAllSignalSamplingRate(200);
  await devices.completeEffects();
  // The four new inputs join the eight that were set to 200, which makes twelve at the same rate.
  await add('Q4-0001');
  expect(rates()).toEqual(Array(12).fill(200));
  expect(devices.allSignalSamplingRate.unwrap()).toBe(200);
});

test('a new recording takes a unit that is there now, and free if there is one', async () => {
  // Needs a new recording each time, since one that has devices gets no default. It is disposed of
  // before the answer, so that no earlier choice affects the next.
  const getDefault = async () => {
    const other = await newRecording(engine, hardware);
    const added = await other.deviceManager.addAnyDefaultDevices(false);
    await other.dispose();
    return added[0]?.physInfo.serial;
  };
  await add('Q8-0001');
  expect(await getDefault(), 'used, but not busy').toBe('Q8-0001');
  // From here the first recording samples with Q8-0001, so the choice moves to the other Q8, and
  // to RSER-0002 while that one is unplugged.
  await sample(true);
  expect(await getDefault()).toBe('Q8-0002');
  simulation.unplug('Q8-0002');
  await engine.settle();
  expect(await getDefault()).toBe('RSER-0002');
  simulation.replug('Q8-0002');
  await engine.settle();
  expect(await getDefault()).toBe('Q8-0002');
});

test('stored settings come back as they were, and reach the engine when the recording is used', async () => {
  await add('Q4-0001');
  devices.applyAllSignalSamplingRate(400);
  await devices.completeEffects();
  // Writes the current settings into the field that the serialiser stores. The trip through JSON
  // then leaves plain data that shares no objects with the manager.
  await devices.onBeforeSerializeAsync();
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(devices)));

  const context = new PersistenceContextImpl();
  const read = createDeserialize(context)(record) as DeviceManager;
  read.onDeserializeComplete();
  const onWarning = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Without an engine there is only the text that was read. Reading had emptied the field, so the
  // equality shows that the text was kept elsewhere and written back.
  await read.onBeforeSerializeAsync();
  expect(read._deviceManagerSettingsStr).toBe(record.state._deviceManagerSettingsStr);

  const other = await newRecording(engine, hardware);
  const sys = other.dataset.datasetSys.getDeviceManagerSys();
  if (!sys) throw new Error('no devices');
  // Also registers the manager for the events of the hardware search.
  read.setDependencies({ devices: hardware, recording: other });
  expect(read.onZorbelLoadComplete(sys)).toBe(true);
  // The manager already has an engine object and refuses a second, so the reference stays with the
  // caller.
  expect(read.onZorbelLoadComplete(sys)).toBe(false);
  // A search that ends now must not replace them by the engine's, which has none.
  read.onDevicesEvent({ type: 'after search completed', result: { quellanRDeviceTree: null } });
  await read.completeEffects();
  expect(onWarning.mock.calls.at(-1)?.[0]).toContain('before they have been set');
  // Only now do the stored devices go to the engine, which brings back the rate of 400 and the
  // four signals.
  await read.resume();
  await read.completeEffects();
  expect(read.deviceProxies.map(({ displayName }) => displayName)).toEqual(['Quellan Q4 (simulated)']);
  expect(read.allSignalSamplingRate.unwrap()).toBe(400);
  expect(other.dataset.signals.recorded).toHaveLength(4);
  await read.dispose();
  await other.dispose();
  onWarning.mockRestore();
});

test('a new recording stores the devices that it gets, also when the one before it had lost its own', async () => {
  await add('Q4-0001');
  await devices.onBeforeSerializeAsync();
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(devices)));
  // The record still names the Q4, but the manager that it came from now has no devices.
  await devices.clearAllDevices();
  await devices.completeEffects();

  const next = createDeserialize(new PersistenceContextImpl())(record) as DeviceManager;
  next.onDeserializeComplete();
  // Replaces the settings just read from the record; otherwise the Q4 would return on resuming.
  devices.copySettingsTo(next);
  const other = await newRecording(engine, hardware);
  next.setDependencies({ devices: hardware, recording: other });
  next.onZorbelLoadComplete(other.dataset.datasetSys.getDeviceManagerSys()!);
  await next.resume();
  expect(next.deviceProxies).toEqual([]);
  await add('Q8-0002', next);
  // The manager is ready by now, so the stored text has to name the unit just added and not repeat
  // the empty set that was copied.
  await next.onBeforeSerializeAsync();
  expect(next._deviceManagerSettingsStr).toContain('Q8-0002');
  await next.dispose();
  await other.dispose();
});

test('a recording that is open before the hardware was searched finds it afterwards', async () => {
  await add('Q4-0001');
  await devices.onBeforeSerializeAsync();
  const stored = devices._deviceManagerSettingsStr ?? '';
  // The cleanup will only see the recording that replaces this one.
  await recording.dispose();

  // The next run of the program.
  engine.reloadPage();
  const search = new DevicesImpl();
  recording = await newRecording(engine, search);
  devices = recording.deviceManager;
  devices.reinstateDevices(stored);
  await devices.completeEffects();
  // Taken before the search and checked again after it: the same proxy has to become usable. Until
  // then its name can only come from the stored settings.
  const [proxy] = devices.deviceProxies;
  expect([proxy!.canSample, proxy!.displayName]).toEqual([false, 'Quellan Q4 (simulated)']);
  const events: string[] = [];
  // Registered after the devices were reinstated, so that only the events of the search are
  // listed. The second follows a fetch of the settings and therefore comes last.
  devices.register(({ type }) => void events.push(type));
  await findHardware(engine, search);
  await devices.completeEffects();
  expect(proxy!.canSample).toBe(true);
  expect(events).toEqual(['hardware scan completed', 'device manager settings arrived']);
});

test('a request to sample that is repeated is one request, and a start waits for the stop', async () => {
  await add('Q4-0001');
  const seen: boolean[] = [];
  const stopWatching = autorun(() => void seen.push(devices.isSampling));
  const start = devices.setSampling(true);
  // The same promise, not merely an equal answer.
  expect(devices.setSampling(true)).toBe(start);
  const stop = devices.setSampling(false);
  // Answered with false before the clock has moved, while the stop is still outstanding. Once both
  // requests are done, a start succeeds.
  expect(await devices.setSampling(true)).toBe(false);
  await engine.clock.advance(1);
  await Promise.all([start, stop]);

  expect(await sample(true)).toBe(true);
  expect(devices.isSampling).toBe(true);
  devices.recordMode = RecordMode.kMonitor;
  expect(devices.isMonitoring).toBe(true);
  await sample(false);
  expect(recording.dataset.samplingTickSource.isNone).toBe(true);
  // The mode is still to monitor, but monitoring also requires sampling, so it ends with the run.
  expect([devices.isMonitoring, devices.deviceProxies[0]!.canSample]).toEqual([false, true]);
  expect(seen.at(-1)).toBe(false);
  expect(seen).toContain(true);
  stopWatching();
});

// The columns are the title, the alert, the kind of message expected in the event, and whether
// sampling goes on. The mask drops the other flags before the comparison.
test.each([
  ['an overflow ends sampling', AlertTypes.kUSBSampleBufferOverflow, TMessageFlags.kMessageForceStop, false],
  ['mains power lost asks whether to stop', AlertTypes.kMainsLost, TMessageFlags.kMessageQueryStop, true],
])('%s', async (_name, alert, mark, goesOn) => {
  await add('Q4-0001');
  const flags: number[] = [];
  recording.dataset.registerSysEventObserver((_error, type, data) => {
    if (type === SysEventType.kOnDeviceEvent)
      flags.push((data as SysDeviceEvent).flags & TMessageFlags.kMessageTypeMask);
  });
  await sample(true);
  simulation.alert('Q4-0001', alert);
  await engine.clock.advance(1);
  expect(flags).toEqual([mark]);
  expect(devices.isSampling).toBe(goesOn);
});

test('a device that is unplugged ends the run, and can sample again when it is back', async () => {
  await add('Q4-0001');
  await sample(true);
  simulation.unplug('Q4-0001');
  await engine.clock.advance(1);
  const [proxy] = devices.deviceProxies;
  expect([devices.isSampling, proxy!.canSample, proxy!.lastUsedPhysicalDeviceInfo.connectionError]).toEqual([
    false,
    false,
    true,
  ]);
  // What was sampled before the unplugging stays as one block.
  expect(recording.dataset.blocks).toHaveLength(1);
  simulation.replug('Q4-0001');
  await engine.settle();
  expect([devices.deviceProxies[0], proxy!.canSample]).toEqual([proxy, true]);
  expect(await sample(true)).toBe(true);
});

test('a unit that hangs does not start, and is shown as such once the recording has tried to reconnect', async () => {
  await add('Q4-0001');
  simulation.fail('Q4-0001', 'hang');
  expect(await sample(true)).toBe(false);
  const answer = recording.sys.reconnectToDevices(false);
  await engine.settle();
  expect((await answer).type).toBe('HUNG_DEVICE_NEEDS_RESTART');
  const [proxy] = devices.deviceProxies;
  expect([proxy!.canSample, proxy!.lastUsedPhysicalDeviceInfo.needsRestart]).toEqual([false, true]);
});

test('hardware that samples for another recording is free again when that one stops', async () => {
  await add('Q4-0001');
  const other = await newRecording(engine, hardware);
  // Two recordings may hold the same unit; they get in each other's way only when one samples.
  await add('Q4-0001', other.deviceManager);
  // Other recordings are looked up in the project's list of open ones. Without a project nothing
  // would count as in use.
  setGlobalProjectInstance({ recordings: { openedRecordings: [recording, other] } });
  const available = () => [devices.refreshSamplingAvailable(), devices.anyDeviceInUseByAnotherRecording];
  expect(available()).toEqual([true, false]);
  await sample(true, other.deviceManager);
  expect(available()).toEqual([false, true]);
  expect(other.deviceManager.anyDeviceInUseByAnotherRecording).toBe(false);
  expect(await sample(true)).toBe(false);
  await sample(false, other.deviceManager);
  expect(available()).toEqual([true, false]);
  expect(devices.deviceProxies[0]!.canSample).toBe(true);
  setGlobalProjectInstance();
  await other.dispose();
});

test('a preview has settings and samples of its own', async () => {
  await add('Q4-0001');
  const preview = devices.cloneForPreviewSampling();
  const copy = preview.deviceManager;
  await copy.completeEffects();
  const events: string[] = [];
  copy.register(({ type }) => void events.push(type));
  const { id } = copy.deviceProxies[0]!;
  // The path begins with a point because it is appended to that of the device. A preview belongs
  // to no recording, so the value is set directly and not as an undoable action.
  copy.uaUpdateSetting({ type: 'device', deviceId: id }, '.streams.0.inputSettings.range', 2);
  await copy.completeEffects();
  const rangeOf = (owner: DeviceManager) => owner.deviceStreamSettings(id)[0]!.inputSettings.range.value;
  expect([rangeOf(copy), rangeOf(devices), events]).toEqual([2, 10, ['device setting changed']]);

  expect(await sample(true, copy)).toBe(true);
  expect([copy.isSampling, devices.isSampling]).toEqual([true, false]);
  await sample(false, copy);
  // Disposing of the preview also disposes of its manager. The second call gets the promise of the
  // first, so the two may overlap.
  await Promise.all([preview.dispose(), copy.dispose()]);
  expect([copy.isSampling, devices.deviceProxies.length]).toEqual([false, 1]);
});

test('a recording that is not in use is asked whether it can sample, and is left alone again', async () => {
  await add('Q4-0001');
  devices.suspend();
  // Only intervals are faked, so the count below sees just the polling, while other timers keep
  // running. The real interval was cleared by the suspension before.
  vi.useFakeTimers({ toFake: ['setInterval', 'clearInterval'] });
  expect(await devices.querySamplingAvailable(false)).toBe(true);
  const isAvailable = vi.spyOn(devices.sys, 'isSamplingAvailable').mockReturnValue(false);
  // The query passes on the engine's answer without storing it, so the observed state remains
  // true.
  expect([await devices.querySamplingAvailable(false), devices.isSamplingAvailable]).toEqual([false, true]);
  isAvailable.mockRestore();
  const copy = devices.clone();
  // Covers both ways to resume. The first manager is ready and starts polling at once, so
  // suspending must clear the timer. The copy is not, and would start after its effects, when it
  // must notice that it was suspended.
  for (const left of [devices, copy]) {
    const resumed = left.resume();
    left.suspend();
    await resumed;
  }
  // Gives a late start of polling the time to happen; otherwise the count could be zero too early.
  await engine.settle();
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
  await copy.dispose();
});
