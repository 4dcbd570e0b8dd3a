/*
 * Checks lookups in one tree of length 100, which the tests share; the last one takes out again
 * what it inserts.
 */
import { expect, test } from 'vitest';
import { BinaryRangeTree } from './binary-range-tree';

const tree = new BinaryRangeTree<string>(100);
const entry = (text: string) => {
  const [start = 0, end = 0] = text.split('-').map(Number);
  return { start, end, data: text };
};
// '7-7' is empty and '90-101' leaves the world, so insert ignores both.
for (const text of ['0-100', '10-20', '20-30', '49-51', '50-60', '0-1', '99-100', '7-7', '90-101']) {
  tree.insert(entry(text));
}

// Starts count and ends do not: at 20, '20-30' is found but '10-20' is not.
test.each([
  [0, ['0-100', '0-1']],
  [1, ['0-100']],
  [10, ['0-100', '10-20']],
  [20, ['0-100', '20-30']],
  [50, ['0-100', '49-51', '50-60']],
  [99.5, ['0-100', '99-100']],
  [100, []],
])('at %d', (position, found) => {
  expect(tree.find(position)).toEqual(found);
});

test('over a range nothing is missing, and little is too much', () => {
  expect(tree.findInRange({ start: 15, end: 25 })).toEqual(expect.arrayContaining(['10-20', '20-30', '0-100']));
  expect(tree.findInRange({ start: 70, end: 80 })).not.toContain('10-20');
});

test('what was taken out is not found again', () => {
  tree.insert(entry('33-34'));
  // A new entry object will do, since remove compares the data, here equal strings.
  tree.remove(entry('33-34'));
  expect(tree.find(33)).toEqual(['0-100']);
});
