/** Units as the engine writes them, and as columns show them. */
import type { UnitPrefix } from 'engine/protocol/enums';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';

/** Units of a difference: "Δ(mV)". */
export const isUnitsDelta = (units: string): boolean => units.includes('Δ');
export const stripUnitsDelta = (units: string): string => (isUnitsDelta(units) ? units.slice(2, -1) : units);

export const stripUnitsPrefix = (units: string, prefix: UnitPrefix): string =>
  units.slice(kUnitPrefixes.getPrefixNameForEnum(prefix)?.length ?? 0);

/** 1000 for milli. */
export const scaleUnitsToPrefixedUnits = (prefix: UnitPrefix): number =>
  1 / (kUnitPrefixes.getPrefixValueForEnum(prefix) ?? 1);
export const unprefixedToPrefixedUnitsName = (unitsName: string, prefix: UnitPrefix): string =>
  (kUnitPrefixes.getPrefixNameForEnum(prefix) ?? '') + unitsName;

/** While nothing is known of them, nothing stands in their place. */
export const shownUnits = (units: string): string => (units === 'undefined' ? '' : units);

/** Zero has no sign, also one that came of rounding. */
export const formatNumberForTable = (value: number, decimalPlaces: number): string =>
  value.toFixed(decimalPlaces).replace(/^-(?=[0.]+$)/, '');
