/*
 * Drives TraceTrackers on a small chart that a test engine records, and the steps of the position
 * tracker on their own. All tests but the last table share this chart: pointAt moves the pointer,
 * and allTrackers is read directly or through an autorun that notes what a change brings. The
 * order counts: the first test expects a pointer that was never over the chart, and the one with
 * the prefixes records a further block and changes the units of new data. A test that sets a delta
 * reference or swaps the data mock puts this back.
 */
import 'libs/varn-recordings/all-recording-parts';
import { TRecordIndexConsts, UnitPrefix } from 'engine/protocol/enums';
import { kReadAround } from 'engine/protocol/sample-messages';
import { kOnward } from 'engine/service/service';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { rgbToCss } from 'libs/color/utility';
import { None } from 'libs/utility/maybe';
import { openSmallChart, type SmallChart } from 'libs/varn-channels/testing/small-chart';
import { DeltaStart } from 'libs/varn-delta/delta-start';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { UnitSysImpl } from 'libs/zorbel/index';
import { autorun, runInAction } from 'mobx';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import * as steps from './position-tracker';
import { TraceTrackers } from './trace-trackers';

let engine: TestEngine;
let chart: SmallChart;
let trackers: TraceTrackers;
beforeAll(async () => {
  // Code that reaches for window finds the global object where the test environment has none. It
  // has to stand before the chart opens.
  (globalThis as { window?: unknown }).window ??= globalThis;
  engine = startEngine();
  chart = await openSmallChart(engine);
  await chart.run.sample(true);
  await engine.clock.advance(3);
  await chart.run.sample(false);
  await engine.settle();
  trackers = new TraceTrackers(chart.main);
  // As the chart fetches it to draw it.
  vi.spyOn(chart.dataset.dataAccess, 'accessPixelDataValue').mockImplementation((id, { blockIndex, offsetInBlock }) =>
    partialImpl({
      // Data items begin at each fifth pixel: 103 gives floor(103 / 5) * 5 = 100. The value is
      // that of the pointer's own place, at ten ticks to a pixel, so 103 reads tick 1030.
      unwrapOrUndefined: () => ({
        x: Math.floor(offsetInBlock / 5) * 5,
        y: chart.dataset.datasetSys.getSignalValue(1, id.zorbelId ?? '', blockIndex, offsetInBlock * 10),
      }),
    }),
  );
});
afterAll(() => engine.stop());

function pointAt(x: number): void {
  // One action for both, so that an autorun sees a single change.
  runInAction(() => {
    chart.main.isMouseOver = true;
    chart.main.blocksView.cursorPosition = { x, y: 50 };
  });
}

test('each trace has its value under the pointer, in its lane and at the start of its data item', () => {
  expect(trackers.allTrackers).toEqual([]);
  pointAt(103);
  const { allTrackers } = trackers;
  expect(allTrackers.map(({ x }) => x)).toEqual([100, 100, 100, 100]);
  expect(allTrackers.map(({ y }) => Math.floor(y / 100))).toEqual([0, 1, 2, 3]);
  expect(allTrackers[0]?.text).toMatch(/^−?\d+\.\d\d V$/);
});

test('a slow signal has its value also where its last sample lies left of the view', () => {
  const { main } = chart;
  const { width, blockPixelMap } = main.blocksView;
  const length = blockPixelMap.getWorldLengthInVirtualPixels();
  const at = (x: number, leftEdge: number) =>
    TraceTrackers.calcTrackers(true, main.lanes, main.blocksView, { x }, leftEdge, length, width)[0];
  // Both places are world pixel 104, as 1 + 103 and as 4 + 100, so their texts have to agree. The
  // item begins at 100, three pixels left of a view that starts at 103, and its mark is held at 0.
  expect([at(1, 103)?.x, at(1, 103)?.text]).toEqual([0, at(4, 100)?.text]);
  // The view starts behind the data here: world pixel length + 11 is limited to length - 1, so the
  // item begins at least 11 pixels left of the view and gets no mark.
  expect(at(1, length + 10)).toBeUndefined();
});

test('the marks have the colours of their traces, also when these change under a resting pointer', () => {
  pointAt(103);
  const seen: (string | undefined)[] = [];
  const stop = autorun(() => seen.push(trackers.allTrackers[0]?.color));
  const [signal] = chart.main.lanes[0]?.signals ?? [];
  signal?.setColorIndex(signal.colorIndex + 1);
  stop();
  expect(seen).toEqual([expect.any(String), signal && rgbToCss(signal.color)]);
  expect(seen[0]).not.toBe(seen[1]);
});

test('the marks stay on their traces when the scale changes under a resting pointer', () => {
  pointAt(103);
  const seen: (number | undefined)[] = [];
  const stop = autorun(() => seen.push(trackers.allTrackers[0]?.y));
  chart.main.lanes[0]?.setYRange(new LinearScaling(3, 0.5));
  stop();
  // With the autorun stopped, this gives a fresh calculation to compare the followed value with.
  pointAt(102);
  pointAt(103);
  expect(seen).toEqual([expect.any(Number), trackers.allTrackers[0]?.y]);
  expect(seen[0]).not.toBe(seen[1]);
});

test('a resting pointer shows the value of samples that are fetched later', async () => {
  const { dataAccess } = chart.dataset;
  const seen: number[] = [];
  pointAt(103);
  const value = vi.mocked(dataAccess.accessPixelDataValue).getMockImplementation()!;
  vi.mocked(dataAccess.accessPixelDataValue).mockReturnValue(None());
  pointAt(108);
  const stop = autorun(() => seen.push(trackers.allTrackers.length));
  // Putting the values back changes nothing that MobX can see. Only the chunk that arrives below
  // can bring the second entry.
  vi.mocked(dataAccess.accessPixelDataValue).mockImplementation(value);
  // Block 0 is finished; chunks of a block that is still being recorded would not be told.
  const [chunk] = dataAccess.getChunksToFetchInBlock(0, [chart.dataset.signals.recorded[0]!.id], 0, 100, 10);
  await dataAccess.getDataChunk(chunk!);
  stop();
  expect(seen).toEqual([0, 4]);
});

test('values count from the delta reference in the lane that has it', async () => {
  const { deltaStart } = chart.dataset;
  if (!(deltaStart instanceof DeltaStart)) throw new Error('The dataset has no delta reference');
  deltaStart.registerChannel(chart.recording);
  deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 1030 }, chart.channelDescriptors.all[1]);
  pointAt(104);
  const areDifferences = () => trackers.allTrackers.map(({ text }) => text.startsWith('Δ'));
  expect(areDifferences()).toEqual([false, true, false, false]);

  // While the drive is busy with the reference, there is no value rather than another quantity.
  deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 2900 }, undefined);
  // The first read gets this empty answer, and each later one gets kOnward.
  const answers = [{ starts: [], samples: [] }];
  engine.service.answerFirst(kReadAround, () => answers.shift() ?? kOnward);
  const seen: boolean[][] = [];
  pointAt(105);
  const stop = autorun(() => seen.push(areDifferences()));
  await engine.settle();
  stop();
  expect(seen).toEqual([[], [true, true, true, true]]);
  deltaStart.clear();
});

test('differences are exact also where the view is zoomed out, and draws the extremes of many samples', () => {
  const { dataset } = chart;
  const deltaStart = dataset.deltaStart as DeltaStart;
  const access = vi.mocked(dataset.dataAccess.accessPixelDataValue);
  const exact = access.getMockImplementation()!;
  // Every item now draws 4, whatever the samples hold. Without a reference that 4 is shown. With
  // one, the difference takes the exact samples at the pointer and at the reference, here the same
  // place, so it is 0.
  access.mockReturnValue(partialImpl({ unwrapOrUndefined: () => ({ x: 100, y: 4 }) }));
  pointAt(103);
  expect(trackers.allTrackers[0]?.text).toBe('4.00 V');
  deltaStart.setPosition(chart.main.blocksView.blockPixelMap.virtualPixelToTickPositionForCursor(103), undefined);
  pointAt(102);
  pointAt(103);
  expect(trackers.allTrackers[0]?.text).toBe('Δ 0.00 V');
  deltaStart.clear();
  access.mockImplementation(exact);
});

test('values count from the delta reference also in a block with another prefix, but not in one with another unit', async () => {
  const { dataset, main, run } = chart;
  const { kPrototypeRecord } = TRecordIndexConsts;
  const { kNoPrefix, kMilli } = UnitPrefix;
  for (const [id, name] of ['V', 'Pa'].entries()) {
    const unit = new UnitSysImpl();
    // Takes 0 to 0 and 1 to 1000: what was 1 V reads as 1000 mV for signal 0 and as 1000 mPa for
    // signal 1.
    unit.setTwoPointConversionValues(0, 0, 1, 1000, 'V', kNoPrefix, true, name, kMilli, 3);
    // Set for the prototype alone, so block 0 keeps its volts and the block recorded next has the
    // new units.
    dataset.datasetSys.setUnitSys(String(id), kPrototypeRecord, kPrototypeRecord, unit);
  }
  await run.sample(true);
  await engine.clock.advance(3);
  await run.sample(false);
  await engine.settle();
  const deltaStart = dataset.deltaStart as DeltaStart;
  deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 1030 }, undefined);
  pointAt(main.blocksView.tickPosToVirtualPix({ blockIndex: 1, offsetInBlock: 1000 }));
  const valueAt = (block: number, tick: number, id: string) => dataset.datasetSys.getSignalValue(1, id, block, tick);
  const [ofVolts, ofPascals] = trackers.allTrackers.map(({ text }) => text.replace('−', '-').split(' '));
  expect(ofVolts).toEqual(['Δ', expect.any(String), 'mV']);
  // Block 1 counts in mV and the reference in block 0 in V, hence the factor: 2500 mV against 1.5
  // V would give 2500 - 1500 = 1000 mV.
  expect(Number(ofVolts![1])).toBeCloseTo(valueAt(1, 1000, '0') - 1000 * valueAt(0, 1030, '0'), 0);
  expect(ofPascals).toEqual([expect.any(String), 'mPa']);
  deltaStart.clear();
});

// Each chain starts at view pixel 30. A view from 0 to 30 does not contain it, as the right end is
// excluded, and 30 + 100 = 130 is limited to 120 - 1 = 119.
test.each([
  ['a signal without a trace', [steps.testSignalVisibility(2)], undefined],
  ['a recording without data', [steps.limitWorldXToDataEnd(0)], undefined],
  ['a place before the recording', [steps.transformViewXToWorldX(-1)], undefined],
  ['the right border of the view', [steps.testViewXAgainstViewport(0, 30)], undefined],
  ['data that is not there yet', [steps.lookupPixelXYInData(() => undefined)], undefined],
  ['a place behind the data', [steps.transformViewXToWorldX(100), steps.limitWorldXToDataEnd(120)], 119],
])('%s', (_, chain, worldX) => {
  expect(steps.runSteps(steps.startTracker(30), chain)?.worldX).toBe(worldX);
});
