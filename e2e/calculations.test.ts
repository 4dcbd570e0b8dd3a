/*
 * Takes a recorded signal through smoothing and unit conversion, checking after each stage that
 * undo, redo and a restart give the expected state. Input goes through the visible controls, while
 * results are mostly read from the app's own models by expressions evaluated in the page. The
 * stages depend on one another: the restart can only find the smoothing length and the unit that
 * the last redo put back.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';
import { kChart, kSignals, openSignalPage, patiently, recordShortly, untilCalculated } from './short-recording';

/** Replaces what a field holds. */
async function fill(app: App, name: string, text: string): Promise<void> {
  const field = await app.find(name);
  // The triple click selects the present text for typing to replace; Tab then leaves the field.
  await field.click({ count: 3 });
  await app.type(text);
  await app.press('Tab');
}

/**
 * Picks two properties of the first recorded signal's unit as a pair, so that one wait covers both
 * name and value.
 */
const kEcgUnit = `(({ unitName, unitValue2 }) => [unitName, unitValue2])(${kSignals}.recorded[0].getUnit(0).unwrap())`;
/**
 * Relies on position: the smoothed signal must be the first calculated one, and smoothing the
 * first function in its graph.
 */
const kSmoothingLength = `${kSignals}.calculated[0].calculation.definition.graph.functionNodes[0].state.getParameterValue('Length (s)')`;
/**
 * Compares JSON text, so arrays match by content and order: ['mmH2O', 50] equals a fresh array
 * with the same entries, which === would not.
 */
const untilIs = (app: App, expression: string, value: unknown) =>
  app.until(async () => JSON.stringify(await app.page.evaluate(expression)) === JSON.stringify(value), String(value));

/** The history takes no further step while a calculation is being taken up. */
const settle = (app: App) =>
  app.page.evaluate(`(async () => {
    await ${kChart}.recording.dataset.signalCalculations.completeEffects();
    await new Promise(done => setTimeout(done, 300));
  })()`);

/** A stretch of the small chart in the open panel. */
async function selectInPreview(app: App): Promise<void> {
  const { page } = app;
  const layers = '[data-testid="interactive-lane-elements-container"]';
  // One container belongs to the main chart and the other to the panel. Waiting for both makes the
  // last one, used below, the panel's.
  await page.waitForFunction(`document.querySelectorAll('${layers}').length === 2`);
  const area = await (await page.$$(layers)).at(-1)?.boundingBox();
  const [x, y] = [(area?.x ?? 0) + 200, (area?.y ?? 0) + 60];
  await page.mouse.move(x, y);
  await page.mouse.down();
  await page.mouse.move(x + 30, y, { steps: 5 });
  await page.mouse.move(x + 60, y, { steps: 5 });
  await page.mouse.up();
  // This button shows that the selection has reached the panel, so callers can go on at once.
  await app.find('Set point 1', 'button');
}

test('a signal is smoothed and its units are converted, with a preview of both', async () => {
  const app = await startApp();
  const { page } = app;
  await recordShortly(app);

  await openSignalPage(app, 'ECG', 'Add signal calculation');
  await app.click('Choose calculation type: No calculation');
  await (await app.find('Smoothing')).hover();
  await app.click('Smooth');
  await fill(app, 'Length (s)', '0.05');
  await app.picture('calculation-add');
  await page.setViewport({ width: 800, height: 600 });
  const last = await (await app.find('Cancel', 'button')).boundingBox();
  // Measures the left edge of Cancel in a window 800 wide; below 740, at least 60 pixels remain
  // for the button.
  expect(last?.x, 'a button that a narrow window shows').toBeLessThan(740);
  await page.setViewport(null);
  await app.click('Add Calculation', 'button');
  await untilCalculated(app, 'ECG smoothed');
  await app.press('Escape');

  await openSignalPage(app, 'ECG smoothed', 'Edit signal calculation');
  await fill(app, 'Length (s)', '0.2');
  await app.picture('calculation-edit');
  await app.click('Update Calculation', 'button');
  await untilIs(app, kSmoothingLength, 0.2);
  await app.picture('calculation-signal');
  await app.press('Escape');
  // The first undo takes back the edit, from 0.2 to 0.05, and the second takes back the
  // calculation itself. Redo then walks the same two steps forward. Settling in between matters,
  // as a key pressed too early would be ignored.
  await app.press('Control+KeyZ');
  await untilIs(app, kSmoothingLength, 0.05);
  await settle(app);
  await app.press('Control+KeyZ');
  await untilCalculated(app);
  await settle(app);
  await app.press('Control+Shift+KeyZ');
  await untilCalculated(app, 'ECG smoothed');
  await settle(app);
  await app.press('Control+Shift+KeyZ');
  await untilIs(app, kSmoothingLength, 0.2);

  await openSignalPage(app, 'ECG', 'Edit signal units');
  await selectInPreview(app);
  await app.click('Set point 2', 'button');
  await app.type('50'); // in place of what the field holds
  // The remainder is truthy only once the field holds a fraction: 12.37 gives about 0.37 and ends
  // the wait, while an empty field or a whole number gives 0 and prolongs it. The handle therefore
  // carries the remainder, not the field's value.
  const recorded = await page.waitForFunction(
    `+document.querySelector('[aria-label="Point 2: recorded value"]').value % 1`,
  );
  expect(Math.abs(Number(await recorded.jsonValue()))).toBeLessThan(0.9);
  await app.picture('units-from-selection');
  await fill(app, 'Point 2: recorded value', '1');
  await page.select('select[title^="Select the unit"]', 'New unit...');
  await fill(app, 'new unit name', 'mmH2O');
  await app.picture('units-new');
  await app.click('add new unit');
  await app.click('Show converted values: Off', 'button');
  await app.picture('units-converted');
  await page.locator('#confirm').click(); // the sidebar has another of its name
  // The 50 is what was typed for point 2 above, now paired with the new unit.
  await untilIs(app, kEcgUnit, ['mmH2O', 50]);
  await app.press('Escape');
  await app.press('Control+KeyZ');
  await untilIs(app, `${kSignals}.recorded[0].getUnit(0).unwrap().unitName`, 'mV');
  await app.press('Control+Shift+KeyZ');
  await untilIs(app, kEcgUnit, ['mmH2O', 50]);
  await app.picture('units-applied');

  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  // A restart brings a new page, so app.page is read again here instead of using the constant from
  // the start. The optional chaining lets the wait go on while the models are still loading.
  await app.page.waitForFunction(`${kSignals}?.calculated[0]?.calculation`, patiently);
  await untilCalculated(app, 'ECG smoothed');
  await untilIs(app, kSmoothingLength, 0.2);
  await untilIs(app, kEcgUnit, ['mmH2O', 50]);
  await app.menu('View', 'Theme', 'Dark');
  await openSignalPage(app, 'ECG smoothed', 'Edit signal calculation');
  await app.find('Length (s)');
  await app.picture('calculation-dark');
  await app.click('Delete calculation', 'button');
  await app.picture('calculation-delete');
  // Escape and Cancel leave the calculation in place after the picture.
  await app.press('Escape');
  await app.click('Cancel', 'button');
  await app.press('Escape');
  await openSignalPage(app, 'ECG', 'Edit signal units');
  await selectInPreview(app);
  await app.picture('units-dark');
}, 300_000);
