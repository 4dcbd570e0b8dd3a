import type { BlockChannel } from './block-channel';

/** What the chart draws before a block. */
export enum BlockHeaderType {
  /** Nothing. */
  FirstBlockInDataset = 0,
  /** A separator. */
  Default = 1,
  /** The scales of the signals too: some signal's unit or default range is another one than in the block before. */
  ScaleChanged = 2,
}

/** A scale is drawn where a signal's data begin or begin again, never where they end. */
export function scaleChanged(channel: BlockChannel | undefined, previous: BlockChannel | undefined): boolean {
  if (!channel) return false;
  if (!previous) return true;
  if (channel.blockIndex === 0) return false;
  if (channel.unitName !== previous.unitName) return true;
  const [range, previousRange] = [channel.defaultYRange, previous.defaultYRange];
  return range.max !== previousRange.max || range.min !== previousRange.min;
}
