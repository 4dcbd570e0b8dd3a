/** Numbers as texts: the labels of a scale, and single values with a given number of significant digits. */

/** Most decimal places of a scale's label. */
export const kMaxDP = 5;
/** The power of ten from which the labels of a scale share an exponent. */
export const kScalingThreshold = 5;
/** Significant digits of a single value. */
export const MAX_PRECISION_READOUTS = 7;

const kLabelScale = 10 ** kMaxDP;
/** Two numbers this close are the same label. */
const kSameLabel = 10 ** -(kMaxDP + 6);

export interface ScaledNumbers {
  /** "x e4", or empty. */
  scaleSuffix: string;
  scaledNums: readonly number[];
}

/**
 * The labels of one scale, all with the same number of decimals. A number that needs more than `kMaxDP` of them gets an
 * empty label, so that no two ticks carry the same one.
 */
export function formatNumbersForLabel(numbers: readonly number[]): string[] {
  const rounded = numbers.map(value => Math.round(value * kLabelScale) / kLabelScale);
  let places = 0;
  for (const value of rounded) places = Math.max(places, decimalPlaces(value));
  return numbers.map((value, i) => (Math.abs(value - rounded[i]) < kSameLabel ? rounded[i].toFixed(places) : ''));
}

function decimalPlaces(value: number): number {
  if (Number.isInteger(value)) return 0;
  const text = String(value);
  const point = text.indexOf('.');
  return point < 0 ? 0 : Math.min(text.length - point - 1, kMaxDP);
}

/** Divides very large and very small numbers by a common power of ten, which the suffix names. */
export function scaleNumbers(numbers: readonly number[]): ScaledNumbers {
  let largest = 0;
  for (const value of numbers) if (Number.isFinite(value)) largest = Math.max(largest, Math.abs(value));

  let power = 0;
  for (const value of numbers) {
    // A tick at zero may carry a rounding error, which must not set the scale's exponent.
    const own = Math.abs(value) > largest * 1e-12 ? powerOf(value) : 0;
    if (Math.abs(own) >= Math.abs(power)) power = own;
  }
  if (Math.abs(power) < kScalingThreshold) return { scaleSuffix: '', scaledNums: numbers };

  const exponent = power - Math.sign(power);
  const divisor = 10 ** Math.abs(exponent);
  return {
    scaleSuffix: `x e${exponent}`,
    scaledNums: numbers.map(value => (exponent > 0 ? value / divisor : value * divisor)),
  };
}

function powerOf(value: number): number {
  if (value === 0 || !Number.isFinite(value)) return 0;
  const power = Math.log10(Math.abs(value));
  return power < 0 ? Math.floor(power) : Math.ceil(power);
}

/** `precision` significant digits, with an exponent from 1000 on and below 0.001. */
export function numberToNiceString(value: number, precision = MAX_PRECISION_READOUTS): string {
  const magnitude = Math.abs(value);
  if (magnitude < 1 / 10 ** precision) return '0.0';
  if (magnitude >= 1000 || magnitude < 0.001) return value.toExponential(precision - 1);
  const integerDigits = Math.floor(Math.log10(magnitude)) + 1;
  return value.toFixed(Math.max(0, precision - integerDigits));
}

export const numberOrIntegerToNiceString = (value: number, precision = MAX_PRECISION_READOUTS): string =>
  Number.isInteger(value) ? String(value) : numberToNiceString(value, precision);

/** Of a number, or of the power of ten beside a scale. For the eye; files keep the hyphen, which other programs can read. */
export const withMinusSign = (text: string): string =>
  text.replace(/^(Δ\s)?-/, '$1−').replace(/^((?:Δ\s)?−?[\d.]+e|x e)-/, '$1−');
