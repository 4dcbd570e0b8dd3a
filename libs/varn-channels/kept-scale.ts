/**
 * The scale that a lane of the chart had before a step. Where the units of its signals differ from then on, the lane fits itself
 * to them, and a lane that goes takes its scale along. Neither is a step of its own: the undo of the one that led to it puts the
 * scale back.
 */
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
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
});
export const KeptScaleSchema = ScaleSchema.extend({ inOverview: ScaleSchema.optional() });
export type KeptScale = z.infer<typeof KeptScaleSchema>;
/** By the ids of their channels. */
export const KeptScalesSchema = z.record(z.string(), KeptScaleSchema);
export type KeptScales = z.infer<typeof KeptScalesSchema>;

function findLanes(recording: unknown, channelId: string | undefined): readonly (ChannelView | undefined)[] {
  const { main, overview } = getChartView(recording) ?? {};
  return [main, overview].map(lanes =>
    lanes?.created ? lanes.collection.items.find(({ descriptorId }) => descriptorId === channelId) : undefined,
  );
}

/** What is no number could not be read again. */
const toRecord = ({ factor, offset }: LinearScaling) =>
  Number.isFinite(factor) && Number.isFinite(offset) ? { factor, offset } : { factor: 1, offset: 0 };

function scaleOf({ channelViewYState }: ChannelView): z.infer<typeof ScaleSchema> {
  const { transform, signalTransforms, activeSignalIndex } = channelViewYState;
  const signals = [...signalTransforms].map(([id, ofSignal]) => [id, toRecord(ofSignal)]);
  return { lane: toRecord(transform), signals: Object.fromEntries(signals), activeSignalIndex };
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

export function restoreScales(recording: unknown, scales: KeptScales): void {
  for (const [channelId, scale] of Object.entries(scales)) restoreScale(recording, channelId, scale);
}

function putBack(lane: ChannelView, { lane: transform, signals, activeSignalIndex = 0 }: z.infer<typeof ScaleSchema>) {
  const state = new ChannelViewYState();
  state.transform = LinearScaling.fromTransform(transform);
  state.activeSignalIndex = activeSignalIndex;
  for (const [id, ofSignal] of Object.entries(signals)) {
    state.signalTransforms.set(id, LinearScaling.fromTransform(ofSignal));
  }
  lane.beginScaleChange();
  lane.channelViewYState = state;
}
