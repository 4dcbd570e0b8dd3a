/**
 * The data from `leftTickPos` up to, not including, `rightTickPos` are gone: whole blocks vanish, and what is left of a block on
 * either side is a block of its own.
 */
import { makeTickPosition, type TickPosition, TickPositionHelpers, type TickPositionRecord } from './types';

export interface DeletedRange {
  leftTickPos: TickPositionRecord;
  rightTickPos: TickPositionRecord;
}

/** Where a position behind the deleted data lies afterwards. The lengths are those before. */
export function shiftTickPosAfterDeletedRange(
  { blockIndex, offsetInBlock }: TickPositionRecord,
  blockLengths: readonly number[],
  { leftTickPos: left, rightTickPos: right }: DeletedRange,
): TickPosition {
  const blocksLeftBefore = left.offsetInBlock > 0 ? 1 : 0;
  const blocksLeftBehind = right.offsetInBlock < (blockLengths[right.blockIndex] ?? 0) ? 1 : 0;
  const deletedBlocks = right.blockIndex - left.blockIndex + 1 - blocksLeftBefore - blocksLeftBehind;
  const isInCutBlock = blockIndex === right.blockIndex;
  return makeTickPosition(blockIndex - deletedBlocks, offsetInBlock - (isInCutBlock ? right.offsetInBlock : 0));
}

/** The same for a single point anywhere, which goes with the data that it marks. */
export function shiftPoint(
  position: TickPositionRecord,
  blockLengths: readonly number[],
  deleted: DeletedRange,
): TickPosition | undefined {
  if (TickPositionHelpers.isLessThan(position, deleted.leftTickPos)) {
    return makeTickPosition(position.blockIndex, position.offsetInBlock);
  }
  if (TickPositionHelpers.isLessThan(position, deleted.rightTickPos)) return undefined;
  return shiftTickPosAfterDeletedRange(position, blockLengths, deleted);
}
