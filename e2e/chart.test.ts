/*
 * Checks that samples appear on the canvas during recording and that a restart restores the same
 * chart. Drawing is judged by counting canvas pixels whose alpha byte is not zero, so a missing or
 * empty canvas counts as 0. Channel count, lane heights and zoom are noted before the exit and
 * compared afterwards.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

const kChart = `__varn.project.getProjectModelById('Chart')`;

/** How many pixels of the lanes hold something. */
const drawnPixels = async (app: App): Promise<number> =>
  Number(
    await app.page.evaluate(`(() => {
      const canvas = ${kChart}.chartView?.main.data.lanesCanvas?.canvas.element;
      if (!canvas?.width || !canvas.height) return 0;
      const { data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height);
      let count = 0;
      for (let i = 3; i < data.length; i += 4) if (data[i]) count++;
      return count;
    })()`),
  );

test('the chart draws signals while they are sampled, and shows the same when the program starts again', async () => {
  const app = await startApp();
  await app.page.waitForFunction(`${kChart}?.chartView?.recording.canSample`);
  expect(await drawnPixels(app)).toBe(0);

  await app.menu('Commands', 'Start Recording');
  const before = await app.until(() => drawnPixels(app), 'the first samples');
  // A higher count than the first one shows that drawing goes on, beyond a single first frame.
  await app.until(async () => (await drawnPixels(app)) > before, 'more samples');
  await app.picture('chart-sampling');
  // On a busy machine the last samples take their time.
  await app.page.evaluate(`${kChart}.chartView.recording.setSampling(false)`);
  // The keys of the chart work before anything in it was pressed.
  const readZoom = () => app.page.evaluate(`${kChart}.chartView.main.scrollable.blockPixelMap.ticksPerPixel`);
  const zoom = await readZoom();
  await app.press('Control+Equal');
  // Fewer ticks per pixel means that the view has zoomed in.
  expect(await readZoom()).toBeLessThan(Number(zoom));
  const readView = () =>
    app.page.evaluate(`(({ channelDescriptors, main }) => [
      channelDescriptors.all.length, main.lanes.map(lane => lane.height), main.scrollable.blockPixelMap.ticksPerPixel,
    ])(${kChart}.chartView)`);
  // Read after the zoom key, so the restart has to bring back a changed zoom and not just the
  // initial one.
  const view = await readView();
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);

  await app.start();
  await app.page.waitForFunction(`${kChart}?.chartView`);
  // Pixels are awaited before the comparison, which gives the stored recording time to load.
  await app.until(() => drawnPixels(app), 'the stored samples');
  await app.picture('chart-again');
  expect(await readView()).toEqual(view);
}, 180_000);
