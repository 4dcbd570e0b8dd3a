/** What happens to hardware, disks and engines while a schedule runs. */
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { AlertTypes, RecordMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { simulation } from 'libs/zorbel/index';
import { DateTime, Duration } from 'luxon';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { SamplerPhase } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';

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
  const project = Object.assign(getProject() as FullProject, { getActiveRecording: () => recording });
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

test('a recording that a dead page has left in monitoring is stopped, and the next one is kept', async () => {
  const { deviceManager } = recording;
  deviceManager.recordMode = RecordMode.kMonitor;
  void recording.setSampling(true);
  await pass(1);
  expect([recording.isSampling, recording.isRecording]).toEqual([true, false]);
  const recordings = { openedRecordings: [recording], recordingHolders: [] };
  const project = { ...getProject(), recordings } as unknown as FullProject;
  scheduler.onLoad(project);
  scheduler.onEvent({ type: 'ProjectDidFullyLoad' }, project);
  await pass(1);
  expect([recording.idle, deviceManager.recordMode, reports()]).toEqual([
    true,
    RecordMode.kRecord,
    ['The schedule has ended'],
  ]);
});
