/** A scheduled block that was interrupted, in a laboratory where somebody works on a waveform meanwhile. */
import { simulation } from 'engine/objects/devices/simulation';
import { AlertTypes } from 'engine/protocol/enums';
import { getFeaturesStore } from 'libs/varn-features/features-store-access';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { DateTime } from 'luxon';
import type { StimulatorProtocol } from 'services/stimulator-view/stimulator-protocol';
import { addWaveforms } from 'services/stimulator-view/testing/load-waveforms';
import { openProtocol, type TestStimulator } from 'services/stimulator-view/testing/protocols';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { kScheduledRecordingsModelId } from './scheduler-interfaces';
import { SchedulerModel } from './scheduler-model';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let here: TestStimulator;
let protocol: StimulatorProtocol;
let scheduler: SchedulerModel;
beforeEach(async () => {
  for (const method of ['warn', 'trace', 'error'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  ({ here, protocol } = await openProtocol());
  // The plug-in must be loaded before its waveform can be chosen by name in the next line.
  loadLevel(2);
  await protocol.activeStage.uaSetWaveformCalculation('Own');
  // Installed after the protocol is open, two seconds before the schedule starts. Only the listed
  // functions are replaced; other ways of waiting stay real.
  vi.useFakeTimers({
    now: +DateTime.fromISO('2026-05-04T08:59:58'),
    toFake: ['Date', 'setTimeout', 'setInterval', 'clearTimeout', 'clearInterval'],
  });
  // The engine has a clock of its own. It begins at the same moment as the faked one, so that
  // block times and data times agree.
  here.engine.clock.setUtc(Date.now());
  scheduler = new SchedulerModel();
  // Changes the open project in place, so whoever asks it for the scheduler's model gets the one
  // made here.
  const project = Object.assign(getProject() as FullProject, {
    getProjectModelById: (id: string) => (id === kScheduledRecordingsModelId ? scheduler : undefined),
    getProjectFolderPath: () => here.engine.folder,
  });
  scheduler.onLoad(project);
  scheduler.setSourceRecordingId(here.recording.id);
  scheduler.setSchedulerMode('single');
  const start = DateTime.fromISO('2026-05-04T09:00:00');
  scheduler.singleInterval.setScheduleState(start, start.plus({ seconds: 20 }));
});
afterEach(async () => {
  scheduler.dispose();
  vi.useRealTimers();
  await here.dispose();
});

/** As a laboratory writes its plug-in, or changes it. */
function loadLevel(milliamperes: number, inputs: object[] = []): void {
  // A feature is found by name and type, so the former one is taken out before its successor with
  // the same name goes in.
  const former = getFeaturesStore().get('Own', 'Stimulator Waveform');
  if (former) getFeaturesStore().remove(former);
  const apply = (_inputs: unknown, { Segment }: Record<string, (...args: unknown[]) => unknown>) => ({
    Waveform: Segment?.(milliamperes, 600),
  });
  const own = { type: 'Stimulator Waveform', name: 'Own', inputs, outputs: [{ name: 'Waveform' }], apply };
  addWaveforms({ features: () => [own] });
}
/**
 * Moves both clocks in turn by a quarter of a second, so neither gets far ahead: `pass(5)` makes
 * 20 such rounds.
 */
async function pass(seconds: number): Promise<void> {
  for (let i = 0; i < seconds * 4; i++) {
    await vi.advanceTimersByTimeAsync(250);
    await here.engine.clock.advance(0.25);
  }
}
/** In milliamperes, at the end of each block of data. */
function given(): number[] {
  const { datasetSys, blockLengths } = here.recording.dataset;
  return blockLengths.map((length, block) => Math.round(datasetSys.getSignalValue(0, '5', block, length - 1) * 1000));
}

const loseSamples = () => simulation.alert('RSER-0002', AlertTypes.kUSBSampleBufferOverflow);
const changePlugin = () => loadLevel(1);

// The last column is the level of a recording started by hand afterwards. In the third row the new
// plug-in has an input for which the protocol holds no value, and 0 is given instead of its 1.
test.each<[string, (() => void)[], number]>([
  ['while it was interrupted', [loseSamples, changePlugin], 1],
  ['before that', [changePlugin, loseSamples], 1],
  ['and has a value that nobody has set', [loseSamples, () => loadLevel(1, [{ name: 'rest', default: 1 }])], 0],
])(
  'a block goes on with the waveform that it began with, though its plug-in was changed %s',
  async (_when, steps, givenLater) => {
    void scheduler.sampler.runScheduler();
    // From 08:59:58 this leads to 09:00:03, three seconds into the block of twenty.
    await pass(5);
    for (const step of steps) {
      step();
      await pass(0.25);
    }
    expect([here.recording.isRecording, protocol.isStimulating]).toEqual([false, false]);
    await pass(5);
    // Two blocks of data, before and after the interruption, and both with the 2 from before the
    // change.
    expect(given()).toEqual([2, 2]);
    // Now it is 09:00:22.5, past the end at 09:00:20, so the scheduler has switched itself off.
    await pass(14);
    expect(scheduler.sampler.state.enabled).toBe(false);
    void here.recording.setSampling(true);
    await pass(1);
    expect(given()).toEqual([2, 2, givenLater]);
  },
);

test('what the user has stopped in the pause does not go on: it begins with the waveform that is shown', async () => {
  void scheduler.sampler.runScheduler();
  await pass(5);
  loseSamples();
  await pass(0.25);
  changePlugin();
  protocol.stopStimulus();
  await pass(5);
  // Recording has resumed, but the stimulus has not, hence the 0 in the second block.
  expect(given()).toEqual([2, 0]);
  protocol.startStimulus();
  await pass(1);
  // Still the same second block: `given` reads its last sample, which has gone from 0 to the 1 of
  // the changed plug-in.
  expect(given()).toEqual([2, 1]);
});
