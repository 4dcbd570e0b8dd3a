/** How a number field reads what was typed, and how it says what is wrong with it. */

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

/** The empty text is no value, which is no error. What follows a number is ignored. */
export function readNumber(
  text: string,
  { numberType = 'decimal', range, suffix }: NumberFormat,
): { value?: number; error?: string } {
  if (text === '') return {};
  const digits = stripSuffix(text, suffix);
  const value = numberType === 'decimal' ? Number.parseFloat(digits) : Number.parseInt(digits, 10);
  if (!Number.isFinite(value)) return { error: 'Not a valid number' };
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
