/** Distances in ticks over the borders of blocks. Lengths are those of all blocks, in ticks. */
import {
  makeTickPosition,
  type TickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
} from 'libs/chart-dataset/types';

export type AnchorSide = 'left' | 'right';

/** In either order of the positions. */
export function getRangeWidthInTicks(
  a: TickPositionRecord,
  b: TickPositionRecord,
  blockTicks: readonly number[],
): number {
  const [earlier, later] = TickPositionHelpers.isGreaterThan(a, b) ? [b, a] : [a, b];
  let width = Math.round(later.offsetInBlock) - Math.round(earlier.offsetInBlock);
  for (let block = earlier.blockIndex; block < later.blockIndex; block++) width += blockTicks[block] ?? 0;
  return Math.abs(width);
}

/**
 * The other end of a range that begins at `start`, its left or its right end. A range that fits a block exactly ends in that
 * block. One that leaves the data ends where they do.
 */
export function getDataLimitedTailTickPosition(
  start: TickPositionRecord,
  widthTicks: number,
  blockTicks: readonly number[],
  anchorSide: AnchorSide,
): { tailTickPos: TickPosition; hasWidthRemaining: boolean } {
  const tail = (block: number, offset: number, hasWidthRemaining = false) => ({
    tailTickPos: makeTickPosition(block, offset),
    hasWidthRemaining,
  });
  const { blockIndex, offsetInBlock } = start;
  const lastBlock = blockTicks.length - 1;
  let remaining = Math.abs(widthTicks);
  if (remaining === 0) return tail(blockIndex, offsetInBlock);

  if (anchorSide === 'left') {
    for (let block = Math.max(blockIndex, 0); block <= lastBlock; block++) {
      const from = block === blockIndex ? offsetInBlock : 0;
      const room = (blockTicks[block] ?? 0) - from;
      if (remaining <= room) return tail(block, from + remaining);
      remaining -= room;
    }
    return lastBlock < 0 ? tail(-1, Number.MAX_SAFE_INTEGER, true) : tail(lastBlock, blockTicks[lastBlock] ?? 0, true);
  }

  for (let block = Math.min(blockIndex, lastBlock); block >= 0; block--) {
    const room = block === blockIndex ? offsetInBlock : (blockTicks[block] ?? 0);
    if (remaining <= room) return tail(block, room - remaining);
    remaining -= room;
  }
  return tail(0, 0, true);
}

/** A range that would leave the data is moved inside them, and keeps its width where they are long enough. */
export function getTickPositionsFromRange(
  anchor: TickPositionRecord,
  anchorSide: AnchorSide,
  widthTicks: number,
  blockTicks: readonly number[],
): { leftTickPos: TickPosition; rightTickPos: TickPosition } {
  const { tailTickPos, hasWidthRemaining } = getDataLimitedTailTickPosition(anchor, widthTicks, blockTicks, anchorSide);
  const otherSide = anchorSide === 'left' ? 'right' : 'left';
  const head = hasWidthRemaining
    ? getDataLimitedTailTickPosition(tailTickPos, widthTicks, blockTicks, otherSide).tailTickPos
    : makeTickPosition(anchor.blockIndex, anchor.offsetInBlock);
  return anchorSide === 'left'
    ? { leftTickPos: head, rightTickPos: tailTickPos }
    : { leftTickPos: tailTickPos, rightTickPos: head };
}
