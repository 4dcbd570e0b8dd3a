// @vitest-environment jsdom
import { Canvas } from 'libs/varn-canvas/canvas';
import { runInAction } from 'mobx';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import type { ClientArea, UndrawnRange } from '../channels-interfaces';
import { calcBlockDrawParams } from './block-draw-params';
import { LanesDataImpl } from './lanes-data';
import { PlainLanes, type PlainLanesOptions } from './testing/plain-lanes';
import type { DrawingContext, WebGlContextAccess } from './web-gl-context-access';

/** Notes which columns are drawn, and what of them had no data. */
class FakeGraphics implements WebGlContextAccess, DrawingContext {
  /**
   * Two lanes of 100 pixels come to 200, which is more than this, so the test with three lanes
   * expects a frame for each of them.
   */
  readonly maxHeight: number = 150;
  frames: ClientArea[] = [];
  undrawn: Partial<UndrawnRange> = {};
  /**
   * `onRestored` puts the listener of `initCanvas` here, so that a test can play the return of a
   * lost graphics context by calling it.
   */
  restored = () => {};
  hasContext = () => true;
  resizeBiggerIfNeeded = () => {};
  prepareForNewFrame = (area: ClientArea) => void this.frames.push(area);
  copyOntoLayer = () => {};
  onRestored = (listener: () => void) => {
    this.restored = listener;
    return () => {};
  };
  getInstance = () => this;
  /**
   * A range from 0 to 0 lacks nothing. `undrawn` is spread last and read at the time of drawing,
   * so a test can change the outcome for drawers that exist already.
   */
  createTraceDrawer = () => ({ drawInBlock: () => ({ left: 0, right: 0, fetcherOk: true, ...this.undrawn }) });

  /** Since the last call: from and to which column. */
  takeDrawn(): [number, number][] {
    // `splice(0)` empties the list as it reads it; without that, later expectations would see
    // earlier frames again.
    return this.frames.splice(0).map(({ leftPix, width }) => [leftPix, leftPix + width]);
  }
}

beforeEach(() => {
  // `queueMicrotask` is not in this list and stays real, since `moveView` relies on it to get the
  // drawing done without moving the clock.
  vi.useFakeTimers({ toFake: ['performance', 'setTimeout', 'clearTimeout'] });
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => setTimeout(callback, 16));
  // `clearTimeout` is looked up here and now, so this has to come after the fake timers are in
  // place, or it could not cancel their frames.
  vi.stubGlobal('cancelAnimationFrame', clearTimeout);
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/**
 * `init` runs its reactions while there is no canvas, which draws nothing. The first frame comes
 * from `initCanvas`, through `onResize`, before this returns.
 */
function open(options: Partial<PlainLanesOptions> = {}) {
  const lanes = new PlainLanes({ width: 500, laneHeight: 100, lanes: [[Math.sin]], samples: 100_000, ...options });
  const graphics = new FakeGraphics();
  const data = new LanesDataImpl(lanes, graphics);
  data.init();
  data.initCanvas(data.makeLanesCanvas(new Canvas()));
  onTestFinished(() => data.dispose());
  return { lanes, graphics, data };
}
/**
 * Longer than the 250 ms for which small arrivals are collected, so those are drawn too. The async
 * form lets promises and microtasks run between the timers.
 */
const settle = () => vi.advanceTimersByTimeAsync(400);
/** What is lacking is asked for first, and then the view is drawn in the same turn. */
const moveView = async (move: () => void) => {
  // The reactions run when the action ends, once for all that `move` changed. They fetch at once
  // and queue the drawing as a microtask.
  runInAction(move);
  // That microtask was queued before this one, so the drawing is over when the test goes on. The
  // clock has not moved, so answers that wait for a timer are still to come.
  await Promise.resolve();
};
const scrollTo = (lanes: PlainLanes, left: number) =>
  moveView(() => {
    lanes.blocksView.leftEdgeVirtualPixel = left;
  });

test('everything is drawn first, again as its data arrive, and then only what a scroll uncovers', async () => {
  const { lanes, graphics, data } = open();
  expect(graphics.takeDrawn()).toEqual([[0, 500]]);
  await settle();
  expect(graphics.takeDrawn()).toEqual([[0, 500]]);
  expect(data.anyLaneDirty()).toBe(false);

  await scrollTo(lanes, 30);
  // The picture moves 30 pixels to the left, which uncovers 470 to 500. Going back from 30 to 10
  // uncovers 0 to 20 on the other side.
  expect(graphics.takeDrawn()).toEqual([[470, 500]]);
  await scrollTo(lanes, 10);
  expect(graphics.takeDrawn()).toEqual([[0, 20]]);
  await scrollTo(lanes, 2000);
  // A leap of 1990 pixels leaves nothing of a picture that is 500 wide.
  expect(graphics.takeDrawn()).toEqual([[0, 500]]);
  await moveView(() => lanes.blocksView.blockPixelMap.setTicksPerPixel(2, 500));
  expect(graphics.takeDrawn()).toEqual([[0, 500]]);
  // The listener draws synchronously, so there is nothing to wait for.
  graphics.restored();
  expect(graphics.takeDrawn()).toEqual([[0, 500]]);
});

test('a new place is asked for whole, so that a view which has gone on meanwhile finds it there when it returns', async () => {
  const { lanes, data } = open({ ticksPerPixel: 18 });
  await settle();
  // From here on answers are held back, so the view can leave 2000 before its data have come.
  lanes.isAnsweringByHand = true;
  await scrollTo(lanes, 2000);
  await scrollTo(lanes, 4000);
  lanes.answerAll();
  await settle();
  // `answerAll` gives the answers that wait when it is called; what was asked for since then needs
  // a second round.
  lanes.answerAll();
  await settle();
  const { requests } = lanes;
  await scrollTo(lanes, 2000);
  await settle();
  // Answers are still held back, so a fetch that was missing would show twice: as a higher count
  // and as a plan that cannot finish.
  expect([lanes.requests, data.fetcher?.isFinished()]).toEqual([requests, true]);
});

test('a page that was zoomed is drawn in its new size, even when nobody said so', async () => {
  const { lanes, graphics } = open();
  await settle();
  graphics.takeDrawn();
  // jsdom has no `matchMedia`, so no listener reports the change, and the next drawing has to
  // notice it. The whole width is then 500 × 2 = 1000, not just the strip that the scroll
  // uncovers.
  vi.stubGlobal('devicePixelRatio', 2);
  await scrollTo(lanes, 30);
  expect(graphics.takeDrawn()).toEqual([[0, 1000]]);
});

test('what lacks data moves with the picture and is drawn again', async () => {
  const { lanes, graphics, data } = open();
  await settle();
  // This draw leaves 400 to 450 dirty. A scroll by 100 moves that to 300 to 350 and uncovers 400
  // to 500, and the union of both is 300 to 500.
  graphics.undrawn = { left: 400, right: 450 };
  data.fetchAndDraw();
  graphics.undrawn = {};
  graphics.takeDrawn();
  await scrollTo(lanes, 100);
  expect(graphics.takeDrawn()).toEqual([[300, 500]]);
  expect(data.anyLaneDirty()).toBe(false);
});

test('while a block is recorded, only what it grew by is drawn, also when the view follows it', async () => {
  const { lanes, graphics, data } = open({ samples: 1000 });
  await settle();
  const { blocksView } = lanes;
  const block = { block: 0, secsPerTick: 0.001, blockLength: 0 };
  // Growth and scrolling belong in one action, so the reaction sees them as one step. The left
  // edge stays at 0 until the block is wider than the 500 pixels of the view.
  const grow = (to: number) =>
    moveView(() => {
      blocksView.blockPixelMap.display(block, to);
      if (blocksView.autoScroll) blocksView.leftEdgeVirtualPixel = Math.max(0, to - 500);
    });
  runInAction(() => lanes.setFillingBlock(block));
  await grow(100);
  graphics.takeDrawn();
  await grow(120);
  // The block grew from 100 to 120, and two pixels on either side are drawn with it.
  expect(graphics.takeDrawn()).toEqual([[98, 122]]);
  await grow(600);
  graphics.takeDrawn();
  const plan = data.fetcher?.iter;
  await grow(610);
  // The view moved from 100 to 110, so the new part is 490 to 500. The margin of two is added on
  // the left and ends at the border on the right.
  expect(graphics.takeDrawn()).toEqual([[488, 500]]);
  // The same iterator means that the plan went on and was not made anew.
  expect(data.fetcher?.iter).toBe(plan);
  // As when the view of a longer recording goes over to the start of a new one.
  const endPlan = vi.spyOn(data.fetcher!, 'kill');
  await grow(620);
  expect(endPlan).not.toHaveBeenCalled();
  // From 120 back to 0 is a negative move, which counts as a leap. The next one, by 600, is a leap
  // because it exceeds the width of 500.
  await scrollTo(lanes, 0);
  expect(endPlan).toHaveBeenCalledTimes(1);
  // As from anywhere in a long recording to its end: what lies in between is not wanted.
  await scrollTo(lanes, 600);
  expect(endPlan).toHaveBeenCalledTimes(2);
});

test('lanes that are higher together than the graphics card can draw are drawn in turn', () => {
  const { graphics } = open({ lanes: [[Math.sin], [Math.sin], [Math.sin]] });
  // These are the frames of the first drawing, which `open` has done synchronously.
  expect(graphics.frames.map(({ topPix, height }) => [topPix, height])).toEqual([
    [0, 100],
    [100, 100],
    [200, 100],
  ]);
});

test('a failed fetch is made again by the next plan, and a suspended view draws nothing and needs no memory', async () => {
  const { lanes, graphics, data } = open({ samples: 1000 });
  await settle();
  const { requests } = lanes;
  // With the caches emptied the data are lacking again, so the next plan has something to ask for.
  lanes.dataset.getBlockChannel(0, lanes.lanes[0]!.signalIds[0]!)?.clearAllCaches();
  lanes.failsNext = true;
  data.fetchAndDraw();
  await settle();
  // One more request, though there was time for others: a failure is not repeated by itself.
  expect(lanes.requests).toBe(requests + 1);
  data.fetchAndDraw();
  graphics.takeDrawn();
  const widths = () => [data.lanesCanvas?.canvas.width, data.lanesCanvas?.['spare'].width];
  await scrollTo(lanes, 30);
  expect(widths()).toEqual([500, 500]);
  graphics.takeDrawn();
  data.suspend();
  await settle();
  data.onResize();
  // The second request came from the plan after the failure. Its answer arrives while the view is
  // suspended and draws nothing, and `onResize` returns at once.
  expect([lanes.requests, graphics.takeDrawn(), widths()]).toEqual([requests + 2, [], [0, 0]]);
  data.resume();
  // Several reactions fire immediately on `resume` and may draw again, so just the first frame is
  // compared.
  expect([graphics.takeDrawn()[0], widths()[0]]).toEqual([[0, 500], 500]);
});

test('nothing is kept of a canvas that has left the page, and another one is drawn on', () => {
  const { graphics, data } = open();
  const former = data.lanesCanvas!;
  data.forgetCanvas(former);
  expect(data.lanesCanvas).toBeUndefined();
  graphics.takeDrawn();
  data.initCanvas(data.makeLanesCanvas(new Canvas()));
  // A late call for the former canvas must leave the new one in place.
  data.forgetCanvas(former);
  expect([graphics.takeDrawn(), data.lanesCanvas !== undefined]).toEqual([[[0, 500]], true]);
});

// In the first row the block covers 100 to 150 and the range begins at 120: 30 pixels remain,
// which the factor 2 makes 60, starting 20 into the block. A block at 320, the end of the range,
// still gives a result with no pixels; at 321 there is none.
test.each<[string, Parameters<typeof calcBlockDrawParams>, number[] | undefined]>([
  ['begins before the range', [100, 50, 0, 120, 200, 2], [120, 0, 60, 20]],
  ['begins in the range', [300, 100, 0, 120, 200, 1], [300, 180, 20, 0]],
  ['touches the range', [320, 100, 0, 120, 200, 1], [320, 200, 0, 0]],
  ['lies beside the range', [321, 100, 0, 120, 200, 1], undefined],
])('a block that %s', (_, args, expected) => {
  const params = calcBlockDrawParams(...args);
  expect(params && [params.startVPix, params.startClientPix, params.numPixToDraw, params.offsetXPixInBlock]).toEqual(
    expected,
  );
});
