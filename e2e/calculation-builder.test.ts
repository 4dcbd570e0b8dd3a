/*
 * Drives the running app through one long session: a calculation is assembled on a canvas by
 * dragging functions, saved under a name, applied to a second signal and then reopened. The steps
 * share one app and build on each other, so they cannot be reordered. The helpers turn selectors
 * into window coordinates for the mouse, while waits on titles, field values and notches keep the
 * script from running ahead of the page.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';
import { openSignalPage, patiently, recordShortly, untilCalculated } from './short-recording';

const kCanvas = '[aria-label="Calculation canvas"]';
const kFactor = `${kCanvas} [aria-label="Factor"] input`;
const kOutput = `${kCanvas} [data-testid="graph-node-content"][title]`;

/**
 * Selector and value are both pasted between single quotes into a page expression, so neither may
 * contain one. The comparison is on text: '2' does not match '2.0'.
 */
const untilFactorIs = (app: App, value: string) =>
  app.page.waitForFunction(`document.querySelector('${kFactor}')?.value === '${value}'`, patiently);

interface Point {
  x: number;
  y: number;
}

/**
 * Scrolls before measuring, because scrolling would make an earlier box stale. The point holds
 * only until the layout moves, so it has to be measured again after a change. An element without a
 * box fails the test.
 */
async function middleOf(app: App, selector: string): Promise<Point> {
  const element = await app.page.waitForSelector(selector, patiently);
  await element?.scrollIntoView();
  const { x, y, width, height } = (await element?.boundingBox()) ?? expect.fail(`${selector} is not shown`);
  return { x: x + width / 2, y: y + height / 2 };
}

/** Where connections begin and end; an input has one only while nothing feeds it. */
const notch = (app: App, name: string) => middleOf(app, `${kCanvas} [data-notch="${name}"]`);
const inLibrary = (app: App, name: string) => middleOf(app, `[role="listitem"][aria-label="${name}"]`);

/**
 * The button stays down while beforeDrop runs, which lets a caller wait for, or picture, what the
 * page shows during a drag.
 */
async function drag(app: App, from: Point, to: Point, beforeDrop?: () => Promise<unknown>): Promise<void> {
  const { mouse } = app.page;
  await mouse.move(from.x, from.y);
  await mouse.down();
  await mouse.move(from.x + 4, from.y + 4);
  await mouse.move(to.x, to.y, { steps: 8 });
  await beforeDrop?.();
  await mouse.up();
}

test('a calculation is put together from functions, saved, and used for another signal', async () => {
  const app = await startApp();
  const { page } = app;
  await recordShortly(app);

  await openSignalPage(app, 'ECG', 'Add signal calculation');
  await app.click('Choose calculation type: No calculation');
  await (await app.find('Smoothing')).hover();
  await app.click('Smooth');
  await app.click('Customize...', 'button');
  await page.waitForSelector(kOutput, patiently);

  // Into the line before the output
  await app.click('Arithmetic functions');
  const [start, end] = [await notch(app, 'SmoothSeconds output 0'), await middleOf(app, kOutput)];
  // The output is measured at its middle, so 55 is taken off to bring the drop point back towards
  // the line: x values of 200 and 455 give 300 instead of 327.5.
  const line = { x: (start.x + end.x - 55) / 2, y: (start.y + end.y) / 2 };
  await drag(app, await inLibrary(app, 'Scale'), line, async () => {
    await page.waitForSelector('[data-testid="insert-affordance"]', patiently);
    await app.picture('builder-drag');
  });
  // Three clicks select the old number, so that typing replaces it.
  await (await page.waitForSelector(kFactor, patiently))?.click({ count: 3 });
  await app.type('2');
  await app.press('Tab');
  await page.waitForSelector(`::-p-xpath(//*[contains(@title, "ECG scaled")])`, patiently);
  await app.picture('builder-option');
  await untilFactorIs(app, '2');
  // The factor was 1 before the edit. Redo has to leave 2 behind, because the reopened calculation
  // is checked for it near the end.
  await app.press('Control+KeyZ');
  await untilFactorIs(app, '1');
  await app.press('Control+Shift+KeyZ');
  await untilFactorIs(app, '2');

  // By itself, then connected; the output follows it
  await drag(app, await inLibrary(app, 'Add'), { x: line.x - 150, y: line.y + 150 });
  await drag(app, await notch(app, 'Source output 0'), await notch(app, 'Add input 0'));
  // Its going proves that the drop connected, before the next drag measures the canvas again.
  await page.waitForSelector(`${kCanvas} [data-notch="Add input 0"]`, { ...patiently, hidden: true });
  await drag(app, await notch(app, 'Scale output 0'), await notch(app, 'Add input 1'));
  await page.waitForSelector(`${kCanvas} [data-notch="Add input 1"]`, { ...patiently, hidden: true });
  const output = await middleOf(app, kOutput);
  // Dropped 60 pixels left of the output's middle, not on the middle itself.
  await drag(app, await notch(app, 'Add output 0'), { x: output.x - 60, y: output.y });
  await page.waitForSelector(`::-p-xpath(//*[contains(@title, "ECG + ECG scaled")])`, patiently);
  await app.picture('builder-connected');

  await app.click('Save a copy to function library...', 'button');
  await (await app.find('Name', 'textbox')).focus();
  await app.type('My sum');
  await app.picture('builder-save');
  await app.press('Enter');
  await app.loseText('Save calculation for re-use');
  // Escape closes popups, never the calculation that is being built.
  await app.press('Escape');
  await page.click('::-p-xpath((//*[@id="confirm"])[last()])'); // the panel below has one of its own
  await untilCalculated(app, 'ECG + ECG scaled');
  await app.press('Escape');

  await openSignalPage(app, 'Pressure', 'Add signal calculation');
  await app.click('Choose calculation type: No calculation');
  await (await app.find('saved calculations')).hover();
  // The name was typed with a space but is listed with an underscore.
  await app.click('My_sum');
  await app.picture('builder-saved');
  await app.click('Add Calculation', 'button');
  // The same graph now has Pressure as its source, and the result is named after it. The ECG
  // result is expected beside it.
  await untilCalculated(app, 'ECG + ECG scaled', 'Pressure + Pressure scaled');
  await app.press('Escape');

  await app.menu('View', 'Theme', 'Dark');
  await openSignalPage(app, 'ECG + ECG scaled', 'Edit signal calculation');
  await app.click('Customize...', 'button');
  // Shows that the edited factor was stored with the calculation and not just held by the builder.
  await untilFactorIs(app, '2');
  await page.click(kOutput);
  await app.click('Options', 'button');
  await app.find('Signal name', 'textbox');
  await app.picture('builder-dark');
}, 300_000);
