import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { Some } from 'libs/utility/maybe';
import { expect, it } from 'vitest';
import { getShownRange, getUnitOfNumbers } from './scale-values';

const scaleOf = (factor: number, unit = 'V', height = 201) => ({
  height,
  transform: new LinearScaling(factor, 0),
  getDefaultRange: () => Some({ min: -1, max: 1, scaleToUnits: 1 }),
  getUnitName: () => unit,
});

it.each<[what: string, ...scale: Parameters<typeof scaleOf>, isShort: boolean, text: string]>([
  ['alone as long as numbers are written out', 100, 'V', 201, false, 'V'],
  ['with the power of ten of large ones', 1e6, 'V', 201, false, 'x e5 V'],
  ['and of small ones', 1e-6, 'V', 201, false, 'x e−6 V'],
  ['of those that stand closer in a low lane', 1e5, 'V', 40, true, 'x e4 V'],
  ['but without one where units are mixed', 1e6, 'mixed units', 201, false, 'mixed units'],
])('the unit stands beside the scale %s', (_what, factor, unit, height, isShort, text) => {
  expect(getUnitOfNumbers(scaleOf(factor, unit, height), 0, isShort)).toBe(text);
});

it('a lane with mixed units shows no values', () => {
  expect([getShownRange(scaleOf(2), 0), getShownRange(scaleOf(2, 'mixed units'), 0)]).toEqual([
    { min: -2, max: 2 },
    undefined,
  ]);
});
