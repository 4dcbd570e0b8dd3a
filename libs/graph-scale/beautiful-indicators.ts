/**
 * Where the marks of a scale stand and what they say. Major marks carry a label and fall on round values: 1, 2 and 5 times a
 * power of ten, and for times of ten seconds and more 5, 10, 15, 30 and 60 times a power of sixty. Minor marks lie between
 * them. A scale without length or range has no marks.
 */
import { scaleNumbers } from 'libs/utility/format';
import { formatTimeForString, type TimeType } from 'libs/utility/time';
import {
  kBase10NiceDeltas,
  kGraphScaleNumberHeight,
  kGraphScaleNumberHeightForShortChannels,
  kMaxTimeDecimalPlaces,
  kTimeNiceDeltas,
  MAJOR_INDICATOR_BUFFER_RATIO,
  MAX_MAJOR_INDICATORS,
  MIN_NUMBER_OF_LABELS,
} from './graph-scale-constants';

/** Plain numbers, seconds since 1970 shown as a time of day, or seconds shown as a clock counts them. */
export type ScaleType = 'number' | TimeType;
/** Vertical scales begin with their high end, horizontal ones with their low end. */
export type ScaleOrientation = 'vertical' | 'horizontal';

/** Distances between neighbouring marks, in the units of the scale. */
export interface IndicatorDeltas {
  major: number;
  /** 0 where only major marks fit. */
  minor: number;
}

export interface IndicatorLabel {
  /** In the units of the scale. */
  value: number;
  label: string;
  /** In pixels along the scale. */
  position: number;
}

type SpacingTransform = 'current' | 'bigger' | 'smaller';

/** A label takes its own room and as much beside it. */
const kRoomPerLabel = 2.01;
/** Shorter times are counted like numbers. */
const kLeastTimeInBase60 = 10;
/** More than any scale has room for. */
const kMostMarks = 1000;
/** By how many steps of the round values the marks of each kind lie from a given one. */
const kShifts: Record<SpacingTransform, readonly [major: number, minor: number]> = {
  current: [0, -2],
  bigger: [1, -1],
  smaller: [-1, -3],
};

const getNiceDeltas = (type: ScaleType) =>
  type === 'number' ? { deltas: kBase10NiceDeltas, base: 10 } : { deltas: kTimeNiceDeltas, base: 60 };

/** A value that is none of the listed ones counts as a multiple of the last. */
function shiftNiceDelta(delta: number, shift: number, type: ScaleType): number {
  const { deltas, base } = getNiceDeltas(type);
  const count = deltas.length;
  const found = deltas.indexOf(delta);
  const multiplier = found < 0 ? delta / deltas[count - 1] : 1;
  const index = (found < 0 ? count - 1 : found) + shift;
  const wrapped = (index + count) % count;
  if (index < 0) return (deltas[wrapped] * multiplier) / base;
  return deltas[wrapped] * multiplier * (index < count ? 1 : base);
}

function shiftDeltas(delta: number, transform: SpacingTransform, type: ScaleType): IndicatorDeltas {
  const [major, minor] = kShifts[transform];
  return {
    major: major === 0 ? delta : shiftNiceDelta(delta, major, type),
    minor: shiftNiceDelta(delta, minor, type),
  };
}

function getAllowedSpacing(spacing: number, transform: SpacingTransform, type: ScaleType): IndicatorDeltas {
  const countedAs = spacing < kLeastTimeInBase60 ? 'number' : type;
  const { deltas, base } = getNiceDeltas(countedAs);
  const power = toTenDigits(base ** Math.floor(Math.log(spacing) / Math.log(base)));
  const scaled = spacing / power;
  const nearest = deltas.find(delta => delta > scaled) ?? scaled;
  const { major, minor } = shiftDeltas(nearest, transform, countedAs);
  return { major: toTenDigits(major * power), minor: toTenDigits(minor * power) };
}

/** Powers and products of round values are round again. */
const toTenDigits = (value: number): number => Number(value.toPrecision(10));

const getNumberOfMajorIndicators = (sizeInPixels: number, minIndicatorDeltaPixels: number): number =>
  Math.min(
    MAX_MAJOR_INDICATORS,
    Math.max(MIN_NUMBER_OF_LABELS, Math.floor(sizeInPixels / (kRoomPerLabel * minIndicatorDeltaPixels))),
  );

/** Between two major ones. */
const getNumberOfMinorIndicators = (spacing: number): number =>
  spacing / 10 ** Math.floor(Math.log10(spacing)) < 2 ? 3 : 4;

/** Labels get at least `minIndicatorDeltaPixels` each. Optimising gives up minor marks that would stand closer than that. */
export function getIndicatorDeltaUnits(
  sizeInPixels: number,
  unitsPerPixel: number,
  minIndicatorDeltaPixels: number,
  type: ScaleType,
  optimizeForMinorIndicators = true,
): IndicatorDeltas {
  const deltaPixels = sizeInPixels / getNumberOfMajorIndicators(sizeInPixels, minIndicatorDeltaPixels);
  const deltaUnits = Math.abs(unitsPerPixel * deltaPixels);
  const minorIndicatorsFit = getNumberOfMinorIndicators(deltaUnits) * minIndicatorDeltaPixels <= deltaPixels;
  if (!optimizeForMinorIndicators || minorIndicatorsFit) return getAllowedSpacing(deltaUnits, 'current', type);

  const toPixels = (units: number) => units / Math.abs(unitsPerPixel);
  const bigger = getAllowedSpacing(deltaUnits, 'bigger', type);
  const biggerFits = toPixels(bigger.minor) >= minIndicatorDeltaPixels && sizeInPixels / toPixels(bigger.major) >= 3;
  if (biggerFits) return bigger;

  let { major } = getAllowedSpacing(deltaUnits, 'smaller', type);
  while (toPixels(major) < MAJOR_INDICATOR_BUFFER_RATIO * minIndicatorDeltaPixels) {
    major = shiftDeltas(major, 'bigger', type).major;
  }
  return { major, minor: 0 };
}

/** The multiples of the step from the high value down to the low one. */
function* roundValues(highValue: number, lowValue: number, step: number): Generator<number> {
  const highest = Math.floor(highValue / step);
  let former: number | undefined;
  for (let count = 0; count < kMostMarks; count++) {
    // Without the last digits, which multiplying gets wrong.
    const value = Number(((highest - count) * step).toPrecision(15));
    const isLost = value === former; // the step, beside so large a value
    if (isLost || !(value >= lowValue)) return;
    yield value;
    former = value;
  }
}

const positionOnScale =
  (sizeInPixels: number, highValue: number, lowValue: number, unitsPerPixel: number) =>
  (value: number): number =>
    sizeInPixels / 2 - (value / unitsPerPixel - (lowValue / unitsPerPixel + highValue / unitsPerPixel) / 2);

/** From the highest label to the lowest. */
export function getMajorIndicatorLabelsAndPositionsForDelta(
  orientation: ScaleOrientation,
  sizeInPixels: number,
  highValue: number,
  lowValue: number,
  unitsPerPixel: number,
  deltaUnits: number,
  type: ScaleType = 'number',
  timeDecimalPlaces = kMaxTimeDecimalPlaces,
): IndicatorLabel[] {
  if (!(sizeInPixels > 0)) return [];
  const fromTop = positionOnScale(sizeInPixels, highValue, lowValue, unitsPerPixel);
  // A time of day has a fraction below a millisecond in this form only.
  const format = timeDecimalPlaces > kMaxTimeDecimalPlaces ? 'fixed' : 'max';
  return Array.from(roundValues(highValue, lowValue, deltaUnits), value => ({
    value,
    label: type === 'number' ? String(value) : formatTimeForString(value, type, timeDecimalPlaces, format),
    position: orientation === 'vertical' ? fromTop(value) : sizeInPixels - fromTop(value),
  }));
}

export function getMajorIndicatorLabelsAndPositions(
  orientation: ScaleOrientation,
  sizeInPixels: number,
  highValue: number,
  lowValue: number,
  unitsPerPixel: number,
  minIndicatorDeltaPixels = kGraphScaleNumberHeight,
  optimizeForMinorIndicators = false,
  type: ScaleType = 'number',
): IndicatorLabel[] {
  if (!(sizeInPixels > 0)) return [];
  const { major } = getIndicatorDeltaUnits(
    sizeInPixels,
    unitsPerPixel,
    minIndicatorDeltaPixels,
    type,
    optimizeForMinorIndicators,
  );
  return getMajorIndicatorLabelsAndPositionsForDelta(
    orientation,
    sizeInPixels,
    highValue,
    lowValue,
    unitsPerPixel,
    major,
    type,
  );
}

/** In whole pixels, of a vertical scale. The low end has none, nor has a place with a major mark. */
export function getMinorIndicatorPositions(
  sizeInPixels: number,
  highValue: number,
  lowValue: number,
  unitsPerPixel: number,
  minIndicatorDeltaPixels = kGraphScaleNumberHeight,
  optimizeForMinorIndicators = true,
  type: ScaleType = 'number',
): number[] {
  if (!(sizeInPixels > 0)) return [];
  const { major, minor } = getIndicatorDeltaUnits(
    sizeInPixels,
    unitsPerPixel,
    minIndicatorDeltaPixels,
    type,
    optimizeForMinorIndicators,
  );
  if (minor === 0) return [];
  const fromTop = positionOnScale(sizeInPixels, highValue, lowValue, unitsPerPixel);
  const values = [...roundValues(highValue, lowValue, minor)];
  return values.filter(value => value > lowValue && value % major !== 0).map(value => Math.round(fromTop(value)));
}

/** The least distance between the numbers of a scale. They stand closer in a short lane. */
export const getNumberDistance = (isShort = false): number =>
  isShort ? kGraphScaleNumberHeightForShortChannels : kGraphScaleNumberHeight;

/** The power of ten that the numbers of a vertical scale leave out, as "x e3", for showing it beside them. */
export function getScaleExponent(
  bufferedTopValue: number,
  bufferedBottomValue: number,
  scaleHeight: number,
  minIndicatorDeltaPixels = kGraphScaleNumberHeight,
): string {
  const unitsPerPixel = Math.abs(bufferedTopValue - bufferedBottomValue) / scaleHeight;
  const labels = getMajorIndicatorLabelsAndPositions(
    'vertical',
    scaleHeight,
    bufferedTopValue,
    bufferedBottomValue,
    unitsPerPixel,
    minIndicatorDeltaPixels,
  );
  return scaleNumbers(labels.map(({ label }) => Number(label))).scaleSuffix;
}
