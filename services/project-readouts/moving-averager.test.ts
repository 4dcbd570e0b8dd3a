/*
 * Checks the ring of newest values against results worked out by hand: means, slopes, drift over a
 * long run, and what survives a change of length.
 */
import { expect, test } from 'vitest';
import { MovingAverager, MovingTrender } from './moving-averager';

const { NaN: none, POSITIVE_INFINITY: infinity } = Number;

// Missing and infinite values take a slot but do not count: 1, none, 3 gives (1 + 3) / 2 = 2. A
// length of 0 acts as 1.
test.each([
  [3, [1, 2, 3, 4], [1, 1.5, 2, 3]],
  [3, [1, none, 3], [1, 1, 2]],
  [3, [1, infinity, 3], [1, 1, 2]],
  [3, [none, none], [none, none]],
  [0, [1, 5], [1, 5]],
])('the mean of the last %i of %j', (length, values, means) => {
  const averager = new MovingAverager(length);
  expect(values.map(value => averager.update(value))).toEqual(means);
});

test('a constant value stays what it is for a day', () => {
  const averager = new MovingAverager(10);
  let mean = 0;
  // 864,000 steps of 0.1 s make a day; a rounding rest left in the running sum by each step would
  // add up.
  for (let step = 0; step < 864_000; step++) mean = averager.update(100.1);
  expect(mean).toBeCloseTo(100.1, 4);
});

// Gaps keep their place in time: 1, none, 3 at one second each rises by 2 over 2 s, a slope of 1.
test.each([
  [3, 0.5, [1, 2, 3], [infinity, 2, 2]],
  [4, 1, [1, none, 3], [infinity, infinity, 1]],
])('the slope of the last %i values, one each %f s', (length, period, values, slopes) => {
  const trender = new MovingTrender(length, period);
  expect(values.map(value => Number(trender.update(value).toFixed(9)))).toEqual(slopes);
});

// Of 1 to 5 the ring keeps 4 and 5, mean 4.5. Grown to 4 again it holds 5, 6, 7, 8, and then 9
// pushes out 5: 30 / 4 = 7.5.
test('another length keeps the newest values in their order', () => {
  const ring = new MovingAverager(4);
  for (const value of [1, 2, 3, 4, 5]) ring.push(value);
  ring.resize(2);
  expect([ring.getResult(), ring.update(6)]).toEqual([4.5, 5.5]);
  ring.resize(4);
  expect([ring.update(7), ring.update(8), ring.update(9)]).toEqual([6, 6.5, 7.5]);
});
