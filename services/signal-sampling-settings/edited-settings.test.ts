// @vitest-environment jsdom
import { InputHWType, RecordMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { getUndoHistory, setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { isDeviceUISignalPreview } from 'libs/varn-devices-ui/device-ui-elements';
import { kScheduledRecordingsModelId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import type { Recording } from 'libs/varn-recordings/recording';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { simulation } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { EditedSettings } from './preview-of-settings';
import { makeSignalSamplingSettingsViewModel } from './view-model';
import 'libs/varn-recordings/all-recording-parts';
import 'services/quellan-ui/quellan-ui-service';
import type { DCOffsetElement } from 'services/quellan-ui/hardware-elements';
import { QuellanSettingsUI } from 'services/quellan-ui/quellan-settings-ui';

// Vitest lifts this call above the imports, so the modules they load already get the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
openTestShell();

let engine: TestEngine;
let recording: Recording;
// Leaves a recording that holds only Q8-0001, and an empty undo history, whose whole list of
// actions the last test compares.
beforeEach(async () => {
  engine = startEngine();
  const devices = await findHardware(engine);
  recording = await newRecording(engine, devices);
  const { deviceManager } = recording;
  deviceManager.clearAllDevices();
  await settle();
  deviceManager.addPhysicalDevices(devices.all.filter(({ info }) => info.serial === 'Q8-0001'));
  await settle();
  setProjectUndoHistory(new UndoHistory());
});
// The recording goes first, while the engine still runs: during() needs the engine's clock to
// bring the disposal to its end.
afterEach(async () => {
  await during(recording.dispose());
  await engine.stop();
});

/**
 * Moves the engine's clock on in steps of 0.1 until the work is over, so that work waiting for
 * that clock can finish. The flag is set in finally, so failed work ends the loop too, and its
 * error reaches the caller through the returned promise.
 */
async function during<T>(work: Promise<T>): Promise<T> {
  let isOver = false;
  const over = work.finally(() => {
    isOver = true;
  });
  while (!isOver) await engine.clock.advance(0.1);
  return over;
}
/**
 * The engine is settled again at the end because completing the effects can give it new work.
 */
async function settle(): Promise<void> {
  await engine.settle();
  await during(recording.completeEffects());
  await engine.settle();
}

/**
 * Returns the panel for the recorded signal at this index once it is ready. The caller has to
 * dispose it, since the disposal is what gives the hardware back to the recording.
 */
async function openPanel(input: number) {
  const signal = recording.dataset.signals.recorded[input]!;
  const panel = makeSignalSamplingSettingsViewModel(signal, signal.streamSettings!);
  panel.onDidFirstShow();
  await vi.waitFor(
    async () => {
      await engine.clock.advance(0.1);
      expect(panel.ready).toBe(true);
    },
    { timeout: 3000 },
  );
  // EditedSettings waits for a first size of every preview before it samples. jsdom lays nothing
  // out, so the size is given by hand.
  for (const { preview } of panel.content.editable!.area.elements.filter(isDeviceUISignalPreview)) {
    preview?.resize(200, 200);
  }
  await engine.clock.advance(0.5);
  return panel;
}

/**
 * Elements that are no settings give an empty array, which flatMap drops. The result is undefined
 * while the content is not editable.
 */
const settingNames = ({ content }: Awaited<ReturnType<typeof openPanel>>) =>
  content.editable?.area.elements.flatMap(element => (element.type === 'setting' ? element.setting.settingName : []));

test('an open panel follows its input, and leaves a recording alone that has begun meanwhile', async () => {
  const panel = await openPanel(2);
  const { deviceManager: copy } = panel.state as EditedSettings;
  const wait = () => engine.clock.advance(0.5);
  // startPreview may pause 100 ms between tries, up to 20 times, so this polls and moves the
  // engine's clock on with each look.
  const untilSampling = () =>
    vi.waitFor(async () => {
      await wait();
      expect(copy.isSampling).toBe(true);
    });
  expect([copy.isSampling, settingNames(panel)]).toEqual([
    true,
    expect.arrayContaining(['Differential', 'AC coupled']),
  ]);
  // Nothing is edited in the panel here. The new front end changes the device's settings, and the
  // reaction set up in follow() hands them to the open panel.
  simulation.plugFrontEnd('Q8-0001', 2, InputHWType.kQuistel);
  await wait();
  expect(settingNames(panel)).toEqual(['Rate', 'Range', 'Low pass', 'Invert', 'Anti-alias']);

  // The recording takes the hardware: the copy stops, and the panel is not ready for as long as
  // the recording samples.
  await during(recording.setSampling(true));
  await wait();
  expect([recording.isSampling, copy.isSampling, panel.ready]).toEqual([true, false, false]);
  await during(recording.setSampling(false));
  expect(panel.ready).toBe(true);
  // No call restarts the copy. The reaction on the idle recording, the stopped copy and the
  // connected device does it, here and after the replug below.
  await untilSampling();

  simulation.unplug('Q8-0001');
  await wait();
  expect([copy.isSampling, panel.ready, panel.hindrance]).toEqual([false, false, expect.stringContaining('Q8')]);
  simulation.replug('Q8-0001');
  await untilSampling();
  await during(panel.disposeAsync());
  // Nothing was being monitored when the panel opened, so its disposal has nothing to resume.
  expect(recording.idle).toBe(true);
});

test('a signal can be set up while another device of the recording is missing, also when that leaves meanwhile', async () => {
  const { deviceManager } = recording;
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === 'Q8-0002'));
  await settle();
  // The first pass unplugs Q8-0002 behind an open panel. Nothing plugs it in again, so the second
  // pass opens its panel with the device already missing.
  for (const leavesMeanwhile of [true, false]) {
    const panel = await openPanel(2);
    const { deviceManager: copy } = panel.state as EditedSettings;
    if (leavesMeanwhile) simulation.unplug('Q8-0002');
    await engine.clock.advance(0.5);
    await vi.waitFor(async () => {
      await engine.clock.advance(0.1);
      expect([copy.isSampling, panel.ready]).toEqual([true, true]);
    });
    await during(panel.disposeAsync());
    expect(copy.isSampling).toBe(false);
  }
  // Index 8 is a signal of the missing device. Its hindrance is there at once, without the panel
  // being shown.
  const ofMissing = recording.dataset.signals.recorded[8]!;
  const { hindrance } = makeSignalSamplingSettingsViewModel(ofMissing, ofMissing.streamSettings!);
  expect(hindrance).toContain('Q8-0002 is not connected');
});

test('monitoring goes on when the panel closes, unless it would record now', async () => {
  const { deviceManager } = recording;
  // Both passes open the panel while the recording monitors and differ only in the mode found at
  // closing. Monitoring is resumed for kMonitor alone, as sampling in kRecord would start a real
  // recording.
  for (const mode of [RecordMode.kMonitor, RecordMode.kRecord]) {
    await during(recording.setSampling(true, RecordMode.kMonitor));
    const panel = await openPanel(2);
    // prepare() has stopped the monitoring to get the hardware, and has noted that it ran.
    expect(recording.isSampling).toBe(false);
    deviceManager.recordMode = mode;
    await during(panel.disposeAsync());
    expect(recording.isSampling).toBe(mode === RecordMode.kMonitor);
    await during(recording.setSampling(false));
  }
});

test('monitoring does not outlive its schedule, which ends while the panel is open', async () => {
  const schedule = { sampler: { state: { enabled: true }, sourceRecording: recording } };
  // The same schedule object is returned at every lookup, so changing its enabled flag later is
  // enough to end the schedule.
  const getProjectModelById = (id: string) => (id === kScheduledRecordingsModelId ? schedule : undefined);
  Object.assign(getProject() as object, { getProjectModelById });
  // The order matters. The pass with false leaves the schedule enabled, so the second panel opens
  // under a running schedule as well, and only then does it end. The other way round, the second
  // pass would open without one.
  for (const isOver of [false, true]) {
    await during(recording.setSampling(true, RecordMode.kMonitor));
    const panel = await openPanel(2);
    schedule.sampler.state.enabled = !isOver;
    await during(panel.disposeAsync());
    expect(recording.isSampling).toBe(!isOver);
    await during(recording.setSampling(false));
  }
});

test('the next panel waits for the end of the one before', async () => {
  await during(recording.setSampling(true, RecordMode.kMonitor));
  const first = await openPanel(2);
  // Not awaited, so that the second panel opens while the first is still closing. The ending is
  // registered as soon as the disposal begins, and prepare() of the second panel waits for it.
  const closed = first.disposeAsync();
  const second = await openPanel(3);
  await during(closed);
  expect([recording.isSampling, second.ready, (second.state as EditedSettings).deviceManager.isSampling]).toEqual([
    false,
    true,
    true,
  ]);
  // The first panel resumed the monitoring when it ended. The second found it running, stopped it
  // and noted it in turn, so closing the second brings it back once more.
  await during(second.disposeAsync());
  expect(recording.isSampling).toBe(true);
});

test('a panel that cannot be described says so', async () => {
  vi.spyOn(console, 'warn').mockReturnValue();
  // The spy sits on the prototype, which all instances share, so it is restored below before other
  // tests need real descriptions.
  const describe = vi
    .spyOn(QuellanSettingsUI.prototype, 'describeStreamSettingsUI')
    .mockReturnValue(undefined as never);
  const signal = recording.dataset.signals.recorded[2]!;
  const panel = makeSignalSamplingSettingsViewModel(signal, signal.streamSettings!);
  // openPanel() is no use here, as it waits for a panel that is ready.
  panel.onDidFirstShow();
  await engine.clock.advance(0.5);
  await vi.waitFor(() => expect(panel.content.error?.reason).toContain('no settings'));
  describe.mockRestore();
  await during(panel.disposeAsync());
});

test('a recording that closes with its panel stays closed', async () => {
  const panel = await openPanel(2);
  // doDispose() checks for a disposed device manager after its own clean-up and returns before it
  // touches the devices. The recording is disposed once more in afterEach, so a repeated call has
  // to be harmless.
  await during(Promise.all([panel.disposeAsync(), recording.dispose()]));
  expect(recording.deviceManager.disposed).toBe(true);
});

test.each(['Cancel', 'Apply'])(
  'what was zeroed or shifted in the panel goes the way of the settings: %s',
  async button => {
    const { deviceManager } = recording;
    const { id } = deviceManager.deviceProxies[0]!;
    // Read from the recording's own devices, not from the panel's copy.
    const offset = () => deviceManager.getStreamStatus(id, 5, 'SetOffset');
    const panel = await openPanel(5);
    const element = panel.content.editable!.area.elements.find(({ type }) => type === 'adjustable-value');
    await during((element as DCOffsetElement).onChange('12 %'));
    // So far only the copy is shifted. The recording learns of it when the panel is applied.
    expect(offset()).toBe('0');
    const { applyAsync, cancelAsync } = panel as unknown as Record<string, () => Promise<void>>;
    // Taken out of the panel as bare functions, these need call() to keep their "this".
    await during((button === 'Apply' ? applyAsync : cancelAsync)!.call(panel));
    await settle();
    expect(offset()).toBe(button === 'Apply' ? '12' : '0');
    const { actions } = getUndoHistory();
    expect(actions.map(({ longDescription }) => longDescription)).toEqual(
      button === 'Apply' ? ['Offset: 0 % => 12 %'] : [],
    );
    // After Cancel there is no action to undo, hence the fallback for a missing promise. The
    // offset is 0 at the end either way.
    await during(getUndoHistory().undo() ?? Promise.resolve());
    await settle();
    expect(offset()).toBe('0');
  },
);
