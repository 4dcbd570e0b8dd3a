/** How numbers that people type are read, and how a field says what is wrong with one. */
import { hasDecimalComma } from 'libs/utility/decimal-comma';

export interface NumberRange {
  /** Both bounds are allowed values. */
  rangeMin?: number;
  rangeMax?: number;
}

export interface NumberFormat {
  /** Anything but "decimal" reads whole numbers. */
  numberType?: 'decimal' | 'integer';
  range?: NumberRange;
  /** A unit after the number, with its blank. */
  suffix?: string;
  /** The number's unit where that stands beside the field. */
  unit?: string | undefined;
}

export const stripSuffix = (text: string, suffix?: string): string =>
  suffix && text.endsWith(suffix) ? text.slice(0, -suffix.length) : text;

export const appendSuffix = (text: string, suffix = ''): string => text && stripSuffix(text, suffix) + suffix;

const kNumberFirst = /^\s*([-+−]?(?:\d+[.,]?\d*|[.,]\d+)(?:e[-+]?\d+)?)(.*)$/is;

/**
 * The number with which a text begins, as people write it: "1,5" is 1.5. Not a number without one, and where another could be meant,
 * as by "1 000", "1 h 30 min", and "1,234" in a language that groups digits so.
 */
export function typedNumber(text: string, groupsByComma = !hasDecimalComma()): number {
  const [, number = '', rest = ''] = kNumberFirst.exec(text) ?? [];
  const mayHaveGroups = /^\D?[1-9]\d{0,2},\d{3}$/.test(number);
  const hasFurtherNumber = /(?<![\p{L}\d])\d/u.test(rest);
  if (!number || (groupsByComma && mayHaveGroups) || hasFurtherNumber) return Number.NaN;
  const value = Number(number.replace(',', '.').replace('−', '-'));
  return Number.isFinite(value) ? value : Number.NaN;
}

/** What stands behind the number of a text, as a field in this unit reads it. */
export function readUnit(text: string, unit = ''): 'none' | 'own' | 'own with another prefix' | 'other' {
  const rest = kNumberFirst.exec(text)?.[2]?.trim() ?? '';
  if (rest === '') return 'none';
  if (rest === unit.trim()) return 'own';
  const pairs = readingsOf(unit).flatMap(own => readingsOf(rest).map(typed => ({ own, typed })));
  const sameUnits = pairs.filter(({ own, typed }) => own.base === typed.base);
  if (sameUnits.length === 0) return 'other';
  return sameUnits.some(({ own, typed }) => own.prefix === typed.prefix) ? 'own' : 'own with another prefix';
}

const kTimes: [RegExp, string][] = [
  [/^(s|secs?|seconds?)$/i, ''],
  [/^(m|mins?|minutes?)$/i, 'min'],
  [/^(h|hrs?|hours?)$/i, 'h'],
  [/^(d|days?)$/i, 'd'],
];

/** "mV" may be millivolts, or a unit of that name; "m" minutes or metres. Capitals count in prefixes alone: many write "hz". */
function readingsOf(unit: string): { prefix: string; base: string }[] {
  const name = unit.trim().replace(/[µμ]/g, 'u');
  const [first = '', rest] = [name.slice(0, 1), name.slice(1)];
  const readings = [{ prefix: '', base: /^m/i.test(name) ? first + rest.toLowerCase() : name.toLowerCase() }];
  if (/^[pnumcdhkMGT]./.test(name)) readings.push({ prefix: first, base: rest.toLowerCase() });
  const [, time] = kTimes.find(([words]) => words.test(name)) ?? [];
  if (time !== undefined) readings.push({ prefix: time, base: 's' });
  return readings;
}

/** Of what stands in a field: 0.3 less 0.1 is to be 0.2. */
export const addStep = (text: string, step: number): number => Number((typedNumber(text) + step).toPrecision(12));

/** The empty text is no value, which is no error. What follows a number is ignored, but for the number's own unit with another prefix. */
export function readNumber(
  text: string,
  { numberType = 'decimal', range, suffix, unit = suffix }: NumberFormat,
): { value?: number; error?: string } {
  if (text === '') return {};
  const number = typedNumber(stripSuffix(text, suffix));
  const value = numberType === 'decimal' ? number : Math.trunc(number);
  if (Number.isNaN(value)) return { error: 'Not a valid number' };
  if (unit && readUnit(text, unit) === 'own with another prefix') return { error: `Enter a number in ${unit.trim()}` };
  const error = range && describeOutside(value, range);
  return error ? { error } : { value };
}

function describeOutside(value: number, { rangeMin, rangeMax }: NumberRange): string | undefined {
  const isBelow = rangeMin !== undefined && value < rangeMin;
  const isAbove = rangeMax !== undefined && value > rangeMax;
  if (!isBelow && !isAbove) return undefined;
  if (rangeMin === undefined) return `Must be ${rangeMax} or less`;
  if (rangeMax === undefined) return `Must be ${rangeMin} or greater`;
  return `Must be between ${rangeMin} and ${rangeMax}`;
}
