/** Fields and selectors with a real pointer, real keys and a real layout. */
import path from 'node:path';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { KitPage, type Look, photograph } from '../kit-page';

/**
 * Without this variable no picture is written and the tests still check the same things. With it,
 * the value is the folder for the pictures.
 */
const pictures = process.env.VARNEL_SCREENSHOTS;

let kit: KitPage;
let page: Page;
/**
 * One array serves all tests: kit.open gets this very object, so it has to be emptied in place and
 * not replaced.
 */
const errors: string[] = [];
/**
 * The theme comes from the picture path: a path with 'light' anywhere in it gives the light theme,
 * any other path or none gives the dark one.
 */
const look: Look = { theme: pictures?.includes('light') ? 'light' : 'dark', only: 'entry' };

beforeAll(async () => {
  kit = await KitPage.start();
});
// If the start failed, kit is still undefined here, and the optional call keeps a second error
// from covering the first.
afterAll(() => kit?.dispose());
beforeEach(async () => {
  // The first test has no page to close yet. The old page goes before the array is emptied, so
  // that what it reports up to then is not charged to the next test.
  await page?.close();
  errors.length = 0;
  page = await kit.open(look, errors);
  // Vitest runs a function returned from beforeEach after the test, so a test whose steps all pass
  // still fails if errors were collected.
  return () => expect(errors).toEqual([]);
});

const named = (name: string) => page.locator(`::-p-aria([name="${name}"])`).setTimeout(3000);
/**
 * Waits for the next frame and then 50 ms more, which gives the page time to handle input and
 * draw.
 */
const settle = () => page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done, 50))));
const press = async (...keys: string[]) => {
  // The cast only satisfies the type of press; the key itself goes through unchanged. Nothing
  // waits between keys, only after the last.
  for (const key of keys) await page.keyboard.press(key as 'Escape');
  await settle();
};
const texts = (selector: string) => page.$$eval(selector, found => found.map(one => one.textContent));
const picture = async (name: string) => {
  // Settles even when no picture is taken. The tags test reads its suggestions right after this
  // call and has no other wait.
  await settle();
  if (pictures) await photograph(page, path.join(pictures, `entry-${name}.png`));
};

test('a number out of range says why beside the field, and Escape closes only that', async () => {
  await named('Number').click();
  // Home puts the caret in front of what the field holds, so 99 becomes the leading digits.
  await press('Home');
  await page.keyboard.type('99');
  await page.waitForSelector('[role=alert]', { timeout: 3000 });
  expect(await texts('[role=alert]')).toEqual(['Must be between 0 and 10']);
  await picture('number');
  await press('Escape');
  expect(await texts('[role=alert]')).toEqual([]);
});

test('what is no number yet is not taken for an emptied field', async () => {
  // Three clicks select the whole content, so the minus replaces it and stands alone.
  await (await page.$('[aria-label="Number"]'))?.click({ count: 3 });
  await page.keyboard.type('-');
  await page.waitForSelector('[role=alert]', { timeout: 3000 });
  expect(await texts('[role=alert]')).toEqual(['Not a valid number']);
  // Removing the minus leaves the field empty, and the message has to go: empty is accepted where
  // a lone minus is not.
  await press('Backspace');
  await page.waitForSelector('[role=alert]', { hidden: true, timeout: 3000 });
});

test('a popup that a field opens by Enter is answered by keyboard, once, and leaves the keyboard to the page', async () => {
  const focused = () => page.evaluate(() => document.activeElement?.getAttribute('aria-label'));
  await (await page.$('[aria-label="Channels"]'))?.click({ count: 3 });
  await page.keyboard.type('48');
  await press('Enter', 'Tab', 'Tab');
  // The selector looks for the focus inside the popup only, so this also proves that two Tabs did
  // not leave it.
  expect(await texts('#warning :focus')).toEqual(['Cancel']);
  await press('Enter');
  // The second null means that the focused element has no aria-label, so the focus is not back in
  // the Channels field, where it could open the popup again.
  expect([await page.$('#warning'), await focused()]).toEqual([null, null]);
});

test('tags: suggestions leave the focus in the field', async () => {
  await named('Live tags').click();
  await page.keyboard.type('an');
  await picture('tags');
  expect(await texts('[role=option]')).toEqual(['an', 'Anne', 'Big ant']);
  await page.locator('[role=option]:nth-child(3)').click();
  // Typed without another click on the field: if choosing the suggestion had moved the focus,
  // these letters would not become a tag.
  await page.keyboard.type('rest');
  await press('Enter');
  expect(await texts('[aria-label^="Remove tag"]').then(found => found.length)).toBe(5);
});

test('a value is completed by keyboard', async () => {
  await named('Region type').click();
  await page.keyboard.type('hand');
  await press('ArrowDown', 'ArrowDown');
  await picture('autocomplete');
  await press('Enter');
  // Reads the value property, since an input has no text content and its attribute does not follow
  // typing.
  expect(await page.$eval('[aria-label="Region type"]', field => (field as HTMLInputElement).value)).toBe(
    'Hand at rest',
  );
});

test('a press on the button of an open dropdown closes it and leaves it closed', async () => {
  const rates = '#select-rate-popup';
  await named('Rate 1 kHz').click();
  await page.waitForSelector(rates);
  await picture('rates');
  const button = await (await page.$('#select-rates-button'))?.boundingBox();
  // Pressed by coordinates, 10 pixels in from the corner of the button, so the press lands on
  // whatever lies on top there while the dropdown is open.
  await page.mouse.click((button?.x ?? 0) + 10, (button?.y ?? 0) + 10);
  await settle();
  // Looked at only after settling, so a dropdown that closes on the press and opens again on the
  // release would be caught.
  expect(await page.$(rates)).toBeNull();
  await named('Rate 1 kHz').click();
  await page.locator('::-p-aria([name="rates 20 kHz"])').click();
  await settle();
  expect([await page.$(rates), await texts('#select-rates-button')]).toEqual([null, ['20 kHz']]);
});

test('several entries are chosen in turn', async () => {
  await page.locator('#summary').click();
  for (const name of ['Maximum', 'Count']) await page.locator(`#multi-select-popup ::-p-aria(${name})`).click();
  await picture('multi-select');
  // Mean is pressed from the start and the two clicks add to it. The texts come in document order,
  // not in the order of clicking.
  expect(await texts('#multi-select-popup [aria-pressed=true]')).toEqual(['Mean', 'Maximum', 'Count']);
  await press('Escape');
  expect(await page.$('#multi-select-popup')).toBeNull();
  await page.locator('#multi-column-list-button').click();
  await picture('multi-column');
});

test('one of ten thousand recordings is found; only those in sight are drawn', async () => {
  await named('Select recording').click();
  await page.waitForSelector('[role=dialog] [role=group] [role=button]');
  await picture('recordings');
  // The bound of 60 is far below the size of the list, so drawing every row would fail here.
  expect(await texts('[role=dialog] [role=group] [role=button]').then(found => found.length)).toBeLessThan(60);
  // Capitals find 'Rat 9999', so the search must ignore case.
  await page.locator('[role=dialog] input').fill('RAT 9999');
  await settle();
  await page.locator('[role=dialog] [role=group] [role=button]').click();
  await settle();
  expect(await page.$('[role=dialog] input')).toBeNull();
  expect(await page.$$eval('button', found => found.some(one => one.textContent === 'Rat 9999'))).toBe(true);
});

test('properties lead deeper and back', async () => {
  await page.locator('[title="Channel properties"]').click();
  await page.waitForSelector('dialog');
  await picture('properties');
  await page.locator('dialog [title="Show Range"]').click();
  await settle();
  expect(await texts('dialog [role=tab]')).toEqual(['Channel Properties', 'Range Properties']);
  await picture('properties-deeper');
  await page.locator('dialog [aria-label="Close tab"]').click();
  await settle();
  // Closing the deeper tab leaves the dialog open on the first one; only the Escape after it
  // closes the whole dialog.
  expect(await texts('dialog [role=tab]')).toEqual(['Channel Properties']);
  await press('Escape');
  expect(await page.$('dialog')).toBeNull();
});
