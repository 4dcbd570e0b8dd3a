/*
 * Checks how regions become rectangles on the canvas. The first two tests feed hand-written
 * records to the merging and rounding steps, while the last one opens a chart on a started engine
 * and follows real regions through placing and rounding. Together they fix which neighbours join
 * and which stay apart.
 */
import { startEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { expect, test, vi } from 'vitest';
import { inWholePixels, makePlacedRecords, mergeNeighbours, type PlacedRecord } from './paint-regions';

/**
 * Reads "colour left end". As in the real records, right lies at least one pixel after left: "red
 * 0 0.4" ends at 0.4 but is shown up to 1.
 */
const record = (text: string): PlacedRecord => {
  const [color = '', left, end] = text.split(' ');
  const right = Math.max(Number(left) + 1, Number(end));
  return { color, left: Number(left), right, end: Number(end), top: 0, height: 50 };
};

// A gap of 1 pixel is closed and one of 2 is not. An overlap of 5 stays two records, as does a
// pair with another colour between.
test.each([
  ['red 0 10, red 10 20', 'red 0 20'],
  ['red 0 10, red 11 20', 'red 0 20'],
  ['red 0 10, red 12 20', 'red 0 10, red 12 20'],
  ['red 0 10, red 5 20', 'red 0 10, red 5 20'],
  ['red 0 10, blue 10 20, red 20 30', 'red 0 10, blue 10 20, red 20 30'],
])('of %s are filled: %s', (records, filled) => {
  const merged = mergeNeighbours(records.split(', ').map(record));
  expect(merged.map(({ color, left, right }) => `${color} ${left} ${right}`).join(', ')).toBe(filled);
});

// The shown width decides, not the true one: at 0.04 wide the first region is shown up to 1, so a
// next one at 1.3 joins it, while one at 2.1 lies more than a pixel further and stays apart.
test.each([
  { width: 0.04, period: 0.4, bands: 1 },
  { width: 0.4, period: 0.4, bands: 1 },
  { width: 0.04, period: 1.3, bands: 1 },
  { width: 0.04, period: 2.1, bands: 100 },
  { width: 3, period: 3.7, bands: 1 },
  { width: 3, period: 4.4, bands: 100 },
])('regular regions of $width pixels, one each $period pixels, are $bands', ({ width, period, bands }) => {
  const regions = Array.from({ length: 100 }, (_, i) => record(`red ${i * period} ${i * period + width}`));
  const painted = mergeNeighbours(regions).map(inWholePixels);
  // Counts the bands that leave at least one whole pixel free after the one before. The first has
  // none before it, so it is held against -1 and counts too.
  const apart = painted.filter(({ left }, i) => left > (painted[i - 1]?.right ?? -1));
  expect([painted.length, apart.length]).toEqual([bands, bands]);
});

test('regions are filled in whole pixels, over the lanes that show them', async () => {
  const engine = startEngine();
  const { addRegion, laneRegions, lanes } = await openChartWithRegions(engine);
  addRegion('narrow', at(0, 100), at(0, 102));
  addRegion('begins in between', at(0, 207), at(0, 512), [0, 2]);
  const [first, , third] = lanes.lanes;
  expect(makePlacedRecords(laneRegions).get().map(inWholePixels)).toMatchObject([
    { left: 10, right: 11 },
    { left: 21, right: 51, top: first!.internalTopPixel },
    { left: 21, right: 51, top: third!.internalTopPixel, height: third!.internalDataHeight },
  ]);
  await engine.stop();
  vi.unstubAllGlobals();
});
