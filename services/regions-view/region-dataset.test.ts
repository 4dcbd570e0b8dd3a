/*
 * Runs RegionDataset against a started test engine and a chart with regions. One test follows a
 * region inside a single block through signals, time, fetching and disposal; the other takes a
 * region that crosses a block border. Expected values are worked out from the recording, which
 * serves as the reference.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { cachedItems, fetchAll, plainSamples } from 'libs/chart-dataset/testing/fetch-samples';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { type ChartWithRegions, openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { RegionDataset } from './region-dataset';

/**
 * Both are made anew for each test, so cached samples and added regions do not carry over.
 */
let engine: TestEngine;
let chart: ChartWithRegions;
beforeEach(async () => {
  engine = startEngine();
  chart = await openChartWithRegions(engine);
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

test('a region is a recording of one block, with its own signals, data and time', async () => {
  const { addRegion, dataset: source } = chart;
  // Ticks 205 to 1205 of block 1 with the second and third signal: hence the length of 1000 and
  // the slice from 1 to 3 below.
  const dataset = new RegionDataset(addRegion('r1', at(1, 205), at(1, 1205), [1, 2]));
  expect([dataset.id, dataset.blockLengths, dataset.getNumberOfBlocks()]).toEqual(['RegionDatasetr1', [1000], 1]);
  expect(dataset.signals.all).toEqual(source.signals.all.slice(1, 3));
  const { kFromStartOfBlock, kTimeOfDay } = SysTimeMode;
  const seconds = (block: number, tick: number, mode: SysTimeMode) =>
    dataset.datasetSys.QelPositionToSeconds(block, tick, mode);
  expect(seconds(0, 0, kFromStartOfBlock)).toBe(0);
  expect(seconds(0, 500, kFromStartOfBlock)).toBeCloseTo(0.5);
  // Time of day is absolute, so tick 0 of the region must agree with tick 205 of the recording's
  // block.
  expect(seconds(0, 0, kTimeOfDay)).toBe(source.datasetSys.QelPositionToSeconds(1, 205, kTimeOfDay));

  const heard = vi.fn();
  dataset.dataAccess.registerReceiveDataCallback(heard);
  for (const id of source.signals.ids) source.getBlockChannel(1, id)?.clearAllCaches(); // the chart has fetched them
  await fetchAll(engine, dataset, 1);
  // One chunk for each of the two signals, named with the region's block 0 although they arrived
  // for block 1.
  expect(heard.mock.calls.map(([chunk]) => chunk.blockIndex)).toEqual([0, 0]);
  const [id] = dataset.signals.ids;
  const all = await plainSamples(source.datasetSys, 1, id!.zorbelId!);
  // Pixel 900 of the region is tick 900 + 205 = 1105. The window of 500 is cut to the 100 ticks
  // that are left of 1000.
  const window = [...dataset.dataAccess.accessPixelRangeItems(0, id!, 900, 500, 1)!][0]!;
  expect(window.rangeStartItemInBlock).toBe(1105);
  expect(window.chunkItemsInRange).toBe(101); // with the one to which the line leads
  // What was fetched through the region must lie in the recording's own cache.
  expect(cachedItems(source, 1, 1, 1).items.slice(0, 3)).toEqual([...all.slice(0, 3)]);
  const range = await dataset.dataAccess.getAutoscaledRangeImpl(id!);
  expect(range.max).toBeGreaterThan(range.min);
  dataset.dispose();
  // Disposing of the region's dataset must leave the recording usable.
  expect(source.signals.all[1]!.displayName).toBeTruthy();
});

test('of a region over several blocks the part in the first one is shown', () => {
  // Block 0 has 2000 ticks, so 200 of them follow tick 1800; the 300 ticks in block 1 do not
  // count.
  const dataset = new RegionDataset(chart.addRegion('a', at(0, 1800), at(1, 300)));
  expect(dataset.blockLengths).toEqual([200]);
  expect(() => dataset.signals.removeSignal()).toThrow('RegionDataset: Cannot remove channels');
  dataset.dispose();
});
