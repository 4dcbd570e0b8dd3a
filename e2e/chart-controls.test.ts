/*
 * Checks two pointer actions on a recorded chart: dragging the delta reference into the annotation
 * bar, and picking one annotation from a crowded group. Both start from a state set directly on
 * the models, at four ticks per pixel with the left edge at 0, so the expected positions can be
 * worked out exactly.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness';
import { kChart, recordShortly } from './short-recording';

test('the delta reference is dragged over the chart, and crowded annotations are chosen from a list', async () => {
  const app = await startApp();
  const { page } = app;
  await recordShortly(app);

  await page.evaluate(`(({ main, recording, channelDescriptors }) => {
    main.scrollable.zoomTo(4);
    main.scrollable.setLeftEdge(0);
    recording.dataset.deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 400 }, channelDescriptors.all[1]);
  })(${kChart})`);
  const centreOf = async (name: string) => {
    const { x, y, width, height } = (await (await app.find(name)).boundingBox()) ?? expect.fail(`${name} has no place`);
    return [x + width / 2, y + height / 2] as const;
  };
  const [x, y] = await centreOf('Delta reference');
  const bar = await (await page.$('[data-testid="annotation-bar"]'))?.boundingBox();
  // The drop lands 7 pixels below the top of the annotation bar, outside the lanes, which is why
  // no channel is expected afterwards.
  const barY = (bar?.y ?? 0) + 7;
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 60, barY, { steps: 6 });
  await page.mouse.move(x + 100, barY, { steps: 3 });
  await page.mouse.up();
  // The reference starts at tick 400 and the pointer moves 100 pixels in all: 400 + 100 × 4 = 800.
  const delta = `(({ position, channelId }) => [position.offsetInBlock, channelId])(${kChart}.recording.dataset.deltaStart)`;
  // The pointer had the head by its middle. Four ticks are a pixel.
  await app.until(async () => JSON.stringify(await page.evaluate(delta)) === '[800,null]', 'the delta reference');

  // Annotations 8 ticks apart are 2 pixels apart, so all 24 span only 46 pixels and are shown as
  // one group. Clearing the active one matters: otherwise the last wait could succeed without the
  // click.
  await page.evaluate(`((chart) => {
    const annotations = chart.recording.dataset.annotations.unwrap();
    for (let index = 0; index < 24; index++) {
      chart.setSelectionAPI(0, 1500 + index * 8, 0, 1500 + index * 8, 'ALL');
      annotations.uaCreateFromSelection(chart.main);
    }
    annotations.setActive(undefined);
  })(${kChart})`);
  await page.mouse.click(...(await centreOf('24 annotations')));
  const entries = await page.waitForSelector('[title="Zoom to show annotation"]');
  await app.picture('chart-annotation-cluster');
  await entries?.click();
  await page.waitForFunction(`${kChart}.recording.dataset.annotations.unwrap().active`);
}, 180_000);
