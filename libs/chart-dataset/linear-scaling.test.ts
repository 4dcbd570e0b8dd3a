/*
 * Checks how LinearScaling converts between value ranges and factor and offset, and which ranges
 * it refuses.
 */
import { expect, it } from 'vitest';
import { LinearScaling, transformsAreEqual } from './linear-scaling';

const kDefault = { min: -10, max: 30 };

it('shows the range that it was made for, and can be turned round', () => {
  const wanted = { min: 5, max: 15 };
  const scaling = LinearScaling.fromUnitsRange(wanted, kDefault).unwrap();
  // The default range spans 40 around 10 and the wanted one 10 around 10, so the factor is 10/40
  // and the offset 0.
  expect(scaling).toEqual(new LinearScaling(0.25, 0));
  expect(scaling.scaleDefaultRange(kDefault)).toEqual(wanted);
  const lower = LinearScaling.scalingFromRelativeRange({ min: 0, max: 0.5 });
  expect(lower.scaleDefaultRangeEx({ ...kDefault, scaleToUnits: 1e-3 })).toEqual({
    min: -10,
    max: 10,
    scaleToUnits: 1e-3,
  });
  expect(lower.invScaleDefaultRange({ min: -10, max: 10 })).toEqual(kDefault);
  // Exact comparison works here because 0.5, -0.25 and their inverses, 2 and 0.5, have exact
  // binary forms.
  expect(transformsAreEqual(lower.appliedAfter(lower.inversed()), LinearScaling.identity)).toBe(true);
});

it('refuses ranges that nothing can be shown in', () => {
  expect(LinearScaling.fromSymmetricRange({ min: -0.25, max: 0.75 }).unwrap()).toEqual(new LinearScaling(1, 0.25));
  expect(LinearScaling.fromSymmetricRange({ min: 1, max: 1 }).isError).toBe(true);
  expect(LinearScaling.fromSymmetricRange({ min: Number.NaN, max: 1 }).isError).toBe(true);
  // A default range without height makes the division by its span infinite, which is refused.
  expect(LinearScaling.fromUnitsRange(kDefault, { min: 1, max: 1 }).isError).toBe(true);
});
