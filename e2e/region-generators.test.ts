/*
 * Makes region generators in the panel and checks the regions they lay over a recording, first at
 * regular times while it runs, then around an annotation. The number of regular regions is taken
 * once the recording is idle, and later counts are measured against it. One generated region is
 * then turned into an editable one, the regions view shows them by type, and a restart has to
 * bring back the same regions. `readRegions` supplies the list for these comparisons.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

const kChart = `__varn.project.getProjectModelById('Chart')`;
const kRegions = `${kChart}.chartView.dataset.regions`;

/** Type, start and end in seconds. */
const readRegions = (app: App) =>
  app.page.evaluate(`${kRegions}.allRegions.map(region => [
    region.type,
    region.leftSecondsFromStartOfBlock,
    region.rightSecondsFromStartOfBlock,
  ])`) as Promise<[string, number, number][]>;

/**
 * The triple click selects the text in the field, so what is typed replaces it; without it the new
 * text would mix with the old. `type` and `press` go to whatever has the keyboard, so the click
 * has to come first.
 */
async function fill(app: App, name: string, text: string): Promise<void> {
  const field = await app.find(name);
  await field.click({ count: 3 });
  await app.type(text);
  await app.press('Enter');
  await field.dispose();
}

test('generators lay regions over a recording while it is made, and are there when the program starts again', async () => {
  const app = await startApp();
  await app.page.setViewport({ width: 1400, height: 900 });
  await app.page.waitForFunction(`${kChart}?.chartView?.recording.canSample`);

  // At regular times, with a type of its own
  await app.click('Show Region Generator', 'button');
  await app.picture('generators-empty');
  await app.click('New generator', 'button');
  await fill(app, 'Generator name', 'Epochs');
  await fill(app, 'Region duration', '0.5');
  const type = await app.find('Region type', 'combobox');
  await type.select('0');
  // The combobox is looked up again after the choice instead of using the earlier handle. The name
  // typed next goes to the element that has the focus.
  await app.find('Region type', 'combobox');
  await app.type('Epoch');
  await app.picture('generators-new');
  await app.click('Create the generator', 'button'); // which also ends the naming
  await app.find('Epochs', 'listitem');

  await app.menu('Commands', 'Start Recording');
  // The check after the recording compares three regions, so at least three have to exist.
  await app.until(async () => (await readRegions(app)).length > 2, 'regions while recording');
  await app.picture('generators-recording');
  await app.press('F4');
  await app.page.waitForFunction(`${kChart}.chartView.dataset.annotations.unwrap().length === 1`);
  // A second is 1000 ticks here, so this waits for more than six seconds of signal.
  await app.page.waitForFunction(`${kChart}.chartView.main.scrollable.blockPixelMap.recordingBlockTicks > 6000`);
  await app.menu('Commands', 'Stop Recording');
  // Until the recording is idle more regions can appear, and `epochs.length` is the base for the
  // counts that follow.
  await app.page.waitForFunction(`${kChart}.chartView.recording.idle`);
  const epochs = await readRegions(app);
  // Regions start one second apart and last the 0.5 s that was filled in: the second runs from 1
  // to 1.5. The test never sets the spacing, so it comes from the form.
  expect(epochs.slice(0, 3)).toEqual([0, 1, 2].map(start => ['Epoch', start, start + 0.5]));

  // Around the annotation
  await app.click('New generator', 'button');
  await fill(app, 'Generator name', 'Responses');
  await (await app.find('Where regions are made', 'combobox')).select('annotation');
  // From a quarter of a second before the annotation to a quarter after it. There is one
  // annotation, so exactly one region is added.
  await fill(app, 'Region start', '-0.25');
  await fill(app, 'Region end', '0.25');
  await app.click('Add condition', 'button');
  await app.picture('generators-conditions');
  await app.click('Create the generator', 'button');
  await app.until(async () => (await readRegions(app)).length === epochs.length + 1, 'the region of the annotation');
  await app.picture('generators-light');

  // One of them becomes a region like any other
  const lanes = await app.page.waitForSelector('[data-testid="interactive-lane-elements-container"]');
  const { x, y } = (await lanes!.boundingBox())!;
  // The horizontal position within the lanes, of a region late in the list. The lanes' own left
  // edge is added for the click, and 5 pixels more put it inside the region instead of on its
  // edge.
  const left = Number(
    await app.page.evaluate(
      `${kChart}.chartView.main.blocksView.tickPosToClientPix(${kRegions}.allRegions[${epochs.length - 2}].leftTickPos)`,
    ),
  );
  await app.page.mouse.click(x + left + 5, y + 40, { button: 'right' });
  await app.picture('generators-menu');
  await app.click('Convert to editable region');
  // `items` holds the regions that can be edited, while `allRegions` also has the generated ones.
  // The conversion has to move one into `items`.
  await app.until(async () => app.page.evaluate(`${kRegions}.items.length === 1`), 'the region that can be edited');
  const length = await app.find('Length', 'spinbutton');
  await length.focus();
  // Changes the length from 0.5 s to 0.2 s with single keys; Tab leaves the field. The wait allows
  // a difference of 0.001, as the length is a floating-point number.
  for (const key of ['End', 'ArrowLeft', 'ArrowLeft', 'Digit2', 'Tab']) await app.press(key);
  await app.until(
    () => app.page.evaluate(`Math.abs(${kRegions}.items[0].lengthSecs - 0.2) < 0.001`),
    'the region at its new length',
  );
  await app.picture('region-panel-light');
  await app.click('Edit region type properties', 'button');
  await app.seeText("Edit properties for all 'Epoch' regions.");
  await app.picture('region-type-light');
  // The total is unchanged: the converted region takes the place of the generated one and does not
  // come on top of it.
  expect(await readRegions(app)).toHaveLength(epochs.length + 1);

  // The regions view, which has no button yet
  await app.click('Hide Region Generator', 'button');
  await app.page.evaluate(`(model => {
    model.setViewVisible(true);
    model.regionsView.uaAddTag({ name: 'No type', type: 'REGION' });
    model.regionsView.uaAddTag({ name: 'Epoch', type: 'REGION' });
  })(__varn.project.getProjectModelById('Regions View'))`);
  const panes = () => app.page.$$eval('[aria-label="Regions View"] canvas', canvases => canvases.length);
  // One canvas for each region: the epochs and the one around the annotation, which has no type.
  // Polling gives the view time to draw them.
  await expect.poll(panes).toBe(epochs.length + 1);
  await app.page.evaluate(`__varn.project.getProjectModelById('Regions View').regionsView.uaRemoveTag(
    { name: 'Epoch', type: 'REGION' },
  )`);
  // Without the Epoch tag, the region of the annotation is left.
  await expect.poll(panes).toBe(1);
  await app.picture('regions-view-light');
  await app.click('Show No type of Recording 1 in the chart', 'button');
  const shownStart = () => app.page.evaluate(`${kChart}.chartView.main.scrollable.leftTickPos.offsetInBlock`);
  const [, start = 0] = (await readRegions(app)).find(([name]) => name === 'No type') ?? [];
  // The start is in seconds and the offset in ticks. For a region at 2.75 s the left edge of the
  // chart has to be beyond 2250, so the chart has scrolled to just before the region or further.
  await expect.poll(shownStart).toBeGreaterThan(start * 1000 - 500);
  await app.menu('View', 'Theme', 'Dark');
  await app.page.mouse.move(700, 400);
  await app.page.evaluate('new Promise(done => setTimeout(done, 500))');
  await app.picture('regions-view-dark');
  await app.page.evaluate(`__varn.project.getProjectModelById('Regions View').setViewVisible(false)`);

  // Read after the conversion and the new length, so the restart has to restore the edited region
  // along with the generated ones.
  const before = await readRegions(app);
  // Shown again before the exit, because the restarted program is expected to offer "Hide Region
  // Generator", which means that the panel is open.
  await app.click('Show Region Generator', 'button');
  await app.menu('File', 'Exit');
  expect(await app.ended()).toBe(0);
  await app.start();
  await app.page.waitForFunction(`${kChart}?.chartView`);
  await expect.poll(() => readRegions(app)).toEqual(before);
  await app.find('Hide Region Generator', 'button');
  await (await app.find('Epochs', 'listitem')).hover();
  await app.click('Edit generator Epochs', 'button');
  await app.find('Apply the changes', 'button');
  await app.page.evaluate('new Promise(done => setTimeout(done, 500))');
  await app.picture('generators-dark');
}, 300_000);
