/** Works out which part of its default range a lane must show for all its data over a stretch of time to be seen. */
import type { YRange } from 'engine/protocol/types';
import type { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { partitionTickRangeIntoSubRangesSharingSameUnits } from 'libs/chart-dataset/block-range-queries';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import { LinearScaling, type ValueRange } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { TickRange } from 'libs/chart-dataset/types';
import { type Maybe, maybe, None, Some } from 'libs/utility/maybe';
import {
  combineYUnitRangesAcrossSignals,
  envelope,
  relativeRangeFromUnitsRange,
  scaleRange,
  signalScaleToUnits,
  unitsRangeFromRelative,
} from './y-range';

/** Applied above and below, so that the highest peak does not touch the border. */
export const kAutoscalePadFactor = 1.05;

export type ScaledSignal = Pick<Signal, 'id' | 'getUnit' | 'getDefaultRange'>;

/** One signal's part of the outcome. */
export interface SignalAutoscale<S extends ScaledSignal = ScaledSignal> {
  signal: S;
  /** Relative to what the default ranges of its siblings and itself span together. */
  yRangeRel: ValueRange;
  siblings: readonly S[];
}

/** Signals without an engine id, and those without data, get NaN at both ends. */
export function fetchAutoscaleRanges(
  dataAccess: Pick<DatasetDataAccess, 'getAutoscaledRangeImpl'>,
  { signalIds, tickRange }: { signalIds: readonly SignalId[]; tickRange: TickRange },
): Promise<ValueRange[]> {
  const { left, right } = tickRange;
  return Promise.all(
    signalIds.map(async id =>
      id.zorbelId === undefined
        ? { min: Number.NaN, max: Number.NaN }
        : dataAccess.getAutoscaledRangeImpl(
            id,
            left.blockIndex,
            left.offsetInBlock,
            right.blockIndex,
            right.offsetInBlock,
          ),
    ),
  );
}

/** `fetchedRanges` has a list for each stretch in which the units stay the same, with one range for each signal. */
export function autoscaleChannel(
  signals: readonly ScaledSignal[],
  blockHeaderTypes: readonly BlockHeaderType[],
  tickRange: TickRange,
  fetchedRanges: readonly (readonly ValueRange[])[],
): Maybe<ValueRange>[] {
  const results: Maybe<ValueRange>[] = signals.map(() => None());
  const blocks = firstBlocksOfUnits(tickRange, blockHeaderTypes);
  for (const group of partitionSignalsIntoSubsetsSharingSameUnprefixedUnits(signals, blocks)) {
    const combine = combineAutoscaleRangeForSignals(signals, group);
    const ranges = blocks.flatMap((block, i) => combine(block, fetchedRanges[i] ?? []).unwrapOrUndefined() ?? []);
    if (ranges.length === 0) continue;
    const range = Some(envelope(ranges));
    for (const signal of group) results[signals.indexOf(signal)] = range;
  }
  return results;
}

export const firstBlocksOfUnits = (tickRange: TickRange, blockHeaderTypes: readonly BlockHeaderType[]): number[] =>
  partitionTickRangeIntoSubRangesSharingSameUnits(tickRange, blockHeaderTypes).map(({ left }) => left.blockIndex);

/** Volts and millivolts go together. A signal that lacks some of the blocks goes by the others. */
export function partitionSignalsIntoSubsetsSharingSameUnprefixedUnits<S extends Pick<Signal, 'getUnit'>>(
  signals: readonly S[],
  blockIndices: readonly number[],
): S[][] {
  const groups = new Map<string, S[]>();
  for (const signal of signals) {
    const names = blockIndices.flatMap(block => signal.getUnit(block).unwrapOrUndefined()?.unprefixedUnitName ?? []);
    const key = [...new Set(names)].join('\n');
    const group = groups.get(key);
    if (group) group.push(signal);
    else groups.set(key, [signal]);
  }
  return [...groups.values()];
}

export const combineAutoscaleRangeForSignals =
  (allSignals: readonly ScaledSignal[], group: readonly ScaledSignal[]) =>
  (blockIndex: number, fetched: readonly ValueRange[]): Maybe<ValueRange> => {
    const ranges = group.flatMap(signal => {
      const toRelative = signalAutoscaleRangeRelativeToSiblings(group, signal, blockIndex).unwrapOrUndefined();
      const data = fetched[allSignals.indexOf(signal)];
      const range = toRelative && data && toRelative(data);
      return range && hasValues(range) ? [range] : [];
    });
    return ranges.length > 0 ? Some(envelope(ranges)) : None();
  };

/** Turns data of the signal into a part of what the default ranges of the group span in the block. */
export const signalAutoscaleRangeRelativeToSiblings = (
  group: readonly ScaledSignal[],
  signal: ScaledSignal,
  blockIndex: number,
): Maybe<(data: ValueRange) => ValueRange> => {
  const combined = combineYUnitRangesAcrossSignals(group, blockIndex);
  // Without units in the block the signal must not outweigh its siblings: its range shrinks to zero.
  const factor = signalScaleToUnits(signal, blockIndex, () => combined).unwrapOr(Number.MIN_VALUE);
  return combined.map(range => data => relativeRangeFromUnitsRange(scaleRange(data, factor), range));
};

const hasValues = ({ min, max }: ValueRange): boolean => !Number.isNaN(min) && !Number.isNaN(max);

export function padYRange<Range extends ValueRange>(range: Range, padFactor = kAutoscalePadFactor): Range {
  const span = Math.abs(range.max - range.min);
  const extra = span === 0 ? 0.0001 : span * padFactor - span;
  return { ...range, max: range.max + extra, min: range.min - extra };
}

export interface LaneAutoscale {
  transform: LinearScaling;
  /** How each signal fits into the lane where the units of the lane's signals differ. */
  signalTransforms: readonly { signal: ScaledSignal; transform: LinearScaling }[];
}

/** `reference` is the signal whose scale the lane shows in the block. Without one the lane goes to its default scale. */
export function toLaneTransforms(
  results: readonly SignalAutoscale[],
  reference: ScaledSignal | undefined,
  blockIndex: number,
): LaneAutoscale {
  const shownRange = reference?.getDefaultRange(blockIndex).unwrapOrUndefined();
  const siblings = results.find(({ signal }) => signal === reference)?.siblings ?? (reference ? [reference] : []);
  const spanned = combineYUnitRangesAcrossSignals(siblings, blockIndex).unwrapOrUndefined();
  if (!shownRange || !spanned || results.length === 0) {
    return { transform: new LinearScaling(), signalTransforms: [] };
  }

  const wanted = inUnitsOf(shownRange, envelope(results.map(({ yRangeRel }) => yRangeRel)), spanned);
  const fitted = fromUnitsRange(wanted, shownRange);
  if (fitted.factor === 0) fitted.factor = 1e-4;
  const signalTransforms = results.map(result => ({
    signal: result.signal,
    transform: fitSignal(result, fitted, blockIndex).unwrapOr(new LinearScaling()),
  }));
  return {
    transform: new LinearScaling(fitted.factor * kAutoscalePadFactor ** 2, fitted.offset),
    signalTransforms,
  };
}

const fitSignal = (
  { signal, siblings, yRangeRel }: SignalAutoscale,
  lane: LinearScaling,
  blockIndex: number,
): Maybe<LinearScaling> =>
  signal
    .getDefaultRange(blockIndex)
    .andThen(own =>
      combineYUnitRangesAcrossSignals(siblings, blockIndex).andThen(spanned =>
        maybe(fromUnitsRange(lane.invScaleDefaultRange(inUnitsOf(own, yRangeRel, spanned)), own)),
      ),
    );

const inUnitsOf = (target: YRange, relative: ValueRange, spanned: YRange): ValueRange =>
  scaleRange(unitsRangeFromRelative(relative, spanned), spanned.scaleToUnits / target.scaleToUnits);

const fromUnitsRange = (shown: ValueRange, defaultRange: ValueRange): LinearScaling =>
  LinearScaling.fromUnitsRange(shown, defaultRange).unwrapOr(new LinearScaling());
