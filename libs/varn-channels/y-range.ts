/**
 * Ranges of values, and which of them a lane shows. A lane's scale is kept as one transform relative to the default range that
 * every signal has in every block (`LinearScaling`), so that it holds for all blocks whatever their units.
 *
 * Ranges are in the units of a signal, "relative" (0 at the bottom of the default range and 1 at its top), or "symmetric" (the
 * same less 0.5, so that 0 is its middle).
 */
import type { YRange } from 'engine/protocol/types';
import { LinearScaling, type Scaling, type ValueRange } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';

export interface CombinableRange extends YRange {
  unprefixedBaseUnitName: string;
}

/** More digits than that are not written beside a scale, so a zoom that needs them goes no further. */
export const kZoomLimitSignificantDigits = 5;
export const kMinRelativeUnitsRange = Number.EPSILON * 1000;
export const kScaleMaxUnitsDragLimit = 1e24;

export const relativeRangeFromUnitsRange = (units: ValueRange, defaultRange: ValueRange): ValueRange => {
  const span = defaultRange.max - defaultRange.min;
  return { max: (units.max - defaultRange.min) / span, min: (units.min - defaultRange.min) / span };
};

export const symmetricRangeFromUnitsRange = (units: ValueRange, defaultRange: ValueRange): ValueRange => {
  const { max, min } = relativeRangeFromUnitsRange(units, defaultRange);
  return { max: max - 0.5, min: min - 0.5 };
};

export const unitsRangeFromRelative = (relative: ValueRange, defaultRange: ValueRange): ValueRange => {
  const span = defaultRange.max - defaultRange.min;
  return { max: relative.max * span + defaultRange.min, min: relative.min * span + defaultRange.min };
};

export const rangeFromDefaultRange = (transform: LinearScaling | undefined, defaultRange: ValueRange): ValueRange =>
  transform ? transform.scaleDefaultRange(defaultRange) : defaultRange;

export const scaleRange = ({ max, min }: ValueRange, factor: number): ValueRange => ({
  max: max * factor,
  min: min * factor,
});

/** The smallest range that holds them all. */
export const envelope = (ranges: readonly ValueRange[]): ValueRange => ({
  max: Math.max(...ranges.map(({ max }) => max)),
  min: Math.min(...ranges.map(({ min }) => min)),
});

export function combineYUnitRangesAcrossSignals(
  signals: readonly Pick<Signal, 'getUnit' | 'getDefaultRange'>[],
  blockIndex: number,
): Maybe<YRange> {
  return combineYUnitRangeResults(
    signals.map(signal =>
      signal
        .getUnit(blockIndex)
        .andThen(({ unprefixedBaseUnitName }) =>
          signal.getDefaultRange(blockIndex).map(range => ({ ...range, unprefixedBaseUnitName })),
        ),
    ),
  );
}

export function combineYUnitRangeResults(results: readonly Maybe<CombinableRange>[]): Maybe<YRange> {
  const ranges = results.flatMap(result => result.unwrapOrUndefined() ?? []);
  return ranges.length > 0 ? combineYUnitRanges(ranges) : None();
}

/** In the largest of their units. All must be of one unit but for its prefix. */
export function combineYUnitRanges(ranges: readonly CombinableRange[]): Maybe<YRange> {
  const scaleToUnits = findCommonScaleToUnits(ranges.map(range => range.scaleToUnits));
  return Some({ ...envelope(ranges.map(range => scaleRange(range, range.scaleToUnits / scaleToUnits))), scaleToUnits });
}

export const findCommonScaleToUnits = (scales: readonly number[]): number => Math.max(...scales);

/** Turns values of the signal into the units of the combined range. */
export const signalScaleToUnits = (
  signal: Pick<Signal, 'getDefaultRange'>,
  blockIndex: number,
  getCombinedRange: (blockIndex: number) => Maybe<YRange>,
): Maybe<number> =>
  signal
    .getDefaultRange(blockIndex)
    .andThen(own => getCombinedRange(blockIndex).andThen(all => maybe(own.scaleToUnits / all.scaleToUnits)));

const withSign = (size: number, of: number): number => (of < 0 ? -size : size);

export function limitZoom<T extends Scaling | undefined>(transform: T, significantDigits: number): T | LinearScaling {
  if (!transform) return transform;
  let { factor, offset } = transform;
  if (Math.abs(offset) > kScaleMaxUnitsDragLimit) offset = withSign(kScaleMaxUnitsDragLimit, offset);
  if (Math.abs(factor) < kMinRelativeUnitsRange) factor = withSign(kMinRelativeUnitsRange, factor);
  if (Math.abs(factor) > kScaleMaxUnitsDragLimit) factor = withSign(kScaleMaxUnitsDragLimit, factor);
  const dynamicRange = 10 ** significantDigits;
  if (Math.abs(offset) / Math.abs(factor) > dynamicRange) factor = withSign(Math.abs(offset) / dynamicRange, factor);
  // Not through its ends, which would lose digits.
  return new LinearScaling(factor, offset);
}

export function limitToMaxScaleRange(value: number): number {
  if (!(value <= kScaleMaxUnitsDragLimit)) return kScaleMaxUnitsDragLimit;
  return Math.max(value, -kScaleMaxUnitsDragLimit);
}

/** The shift is in pixels of the new scale, downwards. */
export function scaleAndScrollYRange(
  previous: Scaling,
  deltaPixels: number,
  ratio: number,
  heightPixels: number,
): LinearScaling {
  const factor = ratio * previous.factor || previous.factor;
  const offset = previous.offset + (deltaPixels / heightPixels) * factor;
  return limitZoom(new LinearScaling(factor, offset), kZoomLimitSignificantDigits);
}

/** Both ranges are symmetric. */
export function setYRange(next: ValueRange, previous: ValueRange, transform: Scaling): Scaling {
  const ratio = Math.abs(next.max - next.min) / Math.abs(previous.max - previous.min);
  const shift = next.max - ratio * previous.max;
  return { factor: ratio * transform.factor, offset: ratio * transform.offset + shift };
}
