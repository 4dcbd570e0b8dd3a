import { expect, test, vi } from 'vitest';
import {
  distanceBetweenTwoSegments,
  fitTrackerYPositionsInLane,
  gapsFromOccupiedRanges,
  placeReadouts,
} from './label-places';

test.each([
  [
    [30, 55],
    [
      { pos: 0, height: 30 },
      { pos: 75, height: 25 },
    ],
  ],
  [[10, 12], [{ pos: 32, height: 68 }]],
  [[20], [{ pos: 40, height: 60 }]],
])('beside labels at %j', (occupied, gaps) => {
  expect(gapsFromOccupiedRanges(20, 100, occupied)).toEqual(gaps);
});

test.each([
  [0, 10, 20, 30, 10],
  [30, 20, 10, 0, 10],
  [0, 10, 10, 20, 0],
  [0, 10, 5, 30, 0],
])('%i to %i lies from %i to %i at a distance of %i', (a1, a2, b1, b2, distance) => {
  expect(distanceBetweenTwoSegments(a1, a2, b1, b2)).toBe(distance);
});

test.each([
  [100, [50, 10, 12], [50, 10, 70]],
  [100, [12, 10], [30, 10]],
  [50, [10, 15], [10, 15]],
  [100, [80, 79], [59, 79]],
])('in a lane %i pixels high labels at %j go to %j', (height, before, after) => {
  expect(fitTrackerYPositionsInLane(0, height, before, 20)).toEqual(after);
});

test('a label that is moved right below another one rests there', () => {
  const reportError = vi.spyOn(console, 'error');
  const [upper, lower] = fitTrackerYPositionsInLane(109, 72, [124.3668061730806, 137.38278762632564], 20);
  expect((lower ?? 0) - (upper ?? 0)).toBeCloseTo(20);
  expect(reportError).not.toHaveBeenCalled();
});

const besides = (left: number, top = 50) => ({ left, right: left + 80, top, bottom: top + 18 });
const right = (distance = 9) => ({ isAtLeft: false, distance });
const left = (distance = 9) => ({ isAtLeft: true, distance });

test.each([
  ['at the right', 300, [], [50], [right()]],
  ['at the left of the border', 460, [], [50], [left()]],
  ['away from a name', 300, [besides(306)], [50], [left()]],
  ['beside a name that ends above them', 300, [besides(306, 30)], [50], [right()]],
  ['behind a name where only that side has room', 20, [besides(26)], [50], [right(88)]],
  ['behind a name at the border', 460, [besides(374)], [50], [left(88)]],
  ['around the pointer where the lane is too low for them', 300, [], [50, 50, 55], [right(), left(), right(71)]],
])('values stand %s', (_where, x, taken, ys, places) => {
  const readouts = ys.map(labelY => ({ x, labelY, width: 60 }));
  expect(placeReadouts(readouts, 500, taken)).toMatchObject(places);
});
