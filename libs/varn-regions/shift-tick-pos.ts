/**
 * Where the ends of a region lie after data was deleted. Block lengths are those before. A region keeps all of its data that are
 * left: its right end is the border behind its last tick.
 */
import { type DeletedRange, shiftTickPosAfterDeletedRange } from 'libs/chart-dataset/deleted-range';
import {
  makeTickPosition,
  type TickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
} from 'libs/chart-dataset/types';

const { isLessThan, isGreaterThan } = TickPositionHelpers;

/**
 * A left end in the deleted data goes to the next tick that is left, a right end to where they began. Nothing when there are no
 * data on that side.
 */
export function shiftTickPos(
  position: TickPositionRecord,
  blockLengths: readonly number[],
  shiftLeft: boolean,
  deleted: DeletedRange,
): TickPosition | undefined {
  const { leftTickPos: left, rightTickPos: right } = deleted;
  if (isLessThan(position, left)) return makeTickPosition(position.blockIndex, position.offsetInBlock);
  if (isGreaterThan(position, right)) return shiftTickPosAfterDeletedRange(position, blockLengths, deleted);
  if (shiftLeft) return endOfDataBefore(left, blockLengths);
  const isBlockEnd = right.offsetInBlock >= (blockLengths[right.blockIndex] ?? 0);
  if (!isBlockEnd) return shiftTickPosAfterDeletedRange(right, blockLengths, deleted);
  const nextBlock = right.blockIndex + 1;
  if (nextBlock >= blockLengths.length) return undefined;
  return shiftTickPosAfterDeletedRange(makeTickPosition(nextBlock, 0), blockLengths, deleted);
}

/** The region's ends after the deletion; nothing when none of its data is left. */
export function shiftRegion(
  region: { readonly leftTickPos: TickPositionRecord; readonly rightTickPos: TickPositionRecord },
  blockLengths: readonly number[],
  deleted: DeletedRange,
): { left: TickPosition; right: TickPosition } | undefined {
  const left = shiftTickPos(region.leftTickPos, blockLengths, false, deleted);
  const right = shiftTickPos(region.rightTickPos, blockLengths, true, deleted);
  return left && right && isLessThan(left, right) ? { left, right } : undefined;
}

/** At the start of a block this is the end of the one before: the block itself may be gone. */
function endOfDataBefore({ blockIndex, offsetInBlock }: TickPositionRecord, blockLengths: readonly number[]) {
  if (offsetInBlock > 0) return makeTickPosition(blockIndex, offsetInBlock);
  return blockIndex > 0 ? makeTickPosition(blockIndex - 1, blockLengths[blockIndex - 1] ?? 0) : undefined;
}
