/*
 * Tells whether the middle of one window lies within the rectangle of another.
 */
import type { WindowBounds } from 'libs/window-manager/window-state';

/** What a window shows stands in its middle. */
export function covers(upper: WindowBounds | undefined, lower: WindowBounds | undefined): boolean {
  // A missing position becomes NaN, which makes the comparisons below false: an absent window
  // neither covers nor is covered.
  const { x = Number.NaN, y = Number.NaN, width = 0, height = 0 } = upper ?? {};
  const middle = {
    x: (lower?.x ?? Number.NaN) + (lower?.width ?? 0) / 2,
    y: (lower?.y ?? 0) + (lower?.height ?? 0) / 2,
  };
  return x <= middle.x && middle.x < x + width && y <= middle.y && middle.y < y + height;
}
