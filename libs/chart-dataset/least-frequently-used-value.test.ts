/*
 * Checks that leastFrequentlyUsedValue picks the lowest free number, or the lowest of the least
 * used ones.
 */
import { expect, test } from 'vitest';
import { leastFrequentlyUsedValue } from './least-frequently-used-value';

// With 0 used twice and 1 to 7 once, the lowest count first occurs at 1.
test.each([
  { used: [], upTo: 7, gives: 0 },
  { used: [-1, -1], upTo: 7, gives: 0 },
  { used: [0, 1, 2], upTo: 7, gives: 3 },
  { used: [0, 2], upTo: 7, gives: 1 },
  { used: [0, 1, 2, 3, 4, 5, 6, 7], upTo: 7, gives: 0 },
  { used: [0, 0, 1, 2, 3, 4, 5, 6, 7], upTo: 7, gives: 1 },
  { used: [0, 1, 3, 4, 5, 6, 7], upTo: 7, gives: 2 },
  { used: [0, 1, 2, 3, 4, 5, 6, 7, 8, 9], upTo: 5, gives: 0 },
])('of $used up to $upTo it is $gives', ({ used, upTo, gives }) => {
  expect(leastFrequentlyUsedValue(used, upTo)).toBe(gives);
});
