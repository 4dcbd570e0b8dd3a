import { BlockSecondsToQelPositionSysFlags as Flags, SysTimeMode } from 'engine/protocol/enums';
import type { TickPosition } from 'engine/protocol/types';
import type { Block } from './block';

/** The seconds of a position, as the time mode counts them. `first` is the dataset's first block. */
export function toSeconds(block: Block, first: Block, offset: number, timeMode: number): number {
  const seconds = block.tickAt(offset) * block.secsPerTick;
  const mode = timeMode & ~SysTimeMode.kAsUTC;
  if (mode === SysTimeMode.kFromStartOfFile) return (block.startUtc - first.startUtc) / 1000 + seconds;
  if (mode !== SysTimeMode.kTimeOfDay) return seconds;
  const zone = timeMode & SysTimeMode.kAsUTC ? 0 : block.zoneMinutes * 60;
  return block.startUtc / 1000 + zone + seconds;
}

/** To make one takes far longer than to use it. */
let dateFormat: Intl.DateTimeFormat | undefined;

/** In the language of the page, by the clocks of the place where it was recorded. */
export function toDate(block: Block, first: Block, offset: number, timeMode: number): string {
  const seconds = toSeconds(block, first, offset, SysTimeMode.kTimeOfDay | (timeMode & SysTimeMode.kAsUTC));
  if (!Number.isFinite(seconds)) return '';
  dateFormat ??= new Intl.DateTimeFormat(undefined, { timeZone: 'UTC' });
  return dateFormat.format(seconds * 1000);
}

/** Not rounded; limited to the block only when asked. */
export function toPosition(flags: number, blockIndex: number, block: Block, seconds: number): TickPosition {
  const offset = seconds / block.secsPerTick;
  const isLimited = (flags & Flags.kLimitToRecordEnd) !== 0;
  return { blockIndex, offsetInBlock: isLimited ? block.tickWithin(offset) : offset };
}
