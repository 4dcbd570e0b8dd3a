/*
 * Pins down the arithmetic of the overview port and the scrollbar, and the text of the zoom
 * factor, with literal numbers. Where a view is needed, a small fake supplies the length of the
 * world, the width and the left edge, and its spies record the scrolling that the overview
 * handlers ask for.
 */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { ScrollOrigin } from 'libs/blocks-view/scroll-origin';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, it, vi } from 'vitest';
import { getIdealMiddlePortPosition, getPortLeftPosition, getPortWidthPixels } from '../../models/overview-port';
import { getVirtualPixelOfThumb, getVisibleThumb, makeMapper } from './pane-scrollbar';
import { getZoomFactorText, makeOverviewHandlers } from './time-range-scaling';

const view = (worldLength: number, width: number, leftEdgeVirtualPixel = 0, isFollowing = false) => {
  const scrollable = {
    leftEdgeVirtualPixel,
    blockPixelMap: { getWorldLengthInVirtualPixels: () => worldLength },
    isRecordingAndAutoscroll: () => isFollowing,
    uaSetLeftEdge: vi.fn(),
    uaDragZoomScrollAboutPoint: vi.fn(),
  };
  // The same members stand on the view and under scrollable, because the tested functions read
  // from both; the spies are shared, so a call by either way is seen.
  return partialImpl<BlocksView & { scrollable: typeof scrollable }>({ ...scrollable, scrollable, width });
};

// The plain ratio gives 800 / 8000 * 800 = 80, where 81 is expected. At 7200 the left is 719, so
// that the port ends at 800. A world of 800,000 would leave less than a pixel, yet the port stays
// 11 wide.
it.each([
  [8000, 0, 81, 0],
  [8000, 4000, 81, 400],
  [8000, 7200, 81, 719],
  [800_000, 0, 11, 0],
  [600, 0, 801, 0],
  [0, 0, 800, 0],
])('over a world of %d pixels, at %d, the port is %d wide and begins at %d', (world, leftEdge, width, left) => {
  const main = view(world, 800, leftEdge);
  expect([getPortWidthPixels(main, 800), getPortLeftPosition(main, 800)]).toEqual([width, left]);
});

it('a press in the overview centres the view there, and a drag along all of it scrolls by one width', () => {
  expect(getIdealMiddlePortPosition(view(8000, 800, 4000), 800)).toBeCloseTo(440);
  const main = view(2000, 600);
  // 200 of 400 is the middle of the world, 1000; less half the view, 300, the left edge is 700.
  makeOverviewHandlers(main, main, 400).onOverviewClick(200);
  expect(main.scrollable.uaSetLeftEdge).toHaveBeenCalledWith(700, ScrollOrigin.UserDriven);
  const wide = view(9000, 1000);
  // 80 of 800 is a tenth of the overview, hence a tenth of the view's width, 100. The zoom is
  // about the view's middle, 500.
  makeOverviewHandlers(wide, wide, 800).onOverviewDrag(80, 0);
  expect(wide.scrollable.uaDragZoomScrollAboutPoint).toHaveBeenCalledWith(100, 0, 500);
});

it.each([
  [1, '1:1'],
  [0.5, 'x2.00'],
  [2.5, '2.50:1'],
  [999.999, '1000.00:1'],
  [1500, '2k:1'],
  [2500.5, '2.50k:1'],
])('%d ticks per pixel are written as %s', (ticksPerPixel, text) => {
  expect(getZoomFactorText(ticksPerPixel)).toBe(text);
});

// Above 2 ** 24 the length is halved until it fits: 50,000,000 * 0.8 / 4 = 10,000,000. In the last
// row nothing can scroll, and the scale is 1 / 0.8.
it.each([
  [100_000, 1000, 1000, 100_000, 1],
  [2000, 1000, 980, 1960, 1.0204],
  [2 ** 24, 1000, 1000, 2 ** 24, 1],
  [2 ** 24 + 1, 1000, 1000, 8_388_608.5, 2.0001],
  [50_000_000, 1000, 800, 10_000_000, 5.0003],
  [1000, 1000, 800, 800, 1.25],
])('a world of %d pixels in a view of %d has a scrollbar of %d and %d', (world, width, bar, length, scale) => {
  const mapper = makeMapper(world, width, bar);
  expect(mapper.scrollbarDocumentLength).toBe(length);
  expect(mapper.toVirtualPix(1)).toBeCloseTo(scale, 4);
  expect(mapper.toScrollbarPix(mapper.toVirtualPix(7))).toBeCloseTo(7);
});

it('the thumb of a long recording moves by whole steps, and reaches both ends', () => {
  const thumb = (leftEdge: number) => getVisibleThumb(view(200_000, 1000, leftEdge), 1000);
  expect(thumb(0)).toEqual({ position: 0, max: 200_000 });
  expect(thumb(5000)).toEqual(thumb(5010));
  // The step is 64 here, so 5200 becomes 81 * 64 = 5184. The end is not rounded, or 199,000 would
  // become 198,976.
  expect([5200, 199_000].map(leftEdge => thumb(leftEdge).position)).toEqual([5184, 199_000]);
});

it('the thumb of a view that follows a recording stays at the end, and leaves it as soon as it is dragged', () => {
  const following = (worldLength: number) => view(worldLength, 1000, worldLength - 1000, true);
  const { position, max } = getVisibleThumb(following(190_000), 1000);
  // Both lengths round to 3 * 65,536 = 196,608, so the thumb stands still while the recording
  // grows.
  expect([position, max]).toEqual([max - 1000, getVisibleThumb(following(191_000), 1000).max]);
  const dragged = (pixels: number) => getVirtualPixelOfThumb(following(190_000), 1000, position - pixels, max);
  // The bar is longer than the recording here, so offsets are scaled by 189,000 / 195,608, and an
  // undragged thumb still means the true left edge.
  expect([dragged(0), dragged(position / 2), dragged(position)]).toEqual([189_000, 94_500, 0]);
});
