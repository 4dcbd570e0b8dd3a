/*
 * Sends raw touch events through a DevTools session to the running app and checks what they do to
 * the chart. `drag` plays one whole gesture, from touching down to lifting, and the gestures run
 * one after another on the same page: two fingers first, then one in the chart, then one on a
 * scale.
 */
import type { CDPSession } from 'puppeteer-core';
import { expect, test } from 'vitest';
import { startApp } from './harness';
import { patiently, recordShortly } from './short-recording';

type Place = readonly [x: number, y: number];

/** Each finger goes from its first to its second place. */
async function drag(browser: CDPSession, ...fingers: [from: Place, to: Place][]): Promise<void> {
  const touch = (type: 'touchStart' | 'touchMove', part: number) =>
    browser.send('Input.dispatchTouchEvent', {
      type,
      touchPoints: fingers.map(([from, to], id) => {
        // Each axis is interpolated on its own: at part 0.5, a finger on its way from 620 to 800
        // is at 710.
        const [x = 0, y = 0] = from.map((start, axis) => start + ((to[axis] ?? 0) - start) * part);
        return { x, y, id };
      }),
    });
  await touch('touchStart', 0);
  for (let step = 1; step <= 8; step++) await touch('touchMove', step / 8);
  // The protocol wants no points at the end of a touch; this lifts all fingers at once.
  await browser.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
}

test('a finger selects in the chart and drags a scale, and two do not magnify the window', async () => {
  const app = await startApp();
  await recordShortly(app);
  const browser = await app.page.createCDPSession();
  await drag(
    browser,
    [
      [600, 400],
      [500, 400],
    ],
    [
      [620, 400],
      [800, 400],
    ],
  );
  // The fingers went from 20 to 300 pixels apart, which would leave a scale above 1 if the window
  // took it as a pinch.
  expect(await app.page.evaluate('visualViewport.scale')).toBe(1);
  await drag(browser, [
    [250, 300],
    [320, 500],
  ]);
  await app.seeText('Selection Properties');
  await app.seeText('Mean');

  // It is narrow, and the lanes beside it can be dragged, too.
  const scale = `document.querySelector('[aria-label="unit and scale container"]')`;
  const numbers = await app.page.evaluate(`${scale}.textContent`);
  const { right, top } = (await app.page.evaluate(`${scale}.getBoundingClientRect().toJSON()`)) as DOMRect;
  await drag(browser, [
    [right - 5, top + 10],
    [right - 5, top + 60],
  ]);
  await app.page.waitForFunction(`${scale}.textContent !== ${JSON.stringify(numbers)}`, patiently);
});
