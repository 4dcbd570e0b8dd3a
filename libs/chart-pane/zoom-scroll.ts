/**
 * What a zoom does to a compression: the ticks per pixel of a time axis, or the factor of a lane's scale. A larger
 * compression shows more and smaller.
 */
export type ZoomDirection = 'in' | 'out';

const ZOOM_BASE_PRESETS = [0.1, 0.2, 0.5];
const ZOOM_MULTIPLIERS = [1, 10, 100, 1e3, 1e4, 1e5, 1e6, 1e7, 1e8, 1e9];
/** Ascending: 0.1, 0.2, 0.5, 1, 2, 5 and so on. */
const ZOOM_PRESETS: readonly number[] = ZOOM_MULTIPLIERS.flatMap(multiplier =>
  ZOOM_BASE_PRESETS.map(preset => preset * multiplier),
);

export const ZoomConstants = {
  MIN_ZOOM: presetAt(0),
  MAX_ZOOM: presetAt(ZOOM_PRESETS.length - 1),
  ZOOM_PRESETS,
} as const;

/** How far a whole recording may shrink, as a part of its view. */
const kScreenPercentage = 0.1;
const kChangePerWheelUnit = 0.00125;

/** The preset beside the one nearest to the compression; the first and the last preset have none beyond them. */
export function calculateCompressionOnZoomButtonClick(direction: ZoomDirection, compression: number): number {
  return presetAt(getClosestZoomPresetIndex(compression) + (direction === 'out' ? 1 : -1));
}

/** Turning the wheel forth and back by the same amount restores the compression. */
export function calculateNewCompressionOnMouseWheel(deltaY: number, compression: number): number {
  return deltaY > 0
    ? compression * (1 + kChangePerWheelUnit * deltaY)
    : compression / (1 - kChangePerWheelUnit * deltaY);
}

export function calculateYScaleChangeOnZoomButtonClick(direction: ZoomDirection, compression: number): number {
  return direction === 'out' ? compression * 2 : compression / 2;
}

export const calcZoomOutLimitation = (globalTickLength: number, blocksViewWidth: number): number =>
  globalTickLength / (blocksViewWidth * kScreenPercentage);

/** Nearness is the ratio: between 2 and 5 the border lies at 3.16. Of two equally near presets the smaller one counts. */
export function getClosestZoomPresetIndex(compression: number): number {
  const firstAbove = ZOOM_PRESETS.findIndex(preset => preset >= compression);
  if (firstAbove === -1) return ZOOM_PRESETS.length - 1;
  if (firstAbove === 0) return 0;
  const below = presetAt(firstAbove - 1);
  return compression / below <= presetAt(firstAbove) / compression ? firstAbove - 1 : firstAbove;
}

function presetAt(index: number): number {
  return ZOOM_PRESETS[Math.min(Math.max(index, 0), ZOOM_PRESETS.length - 1)] as number;
}
