import { LinearScaling, transformsAreEqual, type ValueRange } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { runInAction } from 'mobx';
import {
  kAutoscalePadFactor,
  type LaneAutoscale,
  padYRange,
  partitionSignalsIntoSubsetsSharingSameUnprefixedUnits,
} from './autoscale';
import type { ChannelView } from './channel-view';
import { kWholeChannel } from './channels-constants';
import { kMixedUnits } from './with-channel-view-y-transform';
import { relativeRangeFromUnitsRange, scaleRange } from './y-range';

/** The values of a calculation come in portions, and each would set the lane in motion. */
const kRestMs = 200;
const kDefaultRange: ValueRange = { min: 0, max: 1 };
/** What takes less of a lane's height looks like a flat line. */
const kLeastHeight = 1 / 50;

/**
 * Keeps signals in sight in lanes with mixed units, which have no scale by which to compare them. Where somebody has changed the
 * scale of a lane since, signals stay as they are.
 */
export class MixedUnitsFit {
  private readonly lanes = new Set<ChannelView>();
  private timer: ReturnType<typeof setTimeout> | undefined;

  /** Once no more values come in, the lane is fitted to what is in view. Signals that were fitted before only get the room they need. */
  request(lane: ChannelView): void {
    this.lanes.add(lane);
    clearTimeout(this.timer);
    this.timer = setTimeout(() => {
      const waiting = [...this.lanes];
      this.lanes.clear();
      for (const one of waiting) {
        // What mixed its units may have been taken back since.
        if (!hasMixedUnits(one)) continue;
        if (this.isSetBySomebody(one) || !one.signals.some(signal => isUnfitted(one, signal))) this.follow(one);
        else this.fit(one);
      }
    }, kRestMs);
  }

  cancel(): void {
    clearTimeout(this.timer);
    this.lanes.clear();
  }

  fit(lane: ChannelView): void {
    lane.autoScale();
    lane.channelViewYState.isFitted = true;
  }

  /**
   * For lanes in which a recording goes on. The lane's scale stays: only signals that it does not suit get a range of their own,
   * and one twice as high whenever their values leave it, so that they seldom move.
   */
  follow(lane: ChannelView): void {
    if (lane.blocksView.width === 0 || !lane.signalsAreReady) return;
    const change = lane.latestScaleChange;
    lane.autoScale(undefined, undefined, fitted => {
      if (fitted && lane.latestScaleChange === change) runInAction(() => this.makeRoom(lane, fitted));
    });
  }

  private makeRoom(lane: ChannelView, fitted: LaneAutoscale): void {
    const values = getValues(fitted);
    const isNew = (signal: Signal) => isUnfitted(lane, signal);
    const isInSight = (signal: Signal) => holds(getShown(lane, signal), values.get(signal.id.localId));
    const hasHeight = (signal: Signal) => isTallIn(getShown(lane, signal), values.get(signal.id.localId));
    const recorded = lane.signals.filter(signal => !signal.isCalculated);
    // Until they are fitted the lane's scale is theirs, and suits what is calculated in their units.
    const hasOwnScale = (recorded.length > 0 ? recorded : lane.signals).every(isNew);
    const block = lane.dataset.getNumberOfBlocks() - 1;
    const withValues = lane.signals.filter(({ id }) => values.has(id.localId));
    for (const group of partitionSignalsIntoSubsetsSharingSameUnprefixedUnits(withValues, [block])) {
      const known = group.find(signal => !isNew(signal));
      const added = known ? group.filter(isNew) : [];
      for (const signal of added) lane.setSignalYRange(signal, getRangeOf(lane, known ?? signal, signal, block));
      this.note(lane, added);
      if (group.some(signal => this.wasChanged(lane, signal))) continue;

      const suitsLane = hasOwnScale && group.some(signal => !signal.isCalculated);
      const isSeen = group.every(isInSight) && (known || (hasOwnScale && group.some(hasHeight)));
      const isSettled = isSeen || (!known && suitsLane);
      for (const signal of isSettled ? [] : group) {
        const wanted = values.get(signal.id.localId) ?? kDefaultRange;
        lane.setSignalYRange(signal, known ? withRoomFor(wanted, getShown(lane, signal)) : padYRange(wanted));
      }
      this.note(lane, group);
    }
  }

  private isSetBySomebody({ channelViewYState: { transform, isFitted } }: ChannelView): boolean {
    return !isFitted && !transformsAreEqual(transform, LinearScaling.identity);
  }
  /** Since the signal was in sight. One that was fitted by others counts as changed. */
  private wasChanged(lane: ChannelView, signal: Signal): boolean {
    if (lane.channelViewYState.isFitted) return false;
    const isCurrent = lane.channelViewYState.fits.get(signal.id.localId);
    return isCurrent === undefined ? lane.signalTransform(signal) !== undefined : !isCurrent;
  }
  private note({ channelViewYState: { fits } }: ChannelView, signals: readonly Signal[]): void {
    for (const { id } of signals) fits.set(id.localId, true);
  }
}

export const hasMixedUnits = ({ scale }: ChannelView): boolean => scale.getUnitName(kWholeChannel) === kMixedUnits;

const getShown = (lane: ChannelView, signal: Signal): ValueRange => lane.transformRange(kDefaultRange, signal, true);

/** What the lane shows of one signal, as a part of the default range of another one with the same unit. */
function getRangeOf(lane: ChannelView, shown: Signal, signal: Signal, block: number): ValueRange {
  const range = lane.channelYRangeInPrefixedUnits(block, shown).unwrapOrUndefined();
  const own = signal.getDefaultRange(block).unwrapOrUndefined();
  if (!range || !own) return kDefaultRange;
  return relativeRangeFromUnitsRange(scaleRange(range, range.scaleToUnits / own.scaleToUnits), own);
}

const isUnfitted = (lane: ChannelView, signal: Signal): boolean =>
  lane.hasSignal(signal.id) && !lane.signalTransform(signal);

/** What the signals have in view, as parts of their default ranges. Those with the same unit have it together. */
function getValues({ transform, signalTransforms }: LaneAutoscale): ReadonlyMap<string, ValueRange> {
  const unpadded = new LinearScaling(transform.factor / kAutoscalePadFactor ** 2, transform.offset);
  const ranges = signalTransforms.map(({ signal, transform: own }) => {
    const range = unpadded.scaleDefaultRange(own.scaleDefaultRange(kDefaultRange));
    return [signal.id.localId, range] as const;
  });
  return new Map(ranges.filter(([, { min, max }]) => Number.isFinite(max - min)));
}

const holds = (shown: ValueRange, values: ValueRange = shown): boolean =>
  shown.min <= values.min && values.max <= shown.max;

const isTallIn = (shown: ValueRange, values: ValueRange = shown): boolean =>
  values.max - values.min >= (shown.max - shown.min) * kLeastHeight;

function withRoomFor(values: ValueRange, { min, max }: ValueRange): ValueRange {
  if (!(max > min)) return values;
  while (max < values.max) max += max - min;
  while (min > values.min) min -= max - min;
  return { min, max };
}
