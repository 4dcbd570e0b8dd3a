/*
 * Checks zooming by button, which moves along a fixed list of presets, and by wheel, which scales
 * continuously.
 */
import { expect, test } from 'vitest';
import {
  calculateCompressionOnZoomButtonClick as press,
  calculateNewCompressionOnMouseWheel as turnWheel,
  ZoomConstants,
} from './zoom-scroll';

const { MIN_ZOOM, MAX_ZOOM, ZOOM_PRESETS } = ZoomConstants;

// Nearness goes by ratio: 4 is 2 times the preset 2 but only 1.25 times below 5, so it counts as 5
// and steps to 2 or 10. Beyond either end, the outermost preset is the starting point.
test.each([
  { at: 1, in: 0.5, out: 2 },
  { at: 2.2, in: 1, out: 5 },
  { at: 4, in: 2, out: 10 },
  { at: MIN_ZOOM, in: MIN_ZOOM, out: 0.2 },
  { at: MIN_ZOOM / 7, in: MIN_ZOOM, out: 0.2 },
  { at: MAX_ZOOM, in: ZOOM_PRESETS.at(-2), out: MAX_ZOOM },
  { at: MAX_ZOOM * 7, in: ZOOM_PRESETS.at(-2), out: MAX_ZOOM },
])('the zoom buttons step from $at to the presets beside it', ({ at, ...expected }) => {
  expect({ in: press('in', at), out: press('out', at) }).toEqual(expected);
});

test('the wheel turned back restores the compression', () => {
  expect(turnWheel(100, 8)).toBe(9);
  // 8 × 1.125 gives 9, and 9 / 1.125 gives 8 again, since turning back divides by the same factor.
  expect(turnWheel(-100, turnWheel(100, 8))).toBe(8);
  expect(turnWheel(0, 8)).toBe(8);
  // However far it is turned, the compression stays positive.
  expect(turnWheel(-1e6, 8)).toBeGreaterThan(0);
});
