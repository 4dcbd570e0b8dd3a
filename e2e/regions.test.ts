/*
 * Draws a region on a short recording with the mouse, names its type, resizes, moves and removes
 * it, then walks back and forth through undo and redo. Positions are whole pixels within the
 * lanes, the same measure the drags use, so results can be compared with the mouse positions
 * directly. That holds while zoom and scroll stay the same, which is why both are settled before
 * the first drag. The last comparison is made after a restart.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

const kChart = `__varn.project.getProjectModelById('Chart')`;
const kRegions = `${kChart}.chartView.dataset.regions`;

/** Type, and both ends in pixels of the lanes. */
const readRegions = (app: App): Promise<[type: string, left: number, right: number][]> =>
  app.page.evaluate(`${kRegions}.items.map(region => [
    region.type,
    ...[region.leftTickPos, region.rightTickPos].map(at =>
      Math.round(${kChart}.chartView.main.blocksView.tickPosToClientPix(at)),
    ),
  ])`) as Promise<[string, number, number][]>;

test('a stretch of the chart becomes a region with a type, is moved, and is there when the program starts again', async () => {
  const app = await startApp();
  await app.page.setViewport({ width: 1400, height: 900 });
  await app.page.waitForFunction(`${kChart}?.chartView?.recording.canSample`);
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kChart}.chartView.main.scrollable.blockPixelMap.recordingBlockTicks > 3000`);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kChart}.chartView.recording.idle`);
  // At 4 ticks per pixel, the 3000 ticks waited for above cover 750 pixels, enough for all the
  // drags below.
  await app.page.evaluate(`${kChart}.chartView.main.scrollable.zoomTo(4)`);

  const container = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const lanes = await container!.boundingBox();
  const { mouse } = app.page;
  // A point measured from the corner of the lanes. `as const` keeps it a pair, so it can be spread
  // into the mouse calls as x and y.
  const at = (x: number, y = 60) => [lanes!.x + x, lanes!.y + y] as const;
  // Goes by way of the middle in small steps, so the chart sees a series of moves while the button
  // is down, not one jump.
  const drag = async (from: number, to: number) => {
    await mouse.move(...at(from));
    await mouse.down();
    await mouse.move(...at((from + to) / 2), { steps: 4 });
    await mouse.move(...at(to), { steps: 4 });
    await mouse.up();
  };

  await drag(100, 300);
  await mouse.click(...at(200), { button: 'right' });
  await app.picture('regions-menu');
  await app.click('Create a new region for current selection of type: New type');
  const name = await app.find('Region type', 'combobox');
  await app.type('Contraction');
  await app.picture('regions-new-type');
  await app.press('Enter');
  await name.dispose();
  await app.until(async () => (await readRegions(app))[0]?.[0] === 'Contraction', 'the new type');
  // The default makes a missing region fail the comparison below instead of the destructuring.
  const [[, left, right] = ['', 0, 0]] = await readRegions(app);
  expect([left, right]).toEqual([100, 300]);

  const untilEndIs = (end: number | undefined, what: string) =>
    app.until(async () => (await readRegions(app))[0]?.[2] === end, what);
  // One pixel inside the right edge at 300, so this takes hold of the edge. It travels 101 pixels,
  // which puts the end at 401.
  await drag(299, 400);
  // Taken in the middle, the whole region moves by 30 pixels, so its end goes from 401 to about
  // 431.
  await drag(200, 230);
  const moved = await readRegions(app);
  const [[, , end] = []] = moved;
  expect(end).toBeGreaterThan(420);
  // Its name stands under the pointer, also while it is not the active one.
  await mouse.click(...at(30));
  await mouse.move(...at(250));
  await app.page.waitForSelector('[data-testid="region-name"][aria-label="Contraction"]', { visible: true });
  await mouse.click(...at(250), { count: 2 });
  await app.picture('regions-light');
  await app.menu('View', 'Theme', 'Dark');
  await app.picture('regions-dark');

  await mouse.click(...at(250), { button: 'right' });
  await app.click('Remove the selected region');
  expect(await readRegions(app)).toEqual([]);
  // Undo runs backwards through removal, move and resize: the end is first where the move left it,
  // then 401, then 300. The theme change in between takes no step of its own.
  await app.press('Control+KeyZ');
  await untilEndIs(end, 'the region that was removed');
  await app.press('Control+KeyZ');
  await untilEndIs(401, 'the region before it was moved');
  await app.press('Control+KeyZ');
  await untilEndIs(300, 'the region as it was made');
  await app.press('Control+Shift+KeyZ');
  await untilEndIs(401, 'its new end');
  // The second redo puts the region back where `moved` was read, which the comparison after the
  // restart needs.
  await app.press('Control+Shift+KeyZ');
  await untilEndIs(end, 'its new place');

  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  await app.page.waitForFunction(`${kChart}?.chartView`);
  await app.until(async () => (await readRegions(app)).length === 1, 'the stored region');
  await app.page.waitForSelector('[data-testid="editing-region"]', { visible: true });
  // These are pixels, so zoom and scroll have to come back as they were, along with the region.
  expect(await readRegions(app)).toEqual(moved);
  await app.picture('regions-again');
}, 180_000);
