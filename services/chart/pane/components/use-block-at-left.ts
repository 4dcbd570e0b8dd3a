import type { ChannelView } from 'libs/varn-channels/channel-view';
import { useComputed } from './use-computed';

/** The block whose units show at the left border of the lanes. */
export const useBlockAtLeft = (lane: Pick<ChannelView, 'blocksView'>): number =>
  useComputed(lane, ({ blocksView }) => blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0);
