/** What holds for every control, with a real pointer, real keys and the browser's own idea of the focus. */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { KitPage } from '../kit-page';

let kit: KitPage;
let page: Page;
const errors: string[] = [];

beforeAll(async () => {
  kit = await KitPage.start();
});
afterAll(() => kit?.dispose());
beforeEach(async () => {
  await page?.close();
  errors.length = 0;
  page = await kit.open({ theme: 'dark', only: 'rules' }, errors);
  return () => expect(errors).toEqual([]);
});

const settle = (ms = 50) => page.evaluate(wait => new Promise(done => setTimeout(done, wait)), ms);
const click = async (name: string, count = 1) => {
  const element = await page.waitForSelector(`[title="${name}"], ::-p-aria([name="${name}"])`, { timeout: 3000 });
  await element?.click({ count });
  await settle();
};
const focused = () =>
  page.evaluate(() => {
    const { activeElement } = document;
    return activeElement?.getAttribute('aria-label') ?? activeElement?.getAttribute('title') ?? activeElement?.tagName;
  });
const textOf = (name: string) => page.$eval(`input[aria-label="${name}"]`, field => (field as HTMLInputElement).value);
const path = () => page.$$eval('dialog [role=tab]', found => found.map(({ textContent }) => textContent));
/** Down for so long that the system repeats the key. */
const hold = async (key: 'Enter' | 'Backspace', times: number) => {
  for (let i = 0; i < times; i++) await page.keyboard.down(key);
  await page.keyboard.up(key);
  await settle();
};

test('a field with a refused number can be left with the mouse, at the first click', async () => {
  await click('Tens', 3);
  await page.keyboard.type('5');
  await page.waitForSelector('[role=alert]', { timeout: 3000 });
  await click('Undoable');
  expect([await focused(), await textOf('Tens')]).toEqual(['Undoable', '5']);
  await click('Held keys');
  await page.keyboard.type('calm');
  await click('Undoable');
  expect(await focused()).toBe('Undoable');
});

test('a field shows what its owner has, while it is typed in as well', async () => {
  await click('Tens', 3);
  await page.keyboard.type('42');
  await settle(500);
  expect([await textOf('Tens'), await focused()]).toEqual(['40', 'Tens']);
  await click('Undoable', 3);
  await page.keyboard.type('Work');
  await settle(500);
  await click('Undo');
  expect([await textOf('Undoable'), await focused()]).toEqual(['Rest', 'Undoable']);
  await click('Tens');
  expect(await textOf('Undoable')).toBe('Rest');
});

test('a finished field gives the keyboard back, and Tab goes on from there', async () => {
  await click('Undoable', 3);
  await page.keyboard.type('Work');
  await page.keyboard.press('Enter');
  await page.keyboard.type('ab');
  expect([await textOf('Undoable'), await focused()]).toEqual(['Work', 'BODY']);
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.textContent)).toBe('Undo');
  await click('Remove tag rat');
  expect(await focused()).toBe('BODY');
});

test('a key that is held, or a double click, is one command', async () => {
  const says = () => page.$eval('[aria-label="Start and stop"]', button => button.textContent);
  await click('Start and stop', 2);
  expect(await says()).toBe('Stop');
  await settle(1100);
  await click('Start and stop');
  expect(await says()).toBe('Start');
  await hold('Enter', 4);
  expect(await says()).toBe('Stop');

  await click('Held keys');
  await page.keyboard.type('ab');
  await hold('Backspace', 6);
  expect(await page.$('[aria-label="Remove tag rat"], [title="Click to remove tag"]')).toBeTruthy();
});

test('a button that is busy for a moment keeps the keyboard, unless the user has gone on', async () => {
  const says = () => page.$eval('[aria-label^="Slow Step"]', button => button.textContent);
  await page.focus('[aria-label^="Slow Step"]');
  for (const key of ['Enter', 'Space'] as const) {
    await page.keyboard.press(key);
    await settle(200);
  }
  expect([await says(), await focused()]).toEqual(['Step 2', 'Slow Step 2']);
  await page.keyboard.press('Enter');
  await page.keyboard.press('Tab');
  await settle(200);
  expect([await says(), await focused()]).not.toContain('Slow Step 3');
});

test('a message that opens by itself costs neither the press beside it nor the keyboard', async () => {
  await click('Low battery');
  expect(await focused()).toBe('BUTTON');
  await click('Start and stop');
  expect(await page.$eval('[aria-label="Start and stop"]', button => button.textContent)).toBe('Stop');
  expect(await page.$('dialog')).toBeNull();
});

test('a popup that the mouse opened has the keyboard until it closes', async () => {
  await click('Lane properties');
  await page.keyboard.press('Tab');
  expect(await page.evaluate(() => document.activeElement?.closest('dialog') !== null)).toBe(true);
  await page.keyboard.press('Escape');
  await settle();
  expect(await page.$('dialog')).toBeNull();
  await click('Undoable');
  await click('Lane properties');
  await page.keyboard.press('Escape');
  await settle();
  expect(await focused()).toBe('Undoable');
});

test('a key that a field has used does nothing else', async () => {
  await click('Lane properties');
  await click('Tags inside');
  await page.keyboard.type('ra');
  await page.keyboard.press('Tab');
  expect(await focused()).toBe('Tags inside');
  await page.keyboard.press('Tab');
  expect(await focused()).not.toBe('Tags inside');
});

test('back leads to the view before, and Apply pressed twice applies once', async () => {
  await click('Lane properties');
  await click('Show Sampling');
  expect(await path()).toEqual(['Lane', 'Sampling']);
  await click('Lane');
  expect(await path()).toEqual(['Lane']);
  await click('Show Sampling');
  await click('Apply', 2);
  await settle(500);
  expect(await path()).toEqual(['Lane']);
});
