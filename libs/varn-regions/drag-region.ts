/** Where a region goes that is dragged as a whole. */
import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import {
  makeTickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
  type TickRange,
} from 'libs/chart-dataset/types';

export interface RegionTickPositions {
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
}

export type DraggingTicks = Pick<
  BlockPixelMap,
  'getRangeWidthInTicks' | 'getTickPositionsFromRange' | 'getBlockLengthTicks'
>;

/**
 * The region keeps its length. Unless snapping is off, it stops at the border of the block that the pointer is in. The pointer
 * moves it only while it is ahead of the point where the region was taken, `offsetInTicks` behind its left end.
 */
export function dragRegion(
  { leftTickPos: left, rightTickPos: right }: RegionTickPositions,
  direction: 'left' | 'right',
  ticks: DraggingTicks,
  mouse: TickPositionRecord,
  offsetInTicks: number,
  disableSnapping: boolean,
): TickRange {
  const endOf = (start: TickPositionRecord, width: number) =>
    ticks.getTickPositionsFromRange(start, 'left', width).rightTickPos;
  const startOf = (end: TickPositionRecord, width: number) =>
    ticks.getTickPositionsFromRange(end, 'right', width).leftTickPos;
  const isLeftwards = direction === 'left';

  const unchanged = { left, right };
  const grip = endOf(left, offsetInTicks);
  const [behind, ahead] = isLeftwards ? [mouse, grip] : [grip, mouse];
  if (TickPositionHelpers.isLessThan(ahead, behind)) return unchanged;
  const distance = ticks.getRangeWidthInTicks(grip, mouse);
  if (distance === 0) return unchanged;

  const width = ticks.getRangeWidthInTicks(left, right);
  const leading = isLeftwards ? startOf(left, distance) : endOf(right, distance);
  if (disableSnapping || leading.blockIndex === mouse.blockIndex) {
    return isLeftwards
      ? { left: leading, right: endOf(leading, width) }
      : { left: startOf(leading, width), right: leading };
  }

  const { blockIndex } = mouse;
  let origin = makeTickPosition(blockIndex, isLeftwards ? 0 : ticks.getBlockLengthTicks(blockIndex));
  const tail = isLeftwards ? endOf(origin, width) : startOf(origin, width);
  // The data may end before the region does.
  if (ticks.getRangeWidthInTicks(tail, origin) < width)
    origin = isLeftwards ? startOf(tail, width) : endOf(tail, width);
  return isLeftwards ? { left: origin, right: tail } : { left: tail, right: origin };
}

/** The region with its length, as far as the data allow, ending where the recorded data do. */
export const snapRegionToEndOfRecordedData = (
  { leftTickPos, rightTickPos }: RegionTickPositions,
  recordedDataEnd: TickPositionRecord,
  ticks: DraggingTicks,
): RegionTickPositions => ({
  leftTickPos: ticks.getTickPositionsFromRange(
    recordedDataEnd,
    'right',
    ticks.getRangeWidthInTicks(leftTickPos, rightTickPos),
  ).leftTickPos,
  rightTickPos: recordedDataEnd,
});
