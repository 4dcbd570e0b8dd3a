import 'libs/varn-recordings/all-recording-parts';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { openDataset, type RecordedDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { observable, runInAction } from 'mobx';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { CenterDataOnRegion } from './center-data-on-region';
import { ContinuousAutoscalerImpl } from './continuous-autoscaler';
import { gridRows } from './data-preview';
import { DataPreviewBase, type DataPreviewOptions } from './data-preview-base';

let engine: TestEngine;
let recorded: RecordedDataset;
new TestFrames(); // nothing is drawn here
beforeAll(async () => {
  // Code that reads window gets the global object where the environment has none; an existing
  // window is kept.
  (globalThis as { window?: unknown }).window ??= globalThis;
  engine = startEngine();
  recorded = await openDataset(engine);
  await recorded.run.sample(true);
  await engine.clock.advance(3);
  await recorded.run.sample(false);
  await engine.settle();
});
afterAll(() => engine.stop());

/**
 * The default signals are worked out at each call, thus after beforeAll has set the dataset. No
 * device manager is passed, so these previews do not follow any sampling.
 */
function openPreview(options?: DataPreviewOptions, signals = recorded.dataset.signals.recorded.slice(0, 2)) {
  const descriptors = new DatasetChannelDescriptors(recorded.dataset, signals);
  descriptors.onCreate();
  const preview = new DataPreviewBase(recorded.dataset, undefined, options);
  preview.create(descriptors);
  return preview;
}

test('has the parts that its options ask for, and no others', () => {
  const parts = ({ overview, scrollbar, revealScroller, continuousAutoscaler, samplingUpdates }: DataPreviewBase) =>
    [overview, scrollbar, revealScroller, continuousAutoscaler, samplingUpdates].map(Boolean);
  const plain = openPreview();
  const full = openPreview({
    includeOverview: true,
    includeScrollbar: true,
    hasRevealScroll: true,
    continuousAutoscale: true,
  });
  // The last one stays false even with every option on, since sampling updates depend on a device
  // manager and not on an option.
  expect([parts(plain), parts(full)]).toEqual([Array(5).fill(false), [true, true, true, true, false]]);
  plain.dispose();
  full.dispose();
});

test('takes its size with the headers, and stays at the end of the data when that is what it shows', async () => {
  const preview = openPreview({ includeOverview: true, previewFocus: { area: 'end-of-data' } });
  const sized = vi.fn();
  const waiting = preview.waitForInitialSize().then(sized);
  // One turn of the microtask queue: had the promise been resolved already, sized would have run
  // by now.
  await Promise.resolve();
  expect(sized).not.toHaveBeenCalled();
  preview.resize(200.7, 180.9);
  await waiting;
  const main = preview.main!;
  // Fractions are dropped before the header is taken off: 200.7 becomes 200, and 180.9 becomes
  // 180.
  const width = 200 - main.headerWidth;
  expect([main.widthPixels, main.layoutInteractivity.visibleChannelsHeight]).toEqual([width, 180]);
  const { blockPixelMap, leftEdgeVirtualPixel } = main.scrollable!;
  expect(leftEdgeVirtualPixel).toBe(blockPixelMap.getWorldLengthInVirtualPixels() - width);
  preview.layoutResize({ dimensions: { w: 300, h: 100 } }, 20);
  preview.layoutResize({ dimensions: { w: Number.NaN, h: 100 } });
  // 300 less the padding of 20 gives 280, with no header taken off here. The height of 100 is
  // raised to the minimum of 150, and the call with NaN changes nothing.
  expect([main.widthPixels, main.layoutInteractivity.visibleChannelsHeight]).toEqual([280, 150]);
  preview.dispose();

  const empty = openPreview({}, []);
  empty.resize(300, 200);
  // Lanes without signals get no width, however much room there is.
  expect(empty.main?.widthPixels).toBe(0);
  empty.dispose();
});

test('a region that has moved comes to the middle once, and lanes are autoscaled when the view has come to rest', () => {
  const preview = openPreview();
  preview.resize(400, 200);
  const { main } = preview;
  const requests: { run: () => void; delay: number | undefined }[] = [];
  const later = (run: () => void, delay?: number) => {
    // Each request replaces the one before, like a timer that is started again.
    requests.splice(0, requests.length, { run, delay });
    return { timeoutId: undefined };
  };
  const autoscale = vi.fn();
  const autoscaler = new ContinuousAutoscalerImpl(main!, autoscale, later);
  autoscaler.init();
  // The reaction fires at once in init(), so a request is waiting though nothing has moved.
  requests.pop()!.run();
  expect(autoscale).toHaveBeenCalledOnce();
  autoscaler.dispose();

  const region = observable(
    { leftTickPos: makeTickPosition(0, 500), rightTickPos: makeTickPosition(0, 900) },
    {},
    { deep: false },
  );
  const centred = vi.fn();
  const centring = new CenterDataOnRegion(main!, region, centred, later);
  centring.init();
  // Forgets calls made during init(), so that only the move below is counted.
  centred.mockClear();
  for (const end of [1000, 1500]) runInAction(() => (region.rightTickPos = makeTickPosition(0, end)));
  expect([requests.length, requests[0]?.delay]).toEqual([1, 500]);
  requests.pop()!.run();
  expect(centred).toHaveBeenCalledOnce();
  const scrollable = main!.scrollable!;
  const ends = [region.leftTickPos, region.rightTickPos].map(position => scrollable.tickPosToClientPix(position));
  const { width } = scrollable;
  // In tenths of the width: a fraction of 0.2 is left empty, half of it on each side, so the
  // region reaches from 1 to 9.
  expect(ends.map(x => Math.round((x / width) * 10))).toEqual([1, 9]);
  centring.dispose();
  preview.dispose();
});

test('the rows of its grid', () => {
  const rows = gridRows({ hasOverview: true, hasAnnotationBar: false, timeAxisHeight: 23, hasScrollbar: true });
  expect(rows).toEqual([
    { name: 'overview', height: 35 },
    { name: 'time-axis', height: 23 },
    { name: 'channelsRow' },
    { name: 'scrollbar', height: 9 },
  ]);
});
