/*
 * Checks how ranges of pixels and of ticks are cut at the borders of blocks, and how ranges of
 * ticks are cut where the scale changes. The pixel cases run getBlockRanges over a small computed
 * layout, so the expected numbers can be worked out by hand. The tick cases need only lengths,
 * positions and header types.
 */
import { expect, test } from 'vitest';
import { BlockHeaderType } from './block-header-type';
import { type BlockPixels, getBlockRanges } from './block-pixel-ranges';
import { blockTickRangesForRange, partitionTickRangeIntoSubRangesSharingSameUnits } from './block-range-queries';
import { makeTickPosition } from './types';

/** Blocks of 100 pixels, each behind a header of 10 but the first. */
function layout(blocks: number, recordingBlockIndex?: number): BlockPixels {
  // Data lie at 0–100, 110–210 and 220–320.
  const start = (block: number) => block * 110;
  return {
    isRecording: recordingBlockIndex !== undefined,
    recordingBlockIndex,
    // Without blocks this is 0 and not −10, which is what lets getBlockRanges stop at once.
    getWorldLengthInVirtualPixels: () => Math.max(0, blocks * 110 - 10),
    // The added 10 counts a header to the block behind it: pixel 104 gives floor(114 / 110) = 1.
    virtualPixelToBlock: pixel => Math.min(blocks - 1, Math.max(0, Math.floor((pixel + 10) / 110))),
    getBlockDataStartPix: start,
    getBlockDataWidthPixels: () => 100,
  };
}

// Rows give block index, left and width. Up to a header, the right edge 105 falls to block 1 but
// lies 5 before its data, so only block 0 remains. While recording, the data end at 320, within
// the range, so the width is −1.
test.each([
  { what: 'inside a block', left: 130, length: 50, gives: [[1, 20, 50]] },
  { what: 'from a header on', left: 104, length: 50, gives: [[1, 0, 50]] },
  { what: 'over three blocks', left: 50, length: 200, gives: [[0, 50, 50], [1, 0, 100], [2, 0, 30]] }, // biome-ignore format: a row
  { what: 'up to a header', left: 50, length: 55, gives: [[0, 50, 50]] },
  { what: 'behind the data', left: 400, length: 50, gives: [[2, 180, 0]] },
  { what: 'without blocks', blocks: 0, left: 0, length: 50, gives: [] },
  { what: 'while recording', recording: 2, left: 230, length: 2 ** 31 - 1, gives: [[2, 10, -1]] },
  { what: 'behind what was recorded', recording: 2, left: 400, length: 2 ** 31 - 1, gives: [[2, 180, -1]] },
])('pixels $what', ({ left, length, gives, blocks = 3, recording }) => {
  const ranges = [...getBlockRanges({ left, length }, layout(blocks, recording))];
  expect(ranges.map(range => [range.blockIndex, range.left, range.width])).toEqual(gives);
});

test('ticks are cut at the borders of blocks', () => {
  const at = makeTickPosition;
  expect(blockTickRangesForRange([100, 200, 300], at(0, 40), at(2, 7))).toEqual([
    { blockIndex: 0, startOffset: 40, endOffset: 100 },
    { blockIndex: 1, startOffset: 0, endOffset: 200 },
    { blockIndex: 2, startOffset: 0, endOffset: 7 },
  ]);
  // Left lies behind right.
  expect(blockTickRangesForRange([100, 200], at(1, 0), at(0, 0))).toEqual([]);
});

test('a range is cut where the scale changes', () => {
  const { FirstBlockInDataset, ScaleChanged, Default } = BlockHeaderType;
  const [left, right] = [makeTickPosition(0, 100), makeTickPosition(3, 50)];
  // Blocks 1 and 3 change the scale, so 0, 1–2 and 3 stay together.
  const types = [FirstBlockInDataset, ScaleChanged, Default, ScaleChanged];
  expect(partitionTickRangeIntoSubRangesSharingSameUnits({ left, right }, types)).toEqual([
    { left, right: makeTickPosition(0) },
    { left: makeTickPosition(1, 0), right: makeTickPosition(2) },
    { left: makeTickPosition(3, 0), right },
  ]);
});
