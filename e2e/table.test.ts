/*
 * Drives the running app through one long user story: a recording gets two regions, a table shows
 * their values, summaries and a calculated column are added, and the values are then copied,
 * exported, followed back to the chart and found again after a restart. Each step builds on the
 * state that the former one left, so their order matters. What `readCells` returns once the column
 * is there, kept in `shown`, is the measure for the clipboard, the file and the restarted app.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * Source text and not a value: it is pasted into expressions that the page evaluates, so the model
 * is looked up anew each time.
 */
const kChart = `__varn.project.getProjectModelById('Chart')`;
const kView = '[aria-label="Table View"]';

/** The texts of the cells, row by row. */
const readCells = (app: App): Promise<string[][]> =>
  app.evaluate(() =>
    [...document.querySelectorAll('[role="grid"] [role="row"]')].map(row =>
      [...row.querySelectorAll('[role="gridcell"]')].map(cell => cell.textContent?.replace('−', '-') ?? ''),
    ),
  );
/**
 * Takes plain decimals only, with the minus that `readCells` has already turned into a hyphen:
 * "-0.53" passes, while "1e-5", ".5", headings and empty cells do not. A missing cell counts as
 * empty text.
 */
const isNumber = (text: string | undefined) => /^-?\d+(\.\d+)?$/.test(text ?? '');

test('the table shows values of regions, with calculations and columns of the user, copies and exports them', async () => {
  const app = await startApp();
  await app.page.setViewport({ width: 1600, height: 1000 });
  // The chart may not exist yet, hence the `?.` here; the later expressions can do without it
  // because this wait has passed.
  await app.page.waitForFunction(`${kChart}?.chartView?.recording.canSample`);
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kChart}.chartView.main.scrollable.blockPixelMap.recordingBlockTicks > 4000`);
  await app.menu('Commands', 'Stop Recording');
  await app.page.waitForFunction(`${kChart}.chartView.recording.idle`);
  await app.page.evaluate(`${kChart}.chartView.main.scrollable.zoomTo(4)`);

  const container = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const lanes = (await container?.boundingBox()) ?? { x: 0, y: 0 };
  const { mouse } = app.page;
  // Drags over the lanes 60 pixels below their top, then right-clicks the middle of what was
  // selected, so that the menu for the selection is open when it returns: from 100 to 300, the
  // click lands at 200.
  const select = async (from: number, to: number) => {
    await mouse.move(lanes.x + from, lanes.y + 60);
    await mouse.down();
    await mouse.move(lanes.x + to, lanes.y + 60, { steps: 6 });
    await mouse.up();
    await mouse.click(lanes.x + (from + to) / 2, lanes.y + 60, { button: 'right' });
  };
  await select(100, 300);
  // The new type gets its name right after the region is made, and the second region is then
  // created by that name. If the renaming did not take effect, the menu entry for Contraction
  // would not be found.
  await app.click('Create a new region for current selection of type: New type');
  const name = await app.find('Region type', 'combobox');
  await app.type('Contraction');
  await app.press('Enter');
  await name.dispose();
  await select(400, 600);
  await app.click('Create a new region for current selection of type: Contraction');

  await app.click('Toggle table view');
  await app.until(async () => isNumber((await readCells(app))[2]?.[0]), 'the values of both regions');

  // More summaries, and another calculation of the signal.
  await app.click('Summary calculations:');
  await app.click('Summary calculation Maximum');
  await app.click('Summary calculation Minimum');
  await app.press('Escape');
  await app.page.click(`${kView} button[aria-label="ECG"]`);
  await app.click('Peak to Peak', 'button');
  // Waits for an exact count of numbers in the whole grid, so values too many fail as well as
  // values too few. The calculated column later takes it from 10 to 13.
  const untilThereAre = (count: number) =>
    app.until(async () => (await readCells(app)).flat().filter(isNumber).length === count, `${count} values`);
  await untilThereAre(10);
  await app.picture('table-channel');

  // A column of the user: how high the signal is above its average.
  await app.page.click(`${kView} [aria-label="Show properties"], ${kView} button[title*="properties" i]`);
  await app.click('Calculated columns:');
  await app.click('Create column');
  await app.find('Name', 'textbox');
  // Adds one operand to the formula. The region type has to be hovered over before the calculation
  // below it can be clicked. With the subtraction between the two calls, the formula becomes peak
  // to peak minus mean.
  const append = async (calculation: string) => {
    await app.click('Choose region');
    const type = await app.page.waitForSelector('::-p-aria([name="Contraction"][role="menuitem"])', { visible: true });
    await type?.hover();
    await app.click(`ECG: ${calculation} V`);
  };
  await append('Peak to Peak');
  await app.click('Subtraction');
  await append('Mean');
  await app.seeText('Calculation is valid');
  await app.picture('table-column');
  await untilThereAre(13);

  // Copied: two cells, over which the pointer is dragged.
  const cells = await app.page.$$(`${kView} [aria-label="Table Cell"][title]`);
  const places = await Promise.all(cells.map(cell => cell.boundingBox()));
  // A point inside the cell, 40 pixels from its left and 12 from its top, as the corner itself
  // would lie on the border to the neighbours.
  const valueAt = (index: number) => ({ x: (places[index]?.x ?? 0) + 40, y: (places[index]?.y ?? 0) + 12 });
  const [first, second] = [valueAt(0), valueAt(1)];
  await mouse.move(first.x, first.y);
  await mouse.down();
  await mouse.move(second.x, second.y, { steps: 4 });
  await mouse.up();
  await app.seeText('2 cells selected');
  // The command is pasted between quotes into the evaluated source, so it must not contain a quote
  // itself.
  const edit = (command: string) =>
    app.page.evaluate(`__varnelMainWindow.shell.messages.request('edit-command', '1', '${command}')`);
  await edit('Copy');
  const shown = await readCells(app);
  // Each try pastes into a fresh textarea and removes it again, so that the id stays unique for
  // the next one. Its value can still be read after the removal.
  const copied = await app.until(async () => {
    await app.evaluate(() => {
      document.body.append(Object.assign(document.createElement('textarea'), { id: 'pasted' }));
      document.getElementById('pasted')?.focus();
    });
    await edit('Paste');
    return app.evaluate(() => {
      const field = document.getElementById('pasted') as HTMLTextAreaElement;
      field.remove();
      return field.value;
    });
  }, 'the copied values');
  // The two cells lie side by side in one row, so they are expected with a tab between them.
  expect(copied).toContain(shown[3]?.slice(0, 2).join('\t'));

  // Written to a file.
  const file = path.join(app.documents, 'values.csv');
  await app.menu('File', 'Export', 'Table', 'Export table as displayed');
  await app.chooseFile(file);
  // The dialog must show the chosen name before it is answered, or Save could come too early for
  // it.
  await app.page.waitForFunction(
    `[...document.querySelectorAll('[data-dialog] input')].some(({ value }) => value === 'values.csv')`,
  );
  await app.answer('Save');
  // A file that exists but is still empty reads as an empty string, which is as falsy as a missing
  // file.
  const written = await app.until(() => fs.existsSync(file) && fs.readFileSync(file, 'utf8'), 'the file');
  for (const value of shown.flat().filter(isNumber)) expect(written).toContain(value);

  // From a value to its region in the chart.
  await mouse.click(first.x, first.y);
  await app.page.waitForSelector(`[aria-label="Table Cell Properties"] canvas`);
  await app.picture('table-cell-light');
  await app.menu('View', 'Theme', 'Dark');
  await app.picture('table-cell-dark');
  await app.click('Go to region');
  // The region must lie wholly inside the view and fill more than half of it. In a view of 1000
  // pixels, edges at 200 and 750 pass, while 200 and 600 are too close together.
  const isInView = `(() => {
    const { main, dataset } = ${kChart}.chartView;
    const [region] = dataset.regions.items;
    const [left, right] = [region.leftTickPos, region.rightTickPos].map(at => main.blocksView.tickPosToClientPix(at));
    return left > 0 && right - left > main.blocksView.width / 2 && right < main.blocksView.width;
  })()`;
  await app.page.waitForFunction(isInView);

  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  // Compares the text of all cells, not just the numbers, so headings or units inside cells have
  // to come back too.
  await app.until(async () => (await readCells(app)).join() === shown.join(), 'the same values');
  await app.picture('table-again');
}, 240_000);
