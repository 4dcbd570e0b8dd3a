/** Cuts a range of virtual pixels, in which the chart lays out the blocks side by side, at the borders of blocks. */

export interface BlockPixelRange {
  blockIndex: number;
  /** From the start of the block's data. */
  left: number;
  /** −1: as far as a filling block will get. */
  width: number;
}

export interface VirtualPixelRange {
  left: number;
  length: number;
}

/** The layout of the chart's blocks. */
export interface BlockPixels {
  readonly isRecording: boolean;
  readonly recordingBlockIndex?: number;
  getWorldLengthInVirtualPixels(): number;
  virtualPixelToBlock(virtualPixel: number): number;
  getBlockDataStartPix(blockIndex: number): number;
  getBlockDataWidthPixels(blockIndex: number): number;
}

/** Open-ended when the block is being recorded and does not fill the wanted range yet. */
export function adjustBlockWidthIfFilling(
  width: number,
  pixels: BlockPixels,
  blockIndex: number,
  { left, length }: VirtualPixelRange,
): number {
  if (!pixels.isRecording || blockIndex !== pixels.recordingBlockIndex) return width;
  const dataEnd = pixels.getBlockDataStartPix(blockIndex) + pixels.getBlockDataWidthPixels(blockIndex);
  return dataEnd <= left + length ? -1 : width;
}

export function* getBlockRanges(range: VirtualPixelRange, pixels: BlockPixels): Generator<BlockPixelRange, void> {
  if (pixels.getWorldLengthInVirtualPixels() === 0 && !pixels.isRecording) return;
  const right = range.left + range.length;
  const first = pixels.virtualPixelToBlock(range.left);
  const last = pixels.virtualPixelToBlock(right);

  const dataWidth = pixels.getBlockDataWidthPixels(first);
  const left = Math.max(range.left - pixels.getBlockDataStartPix(first), 0);
  // A view that begins behind the data must not seem open-ended.
  const width = Math.max(Math.min(dataWidth, range.length, dataWidth - left), 0);
  yield { blockIndex: first, left, width: adjustBlockWidthIfFilling(width, pixels, first, range) };

  for (let block = first + 1; block < last; block++) {
    const whole = pixels.getBlockDataWidthPixels(block);
    yield { blockIndex: block, left: 0, width: adjustBlockWidthIfFilling(whole, pixels, block, range) };
  }
  if (last <= first) return;
  const widthInLast = adjustBlockWidthIfFilling(right - pixels.getBlockDataStartPix(last), pixels, last, range);
  // Only the header of the last block is in view.
  if (widthInLast < 0 && !pixels.isRecording) return;
  yield { blockIndex: last, left: 0, width: widthInLast };
}
