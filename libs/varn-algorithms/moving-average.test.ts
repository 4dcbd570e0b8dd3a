/*
 * Feeds short streams to the averager and the trender and compares the answer after every value,
 * so that filling, wrapping, gaps and resizing of the ring all show.
 */
import { expect, it } from 'vitest';
import { MovingAverager, MovingTrender } from './moving-average';

const { NaN: missing, POSITIVE_INFINITY: infinite } = Number;
const feed = (averager: MovingAverager, ...values: number[]) => values.map(value => averager.update(value));

// In the second stream the last value, 3, stays the mean until three missing ones have pushed it
// out; then no number is left.
it.each([
  ['the newest values', 3, [1, 2, 3, 4], [1, 1.5, 2, 3]],
  ['without those that are missing', 3, [1, missing, 3, missing, missing, missing], [1, 1, 2, 3, 3, missing]],
  ['without infinite ones', 2, [1, infinite, 3, 5], [1, 1, 3, 4]],
  ['at least one value', 0, [1, 2], [1, 2]],
])('the mean is that of %s', (_what, length, values, means) => {
  expect(feed(new MovingAverager(length), ...values)).toEqual(means);
});

it('a constant stays itself, however long it goes on', () => {
  const averager = new MovingAverager(10);
  // 100.1 has no exact 32-bit form. Adding the unrounded number but subtracting the stored one
  // would build up an error over a million steps.
  for (let step = 0; step < 1e6; step++) averager.push(100.1);
  expect(averager.getResult()).toBeCloseTo(100.1, 4);
});

// A gap still takes its time: from 1 to 3 over two periods of a second is 1 per second.
it.each([
  ['a rise', 3, 0.5, [1, 2, 3], [infinite, 2, 2]],
  ['over a gap', 4, 1, [1, missing, 3], [infinite, infinite, 1]],
  ['a constant', 5, 0.1, [100.1, 100.1, 100.1], [infinite, 0, 0]],
  ['a fall in a full ring', 2, 1, [5, 9, 7], [infinite, 4, -2]],
])('the slope of %s is that per second', (_what, length, period, values, slopes) => {
  expect(feed(new MovingTrender(length, period), ...values)).toEqual(slopes);
});

it('another length keeps the newest values, and their order', () => {
  const averager = new MovingAverager(4);
  feed(averager, 1, 2, 3, 4, 5);
  averager.resize(2);
  expect([averager.getResult(), averager.update(7)]).toEqual([4.5, 6]);
  // Growing keeps 5 and 7, so the third new value is the first to push one out: (7 + 9 + 9 + 1) /
  // 4 = 6.5.
  averager.resize(4);
  expect(feed(averager, 9, 9, 1)).toEqual([7, 7.5, 6.5]);

  const started = new MovingAverager(10);
  feed(started, 1, 2, 3);
  started.resize(5);
  expect([started.getResult(), ...feed(started, 4, 5, 6)]).toEqual([2, 2.5, 3, 4]);
});
