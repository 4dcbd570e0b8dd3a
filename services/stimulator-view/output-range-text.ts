/** Output ranges as users read them, and as the inputs that read an output back name theirs. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { OutputRange } from 'engine/protocol/types';
import { roundToOrderOfMagnitude } from 'libs/utility/rounding';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { rangeIncludesSecondary } from './util/stimulator-types-and-utilities';

/**
 * Bounds and resolution come in without prefix, and unit and scale belong together: the prefix
 * that divides a bound is the one written before its unit. A prefix without a known value counts
 * as 1.
 */
function scaling(prefix: UnitPrefix, resolution: number, units: string) {
  const factor = kUnitPrefixes.getPrefixValueForEnum(prefix) ?? 1;
  // The decimal place of the step's first digit, in display units. A resolution of 0.001 V without
  // prefix gives -3, so bounds are rounded to thousandths.
  const order = Math.floor(Math.log10(resolution / factor));
  return {
    unit: `${kUnitPrefixes.getPrefixNameForEnum(prefix) ?? ''}${units}`,
    scale: (bound: number) => roundToOrderOfMagnitude(bound / factor, order),
  };
}

/** "±10 V", "0 → 5 V" */
export function outputRangeToString({ min, max, suggestedPrefix, resolution, units }: OutputRange): string {
  const { unit, scale } = scaling(suggestedPrefix, resolution, units);
  // Signs are left out of the comparison: -10 and 10 become ±10, while 0 and 5 are both written.
  const isSymmetric = Math.abs(max) === Math.abs(min);
  return isSymmetric ? `±${scale(max)} ${unit}` : `${scale(min)} → ${scale(max)} ${unit}`;
}

/** "10 V", and the same of the second range where there is one. */
export function outputRangeToInputRangeText(range: OutputRange): { primary: string; secondary?: string } {
  const { max, suggestedPrefix, resolution, units } = range;
  const textOf = (bound: number, prefix: UnitPrefix, step: number, name: string) => {
    const { unit, scale } = scaling(prefix, step, name);
    return `${scale(bound)} ${unit}`;
  };
  const primary = textOf(max, suggestedPrefix, resolution, units);
  if (!rangeIncludesSecondary(range)) return { primary };
  // Absent fields fall back one by one. The second range then borrows the first one's prefix, and
  // a step of 1 means whole units before the prefix.
  const {
    secondaryMax = 0,
    secondarySuggestedPrefix = suggestedPrefix,
    secondaryResolution = 1,
    secondaryUnits = '',
  } = range;
  return { primary, secondary: textOf(secondaryMax, secondarySuggestedPrefix, secondaryResolution, secondaryUnits) };
}
