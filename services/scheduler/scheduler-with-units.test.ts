/** What happens to hardware, disks and engines while a schedule runs. */
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { AlertTypes, RecordMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { notifyServices } from 'libs/service-api/service-api';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { kChartViewId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { startOrStop } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { findRuns, simulation } from 'libs/zorbel/index';
import { settle } from 'libs/zorbel/settle';
import { DateTime, Duration } from 'luxon';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kScheduledRecordingsModelId, SamplerPhase } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';
import './scheduler-service';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
openTestShell();

let engine: TestEngine;
let recording: Recording;
let scheduler: SchedulerModel;
beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  resetNotificationsStore();
  engine = startEngine();
  recording = await newRecording(engine, await findHardware(engine));
  vi.useFakeTimers({
    now: +DateTime.fromISO('2026-05-04T08:59:58'),
    toFake: ['Date', 'setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'],
  });
  scheduler = new SchedulerModel();
  engine.clock.setUtc(Date.now());
  const project = getProject() as FullProject;
  Object.assign(project, {
    recordings: { ...project.recordings, recordingHolders: [] },
    getActiveRecording: () => recording,
    getProjectModelById: (id: string) => (id === kScheduledRecordingsModelId ? scheduler : undefined),
    getProjectFolderPath: () => engine.folder,
  });
  scheduler.onLoad(project);
  scheduler.setSourceRecordingId(recording.id);
  const { state } = scheduler.recurringInterval;
  state.start = DateTime.fromISO('2026-05-04T09:00:00');
  state.samplingDuration = Duration.fromObject({ seconds: 10 });
  state.repeat.number = 1;
});
afterEach(async () => {
  scheduler.dispose();
  vi.useRealTimers();
  await engine.stop();
});

/** On the clocks of both halves. */
async function pass(seconds: number): Promise<void> {
  for (let i = 0; i < seconds * 4; i++) {
    await vi.advanceTimersByTimeAsync(250);
    await engine.clock.advance(0.25);
  }
}
const secondsOfBlocks = () => recording.dataset.blockLengths.map(ticks => Math.round(ticks / 1000));
const phase = () => scheduler.sampler.state.samplingState?.phase;
const reports = () => getNotificationsStore().notifications.map(({ options }) => options.title);
const fillDisk = () =>
  engine.parts.stores.get(sampledDatasetOf(recording.dataset.datasetSys)?.store ?? 0).onWriteFailure?.('It is full.');

const showing = (recording: Partial<Recording>) =>
  partialImpl<NonNullable<FullProject['anyActiveChartView']>>({ recording });

test.each<[string, () => void, SamplerPhase, number[], string[]]>([
  [
    'samples are lost',
    () => simulation.alert('Q8-0001', AlertTypes.kUSBSampleBufferOverflow),
    SamplerPhase.Starting,
    [3, 6],
    ['A scheduled recording was interrupted'],
  ],
  ['the disk is full', fillDisk, SamplerPhase.Starting, [3, 6], ['A scheduled recording was interrupted']],
  [
    'the engine ends',
    () => engine.service.die(),
    SamplerPhase.Starting,
    [3, 6],
    ['A scheduled recording was interrupted'],
  ],
  [
    'the user stops it without asking the schedule',
    () => void recording.setSampling(false),
    SamplerPhase.ManuallyStopped,
    [3],
    [],
  ],
])('%s in the middle of a block', async (_name, disturb, phaseThen, seconds, titles) => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  disturb();
  await pass(0.25);
  expect(phase()).toBe(phaseThen);
  await pass(4);
  expect(scheduler.sampler.state.blocksCompleted).toBe(1);
  await pass(6);
  expect([secondsOfBlocks(), reports(), scheduler.sampler.state.enabled]).toEqual([seconds, titles, false]);
});

test.each<[string, Partial<FullProject>, boolean]>([
  ['nothing', {}, true],
  ['another recording in which nothing runs', { anyActiveChartView: showing({ idle: true }) }, true],
  ['one that samples', { anyActiveChartView: showing({ idle: false }) }, false],
  ['one for which the user has just asked', { recordingInTheMaking: new Promise(() => {}) }, false],
])('when the chart shows %s, a scheduled block comes into it: %s', async (_name, shown, isTurned) => {
  const navigateToSubjectSet = vi.fn();
  const models: Record<string, unknown> = {
    [kScheduledRecordingsModelId]: scheduler,
    [kChartViewId]: { navigateToSubjectSet },
  };
  Object.assign(getProject() as FullProject, { ...shown, getProjectModelById: (id: string) => models[id] });
  const before = Date.now();
  void scheduler.sampler.runScheduler();
  await pass(5);
  expect([recording.isRecording, navigateToSubjectSet.mock.calls.length > 0]).toEqual([true, isTurned]);
  if (!isTurned) return;
  await startOrStop(recording, one => one.setSampling(false), before); // meant for what was shown until then
  expect(recording.isRecording).toBe(true);
});

test.each([0.3, 0.05])(
  'blocks of %d s, which are over before their units have started, are recorded and counted',
  async length => {
    const { state } = scheduler.recurringInterval;
    state.samplingDuration = Duration.fromObject({ seconds: length });
    Object.assign(state.repeat, { number: 9, duration: Duration.fromObject({ seconds: 3 }) });
    const { setSampling } = recording;
    vi.spyOn(recording, 'setSampling').mockImplementation(async (isOn, mode, goesOn) => {
      if (isOn && mode === RecordMode.kRecord) await new Promise(resolve => setTimeout(resolve, 400));
      return setSampling.call(recording, isOn, mode, goesOn);
    });
    const { sampler } = scheduler;
    void sampler.runScheduler();
    await pass(10);
    expect([sampler.state.blocksCompleted, recording.dataset.blockLengths.length, reports()]).toEqual([3, 3, []]);
    expect(recording.dataset.blockLengths.every(ticks => ticks > 0)).toBe(true);
  },
);

test('a block that was interrupted goes on, and the next one begins anew', async () => {
  const { state } = scheduler.recurringInterval;
  Object.assign(state.repeat, { number: 2, duration: Duration.fromObject({ seconds: 15 }) });
  const start = vi.spyOn(recording, 'setSampling');
  void scheduler.sampler.runScheduler();
  await pass(5);
  engine.service.die();
  await pass(18);
  const recorded = start.mock.calls.filter(([isOn, mode]) => isOn && mode === RecordMode.kRecord);
  expect(recorded.map(([, , goesOn]) => goesOn)).toEqual([false, true, false]);
});

test('the message about an interruption names the end of the data, also when a busy window hears of it later', async () => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  fillDisk();
  vi.setSystemTime(Date.now() + 4000);
  await pass(2);
  expect(messages()).toEqual([expect.stringContaining('stopped recording at 2026-05-04 09:00:03.')]);
});

test('a unit that is unplugged for a second ends the schedule, and the popup offers to enable it again', async () => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  simulation.unplug('Q8-0001');
  await pass(1);
  simulation.replug('Q8-0001');
  await pass(1);
  const { samplingFailedReasons, confirmOptions } = recording.sessionRecording;
  expect([scheduler.sampler.state.enabled, samplingFailedReasons.map(({ message }) => message.title)]).toEqual([
    false,
    ['Schedule Disabled'],
  ]);
  confirmOptions[0]?.onConfirm();
  await pass(8);
  expect([secondsOfBlocks(), reports()]).toEqual([[3, 5], ['The schedule has ended']]);
});

/** The recording has a second unit. */
async function addUnit(serial: string): Promise<void> {
  const { deviceManager } = recording;
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.filter(({ info }) => info.serial === serial));
  await engine.settle();
}

test('after a schedule has lost one of its units, what the user records without that is left alone', async () => {
  await addUnit('Q8-0002');
  void scheduler.sampler.runScheduler();
  await pass(5);
  simulation.unplug('Q8-0002');
  await pass(1);
  expect([scheduler.sampler.state.enabled, recording.idle]).toEqual([false, true]);
  void recording.setSampling(true);
  await pass(2);
  const isMissing = expect.stringContaining('Q8-0002 is not there. The recording begins without it.');
  const shown = () => recording.sessionRecording.samplingFailedReasons.map(({ message }) => message.details);
  expect([recording.isRecording, shown()]).toEqual([true, [isMissing]]);
  simulation.replug('Q8-0002');
  await pass(2);
  expect([recording.isRecording, shown()]).toEqual([true, [isMissing]]);
  void recording.setSampling(false);
  await pass(1);
  expect(shown()).toEqual([isMissing, expect.stringContaining('The schedule is still disabled')]);
});

test('a schedule goes on without a unit that is missing from the beginning, and ends with one that it has', async () => {
  await addUnit('Q8-0002');
  simulation.unplug('Q8-0002');
  Object.assign(scheduler.recurringInterval.state.repeat, {
    number: 3,
    duration: Duration.fromObject({ seconds: 15 }),
  });
  await engine.settle();
  void scheduler.sampler.runScheduler();
  await pass(20);
  expect([secondsOfBlocks(), scheduler.sampler.state.enabled]).toEqual([[10, 3], true]);
  simulation.unplug('Q8-0001');
  await pass(1);
  expect(scheduler.sampler.state.enabled).toBe(false);
});

test('a schedule that was without a unit at first has it from the moment in which it is connected', async () => {
  await addUnit('Q8-0002');
  simulation.unplug('Q8-0002');
  await engine.settle();
  void scheduler.sampler.runScheduler();
  await pass(1);
  simulation.replug('Q8-0002');
  await pass(4);
  expect([recording.isRecording, scheduler.sampler.state.enabled]).toEqual([true, true]);
  simulation.unplug('Q8-0002');
  await pass(1);
  expect([recording.isRecording, scheduler.sampler.state.enabled]).toEqual([false, false]);
});

test('while a schedule waits, what the user starts without asking it is recorded', async () => {
  scheduler.recurringInterval.state.start = DateTime.fromISO('2026-05-04T10:00:00');
  void scheduler.sampler.runScheduler();
  await pass(1);
  expect([recording.isSampling, recording.isRecording]).toEqual([true, false]);
  // As the menu item does.
  for (const isOn of [false, true, false]) {
    void recording.setSampling(isOn);
    await pass(2);
  }
  expect(secondsOfBlocks()).toEqual([2]);
});

/** The page dies, and another one opens the project. */
async function crash(): Promise<void> {
  engine.road.leave(); // nothing that it does from now on is heard
  scheduler.dispose();
  engine.reloadPage();
  await openAgain();
}
async function openAgain(): Promise<void> {
  scheduler = new SchedulerModel();
  const project = getProject() as FullProject;
  scheduler.onLoad(project);
  scheduler.onEvent({ type: 'ProjectDidFullyLoad' }, project);
  await engine.settle();
}
const runs = async () => (await settle(findRuns)).runs.map(({ endUtc }) => endUtc && new Date(endUtc).getSeconds());
const messages = () => getNotificationsStore().notifications.map(({ options }) => options.details);

test('a page that dies while a schedule waits takes the monitoring along, and the next page tells of it once', async () => {
  void scheduler.sampler.runScheduler();
  await pass(0.5);
  expect([await runs(), recording.isRecording]).toEqual([[null], false]);
  await crash();
  expect([await runs(), messages()]).toEqual([[], [expect.stringContaining('Enable the schedule again')]]);
  resetNotificationsStore();
  await crash();
  expect(messages()).toEqual([]);
});

test.each([
  ['the user has logged off', () => {}, [expect.stringContaining('Enable the schedule again')]],
  ['the user has closed it all the same', () => scheduler.sampler.isBusy()?.interrupt?.(), []],
])('a project that is opened again after %s tells whether its schedule was lost', async (_how, agree, told) => {
  void scheduler.sampler.runScheduler();
  await pass(0.5);
  agree();
  notifyServices(ServiceEvents.kProjectWillChange, getProject() as FullProject);
  await pass(0.5);
  scheduler.dispose();
  await recording.setSampling(false);
  engine.service.die();
  await pass(1);
  resetNotificationsStore();
  await openAgain();
  expect(messages()).toEqual(told);
});

test('a block goes on without its page, and ends on time', async () => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  await crash();
  expect([await runs(), messages()]).toEqual([[10], [expect.stringContaining('ends at 2026-05-04 09:00:10')]]);
  await crash();
  expect(await runs()).toEqual([10]);
  await pass(6);
  expect(await runs()).toEqual([10]);
  await pass(3);
  expect(await runs()).toEqual([]);
});

test('a recording that goes on when its schedule is disabled has no end', async () => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  scheduler.sampler.disableScheduler();
  await pass(1);
  await crash();
  await pass(10);
  expect([await runs(), messages()]).toEqual([[null], []]);
});
