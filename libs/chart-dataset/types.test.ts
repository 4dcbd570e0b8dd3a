/*
 * Checks that block-and-offset points compare, combine and travel through storage as their callers
 * rely on. Tables of points run through the plain helper functions and through the methods of
 * `TickPosition`, which delegate to them. The last test sends a point through a schema and back.
 */
import { deserialize } from 'libs/serialiser/deserialize';
import { createSimpleSchema } from 'libs/serialiser/model-schema';
import { object } from 'libs/serialiser/prop-types';
import { serialize } from 'libs/serialiser/serialize';
import { expect, it, test } from 'vitest';
import { makeTickPosition, TickPosition, TickPositionHelpers } from './types';

const at = makeTickPosition;
const { isCloserThan, isEqualTo, isLessThan, max, min, rangeIntersection } = TickPositionHelpers;

// Ordering uses the exact offset, while equality rounds it: 10.2 and 10.4 both give 10, so that
// pair is less and equal at once. `Math.round` takes halves upwards, so -2.5 becomes -2.
test.each([
  // a, b, less, equal
  [at(3, 10.4), at(3, 10.6), true, false],
  [at(3, 10.2), at(3, 10.4), true, true],
  [at(3, -2.5), at(3, -2), true, true],
  [at(2, 10), at(3, 10), true, false],
  [at(1, 500), at(2, 0), true, false],
  [at(2, 0), at(1, 500), false, false],
])('%j against %j', (a, b, less, equal) => {
  expect([isLessThan(a, b), isEqualTo(a, b), a.isLessThanOrEqualTo(b)]).toEqual([less, equal, less || equal]);
  expect(b.isGreaterThan(a)).toBe(less);
});

// Without arguments the block is -1, which fails. With a block alone the offset is the largest
// safe integer, still finite, so it passes.
test.each([
  [at(), false],
  [at(0, 0), true],
  [at(0), true],
  [at(0, -4), false],
  [at(0, Number.POSITIVE_INFINITY), false],
])('%j is a position: %j', (position, valid) => expect(position.isValid()).toBe(valid));

it('gives one of the positions that it was given', () => {
  const [a, b] = [at(1, 1), at(1, 1)];
  // Equal points fail both strict comparisons, so `min` and `max` each fall through to the second
  // object. Comparing by identity shows that no copy is made.
  expect([min(a, b), max(a, b)].every(position => position === b)).toBe(true);
  expect(a.set()).toBe(a);
  expect(a.set({ blockIndex: 2, offsetInBlock: 3 })).toEqual(at(2, 3));
});

test.each([
  [at(2, 0), at(5, 0), at(3, 0), true],
  [at(3, 0), at(3, 10), at(3, 5), false],
  [at(3, 6), at(3, 10), at(3, 5), true],
  [at(2, 0), at(4, 0), at(3, 0), true],
  [at(4, 0), at(2, 0), at(3, 0), false],
])('%j is closer than %j to %j: %j', (a, b, point, closer) => expect(isCloserThan(a, b, point)).toBe(closer));

// Touching ranges share (0, 100) as both ends; ending one tick earlier, at 99, leaves nothing.
test.each([
  [
    [at(0, 0), at(0, 100)],
    [at(0, 100), at(1, 5)],
    [at(0, 100), at(0, 100)],
  ],
  [[at(0, 0), at(0, 99)], [at(0, 100), at(1, 5)], undefined],
  [
    [at(0, 0), at(9, 0)],
    [at(1, 1), at(1, 5)],
    [at(1, 1), at(1, 5)],
  ],
])('the ranges %j and %j meet in %j', (r1, r2, common) => {
  const range = ([left, right]: TickPosition[]) => ({ left: left!, right: right! });
  expect(rangeIntersection(range(r1), range(r2))).toEqual(common && range(common));
  // Swapping the arguments must not matter, because the function first sorts the ranges by their
  // left ends.
  expect(rangeIntersection(range(r2), range(r1))).toEqual(common && range(common));
});

it('is stored as a part of others, and written like any record', () => {
  const holder = createSimpleSchema({ position: object(TickPosition) });
  const json = serialize(holder, { position: at(1, 2.5) });
  expect(json).toEqual({ position: { blockIndex: 1, offsetInBlock: 2.5 } });
  expect(JSON.stringify(at(1, 2.5))).toBe('{"blockIndex":1,"offsetInBlock":2.5}');
  const read = deserialize(holder, json) as { position: TickPosition };
  // The call itself needs a `TickPosition`, as a plain record has no such method.
  expect(read.position.isEqualTo(at(1, 2.5))).toBe(true);
});
