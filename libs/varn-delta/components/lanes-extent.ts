/*
 * Measures, for the marker and its preview, how far the lanes of the dataset's signals reach from
 * the top of the first to the end of the last.
 */
import { SignalSet } from 'libs/chart-dataset/signal-set';
import type { Channels } from 'libs/varn-channels/channels';
import { findTopAndBottomChannelsForSignalSet } from 'libs/varn-channels/lanes-of-signals';

export type AllLanes = Pick<Channels, 'dataset' | 'lanes'>;
export type DeltaLanes = AllLanes & Pick<Channels, 'collection'>;

/** In pixels of the lanes area. */
export interface LanesExtent {
  top: number;
  height: number;
}

export function getExtentOfAllLanes(lanes: AllLanes): LanesExtent {
  const { top, bottom } = findTopAndBottomChannelsForSignalSet(SignalSet.create(lanes.dataset), lanes);
  const start = top?.internalTopPixel ?? 0;
  // With a top lane at 20 and a bottom one at 120 that is 80 high, the height is 120 + 80 - 20 =
  // 180.
  return { top: start, height: bottom ? bottom.internalTopPixel + bottom.internalDataHeight - start : 0 };
}
