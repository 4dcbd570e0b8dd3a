/*
 * Opens the value and time readout windows in the running program and checks that they follow the
 * signal, the pointer and the zoom. Keys pressed in a readout have to act in the main window. Each
 * test starts its own app and reads the program's state by evaluating strings in the page. The
 * steps of a test build on one another: the readouts opened at the start of the first one take its
 * keys, show its theme, and have to be there again after a restart.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness';

const kChartView = `__varn.project.getProjectModelById('Chart').chartView`;

test('readouts follow the living signal and the pointer, and open again with the project', async () => {
  const app = await startApp();
  // While the chart has no view, `?.` gives undefined, which is falsy, so the wait goes on instead
  // of failing.
  await app.page.waitForFunction(`${kChartView}?.recording.canSample`);
  const lanes = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const box = await lanes?.boundingBox();
  if (!box) throw new Error('The chart has no lanes.');
  await app.page.mouse.click(box.x + 300, box.y + 20, { button: 'right' });
  await app.click('Show readout', 'menuitem');
  const readout = await app.window('readout.html');
  await app.menu('View', 'Readouts', 'Time Readout');
  const timeReadout = await app.window('time-readout.html');
  await app.seeText('ECG', readout);
  // Nothing has been sampled, so both windows show their placeholder. The later waits depend on
  // telling these texts from real values.
  await app.seeText('No data', readout);
  await app.seeText('No time', timeReadout);

  const textOf = (page: typeof readout, id: string) =>
    page.evaluate(`document.querySelector('[data-testid="${id}"]').textContent`) as Promise<string>;
  const value = () => textOf(readout, 'readout-data');
  const time = () => textOf(timeReadout, 'time-readout-data');
  // Reads the text once, then polls until it differs. This shows that the readout is alive,
  // whatever the values are.
  const changes = async (read: () => Promise<string>, what: string) => {
    const before = await read();
    await app.until(async () => (await read()) !== before, what);
  };

  await app.menu('Commands', 'Start Recording');
  // The sign in the pattern is the typographic minus, not a hyphen: "−12.5" and "0.3" pass, "No
  // data" does not. This has to come before the check for another value, which the step from "No
  // data" to a first number would already satisfy.
  await app.until(async () => /^−?[\d.]+$/.test(await value()), 'a value');
  await changes(value, 'another value');
  await changes(time, 'another time');
  await app.picture('readout-light', readout);
  await app.picture('time-readout-light', timeReadout);
  // With sampling still on, the time could change because of the signal, and the pointer checks
  // below would prove nothing.
  await app.page.evaluate(`${kChartView}.recording.setSampling(false)`);

  // A known start makes the effect of the key exact: one press of Control+Equal takes 10 ticks per
  // pixel to 5.
  await app.page.evaluate(`${kChartView}.main.scrollable.zoomTo(10)`);
  // With no field focused, the active element is the body. That is what the check after KeyX
  // compares with.
  await app.page.evaluate('document.activeElement.blur()');
  const ticksPerPixel = () => app.page.evaluate(`${kChartView}.main.scrollable.blockPixelMap.ticksPerPixel`);
  await app.press('Control+Equal', readout);
  await app.until(async () => (await ticksPerPixel()) === 5, 'what the key does in the main window');
  await app.press('KeyX', readout);
  // A field that was left gets nothing, or the next keys would be typed there.
  expect(await app.page.evaluate('document.activeElement.tagName')).toBe('BODY');
  await app.click('Recording Devices', 'button');
  await app.page.waitForSelector('dialog');
  // Pressed in the readout, yet it has to close the dialog of the main window.
  await app.press('Escape', readout);
  await app.page.waitForFunction(`!document.querySelector('dialog')`);
  await app.page.mouse.move(box.x + 100, box.y + 50);
  await app.until(async () => (await time()) !== 'No time', 'the time under the pointer');
  const first = [await value(), await time()];
  await app.page.mouse.move(box.x + 130, box.y + 60);
  await app.until(async () => (await time()) !== first[1], 'the time of another place');
  // The pointer stays where it is from here until the next time is read, so the zoom alone has to
  // change what lies under it.
  const resting = await time();
  await app.page.evaluate(`${kChartView}.main.scrollable.zoomTo(1)`);
  await app.until(async () => (await time()) !== resting, 'the time of what has come under the pointer');
  await app.picture('chart-pointer');
  await app.menu('View', 'Theme', 'Dark');
  await app.page.mouse.move(box.x + 140, box.y + 60);
  // The theme is chosen in the main window; the readout is a document of its own and has to take
  // it over.
  await app.until(async () => (await readout.evaluate('document.documentElement.dataset.theme')) === 'dark', 'dark');
  await app.picture('readout-dark', readout);
  await app.picture('time-readout-dark', timeReadout);
  await app.picture('chart-pointer-dark');

  await readout.mouse.click(60, 40, { button: 'right' });
  await app.picture('readout-menu', readout);
  await app.click('Toggle signal unit', undefined, readout);
  await app.until(
    async () => !(await readout.evaluate(`document.querySelector('[data-testid="readout-signal-unit"]')`)),
    'the readout without its unit',
  );
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);

  await app.start();
  // Nothing in the test opens this window now: the project has to bring it back.
  const again = await app.window('readout.html');
  await app.seeText('ECG', again);
  await app.type('Exx', again); // the system has given it the keyboard
  await app.press('Backspace', again);
  const typed = () => app.page.evaluate('document.activeElement.value');
  // Three letters and one Backspace leave "Ex", so letters and editing keys both have to arrive,
  // and in order.
  await app.until(async () => (await typed()) === 'Ex', 'what is typed in the search field of the main window');
  // The unit was switched off before the exit and has to stay off.
  expect(await again.evaluate(`document.querySelector('[data-testid="readout-signal-unit"]')`)).toBe(null);
  await app.window('time-readout.html');
  await app.menu('View', 'Readouts', 'Close All Readouts');
  // The one page left is the main window.
  await app.until(async () => (await app.browser.pages()).length === 1, 'the end of the readouts');
}, 240_000);

test('keys pressed in a readout reach the main window, but not from one that was clicked and is of another recording', async () => {
  const app = await startApp();
  await app.page.waitForFunction(`${kChartView}?.recording.canSample`);
  await app.press('Control+Space');
  await app.page.waitForFunction(`${kChartView}.recording.dataset.fillingBlock`);
  await app.menu('View', 'Readouts', 'Time Readout');
  const readout = await app.window('time-readout.html');
  await app.seeText(' s', readout);
  // This readout has not been clicked yet, so the key goes through and the chart moves on to a
  // second recording.
  await app.press('Control+KeyN', readout); // the system has given it the keyboard
  await app.page.waitForFunction(`${kChartView}.recording.name === 'Recording 2'`);
  // The readout was opened for the first recording while the chart now shows the second. After a
  // click in it, the same key has to be refused.
  await readout.mouse.click(60, 40);
  // Losing the focus must not undo the effect of the click.
  await readout.evaluate("dispatchEvent(new Event('blur'))"); // to another program, and back
  await app.press('Control+KeyN', readout);
  await app.seeText('Nothing was done');
  // One recording from the start and one from the first Control+KeyN; the refused key added none.
  expect(await app.page.evaluate('__varn.project.recordings.openedRecordings.length')).toBe(2);
}, 180_000);
