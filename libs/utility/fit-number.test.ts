/*
 * Traces numbers through `fitNumber`, once with ample room and once with little.
 */
import { expect, test } from 'vitest';
import { fitNumber } from './fit-number';

test.each([
  ['0.085', '0.085'],
  ['-47328969.252', '-47328969.3'],
  ['Δ\u00a0-473289.2519', 'Δ\u00a0-473289.25'],
  ['1234567890123.000', '1.23457e+12'],
  ['-98765432109876', '-9.8765e+13'],
  ['12345678.901 (mV/s)²', '1e+7 (mV/s)²'],
  ['Release of the handle', 'Release of the handle'],
])('%s is written as %s where eleven digits have room', (text, shown) => {
  expect(fitNumber(text, 11)).toBe(shown);
});

// Points and hyphens count 0.6, so "-3.5e-4" measures exactly 5.8, while "-0.0003" would need 6.2.
test.each([
  ['-0.007867', '-0.008'],
  ['-0.0003471', '-3.5e-4'],
  ['7.867e-4', '7.9e-4'],
  ['1.235e+3', '1235'],
  ['-2.345e+12', '-2e+12'],
])('%s is written as %s where fewer than six digits have room', (text, shown) => {
  expect(fitNumber(text, 5.8)).toBe(shown);
});
