/** Whatever is done, in whichever order: the chart shows what the recording has, like one that has just been opened. */
import { RecordMode } from 'engine/protocol/enums';
import type { TestEngine } from 'engine/testing/start-engine';
import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { invokeAsyncUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { OverviewChannelsModel, StandardChannelsModel } from 'libs/varn-channels/interactivity/standard-channels-model';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { Selection } from 'libs/varn-selection/selection';
import { makeRandom } from 'libs/varn-testing/make-random';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { kWindowRequests } from 'libs/window-manager/window-requests';
import { reaction } from 'mobx';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { ProjectReadouts } from 'services/project-readouts/project-readouts';
import { getReadoutsExtension } from 'services/project-readouts/readout-manager';
import { kRecordingsReadoutProjectModelId } from 'services/project-readouts/readouts-access';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import type { ChartViewImpl } from './chart-view-impl';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

// Vitest lifts this above the imports, so the modules under test load with a log that writes
// nothing and returns an empty string.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/** Pixels, in which even a short recording does not fit. */
const kWidth = 40;
/**
 * With this value the bound below is 0.7 * 1000 = 700 ticks.
 */
const kTicksPerSec = 1000;
/** A view that goes on evenly stays a little behind the data, and catches up with what it has missed at once. */
const kMostBehind = 0.7 * kTicksPerSec;

/**
 * The walk drives the chart model, and check() asks the readouts extension for its blocks view, so
 * the window needs both project models.
 */
const mainWindow = openProjectWindow({
  models: [
    { id: kChartViewId, modelFactory: () => new ChartProjectModel() },
    { id: kRecordingsReadoutProjectModelId, modelFactory: () => new ProjectReadouts() },
  ],
});
const frames = new TestFrames();
let engine: TestEngine;
/**
 * Milliseconds that the mocked performance.now() reports. Only pass() moves them, in step with the
 * engine's clock and the frames.
 */
let now = 0;
beforeAll(async () => {
  engine = await startEngineWithDevices();
  vi.spyOn(performance, 'now').mockImplementation(() => now);
});
afterAll(() => engine.stop());
const shell = new TestShell('1');
let lastWindow = 1;
// Answers each request under its own id. The number is raised before it is sent, so the first
// window created here is 2.
shell.on(kWindowRequests.kCreateWindow, (_type, requestId) =>
  shell.send(kWindowRequests.kCreateWindowFinished, requestId, ++lastWindow),
);
let session: OpenedProject;
afterEach(() => session.workspace.close());

/**
 * Goes in rounds of 50 ms: pass(0.1) makes two, at 0 and at 0.05. In each round the time moves
 * first, then the engine, and the frame comes last, so that it can show what the round brought.
 */
async function pass(seconds: number): Promise<void> {
  for (let passed = 0; passed < seconds; passed += 0.05) {
    now += 50;
    await engine.clock.advance(0.05);
    frames.show(50);
    // A timer lets promises that are already queued run before the next round.
    await new Promise(resolve => setTimeout(resolve));
  }
}

/** How the lanes would look if the chart were made anew. */
function openAfresh({ dataset, channelDescriptors, main }: ChartViewImpl) {
  const lanes = new StandardChannelsModel();
  const overview = new OverviewChannelsModel();
  for (const model of [lanes, overview]) {
    model.setDependencies(dataset, channelDescriptors, () => undefined);
    model.resize(kWidth, 400);
  }
  lanes.blocksView.blockPixelMap.ticksPerPixel = main.blocksView.blockPixelMap.ticksPerPixel;
  // Read as plain values before the models are disposed of.
  const shown = { ...describe(lanes), inOverview: signalsOf(overview) };
  lanes.dispose();
  overview.dispose();
  return shown;
}
/**
 * One text for each lane: signals 3 and 7 in one lane give '3,7'. Their order and that of the
 * lanes count when two results are compared.
 */
const signalsOf = ({ lanes }: StandardChannelsModel | OverviewChannelsModel) =>
  lanes.map(({ signals }) => signals.map(({ id }) => id.localId).join());
function describe(lanes: StandardChannelsModel) {
  const { blockPixelMap } = lanes.blocksView;
  return {
    starts: blockPixelMap.blockStartPixels.slice(),
    filling: blockPixelMap.recordingBlockIndex,
    signals: signalsOf(lanes),
    lastTick: blockPixelMap.worldEndTickPosition,
  };
}

/** During or after which the view was moved. */
const blocksLeft = new Set<object>();

function check(chartView: ChartViewImpl, after: string): void {
  const { dataset, main, overview, recording } = chartView;
  // The last tick is taken out of the exact comparison, since it may lag while a block is filling.
  const { lastTick, ...shown } = describe(main);
  const fresh = openAfresh(chartView);
  expect(shown, after).toEqual({ starts: fresh.starts, filling: fresh.filling, signals: fresh.signals });
  expect(lastTick.blockIndex, after).toBe(fresh.lastTick.blockIndex);
  const scrollable = requireExists(main.scrollable);
  const isFilling = dataset.fillingBlock !== undefined;
  // While the user drags during a recording the view need not follow, so the checks of lag and
  // scroll position are left out until the drop.
  const isHeld = isFilling && scrollable.userDragging;
  const behind = fresh.lastTick.offsetInBlock - lastTick.offsetInBlock;
  // With data up to tick 5000 and a view up to 4400 the lag is 600, which passes while the block
  // fills. Once it is over, the two must be equal.
  if (!isHeld) expect(Math.abs(behind), after).toBeLessThanOrEqual(isFilling ? kMostBehind : 0);

  // A strip of a few lanes, which need not be as many as at the beginning.
  const few = signalsOf(overview);
  // The overview has to show the first lanes in their order, and may be empty only if a new
  // overview would be empty too.
  expect(few, after).toEqual(fresh.signals.slice(0, few.length));
  expect(few.length > 0, after).toBe(fresh.inOverview.length > 0);
  const overviewMap = overview.blocksView.blockPixelMap;
  // A growing recording may stick out of the overview by less than 20 pixels. A finished one must
  // fit its width, unless it has no ticks to fit.
  if (isFilling) {
    const beyond = overviewMap.getWorldLengthInVirtualPixels() - overview.widthPixels;
    expect(beyond, after).toBeLessThan(20);
  } else if (overviewMap.worldLengthInTicks > 0) {
    expect(overviewMap.getWorldLengthInVirtualPixels(), after).toBeCloseTo(overview.widthPixels, 3);
  }

  const { selection } = main;
  // The furthest scroll position: 100 pixels of data in a width of 40 give 60, and 30 pixels give
  // 0, not a negative edge.
  const end = Math.max(0, scrollable.blockPixelMap.getWorldLengthInVirtualPixels() - kWidth);
  if (!isHeld) expect(scrollable.leftEdgeVirtualPixel, after).toBeLessThanOrEqual(end);
  // Each new block is followed, whatever the user did before, and stays in sight when it is over.
  const { latestSampledBlock: latest } = dataset;
  if (latest && !isHeld && !blocksLeft.has(latest)) expect(scrollable.leftEdgeVirtualPixel, after).toBeCloseTo(end, 3);
  if (selection)
    expect(selection.rightTickPos.offsetInBlock, after).toBeLessThanOrEqual(lengthAt(chartView, selection));
  expect(getReadoutsExtension(recording).blocksView, after).toBe(main.blocksView);
}
/**
 * A block that no longer exists has length -1, so a selection that still points to it fails the
 * check.
 */
const lengthAt = ({ dataset }: ChartViewImpl, { rightTickPos }: Selection): number =>
  dataset.blockLengths[rightTickPos.blockIndex] ?? -1;

// The seed fixes the steps drawn. The message given to check() lists those done so far, which
// shows the way to a failure.
test.each([1, 2, 3, 4, 5, 6, 7, 8])('walk %d', async seed => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { below, pick } = makeRandom(seed);
  session = await OpenedProject.open(mainWindow, `${getHost().facts.documents}/Walk ${seed}`, true);
  const { project, history } = session;
  const chart = getChartViewAccess(project)!;
  // The second recording gives `other` something to switch to and `removeRecording` something to
  // remove.
  await project.createSessionFromRecordingAsync(session.opened[0]!, { name: 'Rat 2' });
  let names = 3;

  const stop = async () => {
    for (const recording of session.opened) if (!recording.idle) await recording.setSampling(false);
  };
  const steps: Record<string, (recording: Recording) => unknown> = {
    // Starts nothing while another recording is running, so one at most is sampling. About one
    // start in four only monitors.
    sample: async recording => {
      if (session.opened.some(({ idle }) => !idle)) return;
      const started = recording.setSampling(true, below(4) === 0 ? RecordMode.kMonitor : RecordMode.kRecord);
      // The clock is advanced before the start is awaited, so that whatever in it waits for the
      // clock can go on.
      await engine.clock.advance(0);
      await started;
    },
    end: stop,
    time: () => pass(pick([0.1, 1, 3])),
    hide: () => chart.setViewVisible(false),
    show: () => chart.canToggleViewVisible && chart.setViewVisible(true),
    other: ({ id }) => chart.uaNavigateToSubjectSet(new SubjectSet({ recordingId: id })),
    scroll: () => {
      const { dataset, main } = chart.chartView ?? {};
      if (!dataset || !main?.scrollable) return;
      const { scrollable } = main;
      scrollable.setLeftEdge(below(scrollable.blockPixelMap.getWorldLengthInVirtualPixels()), ScrollOrigin.UserDriven);
      // The user has left this block, so check() no longer expects the view at its end. A later
      // block is followed again.
      if (dataset.latestSampledBlock) blocksLeft.add(dataset.latestSampledBlock);
    },
    // The view stays held until a later `drop`, with other steps possibly in between.
    drag: () => chart.chartView?.main.scrollable?.userDragStartedOrStopped(true),
    drop: () => {
      chart.chartView?.main.scrollable?.userDragStartedOrStopped(false);
      return pass(0.05);
    },
    // Selects in block 0, from a random tick to its end. Without recorded blocks the length is 0
    // and nothing happens.
    select: ({ dataset }) => {
      const length = dataset.recordedBlocks.length && dataset.blockLengths[0]!;
      if (length) chart.getViewForDataset(dataset.id)?.setSelectionAPI(0, below(length), 0, length, 'ALL');
    },
    rename: async ({ id }) => {
      await stop();
      const holder = project.recordings.recordingHolders.find(({ recordingId }) => recordingId === id);
      const changes: unknown[] = [];
      // Collects each change of the active recording while the name is set; even a brief switch
      // away and back would be noticed.
      const stopWatching = reaction(
        () => project.getActiveRecording(),
        active => changes.push(active),
      );
      await project.uaSetRecordingName(holder as never, `Rat ${names++}`);
      stopWatching();
      // Readouts would close, for one.
      expect(changes).toEqual([]);
    },
    delete: async recording => {
      const { dataset } = recording;
      const blocks = dataset.blockLengths.length;
      if (!recording.idle || blocks === 0) return;
      // Sorted, so that draws of 2 and 0 become blocks 0 to 2. The start lies in the first half of
      // the left block and the end is that of the right one, so the range is not reversed even
      // within one block.
      const [left, right] = [below(blocks), below(blocks)].toSorted((a, b) => a - b) as [number, number];
      const from = makeTickPosition(left, below(dataset.blockLengths[left]! / 2));
      const selection = new Selection(dataset, undefined, from, makeTickPosition(right, dataset.blockLengths[right]!));
      await invokeAsyncUserAction(() =>
        history.execute(new DeleteSelectionUserAction({ recording, inputs: { selection } })),
      );
    },
    removeChannel: ({ id }) => {
      const { channelDescriptors } = chart.getViewForDataset(id) ?? {};
      const index = below(2);
      return channelDescriptors?.all[index] && channelDescriptors.uaRemoveAt(channelDescriptors.all[index], index);
    },
    // The last recording is kept, as the steps pick from those that are open.
    removeRecording: async ({ id }) => {
      await stop();
      if (session.opened.length > 1) await project.uaDeleteSession(id);
    },
    undo: () => history.undo(),
    redo: () => history.redo(),
  };
  // Half of the draws come from these six, the others from all 16 steps. `sample` thus has a
  // chance of 1/12 + 1/32, about 11 %, and `redo` 1/32, about 3 %.
  const often = ['sample', 'time', 'hide', 'end', 'show', 'other'];
  const moving = ['delete', 'undo', 'redo'];

  const done: string[] = [];
  for (let i = 0; i < 80; i++) {
    const name = below(2) === 0 ? pick(often) : pick(Object.keys(steps));
    done.push(name);
    await steps[name]!(pick(session.opened));
    // These steps can change which block is the latest or where it ends, so finished latest blocks
    // count as left in each open recording.
    for (const { dataset } of moving.includes(name) ? session.opened : []) {
      if (dataset.latestSampledBlock && !dataset.fillingBlock) blocksLeft.add(dataset.latestSampledBlock);
    }
    await engine.settle();
    const { chartView } = chart;
    // Sized again each time, since a step may have brought another chart view, and openAfresh()
    // uses this width.
    chartView?.main.resize(kWidth, 400);
    if (chartView) check(chartView, `${chartView.recording?.name} after ${done.join(', ')}`);
  }
  await stop();
});
