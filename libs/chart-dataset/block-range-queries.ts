/** Cuts ranges of ticks at the borders of blocks. */
import { partitionRange } from 'libs/varn-algorithms/partition-range';
import { BlockHeaderType } from './block-header-type';
import { makeTickPosition, type TickPositionRecord, type TickRange } from './types';

/**
 * An end offset is exclusive: where the range runs on past a block, it equals the block's length.
 */
export interface BlockTickRange {
  blockIndex: number;
  startOffset: number;
  endOffset: number;
}

/**
 * With lengths 100, 200 and 300, a range from tick 40 of block 0 to tick 7 of block 2 gives
 * 40–100, 0–200 and 0–7. Where left lies in a later block than right, the loop never runs and the
 * answer is empty.
 */
export function blockTickRangesForRange(
  blockLengths: readonly number[],
  left: TickPositionRecord,
  right: TickPositionRecord,
): BlockTickRange[] {
  const ranges: BlockTickRange[] = [];
  // A right end beyond the known blocks is cut to the last one, which then counts up to its full
  // length.
  const last = Math.min(right.blockIndex, blockLengths.length - 1);
  for (let blockIndex = left.blockIndex; blockIndex <= last; blockIndex++) {
    ranges.push({
      blockIndex,
      startOffset: blockIndex === left.blockIndex ? left.offsetInBlock : 0,
      endOffset: blockIndex === right.blockIndex ? right.offsetInBlock : (blockLengths[blockIndex] ?? 0),
    });
  }
  return ranges;
}

/** Stretches in each of which one scale holds. */
export function partitionTickRangeIntoSubRangesSharingSameUnits(
  { left, right }: TickRange,
  blockHeaderTypes: readonly BlockHeaderType[],
): TickRange[] {
  return sameUnitSubRanges(left.blockIndex, right.blockIndex, blockHeaderTypes).map(blocks => {
    const [first = left.blockIndex, last = first] = [blocks[0], blocks.at(-1)];
    return {
      left: first === left.blockIndex ? left : makeTickPosition(first, 0),
      right: last === right.blockIndex ? right : makeTickPosition(last),
    };
  });
}

/**
 * A block whose header type is ScaleChanged opens a new stretch; others join the one before.
 */
export function sameUnitSubRanges(
  leftBlockIndex: number,
  rightBlockIndex: number,
  blockHeaderTypes: readonly BlockHeaderType[],
): number[][] {
  // Negative when the range is reversed; clamped, so that no blocks come out.
  const length = Math.max(0, rightBlockIndex - leftBlockIndex + 1);
  const blocks = Array.from({ length }, (_, i) => leftBlockIndex + i);
  return partitionRange(blocks, block => blockHeaderTypes[block] !== BlockHeaderType.ScaleChanged);
}
