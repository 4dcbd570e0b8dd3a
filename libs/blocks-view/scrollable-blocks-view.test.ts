/*
 * Drives a scrollable view of data blocks through its public calls and compares the pixel at its
 * left edge, its zoom and its following of a recording with numbers worked out by hand. `viewOf`
 * builds each view at one tick per pixel, so pixels and ticks agree until a test zooms or crosses
 * the gap before a second block. Calls beginning with `ua` pass through the undo history of the
 * window, which is shared state: tests replace it and a hook puts a fresh one back. The last tests
 * put a scrollbar and a MobX reaction on top of the same view.
 */
import { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { NavigationUndoHistory, setNavigationUndoHistory } from 'libs/undohistory/navigation-history';
import { reaction } from 'mobx';
import { afterEach, expect, test, vi } from 'vitest';
import { BlocksViewScrollbar } from './blocks-view-scrollbar';
import { SetLeftEdgeAction } from './scroll-actions';
import { ScrollOrigin } from './scroll-origin';
import { ScrollableBlocksViewBase } from './scrollable-blocks-view-base';

const { Programmatic, UserDriven } = ScrollOrigin;

/** At one tick per pixel, with 5 pixels before the second block. */
function viewOf(blockLengths: number[], width = 400, isRecording = false): ScrollableBlocksViewBase {
  const view = new ScrollableBlocksViewBase();
  const blockHeaderTypes = blockLengths.map(() => BlockHeaderType.Default);
  const last = blockLengths.length - 1;
  // Only a recording has a block that is still being filled, always the last one. Following
  // depends on it: with `recording: false` the table below expects following to end even at the
  // end of the data.
  const fillingBlock = isRecording
    ? { block: last, secsPerTick: 0.001, blockLength: blockLengths[last] ?? 0 }
    : undefined;
  view.blockPixelMap = new BlockPixelMap({ blockLengths, blockHeaderTypes, fillingBlock });
  view.setWidth(width);
  view.initEventListeners();
  return view;
}

/** Keeps the steps, as tests of `undo` need them. */
class KeptSteps extends NavigationUndoHistory {
  readonly steps: { undo(): unknown }[] = [];
  override execute(action: Parameters<NavigationUndoHistory['execute']>[0]): void {
    // Kept before it runs, so that the list has the order in which the actions were started.
    this.steps.push(action);
    super.execute(action);
  }
}
/**
 * Calls the action's own `undo` and drops it from the list, so each call takes back one step
 * further. With no steps left it does nothing.
 */
const undoLast = (history: KeptSteps) => history.steps.pop()?.undo();

// The history is shared by the whole window, so one that a test has put in place, or taken away,
// would otherwise reach the next test.
afterEach(() => setNavigationUndoHistory(new NavigationUndoHistory()));

// The 2000 ticks end at the right edge of a 400-pixel view when its left edge is at 1600. Position
// 1595 is near enough to count as the end, 1500 is not. Away from the end, a programmatic scroll
// leaves following on unless the user is dragging.
test.each([
  { is: 'on', origin: Programmatic, to: 100, becomes: true },
  { is: 'on', origin: UserDriven, to: 100, becomes: false },
  { is: 'on', origin: Programmatic, to: 100, dragging: true, becomes: false },
  { is: 'off', origin: Programmatic, to: 1595, becomes: true },
  { is: 'off', origin: UserDriven, to: 1595, becomes: true },
  { is: 'off', origin: UserDriven, to: 1500, becomes: false },
  { is: 'on', origin: Programmatic, to: 1595, recording: false, becomes: false },
])('following that is $is becomes $becomes', ({ is, origin, to, dragging = false, recording = true, becomes }) => {
  const view = viewOf([2000], 400, recording);
  view.setAutoScroll(is === 'on');
  view.userDragStartedOrStopped(dragging);
  view.setLeftEdge(to, origin);
  expect([view.leftEdgeVirtualPixel, view.autoScroll]).toEqual([to, becomes]);
});

// What stays in place depends on where the view stands: its left edge at the start (0), its middle
// elsewhere (200 of 400 pixels), its right edge at the end (400).
test.each([
  { where: 'the start', left: 0, keeps: 0 },
  { where: 'the middle', left: 700, keeps: 200 },
  { where: 'the end', left: 1600, keeps: 400 },
])('zooming in at $where keeps its place', ({ left, keeps }) => {
  const view = viewOf([2000]);
  view.setLeftEdge(left);
  // Taken before the zoom, as the same pixel stands for another tick afterwards.
  const kept = view.clientPixToTickPos(keeps);
  view.zoomIn();
  expect(view.blockPixelMap.ticksPerPixel).toBe(0.5);
  expect(view.tickPosToClientPix(kept)).toBe(keeps);
});

// A view of 700 pixels that ends with the data begins at 2000 - 700 = 1300. From 700 it reaches
// only 1400, so nothing has to move. At 1700 a 400-pixel view already shows 100 blank pixels, and
// that place is kept, whereas 8000 shows no data at all.
test.each([
  { what: 'full of data begins earlier when it grows', left: 1600, width: 700, becomes: 1300 },
  { what: 'in the middle stays', left: 700, width: 700, becomes: 700 },
  { what: 'that becomes narrower stays', left: 1600, width: 200, becomes: 1600 },
  { what: 'beyond the end was left there on purpose', left: 1700, width: 700, becomes: 1700 },
  { what: 'behind all data shows their end', left: 8000, width: 700, becomes: 1300 },
])('a view $what', ({ left, width, becomes }) => {
  const view = viewOf([2000]);
  view.leftEdgeVirtualPixel = left;
  view.setWidth(width);
  expect(view.leftEdgeVirtualPixel).toBe(becomes);
});

test('a view that has grown goes back to its place when it is narrower again, unless it was moved since', () => {
  const view = viewOf([2000]);
  view.setLeftEdge(1600);
  const places = (...widths: number[]) =>
    widths.map(width => {
      view.setWidth(width);
      return view.leftEdgeVirtualPixel;
    });
  // Each width that needs it gives 2000 - width, so 500 gives 1500. The remembered place is 1600,
  // and it survives several changes in a row, including a width of 0.
  expect(places(500, 700, 600, 0, 700, 400)).toEqual([1500, 1300, 1400, 1600, 1300, 1600]);
  expect(places(700)).toEqual([1300]);
  // A move replaces the remembered place: at 400 pixels the view now stays at 1200 and does not
  // return to 1600.
  view.setLeftEdge(1200);
  expect(places(400)).toEqual([1200]);
});

test('zooming keeps the end in place while the view follows it', () => {
  const view = viewOf([2000], 400, true);
  // At 0.5 ticks per pixel the data are 4000 pixels long, so their end is shown from 4000 - 400 =
  // 3600. The requested tick gives way to it.
  view.zoomAndScrollToTick(0.5, at(0, 300), 100);
  expect([view.leftEdgeVirtualPixel, view.autoScroll]).toEqual([3600, true]);
  // The same zoom only scrolls, and away from the end.
  view.zoomAndScrollToTick(0.5, at(0, 300), 100);
  // Tick 300 lies at pixel 600 and is wanted 100 pixels from the left edge, hence 500.
  expect([view.leftEdgeVirtualPixel, view.autoScroll]).toEqual([500, false]);
});

test('a range is shown with blank space around it, also before the data', () => {
  const view = viewOf([2000], 1000);
  // 400 ticks take 800 of the 1000 pixels at 0.5 ticks per pixel. The other 200, the fraction 0.2
  // of the width, are split into 100 on each side, which puts the left edge at -100.
  view.zoomAndScrollToRange(at(0, 0), at(0, 400), 0.2);
  expect(view.blockPixelMap.ticksPerPixel).toBe(0.5);
  expect(view.leftEdgeVirtualPixel).toBe(-100);
  // The edge lies before the data, but its tick position is held at their first tick.
  expect(view.leftTickPos).toEqual(at(0, 0));
});

test('the edges lie in the data', () => {
  const view = viewOf([1000, 500]);
  // Pixels 1000 to 1004 are the gap before the second block. There `leftBlock` still gives the
  // first block, while the first data in view belong to the second.
  view.leftEdgeVirtualPixel = 1002;
  expect([view.leftBlock, view.blockContainingUnitsAtLeft]).toEqual([0, 1]);
  // The second block starts at pixel 1005 and the right edge is at 1402, so its offset is 397.
  expect([view.leftTickPos, view.rightTickPos]).toEqual([at(1, 0), at(1, 397)]);
  view.leftEdgeVirtualPixel = 1400;
  // The right edge, at 1800, would be offset 795. It is limited to 500, the position just after
  // the last tick.
  expect(view.rightTickPos).toEqual(at(1, 500));
  expect(view.getDataLimitedClientToTickPosition(300)).toEqual(at(1, 500));
  expect(view.visibleRangeForBlock(0)).toBeUndefined();
  // The left offset is 1400 - 1005 = 395. The right one names the last visible tick itself, 499,
  // unlike the position 500 above.
  expect(view.visibleRangeForBlock(1)).toEqual({ leftOffset: 395, rightOffset: 499 });
});

test('those who watch the visible data are not woken by a recording that grows elsewhere', () => {
  const view = viewOf([1000]);
  const seen = vi.fn();
  view.registerScrollableEvents(seen);
  // The view shows pixels 0 to 400 of 1000, so growth at the end changes nothing in it.
  view.onEvent({ type: 'sampling block changed' });
  expect(seen).not.toHaveBeenCalled();
  // From 600 the view reaches 1000, the end of the block, where the same event now concerns what
  // is shown.
  view.setLeftEdge(600);
  view.onEvent({ type: 'sampling block changed' });
  view.blockPixelMap.ticksPerPixel = 2;
  expect(seen.mock.calls).toEqual([[{ type: 'visible data changed' }], [{ type: 'visible data changed' }]]);
});

test('the steps of users can be taken back', () => {
  const history = new KeptSteps();
  setNavigationUndoHistory(history);
  const view = viewOf([2000]);
  view.setLeftEdge(300);
  const place = () => [view.leftEdgeVirtualPixel, view.blockPixelMap.ticksPerPixel];

  // Far beyond the data, so the view stops at 2000 - 400 = 1600.
  view.uaAdjustLeftEdge(9999);
  expect(place()).toEqual([1600, 1]);
  undoLast(history);
  // Tick 1000 is 700 pixels from the left edge, outside the view. After the zoom it stands in the
  // middle: 2000 - 200 = 1800.
  view.uaMouseWheelZoomAboutPoint(-800, at(0, 1000));
  expect(place()).toEqual([1800, 0.5]);
  undoLast(history);
  // Pixel 200 shows tick 500. At 0.5 that tick is at pixel 1000, and keeping it under the pointer
  // gives 1000 - 200 = 800.
  view.uaDragZoomScrollAboutPoint(0, -100, 200);
  expect(place()).toEqual([800, 0.5]);
  undoLast(history);
  // Without vertical movement the zoom stays, and the view moves by the 70 pixels alone.
  view.uaDragZoomScrollAboutPoint(70, 0, 200);
  expect(place()).toEqual([370, 1]);
  undoLast(history);
  // Tick 500, in the middle, moves to pixel 250, and 250 - 200 = 50.
  view.uaHorizontalZoomOut();
  expect(place()).toEqual([50, 2]);
  undoLast(history);
  view.uaScroll('left');
  expect(view.leftEdgeVirtualPixel).toBeLessThan(300);
  undoLast(history);
  expect(place()).toEqual([300, 1]);

  view.uaZoomAndScrollToTick(0.5, at(0, 500), 100);
  expect(place()).toEqual([900, 0.5]);
  // Every earlier step has been popped, so the empty list shows that this last call left none.
  expect(history.steps).toEqual([]);

  setNavigationUndoHistory(undefined);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  // Without a history the action is not carried out: the view stays at 900.
  view.uaSetLeftEdge(7, UserDriven);
  expect(place()).toEqual([900, 0.5]);
});

test('a scrollbar tells what the user does from what only echoes the view', () => {
  const view = viewOf([2000], 400, true);
  const origins: ScrollOrigin[] = [];
  // Notes the origin of each scroll before carrying it out. Calls to `view.setLeftEdge` do not
  // come through here, which is why 700 below adds no entry.
  setNavigationUndoHistory({
    execute: action => {
      if (action instanceof SetLeftEdgeAction) origins.push(action.origin);
      action.do();
    },
  });
  const scrollbar = new BlocksViewScrollbar(view);
  scrollbar.userScroll(0);
  expect(view.autoScroll).toBe(true); // an echo of a view that is about to follow
  scrollbar.userScroll(9999);
  expect([scrollbar.lastPositionFromMyself, scrollbar.needScrollbarUpdate]).toEqual([1600, false]);
  scrollbar.userScroll(500);
  expect([view.autoScroll, scrollbar.lastPositionChangeWasFromMe]).toEqual([false, true]);

  view.setLeftEdge(700);
  expect(scrollbar.lastPositionChangeWasFromMe).toBe(false);
  // The view is already at 700, so this counts as an echo and is programmatic. The move to 710
  // differs from the view and is the user's.
  scrollbar.userScroll(700);
  scrollbar.externalScroll(700);
  scrollbar.userScroll(710);
  expect(origins).toEqual([Programmatic, UserDriven, UserDriven, Programmatic, UserDriven]);
  scrollbar.dispose();
});

test('a scroll is one change for those who watch', () => {
  const view = viewOf([2000]);
  const seen: unknown[] = [];
  // Builds a new array on each run, so a change to either value would be reported, even one
  // halfway through the scroll. The starting values are not reported.
  const stop = reaction(
    () => [view.leftEdgeVirtualPixel, view.blockPixelMap.ticksPerPixel],
    place => seen.push(place),
  );
  view.zoomAndScrollToTick(0.5, at(0, 1000), 0);
  stop();
  expect(seen).toEqual([[2000, 0.5]]);
});
