/*
 * Decides whether two edge times would make an acceptable region, and words the reason when they
 * would not. The seconds are turned into whole ticks, the edges are compared with each other, and
 * a pair in the right order is then checked against the limits of its blocks. The region itself is
 * not changed.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import { TickPositionHelpers, type TickPositionRecord } from 'libs/chart-dataset/types';
import { formatDuration } from 'libs/utility/time';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { Duration } from 'luxon';

export interface TimeValidity {
  valid: boolean;
  /** Empty when there is nothing to say. */
  message: string;
}

export interface RegionTimesValidity {
  start: TimeValidity;
  end: TimeValidity;
}

const kValid: TimeValidity = { valid: true, message: '' };
const refuse = (message = ''): TimeValidity => ({ valid: false, message });

/** Whether the region could have these edges. Each is in the block where the region has it now, in seconds from its start. */
export function checkRegionTimes(
  region: ReadonlyRegion | undefined,
  startSeconds: number,
  endSeconds: number,
): RegionTimesValidity {
  // With nothing to check against, both edges are refused without a message.
  if (!region?.hasDataset || region.dataset.blockLengths.length === 0) return { start: refuse(), end: refuse() };
  const { dataset } = region;
  const toTicks = ({ blockIndex }: TickPositionRecord, seconds: number): TickPositionRecord => ({
    blockIndex,
    offsetInBlock: Math.round(dataset.blockSecondsToQelPosition(blockIndex, seconds).offsetInBlock),
  });
  const start = toTicks(region.leftTickPos, startSeconds);
  const end = toTicks(region.rightTickPos, endSeconds);
  // Strictly less, and after rounding: two times that fall on the same tick are refused, so a
  // region cannot have zero length.
  if (!TickPositionHelpers.isLessThan(start, end)) {
    return {
      start: refuse('Start time must be before the end time'),
      end: refuse('End time must be after the start time'),
    };
  }
  return { start: checkIsInBlock(region, start, 'Start'), end: checkIsInBlock(region, end, 'End') };
}

function checkIsInBlock(
  { dataset }: ReadonlyRegion,
  { blockIndex, offsetInBlock }: TickPositionRecord,
  edge: 'Start' | 'End',
): TimeValidity {
  // An index without a block counts as length 0.
  const length = dataset.blockLengths[blockIndex] ?? 0;
  // The block that is being recorded has no end yet.
  const isGrowing = dataset.getBlock(blockIndex)?.isFilling ?? false;
  // The end of the block is still allowed: with a length of 2000, tick 2000 passes and 2001 is
  // refused unless the block is filling. A negative offset is refused in either case.
  if (offsetInBlock >= 0 && (offsetInBlock <= length || isGrowing)) return kValid;
  const secondsAt = (tick: number) =>
    Number(dataset.datasetSys.QelPositionToSeconds(blockIndex, tick, SysTimeMode.kFromStartOfBlock).toFixed(3));
  const describe = (seconds: number) => formatDuration(Duration.fromObject({ seconds }));
  const [earliest, latest] = [secondsAt(0), secondsAt(length)];
  // The short wording serves for a time that is too late in a block starting at 0 s. At 1000 ticks
  // a second and a length of 2000, tick 2500 gives "End time must be less than 2 s". Otherwise
  // both limits are named.
  if (earliest === 0 && offsetInBlock > length) return refuse(`${edge} time must be less than ${describe(latest)}`);
  return refuse(`${edge} time must be between ${describe(earliest)} and ${describe(latest)}`);
}
