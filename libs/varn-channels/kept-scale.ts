/**
 * The scale that a lane of the chart had before a step brought it a signal. Where the units differ from then on, the lane fits
 * itself to the new values, which is no step of its own: the undo of the one that brought the signal puts the scale back.
 */
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { runInAction } from 'mobx';
import { z } from 'zod';
import type { ChannelView } from './channel-view';
import { kChannelAdjustment } from './channels-constants';
import { getChartView } from './chart-view-access';

const ScalingSchema = z.object({ factor: z.number(), offset: z.number() });

export const KeptScaleSchema = z.object({
  lane: ScalingSchema,
  /** By their local ids. */
  signals: z.record(z.string(), ScalingSchema),
});
export type KeptScale = z.infer<typeof KeptScaleSchema>;

const findLane = (recording: unknown, channelId: string | undefined): ChannelView | undefined =>
  getChartView(recording)?.main.lanes.find(({ descriptorId }) => descriptorId === channelId);

const toRecord = ({ factor, offset }: LinearScaling) => ({ factor, offset });

/** Nothing for a channel that is not shown. */
export function keepScale(recording: unknown, channelId: string | undefined): KeptScale | undefined {
  const { transform, signalTransforms } = findLane(recording, channelId)?.channelViewYState ?? {};
  if (!transform || !signalTransforms) return undefined;
  const signals = [...signalTransforms].map(([id, ofSignal]) => [id, toRecord(ofSignal)]);
  return { lane: toRecord(transform), signals: Object.fromEntries(signals) };
}

export function restoreScale(recording: unknown, channelId: string | undefined, { lane, signals }: KeptScale): void {
  const found = findLane(recording, channelId);
  if (!found) return;
  runInAction(() => {
    found.setTransform(kChannelAdjustment, LinearScaling.fromTransform(lane));
    const transforms = Object.entries(signals).map(([id, ofSignal]) => [id, LinearScaling.fromTransform(ofSignal)]);
    found.channelViewYState.signalTransforms.replace(Object.fromEntries(transforms));
  });
}
