/*
 * Moves, zooms and selects in a live chart with real input events, and compares the view's state
 * before and after. A short recording comes first, because the later steps need data to move over.
 * The view is then fixed at one tick per pixel, which lets ticks and pixels be compared directly,
 * and each gesture starts from where the one before it left the view and the pointer.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

const kChart = `__varn.project.getProjectModelById('Chart')`;

/**
 * A snapshot of the view in plain values. The selection is its two tick positions as text, such as
 * '1300 1400', or undefined when nothing is selected.
 */
interface View {
  left: number;
  ticksPerPixel: number;
  width: number;
  world: number;
  selection: string | undefined;
}

/** Where no graphics card draws, samples wait for the drawing. */
const patiently = { timeout: 60_000 };

const readView = (app: App) =>
  app.page.evaluate(`(({ main }) => {
    const { leftEdgeVirtualPixel: left, width, blockPixelMap: map } = main.scrollable;
    const selection = main.selection && [main.selection.leftTickPos, main.selection.rightTickPos]
      .map(({ offsetInBlock }) => Math.round(offsetInBlock)).join(' ');
    return { left, width, ticksPerPixel: map.ticksPerPixel, world: map.getWorldLengthInVirtualPixels(), selection };
  })(${kChart}.chartView)`) as Promise<View>;

/**
 * Throws when the element has no box, so a hidden element fails here by name and not later as a
 * misplaced click.
 */
const boxOf = async (app: App, testId: string) => {
  const element = await app.page.waitForSelector(`[data-testid="${testId}"]`);
  const box = await element?.boundingBox();
  if (!box) throw new Error(`${testId} has no place in the window`);
  return box;
};

test('the chart is moved, zoomed and selected by pointer, wheel, keys and overview', async () => {
  const app = await startApp();
  const { mouse } = app.page;
  await app.page.setViewport({ width: 1600, height: 1000 });
  await app.page.waitForFunction(`${kChart}?.chartView?.recording.canSample`, patiently);
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kChart}.chartView.main.dataset.blockLengths[0] > 3000`, patiently);
  await app.picture('pane-sampling');
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kChart}.chartView.recording.idle`, patiently);

  const lanes = await boxOf(app, 'interactive-lane-elements-container');
  // Turns an offset within the lanes into window coordinates, at a fixed 40 pixels below their
  // top.
  const at = (x: number) => [lanes.x + x, lanes.y + 40] as const;
  await app.evaluate(() => {
    const { scrollable } = (window as never as Chart).__varn.project.getProjectModelById('Chart').chartView.main;
    scrollable.zoomTo(1);
    scrollable.setLeftEdge(1000); // at the end of the data, zooming out would move the view
  });
  const start = await readView(app);

  await mouse.move(...at(300));
  await mouse.wheel({ deltaY: 100 });
  await app.until(async () => (await readView(app)).ticksPerPixel > 1.12, 'the wheel to zoom out');
  await mouse.wheel({ deltaY: -100 });
  // Zooming back must restore exactly 1, since the selection check below treats ticks as pixels.
  await app.until(async () => (await readView(app)).ticksPerPixel === 1, 'the wheel to zoom in');
  // A precision of -1 allows a difference of less than 5 pixels.
  expect((await readView(app)).left).toBeCloseTo(start.left, -1);

  // Subtracting the left edge turns ticks into pixels of the lanes: with left at 1000, '1300 1400'
  // becomes '300 to 400'. Without a selection the empty text counts as 0, which gives a single
  // number that matches no expected range.
  const selectedPixels = async () => {
    const { selection = '', left } = await readView(app);
    return selection
      .split(' ')
      .map(tick => Math.round(Number(tick) - left))
      .join(' to ');
  };
  // The pointer still rests at 300, where it was put before the wheel was turned, so the selection
  // begins there.
  await mouse.down();
  for (const x of [400, 500]) {
    await mouse.move(...at(x));
    await app.until(async () => (await selectedPixels()) === `300 to ${x}`, 'the selection to follow the pointer');
  }
  await mouse.up();
  await app.picture('pane-selection');

  await app.press('Control+ArrowLeft');
  expect((await readView(app)).left).toBe(0);
  await app.press('ArrowRight');
  // One key press moves the view by a fifth of its width.
  expect((await readView(app)).left).toBeCloseTo(0.2 * start.width, -1);

  const overview = await boxOf(app, 'overview-bar');
  await mouse.click(overview.x + overview.width / 2, overview.y + 20);
  const { left: middle, world, width } = await readView(app);
  // A click halfway along the overview centres the view there. A precision of -2 allows less than
  // 50 pixels of difference.
  expect(middle + width / 2).toBeCloseTo(world / 2, -2);
}, 240_000);

/**
 * Describes just the part of the page's global object that the typed callback above uses; it has
 * no effect at run time.
 */
interface Chart {
  __varn: {
    project: {
      getProjectModelById(id: string): {
        chartView: {
          main: { scrollable: { zoomTo(ticksPerPixel: number): void; setLeftEdge(virtualPixel: number): void } };
        };
      };
    };
  };
}
