/** Ways through a recording by its blocks. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import { makeTickPosition } from 'libs/chart-dataset/types';

/** Not at the border itself, which after a jump may still belong to the block before. */
const blockAtLeft = (blocksView: BlocksView): number => blocksView.clientPixToTickPos(1).blockIndex;

export function jumpToNextBlock(blocksView: BlocksView): void {
  const { blockPixelMap, scrollable } = blocksView;
  const block = blockAtLeft(blocksView);
  // No block stands for a place behind the data.
  if (block < 0 || block >= blockPixelMap.numberOfBlocks - 1) return;
  scrollable?.setLeftEdge(blockPixelMap.getBlockLeftVirtualPixel(block + 1));
}

/** The block begins right of the border, with its separator in view. */
export function jumpToPreviousBlock(blocksView: BlocksView): void {
  const { blockPixelMap, scrollable } = blocksView;
  const block = blockAtLeft(blocksView);
  if (block <= 0) return;
  const target =
    block === 1 ? makeTickPosition(0, 0) : makeTickPosition(block - 2, blockPixelMap.blockTicks[block - 2]);
  scrollable?.setLeftEdge(blockPixelMap.tickPosToVirtualPix(target));
}

// These count as scrolls of the user: the first leaves a recording that goes on, the second follows it again.

export function jumpToStartOfFile({ scrollable }: BlocksView): void {
  scrollable?.setLeftEdge(0, ScrollOrigin.UserDriven);
}
export function jumpToEndOfFile({ scrollable }: BlocksView): void {
  if (!scrollable) return;
  const end = scrollable.blockPixelMap.getWorldLengthInVirtualPixels() - scrollable.width;
  scrollable.setLeftEdge(end, ScrollOrigin.UserDriven);
}
