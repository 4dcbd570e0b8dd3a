import type { ChannelView } from 'libs/varn-channels/channel-view';

/** The block whose units show at the left border of the lanes. */
export const useBlockAtLeft = ({ blocksView }: Pick<ChannelView, 'blocksView'>): number =>
  blocksView.scrollable?.blockContainingUnitsAtLeft ?? 0;
