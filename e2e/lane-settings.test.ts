/*
 * Takes one signal through its settings in the running program: it is renamed, its range is tried
 * out and cancelled, and the same settings are opened again during a recording. The constants are
 * the text of expressions that the page evaluates anew at each use, so they follow the current
 * state. The steps build on each other, as later menu items and buttons are found by the name
 * given first.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness';

const kChartView = `__varn.project.getProjectModelById('Chart').chartView`;
const kSignal = `${kChartView}.dataset.signals.recorded[0]`;

test('a signal is renamed in its channel, and its range is tried out on the living signal', async () => {
  const app = await startApp();
  await app.page.waitForFunction(`${kChartView}?.recording.canSample`);
  const lanes = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const box = await lanes?.boundingBox();
  if (!box) throw new Error('The chart has no lanes.');
  // The header lies to the left of the lanes: with their box at 200, 100 the click goes to 120,
  // 130.
  const openHeaderMenu = () => app.page.mouse.click(box.x - 80, box.y + 30, { button: 'right' });

  await openHeaderMenu();
  await app.click('Edit channel properties', 'menuitem');
  const name = await app.page.waitForSelector('[data-testid="signal-name-input"] input');
  await name?.click();
  await app.type('Lead II');
  await app.press('Enter');
  await app.page.waitForFunction(`${kSignal}.displayName === 'Lead II'`);
  await app.picture('channel-properties');
  await app.press('Escape');

  await openHeaderMenu();
  await (await app.find('Edit Lead II', 'menuitem')).hover();
  await app.click('Configure input sampling', 'menuitem');
  // Each fourth byte of the image data is opacity, so one such value above zero means that
  // something was drawn. A canvas without size is passed over first, because getImageData throws
  // on a width or height of zero.
  const hasTrace = `[...document.querySelectorAll('dialog canvas')].some(canvas => {
    if (!canvas.width || !canvas.height) return false;
    const { data } = canvas.getContext('2d').getImageData(0, 0, canvas.width, canvas.height);
    return data.some((value, i) => i % 4 === 3 && value > 0);
  })`;
  await app.page.waitForFunction(hasTrace);
  await app.picture('sampling-settings');
  // Read from the signal itself and not from the dialog, so that the values before and after
  // Cancel can be compared.
  const range = () => app.page.evaluate(`${kSignal}.streamSettings.access().unwrap().range`);
  const before = await range();
  const select = 'select[aria-label="Range"]';
  await app.page.waitForFunction(`!document.querySelector('${select}').disabled`);
  await app.page.select(select, '1 mV');
  await app.page.waitForFunction(`document.querySelector('${select}').value === '1 mV'`);
  await app.click('Cancel', 'button');
  await app.page.waitForFunction(`!document.querySelector('dialog canvas')`);
  expect(await range()).toBe(before);
  // The preview has sampled, but it has left no block in the recording.
  expect(await app.page.evaluate(`${kChartView}.dataset.blockLengths.length`)).toBe(0);

  // While a recording runs they are only shown, and one goes back by the path.
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kChartView}.recording.isRecording`);
  await openHeaderMenu();
  await app.click('Edit channel properties', 'menuitem');
  await app.click('Show properties of Lead II', 'button');
  await app.click('Show sampling settings', 'button');
  // Going on to the sampling settings adds a tab, and choosing the tab before it takes that one
  // away again: three, then two.
  await app.page.waitForFunction(`document.querySelectorAll('dialog [role=tab]').length === 3`);
  await app.click('Signal', 'tab');
  await app.page.waitForFunction(`document.querySelectorAll('dialog [role=tab]').length === 2`);
  await app.find('Show sampling settings', 'button');
}, 180_000);
