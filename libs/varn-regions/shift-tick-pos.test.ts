/*
 * Checks where a region ends up once a range of ticks is deleted, with each case written as one
 * line of text. The texts are parsed into ends, shifted, and written out again for the comparison,
 * so a failure reads like the table. Positions are those before the deletion in the first two
 * columns, and those after it in the last.
 */
import { makeTickPosition } from 'libs/chart-dataset/types';
import { expect, test } from 'vitest';
import { shiftRegion } from './shift-tick-pos';

const parse = (text: string) => {
  const [left, right] = text
    .split(' to ')
    .map(place => makeTickPosition(...(place.split(':').map(Number) as [number])));
  return { leftTickPos: left!, rightTickPos: right! };
};

/** Three blocks of 100 ticks. */
test.each([
  // Inside one block, which is split.
  ['1:20 to 1:50', '1:10 to 1:40', '1:10 to 1:20'],
  ['1:20 to 1:50', '1:30 to 1:70', '2:0 to 2:20'],
  ['1:20 to 1:50', '1:25 to 1:45', undefined],
  ['1:20 to 1:50', '2:5 to 2:60', '3:5 to 3:60'],
  ['1:20 to 1:50', '1:10 to 1:20', '1:10 to 1:20'],
  ['1:20 to 1:50', '1:10 to 1:80', '1:10 to 2:30'],
  ['1:20 to 1:50', '1:50 to 1:80', '2:0 to 2:30'],
  ['1:20 to 1:50', '1:19 to 1:40', '1:19 to 1:20'],
  ['1:20 to 1:50', '0:5 to 0:60', '0:5 to 0:60'],
  // Whole blocks
  ['0:0 to 0:100', '0:10 to 0:40', undefined],
  ['0:0 to 0:100', '0:10 to 1:40', '0:0 to 0:40'],
  ['1:0 to 1:100', '1:10 to 1:40', undefined],
  ['1:0 to 1:100', '0:40 to 1:100', '0:40 to 0:100'],
  ['1:0 to 1:100', '2:10 to 2:40', '1:10 to 1:40'],
  ['2:0 to 2:100', '1:90 to 2:50', '1:90 to 1:100'],
  // Parts of several
  ['0:50 to 2:99', '1:10 to 2:100', '1:0 to 1:1'],
  ['0:50 to 2:100', '0:60 to 2:100', undefined],
  ['0:50 to 2:100', '0:10 to 2:100', '0:10 to 0:50'],
  ['0:100 to 1:50', '0:100 to 1:50', undefined],
  ['0:100 to 1:50', '0:10 to 0:100', '0:10 to 0:100'],
  ['1:0 to 1:50', '0:100 to 1:50', undefined],
  ['0:0 to 2:100', '0:0 to 2:100', undefined],
])('without %s, the region %s is %s', (deleted, region, expected) => {
  // Without 1:20 to 1:50, the region 1:10 to 1:80 becomes 1:10 to 2:30: the cut splits block 1,
  // and 80 - 50 = 30.
  const moved = shiftRegion(parse(region), [100, 100, 100], parse(deleted));
  // A region without data left stays undefined, as in the table.
  const text = moved && [moved.left, moved.right].map(at => `${at.blockIndex}:${at.offsetInBlock}`).join(' to ');
  expect(text).toBe(expected);
});
