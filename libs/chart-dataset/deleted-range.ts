/**
 * The data from `leftTickPos` up to, not including, `rightTickPos` are gone: whole blocks vanish, and what is left of a block on
 * either side is a block of its own.
 */
import { makeTickPosition, type TickPosition, TickPositionHelpers, type TickPositionRecord } from './types';

export interface DeletedRange {
  leftTickPos: TickPositionRecord;
  rightTickPos: TickPositionRecord;
}

/** Further than any recording goes. */
export const kBehindAllData: TickPositionRecord = { blockIndex: Number.MAX_SAFE_INTEGER, offsetInBlock: 0 };

/** The engine deletes from the first whole tick. */
export const wholeTicks = (left: TickPositionRecord, right: TickPositionRecord): DeletedRange => {
  const fromTick = ({ blockIndex, offsetInBlock }: TickPositionRecord) =>
    makeTickPosition(blockIndex, Math.ceil(Math.max(0, offsetInBlock)));
  return { leftTickPos: fromTick(left), rightTickPos: fromTick(right) };
};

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

/** The same for a single point anywhere, which goes with the tick that it marks: at the end of a block, with the last one. */
export function shiftPoint(
  position: TickPositionRecord,
  blockLengths: readonly number[],
  deleted: DeletedRange,
): TickPosition | undefined {
  const { blockIndex, offsetInBlock } = position;
  const lastTick = Math.max(0, (blockLengths[blockIndex] ?? 0) - 1);
  const marked = makeTickPosition(blockIndex, Math.min(offsetInBlock, lastTick));
  if (TickPositionHelpers.isLessThan(marked, deleted.leftTickPos)) return makeTickPosition(blockIndex, offsetInBlock);
  if (TickPositionHelpers.isLessThan(marked, deleted.rightTickPos)) return undefined;
  return shiftTickPosAfterDeletedRange(position, blockLengths, deleted);
}
