import { expect, test, vi } from 'vitest';
import { distanceBetweenTwoSegments, fitTrackerYPositionsInLane, gapsFromOccupiedRanges } from './label-places';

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
