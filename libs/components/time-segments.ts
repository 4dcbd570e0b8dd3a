/** A duration as hours, minutes, seconds and milliseconds whose digits are edited one by one. As a text it is "-00:01:30:500". */

export type TimeUnit = 'h' | 'm' | 's' | 'ms';

interface SegmentKind {
  timeUnit: TimeUnit;
  /** Hours take more when they have to. */
  maxDigits: number;
  unitInMs: number;
}

export const SEGMENTS: readonly SegmentKind[] = [
  { timeUnit: 'h', maxDigits: 2, unitInMs: 3_600_000 },
  { timeUnit: 'm', maxDigits: 2, unitInMs: 60_000 },
  { timeUnit: 's', maxDigits: 2, unitInMs: 1000 },
  { timeUnit: 'ms', maxDigits: 3, unitInMs: 1 },
];

export interface Segment {
  timeUnit: TimeUnit;
  /** Decimal digits, the most significant first. */
  value: string;
}

/** A digit, counted from the right within its segment. */
export interface DigitPlace {
  timeUnit: TimeUnit;
  index: number;
}

export function segmentsFromSeconds(seconds: number): Segment[] {
  let rest = Math.round(Math.abs(seconds) * 1000);
  return SEGMENTS.map(({ timeUnit, maxDigits, unitInMs }) => {
    const count = Math.floor(rest / unitInMs);
    rest -= count * unitInMs;
    return { timeUnit, value: String(count).padStart(maxDigits, '0') };
  });
}

export const textFromSegments = (segments: readonly Segment[], isNegative: boolean): string =>
  (isNegative ? '-' : '') + segments.map(({ value }) => value).join(':');

export const segmentsFromText = (text: string): Segment[] =>
  text
    .replace('-', '')
    .split(':')
    .map((value, index) => ({ timeUnit: SEGMENTS[index].timeUnit, value }));

export function secondsFromSegments(segments: readonly Segment[], isNegative: boolean): number {
  const ms = segments.reduce((sum, { value }, i) => sum + Number(value) * SEGMENTS[i].unitInMs, 0);
  return isNegative && ms > 0 ? -ms / 1000 : ms / 1000;
}

const numberIndexToStringIndex = (text: string, index: number): number => text.length - 1 - index;

export const secondsFromText = (text: string): number =>
  secondsFromSegments(segmentsFromText(text), text.startsWith('-'));

/** The index is counted from the right; a longer replacement writes over what follows. */
export function replaceDigitInNumber(digits: string, index: number, replacement: string): string {
  const at = numberIndexToStringIndex(digits, index);
  return digits.slice(0, at) + replacement + digits.slice(at + replacement.length);
}

export const digitAt = (segments: readonly Segment[], { timeUnit, index }: DigitPlace): number => {
  const value = segments.find(segment => segment.timeUnit === timeUnit)?.value ?? '';
  return Number(value[numberIndexToStringIndex(value, index)]);
};

export const withDigit = (segments: readonly Segment[], { timeUnit, index }: DigitPlace, digit: number): Segment[] =>
  segments.map(segment =>
    segment.timeUnit === timeUnit
      ? { ...segment, value: replaceDigitInNumber(segment.value, index, String(digit)) }
      : segment,
  );

/** Every place in reading order. */
export const placesOf = (segments: readonly Segment[]): DigitPlace[] =>
  segments.flatMap(({ timeUnit, value }) =>
    [...value].map((_, at) => ({ timeUnit, index: numberIndexToStringIndex(value, at) })),
  );

/** The next place to the left or right; the same one at either end. */
export function neighbourOf(segments: readonly Segment[], place: DigitPlace, step: -1 | 1): DigitPlace {
  const places = placesOf(segments);
  const at = places.findIndex(({ timeUnit, index }) => timeUnit === place.timeUnit && index === place.index);
  return places[at + step] ?? place;
}
