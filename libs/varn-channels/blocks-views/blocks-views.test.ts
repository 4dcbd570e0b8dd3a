/*
 * Runs the time axes of lanes and overviews against a test engine that records blocks. Time moves
 * only when a test advances the engine's clock, and the tests themselves call the update methods
 * that drawing would call, so each expectation follows from a known number of frames. Besides
 * growth during a recording, the tests cover the lagging tick count of the overview, the stored
 * form of a view and the mixins that choose a view for lanes.
 */
import { SysEventType } from 'engine/protocol/enums';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SmoothRecordingTicksUpdater } from 'libs/block-pixel-map/smooth-recording-ticks-updater';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { Dataset } from 'libs/chart-dataset/dataset';
import { makeDatasetSys, openDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { ChunkyRecordingTicksUpdaterImpl } from './chunky-recording-ticks-updater';
import { MainBlocksView } from './main-blocks-view';
import { OverviewBlocksView } from './overview-blocks-view';
import { withOverviewChannelsBlocksView, withStandardChannelsBlocksView } from './with-channels-blocks-view';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

/** As a chart view forwards what its recording tells. */
function follow(dataset: Dataset, ...views: BlocksView[]): void {
  // Start and end change whether a block is growing, so the views must look at the dataset then,
  // without waiting for a frame.
  const events = [SysEventType.kOnRecordStart, SysEventType.kOnRecordEnd, SysEventType.kOnSamplingStopped];
  dataset.registerSysEventObserver((_error, type) => {
    if (events.includes(type)) for (const view of views) view.lookAgain();
  });
}

test('the main view keeps the newest data at its right border, and the overview shows all', async () => {
  const { dataset, run } = await openDataset(engine);
  // At one tick per pixel, lengths in ticks and in pixels can be compared directly below.
  const main = new MainBlocksView(dataset, { ticksPerPixel: 1 });
  const overview = new OverviewBlocksView(dataset);
  let now = 0;
  // The updater reads the test's own time, which the frames advance in step with the engine: 20 ms
  // for each 0.02 s.
  main.setTicksUpdaterCreator(source => new SmoothRecordingTicksUpdater(source, () => now));
  main.setWidth(400);
  overview.setWidth(100);
  follow(dataset, main, overview);
  const sampleFrames = async (count: number) => {
    for (let frame = 0; frame < count; frame++) {
      await engine.clock.advance(0.02);
      now += 20;
      main.onRecordingUpdate();
      // The three updates come at different paces, as the views expect: the scroll rate is
      // adjusted on every third frame, and the overview looks only on every 25th.
      if (frame % 3 === 0) main.onRecordingUpdateSlow();
      if (frame % 25 === 0) overview.onRecordingUpdateVerySlow();
    }
  };

  await run.sample(true);
  await sampleFrames(150);
  const { blockPixelMap } = main;
  expect(main.isRecordingAndAutoscroll()).toBe(true);
  expect(blockPixelMap.recordingBlockTicks).toBeGreaterThan(2500);
  // The world's length less the view's width of 400 puts the newest data exactly at the right
  // border.
  expect(main.leftEdgeVirtualPixel).toBe(blockPixelMap.getWorldLengthInVirtualPixels() - 400);

  main.userDragStartedOrStopped(true);
  // During a drag the view still updates its tick count but does not pass it to the map, so
  // neither the edge nor the shown length may change.
  const held = [main.leftEdgeVirtualPixel, blockPixelMap.recordingBlockTicks];
  await sampleFrames(10);
  expect([main.leftEdgeVirtualPixel, blockPixelMap.recordingBlockTicks]).toEqual(held);
  main.userDragStartedOrStopped(false);
  // It does not leap ahead by the time of the drag.
  await sampleFrames(1);
  // The upper bound is what the engine has really sampled; a view that ran ahead would show time
  // without data.
  const shownTicks = blockPixelMap.recordingBlockTicks ?? 0;
  expect(shownTicks).toBeGreaterThan(2700);
  expect(shownTicks).toBeLessThanOrEqual(dataset.blockLengths[0] ?? 0);

  // One that comes late catches up with its first frame.
  const late = new MainBlocksView(dataset);
  // It was made in the middle of the block and has seen no start event, so one update has to find
  // the growing block and show its full length.
  late.setWidth(100);
  late.onRecordingUpdate();
  expect(late.blockPixelMap.worldEndTickPosition).toEqual({ blockIndex: 0, offsetInBlock: dataset.blockLengths[0] });

  await run.sample(false);
  const [length = 0] = dataset.blockLengths;
  expect(main.recording).toBe(false);
  // The end event alone brings the view to the final length, since no frame runs after the stop.
  expect(main.leftEdgeVirtualPixel).toBe(length - 400);
  expect(overview.blockPixelMap.getWorldLengthInVirtualPixels()).toBeCloseTo(100);
  // The lag of the overview ends with the recording: the whole block, without a header, is spread
  // over 100 pixels.
  expect(overview.blockPixelMap.ticksPerPixel).toBeCloseTo(length / 100);

  await run.sample(true);
  await sampleFrames(10);
  expect(main.blockPixelMap.recordingBlockIndex).toBe(1);
  await run.sample(false);
  main.dispose();
  overview.dispose();
  late.dispose();
});

test('an overview is drawn smaller only when the recording has outgrown it', async () => {
  const { dataset, run } = await openDataset(engine);
  const overview = new OverviewBlocksView(dataset);
  overview.setWidth(100);
  follow(dataset, overview);
  await run.sample(true);
  // Set after the width, because setting the width fits the scale anew. At 10 ticks per pixel the
  // strip holds 1000 ticks.
  overview.blockPixelMap.ticksPerPixel = 10;
  const scaleAfter = async (seconds: number) => {
    await engine.clock.advance(seconds);
    overview.onRecordingUpdateVerySlow();
    return overview.blockPixelMap.ticksPerPixel;
  };
  // The recording is already longer than the strip, but by less than the 20 pixels that trigger a
  // new fit. Half a second later it is beyond them, and a scale above 14 means that over 1400
  // ticks now share the 100 pixels.
  expect(await scaleAfter(1.1)).toBe(10);
  expect(await scaleAfter(0.5)).toBeGreaterThan(14);
  expect(overview.blockPixelMap.getWorldLengthInVirtualPixels()).toBeCloseTo(100);
  await run.sample(false);
  overview.dispose();
});

// With 0.001 s per tick, an update of 0.05 s is 50 ticks. A length of 125 holds two whole updates,
// and staying one behind leaves 50; below 100 nothing is shown, and the count is kept from going
// negative at 0.
test.each([
  [0, 0],
  [99, 0],
  [100, 50],
  [125, 50],
  [500, 450],
])('of %i ticks the overview shows %i, and all in the end', (blockLength, shown) => {
  const updater = new ChunkyRecordingTicksUpdaterImpl({ block: 0, secsPerTick: 0.001, blockLength });
  updater.onRecordStart();
  updater.onRecordUpdate();
  expect(updater.getTicks()).toBe(shown);
  updater.onRecordStop();
  expect(updater.getTicks()).toBe(blockLength);
});

test('a stored view comes back with its zoom and place', async () => {
  const sys = await makeDatasetSys(engine);
  await recordBlock(engine, sys, [{ value: () => 0 }], 5000);
  const dataset = Dataset.fromSys(sys);
  const view = new MainBlocksView(dataset, { ticksPerPixel: 10 });
  view.setWidth(100);
  view.setLeftEdge(250);
  // The trip through JSON text leaves only what a file can hold.
  const record = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl())(view)));
  // What files hold: never change it.
  expect(record).toEqual({
    objIdx: 0,
    _typeId_: 'MainBlocksView',
    version: 1,
    blockPixelMap: { _typeId_: 'BlockPixelMapState', version: 1, ticksPerPixel: 10, mode: 1 },
    state: { _typeId_: 'ScrollableBlocksViewBaseState', version: 1, leftEdgeVirtualPixel: 250 },
  });

  const read = createDeserialize(new PersistenceContextImpl())<MainBlocksView>(record);
  // Neither the dataset nor functions are in the record, so init must supply them before the view
  // is used; the width is missing too and is set next.
  read.init(dataset, { blockHeaderTypesFunc: () => dataset.blockHeaderTypes });
  read.setWidth(100);
  expect(read.leftTickPos).toEqual(view.leftTickPos);
  // 500 pixels for 5000 ticks show that the stored 10 ticks per pixel survived init, which was
  // given no scale.
  expect(read.blockPixelMap.getWorldLengthInVirtualPixels()).toBe(500);
});

test('lanes make the view that their options ask for', async () => {
  const dataset = Dataset.fromSys(await makeDatasetSys(engine));
  class Lanes {
    options = { initialTicksPerPixel: 40, hideBlockUnitsChanges: true };
  }
  const Standard = withStandardChannelsBlocksView()(Lanes);
  const view = new Standard().makeBlocksView(dataset);
  // As lanes do when they are bound to the dataset.
  view.init(dataset, { blockHeaderTypesFunc: () => [0, 2] });
  // The second init passed header types alone, so the zoom of 40 and the separator of 5 pixels
  // must have been kept from the constructor's options.
  expect([view.blockPixelMap.ticksPerPixel, view.blockPixelMap.getBlockHeaderWidthPixels(1)]).toEqual([40, 5]);
  // The outer mixin's field is assigned last and replaces the one that Standard has set.
  const Overview = withOverviewChannelsBlocksView()(Standard);
  expect(new Overview().makeBlocksView(dataset)).toBeInstanceOf(OverviewBlocksView);
});
