/** Units as the engine writes them, and as columns show them. */
import { UnitPrefix } from 'engine/protocol/enums';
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

const { kPico, kNano, kMicro, kMilli, kNoPrefix, kKilo } = UnitPrefix;
const kCommonPrefixes = [kKilo, kNoPrefix, kMilli, kMicro, kNano, kPico];
/** Also at the head of others, as in "V/s". */
const kUnitsWithPrefix = /^(V|A|Hz|Pa|N|g|L|m|s|S|W|J|Ω)(?=$|[·/])/;

/** In which a value in plain units is best read: at least 1 where there is such a prefix. None for units that take none. */
export function choosePrefix(plainUnit: string, value: number): UnitPrefix {
  if (value === 0 || !kUnitsWithPrefix.test(plainUnit)) return kNoPrefix;
  const prefixes = plainUnit === 's' ? kCommonPrefixes.slice(1) : kCommonPrefixes;
  return prefixes.find(prefix => Math.abs(value) * scaleUnitsToPrefixedUnits(prefix) >= 1) ?? kPico;
}

/** The smaller one of a tie. `kNoPrefix` and `kUnity` are the same; undefined ones do not count, unless there is no other. */
export function mostFrequentPrefix(prefixes: readonly UnitPrefix[]): UnitPrefix {
  const counts = new Array<number>(UnitPrefix.kNumUnitPrefixes).fill(0);
  for (const prefix of prefixes) {
    if (prefix === UnitPrefix.kUndefinedPrefix) continue;
    const counted = prefix === kNoPrefix ? UnitPrefix.kUnity : prefix;
    counts[counted] = (counts[counted] ?? 0) + 1;
  }
  const most = Math.max(...counts);
  return most === 0 ? UnitPrefix.kUndefinedPrefix : counts.indexOf(most);
}

/** While nothing is known of them, nothing stands in their place. */
export const shownUnits = (units: string): string => (units === 'undefined' ? '' : units);

/**
 * Halves go up, whether they are stored a little below, as 0.0065 is, or a calculation has left them a little beside. Zero has no
 * sign, also one that came of rounding.
 */
export function formatNumberForTable(value: number, decimalPlaces: number): string {
  const inexactness = Math.min(Math.abs(value) * 1e-12, 10 ** -(decimalPlaces + 3));
  return (value + Math.sign(value) * inexactness).toFixed(decimalPlaces).replace(/^-(?=[0.]+$)/, '');
}
