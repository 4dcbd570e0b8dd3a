/*
 * Checks how numbers become text for scales, single readings and file sizes, and how minus signs
 * are replaced at the end. Scale labels take two calls: `scaleNumbers` first divides out a common
 * power of ten, then `formatNumbersForLabel` gives the results equal decimals.
 */
import { expect, test } from 'vitest';
import {
  formatNumbersForLabel,
  numberOrIntegerToNiceString,
  numberToNiceString,
  scaleNumbers,
  withMinusSign,
} from './format';
import { niceFileSize } from './nice-file-size';
import { roundToOrderOfMagnitude, snapToResolution } from './rounding';

// The logarithm of 20000 is about 4.3, rounded up to 5, which reaches the threshold and gives "x
// e4"; 10000 stays at 4 and is written out.
test.each<[numbers: number[], suffix: string, labels: string]>([
  [[], '', ''],
  [[0, 0.5, 1, 1.5], '', '0.0 0.5 1.0 1.5'],
  [[100, 50, 0, -50], '', '100 50 0 -50'],
  [[0.25, 0.5, 0.75], '', '0.25 0.50 0.75'],
  [[10000, 5000, 0], '', '10000 5000 0'],
  [[20000, 10000, 0, -10000], 'x e4', '2 1 0 -1'],
  [[120000, 60000, 0], 'x e5', '1.2 0.6 0.0'],
  [[0.0002, 0.0001, 0], '', '0.0002 0.0001 0.0000'],
  [[0.00002, 0.00001, 0], 'x e-4', '0.2 0.1 0.0'],
  [[0.1, -5.5e-17, -0.1], '', '0.1 0.0 -0.1'],
  [[Number.NaN, 20000, Number.POSITIVE_INFINITY], 'x e4', ' 2 '],
])('scale of %j', (numbers, suffix, labels) => {
  const { scaleSuffix, scaledNums } = scaleNumbers(numbers);
  expect(scaleSuffix).toBe(suffix);
  expect(formatNumbersForLabel(scaledNums).join(' ')).toBe(labels);
});

// Both round to 1 at five decimals but are off by at least 1e-6, far more than the tolerance.
test('a scale whose numbers need more than five decimals has no labels', () => {
  expect(formatNumbersForLabel([1.000001, 1.000002])).toEqual(['', '']);
});

// Decimals are counted before rounding: 999.96 has three whole digits, so it keeps one decimal and
// becomes "1000.0".
test.each([
  [1.5, 4, '1.500'],
  [123.456, 4, '123.5'],
  [999.96, 4, '1000.0'],
  [999.5, 2, '1000'],
  [12346, 4, '1.235e+4'],
  [0.0005, 4, '5.000e-4'],
  [0.00001, 4, '0.0'],
  [0.5, undefined, '0.5000000'],
  [-0.001000001, undefined, '-0.001000001'],
])('%d with %s significant digits', (value, precision, text) => {
  expect(numberToNiceString(value, precision)).toBe(text);
});

test('whole numbers stay whole where asked for', () => {
  expect([12346, 3, 0, 1.5].map(value => numberOrIntegerToNiceString(value, 4))).toEqual(['12346', '3', '0', '1.500']);
});

// In floating point 1.005 * 100 is just below 100.5, so plainly multiplying and rounding would
// give 1.
test('rounding', () => {
  expect(roundToOrderOfMagnitude(1.005, -2)).toBe(1.01);
  expect(roundToOrderOfMagnitude(1234, 2)).toBe(1200);
  expect(roundToOrderOfMagnitude(0.12345, -3)).toBe(0.123);
  expect([snapToResolution(7, 5), snapToResolution(7.5, 5), snapToResolution(0.37, 0.25)]).toEqual([5, 10, 0.25]);
});

test.each([
  [0, '0 bytes'],
  [999, '999 bytes'],
  [1536, '1.54kB'],
  [999999, '1000.00kB'],
  [1048576, '1.05MB'],
  [2.5e9, '2.50GB'],
  [1e15, '1000000000000000'],
])('a file of %d bytes', (bytes, text) => expect(niceFileSize(bytes)).toBe(text));

// Both patterns are anchored at the start, so a hyphen inside other text stays.
test.each([
  ['-1.5', '−1.5'],
  ['Δ -1.5e-4 V', 'Δ −1.5e−4 V'],
  ['3.196e-4', '3.196e−4'],
  ['x e-4', 'x e−4'],
  ['pre-test 2e-4', 'pre-test 2e-4'],
])('the minus signs of %j', (text, shown) => expect(withMinusSign(text)).toBe(shown));
