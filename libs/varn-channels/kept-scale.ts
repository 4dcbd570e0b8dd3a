/**
 * The scale that a lane of the chart had before a step. Where the units of its signals differ from then on, the lane fits itself
 * to them, and a lane that goes takes its scale along. Neither is a step of its own: the undo of the one that led to it puts the
 * scale back.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import type { Signal } from 'libs/chart-dataset/signal';
import { UnitSysImpl } from 'libs/zorbel/index';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { ChannelView } from './channel-view';
import { ChannelViewYState } from './channel-view-state';
import { getChartView } from './chart-view-access';

const ScalingSchema = z.object({ factor: z.number(), offset: z.number() });

const ScaleSchema = z.object({
  lane: ScalingSchema,
  /** By their local ids. */
  signals: z.record(z.string(), ScalingSchema),
  activeSignalIndex: z.number().optional(),
  fits: z.record(z.string(), z.boolean()).optional(),
  isFitted: z.boolean().optional(),
});
export const KeptScaleSchema = ScaleSchema.extend({ inOverview: ScaleSchema.optional() });
export type KeptScale = z.infer<typeof KeptScaleSchema>;
/** By the ids of their channels. */
export const KeptScalesSchema = z.record(z.string(), KeptScaleSchema);
export type KeptScales = z.infer<typeof KeptScalesSchema>;

function getLanes(recording: unknown, place: 'main' | 'overview'): readonly ChannelView[] {
  const lanes = getChartView(recording)?.[place];
  return lanes?.created ? lanes.collection.items : [];
}
const findLanes = (recording: unknown, channelId: string | undefined): readonly (ChannelView | undefined)[] =>
  (['main', 'overview'] as const).map(place =>
    getLanes(recording, place).find(({ descriptorId }) => descriptorId === channelId),
  );

/** What is no number could not be read again. */
const toRecord = ({ factor, offset }: LinearScaling) =>
  Number.isFinite(factor) && Number.isFinite(offset) ? { factor, offset } : { factor: 1, offset: 0 };

function scaleOf({ channelViewYState }: ChannelView): z.infer<typeof ScaleSchema> {
  const { transform, signalTransforms, activeSignalIndex, fits, isFitted } = channelViewYState;
  const signals = [...signalTransforms].map(([id, ofSignal]) => [id, toRecord(ofSignal)]);
  return {
    lane: toRecord(transform),
    signals: Object.fromEntries(signals),
    activeSignalIndex,
    fits: Object.fromEntries(fits),
    isFitted,
  };
}

/** Nothing for a channel that has no lane. */
export function keepScale(recording: unknown, channelId: string | undefined): KeptScale | undefined {
  const [lane, inOverview] = findLanes(recording, channelId);
  return lane && { ...scaleOf(lane), inOverview: inOverview && scaleOf(inOverview) };
}

export function restoreScale(recording: unknown, channelId: string | undefined, scale: KeptScale): void {
  const [lane, inOverview] = findLanes(recording, channelId);
  runInAction(() => {
    if (lane) putBack(lane, scale);
    if (inOverview && scale.inOverview) putBack(inOverview, scale.inOverview);
  });
}

export const keepScales = (recording: unknown, channelIds: readonly string[]): KeptScales =>
  Object.fromEntries(
    channelIds.flatMap(id => {
      const scale = keepScale(recording, id);
      return scale ? [[id, scale]] : [];
    }),
  );

/** Of the lanes whose scale can change with the unit of the signal: what is calculated from it may have another one, too. */
export const keepScalesOf = (recording: unknown, signal: Signal): KeptScales =>
  keepScales(
    recording,
    getLanes(recording, 'main')
      .filter(({ signals }) => signals.some(other => other === signal || other.isCalculated))
      .map(({ descriptorId }) => descriptorId),
  );

export function restoreScales(recording: unknown, scales: KeptScales): void {
  for (const [channelId, scale] of Object.entries(scales)) restoreScale(recording, channelId, scale);
}

function putBack(lane: ChannelView, scale: z.infer<typeof ScaleSchema>) {
  const { lane: transform, signals, activeSignalIndex = 0, fits = {}, isFitted = false } = scale;
  const state = new ChannelViewYState();
  state.transform = LinearScaling.fromTransform(transform);
  state.activeSignalIndex = activeSignalIndex;
  for (const [id, ofSignal] of Object.entries(signals)) {
    state.signalTransforms.set(id, LinearScaling.fromTransform(ofSignal));
  }
  for (const [id, isCurrent] of Object.entries(fits)) state.fits.set(id, isCurrent);
  state.isFitted = isFitted;
  lane.beginScaleChange();
  lane.channelViewYState = state;
}

/** Lanes that were given their scale back, each with what ends the wait for the units that belong to it. */
const held = new WeakMap<ChannelView, Promise<unknown>>();

/** What the lane hears of its units is no reason to fit itself. */
export const isScaleHeld = (lane: ChannelView): boolean => held.has(lane);

/** With a step that gives signals other units, of which the lanes hear only later. */
export function restoreScalesWithUnits(recording: RecordingOfDataset, scales: KeptScales): void {
  restoreScales(recording, scales);
  const lanes = Object.keys(scales).flatMap(id => findLanes(recording, id).flatMap(lane => lane ?? []));
  const end = () => {
    for (const lane of lanes) if (held.get(lane) === haveHeard) held.delete(lane);
  };
  const haveHeard: Promise<void> = recording.dataset.takeUpEvents().then(end, end);
  for (const lane of lanes) held.set(lane, haveHeard);
}

/**
 * Gives a signal another unit. One that turns it round also turns its default range round, of which a lane shows a part: the lanes
 * that have the signal's scale go on showing the same recorded values.
 */
export function convertInSight(recording: unknown, signal: Signal, convert: () => void): void {
  const lanes = [...getLanes(recording, 'main'), ...getLanes(recording, 'overview')].flatMap(lane => {
    const block = lane.blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0;
    const hasItsScale = lane.activeOrfirstSignalWithDataInBlock(block).unwrapOrUndefined() === signal;
    return hasItsScale && !lane.areBlockUnitsMixed(block) ? [{ lane, block, before: isTurned(signal, block) }] : [];
  });
  convert();
  for (const { lane, block, before } of lanes) {
    const { factor, offset } = lane.channelViewYState.transform;
    if (isTurned(signal, block) !== before) lane.setYRange(new LinearScaling(factor, -offset));
  }
}

function isTurned(signal: Signal, block: number): boolean {
  const unit = signal.getUnitSys(block);
  return unit !== undefined && UnitSysImpl.from(unit.getTwoPointConversionValues()).line().factor < 0;
}
