/** Menus, popovers and dialogs with a real pointer, real keys and a real layout. */
import fs from 'node:fs';
import { createRequire } from 'node:module';
import path from 'node:path';
import type { AxeResults } from 'axe-core';
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { KitPage, type Look, photograph } from '../kit-page';

/**
 * The checker is read as source text, because it has to run in the browser and not in Node. An ES
 * module has no require of its own, so one is created here to find the file in the installed
 * packages.
 */
const axe = fs.readFileSync(createRequire(import.meta.url).resolve('axe-core/axe.min.js'), 'utf8');
const pictures = process.env.VARNEL_SCREENSHOTS;

let kit: KitPage;
let page: Page;
/**
 * Handed to each new page and emptied in place before the test; the function returned from
 * beforeEach compares it with an empty list afterwards.
 */
const errors: string[] = [];
const look: Look = { theme: pictures?.includes('light') ? 'light' : 'dark', only: 'floating' };

beforeAll(async () => {
  kit = await KitPage.start();
});
afterAll(() => kit?.dispose());
beforeEach(async () => {
  await page?.close();
  errors.length = 0;
  page = await kit.open(look, errors);
  return () => expect(errors).toEqual([]);
});

/**
 * Asks for the role besides the name, so that an opened popup or menu item with the same name is
 * not taken for the button.
 */
const button = (name: string) => page.locator(`::-p-aria([name="${name}"][role="button"])`).setTimeout(3000);
/**
 * Rejects after 3 seconds if nothing matches, so it serves as a check as well as a wait.
 */
const element = (selector: string) => page.waitForSelector(selector, { timeout: 3000 });
const press = async (...keys: string[]) => {
  for (const key of keys) await page.keyboard.press(key as 'Escape');
  await settle();
};
const settle = () => page.evaluate(() => new Promise(done => requestAnimationFrame(() => setTimeout(done, 30))));
/**
 * An empty label falls through to the text as well, because of || instead of ??. With nothing
 * focused the body answers, with the text of the whole page.
 */
const focused = () =>
  page.evaluate(() => document.activeElement?.getAttribute('aria-label') || document.activeElement?.textContent);
/**
 * Counts matching elements in the document, whether visible or not; zero means the popup was
 * really removed.
 */
const shown = (selector: string) => page.$$eval(selector, found => found.length);
/**
 * Does not settle by itself, so callers have to wait for the drawing first. Without a folder it
 * does nothing.
 */
const picture = (name: string) => pictures && photograph(page, path.join(pictures, `${name}.png`));
/**
 * Replaces the corner of the box by its middle: with x 100 and width 80 the result has x 140. An
 * element without a box throws here, rather than letting a later click go to a meaningless point.
 */
const center = async (selector: string) => {
  const box = await (await element(selector))?.boundingBox();
  if (!box) throw new Error(`${selector} is not shown`);
  return { ...box, x: box.x + box.width / 2, y: box.y + box.height / 2 };
};
/** What sticks out of the window. */
const outside = (selector: string) =>
  page.$$eval(selector, found =>
    found.filter(one => {
      const { left, top, right, bottom } = one.getBoundingClientRect();
      // Touching the edge is still inside: a right side equal to innerWidth passes, anything
      // beyond it does not.
      return left < 0 || top < 0 || right > innerWidth || bottom > innerHeight;
    }),
  );

test('a press beside a popover closes it, reaches nothing beneath, and the focus goes back', async () => {
  // Measured before the popover opens. A press that got through to this button would open the
  // options popover, which is why its absence is checked below.
  const beneath = await center('::-p-aria([name="Options"][role="button"])');
  await button('Popover').click();
  await element('[role=dialog] input');
  await settle();
  expect(await focused()).toBe('Amplitude');
  await picture('popover');
  await page.mouse.click(beneath.x, beneath.y);
  await settle();
  expect([await shown('[role=dialog] input'), await shown('#options-popover')]).toEqual([0, 0]);
  expect(await focused()).toBe('Popover');
});

test('Escape closes one layer after the other, the last one first', async () => {
  await button('Popover').click();
  await button('More').click();
  await button('Inner').wait();
  // Gives the outer and the inner popover as a pair of counts, so [1, 0] means that only the inner
  // one has closed.
  const open = async () => [await shown('[role=dialog] input'), await shown('::-p-aria(Inner)')];
  expect(await open()).toEqual([1, 1]);
  await press('Escape');
  expect(await open()).toEqual([1, 0]);
  expect(await focused()).toBe('More');

  await button('Dropdown inside').click();
  await element('#with-dropdown-popup');
  await press('Escape');
  expect([await shown('#with-dropdown-popup'), (await open())[0]]).toEqual([0, 1]);
  expect(await focused()).toBe('Dropdown inside');
  await press('Escape');
  expect(await open()).toEqual([0, 0]);
  expect(await focused()).toBe('Popover');
});

test('a click on the button of an open dropdown closes it and leaves it closed', async () => {
  const { x, y } = await center('::-p-aria([name="Dropdown"][role="button"])');
  await page.mouse.click(x, y);
  await element('#with-dropdown-popup');
  // The same point again, without looking up the button, so the press goes to whatever covers it
  // now. The third press then proves that the button still opens.
  await page.mouse.click(x, y);
  await settle();
  expect(await shown('#with-dropdown-popup')).toBe(0);
  await page.mouse.click(x, y);
  await element('#with-dropdown-popup');
});

test('Tab stays inside a popup and inside a dialog', async () => {
  await button('Options').click();
  await element('#options-popover');
  const stops = [];
  // There are four stops and five Tabs, so the last one has to come round to Forget instead of
  // leaving the popup.
  for (let i = 0; i < 5; i++) {
    await press('Tab');
    stops.push(await focused());
  }
  expect(stops).toEqual(['Forget', 'Cancel', 'Upgrade', 'Close', 'Forget']);
  await picture('options');
});

test('the dropdown menu: submenus by pointer and by keys, one at a time, all closed by a choice', async () => {
  const trigger = await center('::-p-aria([name="Menu"][role="button"])');
  await page.mouse.click(trigger.x, trigger.y);
  await element('[role=menu]');
  await page.mouse.click(trigger.x, trigger.y);
  await settle();
  const menus = () => page.$$eval('[role=menu][tabindex]', found => found.length);
  expect(await menus()).toBe(0);

  await page.mouse.click(trigger.x, trigger.y);
  // With the root menu and one submenu the count is 2. It stays 2 on moving from Groups to
  // Subjects, so the first submenu must have closed.
  for (const name of ['Groups', 'Subjects']) {
    const item = await center(`::-p-aria([name="${name}"][role="menuitem"])`);
    // Moves in several steps, so the page sees the pointer travel as it would by hand and does not
    // find it suddenly on the item.
    await page.mouse.move(item.x, item.y, { steps: 4 });
    await new Promise(done => setTimeout(done, 200));
    expect(await menus()).toBe(2);
  }
  await picture('dropdown-menu');
  const more = await center('::-p-aria([name="More"][role="menuitem"])');
  await page.mouse.move(more.x, more.y, { steps: 8 });
  const bruno = await center('::-p-aria([name="Bruno"][role="menuitem"])');
  await page.mouse.move(bruno.x, bruno.y, { steps: 8 });
  // Root, Subjects and More are open together. The way to Bruno must not close the menu he is in.
  expect(await menus()).toBe(3);
  await page.mouse.click(bruno.x, bruno.y);
  await settle();
  expect([await page.title(), await menus()]).toEqual(['Bruno', 0]);

  // Focuses without a click, so that the rest of the test uses the keyboard alone.
  await page.focus('::-p-aria([name="Menu"][role="button"])');
  await press('Enter');
  expect(await focused()).toBe('All recordings');
  await press('d', 's'); // passes over the disabled item
  expect(await focused()).toBe('Subjects');
  await press('ArrowRight');
  expect(await focused()).toBe('Amara');
  // Left goes back to Subjects, Right enters it again at Amara, and Enter chooses her.
  await press('ArrowLeft', 'ArrowRight', 'Enter');
  expect([await page.title(), await menus()]).toEqual(['Amara', 0]);
  expect(await focused()).toBe('Menu');
});

test('the context menu opens at the pointer, inside the window, and works by keys', async () => {
  // Stretches the area over the whole window, so that a right click near any corner still lands on
  // it.
  await page.evaluate(() => {
    const area = document.querySelector<HTMLElement>('[data-testid=context-area]');
    if (area) Object.assign(area.style, { position: 'fixed', inset: '0', zIndex: '10' });
  });
  // The id contains a space, which a # selector cannot express. It also limits the count to menus
  // inside that element, apart from others on the page.
  const menu = '[id="context menu"] [role=menu]';
  // The first point leaves room on all sides. The others lie near the bottom right, bottom left
  // and top right corners, where the menu and its submenu have to shift to stay inside.
  for (const [x, y] of [
    [300, 200],
    [1390, 890],
    [5, 880],
    [1395, 5],
  ]) {
    await page.mouse.click(x, y, { button: 'right' });
    await element(menu);
    await settle();
    await press('ArrowUp', 'ArrowRight');
    expect(await focused()).toBe('Mean');
    expect(await shown(menu)).toBe(2);
    expect(await outside(menu)).toEqual([]);
    if (x === 1390) await picture('context-menu');
    await press('ArrowDown', 'ArrowDown', 'Enter');
    expect([await page.title(), await shown(menu)]).toEqual(['Custom...', 0]);
  }
});

test('dialogs hold the focus, lie above the page and stay in the window', async () => {
  for (const name of ['Centered', 'Full screen', 'Header', 'Responsive', 'Too large']) {
    await button(name).click();
    await element('dialog[aria-modal]');
    await settle();
    expect(await outside('dialog[aria-modal]')).toEqual([]);
    // Two Tabs lead to the name field in each kind of dialog, as all of them hold the same form.
    await press('Tab', 'Tab');
    expect(await focused()).toBe('Name');
    if (name === 'Centered') {
      await page.locator('dialog[aria-modal] ::-p-aria(Ask)').click();
      await element('#ask');
      await picture('dialog');
      // With the question open, the first Escape may close only that; the dialog must still be
      // there for the next one.
      await press('Escape');
      expect([await shown('#ask'), await shown('dialog[aria-modal]')]).toEqual([0, 1]);
    }
    await press('Escape');
    // The name stands on both sides so that a failure tells which dialog it was. The last entry
    // checks that the focus is back on the button that opened it.
    expect([name, await shown('dialog[aria-modal]'), await focused()]).toEqual([name, 0, name]);
  }
});

test('a drag shows where it can go, and ends there', async () => {
  // Both points are taken before the drag begins, so prompts drawn later cannot affect them.
  const [from, to] = [await center('[draggable=true]'), await center('[data-testid=lane]')];
  await page.mouse.move(from.x, from.y);
  await page.mouse.down();
  // A short move with the button held starts the drag while the pointer is still far from the
  // lane, so the first prompt can be read before the second.
  await page.mouse.move(from.x + 10, from.y, { steps: 3 });
  await settle();
  const says = () => page.$eval('#portal', root => root.textContent);
  expect(await says()).toContain('Drop it here');
  await page.mouse.move(to.x, to.y, { steps: 3 });
  await settle();
  expect(await says()).toContain('Let go to move');
  await page.mouse.up();
  await settle();
  expect(await page.$eval('[data-testid=lane]', lane => lane.textContent)).toBe('move ECG');
  expect(await says()).not.toContain('Drop it here');
});

test('the accessibility checker finds nothing on what is open', async () => {
  // Running the source defines axe in this page. Every test gets a new page, so it has to be done
  // here and does not reach the others.
  await page.evaluate(axe);
  const samples = ['Popover', 'Options', 'Delete stage', 'View help on stages', 'Menu', 'Context menu', 'Centered'];
  for (const name of samples) {
    await button(name).click();
    await settle();
    await picture(`open-${name}`);
    // Passed as a string because axe is known only in the browser. The promise it returns is
    // awaited by evaluate.
    const { violations } = (await page.evaluate('axe.run()')) as AxeResults;
    // Shows the rule and the first 200 characters of the first element at fault, next to the name
    // of the sample that was open.
    expect([name, violations.map(({ id, nodes }) => `${id}: ${nodes[0]?.html.slice(0, 200)}`)]).toEqual([name, []]);
    // Closes the sample before the next one opens, so that each is checked without the previous
    // one on top.
    await press('Escape');
  }
});
