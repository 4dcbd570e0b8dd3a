/** Which sample data a view of some lanes needs. */

import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import { type DatasetDataAccess, getBlockRanges } from 'libs/chart-dataset/data-access';
import type { ChunkDescriptor } from 'libs/chart-dataset/dataset-interfaces';
import { isPreviewDataset } from 'libs/chart-dataset/preview-datasets';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { getProject } from 'libs/varn-project/project-access';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { ChannelDescriptor } from '../channel-descriptor';

/** Of a project with an open recording, only what that one shows: the others are not loaded before somebody looks at them. */
export function getChannelIdsForChunksToFetch(channels: readonly ChannelDescriptor[]): SignalId[] {
  const activeId = getShownRecording(getProject())?.id;
  return channels.flatMap(({ descriptors, signalIds }) => {
    if (!descriptors) return [];
    const { dataset } = descriptors;
    const isWanted =
      activeId === undefined ||
      dataset.id === activeId ||
      isPreviewDataset(dataset) ||
      dataset.regions.allRegions.length > 0;
    return isWanted ? signalIds.filter(({ zorbelId }) => zorbelId !== undefined) : [];
  });
}

/** Worked out as it is followed. A plan without a right end goes on until the block that is being recorded ends. */
export function getChunksToFetchForPixelRange(
  dataAccess: DatasetDataAccess,
  channels: readonly ChannelDescriptor[],
  leftPixel: number,
  widthPixels: number,
  blockPixelMap: BlockPixelMap,
): Iterator<ChunkDescriptor> {
  return dataAccess.getChunksToFetch(
    getBlockRanges({ left: leftPixel, length: widthPixels }, blockPixelMap),
    getChannelIdsForChunksToFetch(channels),
    blockPixelMap.ticksPerPixel,
  );
}
