/** How numbers that people type are read, and how a field says what is wrong with one. */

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
}

export const stripSuffix = (text: string, suffix?: string): string =>
  suffix && text.endsWith(suffix) ? text.slice(0, -suffix.length) : text;

export const appendSuffix = (text: string, suffix = ''): string => text && stripSuffix(text, suffix) + suffix;

/**
 * The number with which a text begins, as people write it: "1,5" is 1.5. Not a number without one, and where another could be meant,
 * as by "1,234", "1 000" and "1 h 30 min".
 */
export function typedNumber(text: string): number {
  const [, number = '', rest = ''] = /^\s*([-+−]?(?:\d+[.,]?\d*|[.,]\d+)(?:e[-+]?\d+)?)(.*)$/is.exec(text) ?? [];
  const mayHaveGroups = /^\D?[1-9]\d{0,2},\d{3}$/.test(number);
  const hasFurtherNumber = /(?<![\p{L}\d])\d/u.test(rest);
  if (!number || mayHaveGroups || hasFurtherNumber) return Number.NaN;
  const value = Number(number.replace(',', '.').replace('−', '-'));
  return Number.isFinite(value) ? value : Number.NaN;
}

/** Of what stands in a field: 0.3 less 0.1 is to be 0.2. */
export const addStep = (text: string, step: number): number => Number((typedNumber(text) + step).toPrecision(12));

/** The empty text is no value, which is no error. What follows a number is ignored. */
export function readNumber(
  text: string,
  { numberType = 'decimal', range, suffix }: NumberFormat,
): { value?: number; error?: string } {
  if (text === '') return {};
  const number = typedNumber(stripSuffix(text, suffix));
  const value = numberType === 'decimal' ? number : Math.trunc(number);
  if (Number.isNaN(value)) return { error: 'Not a valid number' };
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
