import { startEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { openChartWithRegions } from 'libs/varn-regions/testing/chart-with-regions';
import { expect, test, vi } from 'vitest';
import { makePaintRecords, mergeNeighbours, type PaintRecord } from './paint-regions';

const record = (text: string): PaintRecord => {
  const [color = '', left, right] = text.split(' ');
  return { color, left: Number(left), right: Number(right), top: 0, height: 50 };
};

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

test('regions are filled in whole pixels, over the lanes that show them', async () => {
  const engine = startEngine();
  const { addRegion, laneRegions, lanes } = await openChartWithRegions(engine);
  addRegion('narrow', at(0, 100), at(0, 102));
  addRegion('begins in between', at(0, 207), at(0, 512), [0, 2]);
  const [first, , third] = lanes.lanes;
  expect(makePaintRecords(laneRegions).get()).toMatchObject([
    { left: 10, right: 11 },
    { left: 21, right: 51, top: first!.internalTopPixel },
    { left: 21, right: 51, top: third!.internalTopPixel, height: third!.internalDataHeight },
  ]);
  await engine.stop();
  vi.unstubAllGlobals();
});
