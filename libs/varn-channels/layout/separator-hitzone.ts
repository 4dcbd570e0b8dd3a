/** Where the pointer grips the line between two lanes. Heights are in pixels from the top of the first lane. */
import { kLaneBorderSizePix } from '../channels-constants';

const kTolerancePix = 8;

interface PlacedLane {
  readonly topPixel: number;
  readonly height: number | undefined;
}

export interface SeparatorHitzone {
  top: number;
  height: number;
}

/** The gap between two subjects lies within it. */
export function getSeparatorHitzone(upper: PlacedLane, lower: PlacedLane): SeparatorHitzone {
  const gap = lower.topPixel - upper.topPixel - (upper.height ?? 0);
  const border = gap > 0 ? 0 : kLaneBorderSizePix;
  const height = Math.floor(gap + border + 2 * kTolerancePix);
  return { top: Math.floor(lower.topPixel - gap / 2 - height / 2), height };
}

/** The lane above the separator. Where two zones overlap, the upper one counts. */
export const topChannelIfInHitzone = <Lane extends PlacedLane>(y: number, lanes: readonly Lane[]): Lane | undefined =>
  lanes.find((lane, index) => {
    const next = lanes[index + 1];
    if (!next) return false;
    const { top, height } = getSeparatorHitzone(lane, next);
    return top <= y && y <= top + height;
  });

export const yIsInSeparatorHitzone = (y: number, lanes: readonly PlacedLane[]): boolean =>
  topChannelIfInHitzone(y, lanes) !== undefined;
