/*
 * Follows annotations through a whole session in the built program: a preset with its own keys,
 * marks made during recording, then dragging, undoing, adding, removing and searching, and a
 * second start on the same data. Actions go through menus, keys and the mouse, while results are
 * mostly read from the project's model in the page. The steps form one chain, since the lists
 * saved before and after the drag serve as expected values to the end.
 */
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

/**
 * Text and not a value: it is put into expressions that run in the page, where the project lives.
 */
const kAnnotations = `__varn.project.getProjectModelById('Annotations')`;

/** Names and places, as the list has them. */
const listed = (app: App): Promise<[name: string, block: number, offset: number][]> =>
  app.page.evaluate(`${kAnnotations}.list.orderedAnnotations.map(
    ({ name, tickPos }) => [name, tickPos.blockIndex, Math.round(tickPos.offsetInBlock)],
  )`) as Promise<[string, number, number][]>;
const names = async (app: App) => (await listed(app)).map(([name]) => name);

/** The head of an annotation, in the bar above the traces. */
const seeHead = (app: App, name: string) =>
  app.page.waitForSelector(`[data-testid="annotation-head-container"] ::-p-text(${name})`);

/**
 * The triple click selects the old name, so that typing replaces it instead of adding to it.
 */
async function rename(app: App, name: string): Promise<void> {
  const field = await app.find('Annotation name', 'textbox');
  await field.click({ count: 3 });
  await app.type(name);
  await app.press('Enter');
}

test('moments are marked while recording, edited afterwards, and there when the program starts again', async () => {
  const app = await startApp();
  // The project and its chart come up after the window does, hence the optional steps; until the
  // recording can sample, the start command below would be too early.
  await app.page.waitForFunction(`__varn.project?.getProjectModelById('Chart')?.chartView?.recording.canSample`);

  await app.menu('Setup', 'Preset Annotations...');
  await app.click('Add a new annotation preset', 'button');
  await app.type('Release');
  await app.press('Enter');
  await app.click('Click to create shortcut', 'button');
  // Two combinations that are taken come first, one by a menu item and one by the chart. Each has
  // its own message, and the field goes on listening until a free one is pressed.
  await app.press('F4');
  await app.seeText('A menu item has these keys. Press others.');
  await app.press('ArrowLeft');
  await app.seeText('The chart has these keys. Press others.');
  await app.press('Control+KeyK');
  await app.picture('annotation-preset-keys');
  await app.press('Enter');
  await app.seeText('Ctrl+K');
  await app.picture('annotation-presets');
  await app.click('Continue', 'button');

  await app.menu('View', 'Annotations');
  await app.menu('View', 'Sampling Control');
  const control = await app.window('child-window');
  await app.menu('Commands', 'Start Recording');
  await app.page.waitForFunction(`${kAnnotations}.canAddNextAnnotation()`);
  // Room for a name, and later for another mark before this one: how far away the next ones are, the machine decides.
  await app.page.waitForFunction(`(() => {
    const { dataset } = __varn.project.getProjectModelById('Chart').chartView.recording;
    const { blockLength, secsPerTick } = dataset.samplingTickSource.unwrapOr({ blockLength: 0 });
    return blockLength * secsPerTick > 1;
  })()`);
  // The menu's own key makes a mark without a name, which has to be picked in the list and
  // renamed.
  await app.press('F4');
  await app.click('Untitled annotation', 'listitem');
  await rename(app, 'Grip');
  await seeHead(app, 'Grip');
  // The preset's keys make a mark that is already called Release, so nothing is typed.
  await app.press('Control+KeyK');
  await seeHead(app, 'Release');
  // The third mark is named in the other window. Every call has to be given that page, or the keys
  // would go to the main one; the head is then looked for in the main window, which shows that the
  // name has arrived there.
  await app.click('Annotation name', 'textbox', control);
  await app.type('Note', control);
  await app.press('Enter', control);
  await seeHead(app, 'Note');
  await app.picture('annotations-recording');
  await app.menu('Commands', 'Stop Recording');
  // On a busy machine the last samples take their time.
  await app.page.evaluate(`__varn.project.getProjectModelById('Chart').chartView.recording.setSampling(false)`);

  // Dragged, then taken back and done again
  const before = await listed(app);
  await app.click('go to annotation button', 'button');
  const icon = await app.page.waitForSelector('[data-testid="active-annotation-icon"]');
  // Measured before the drag and used again for the double click further down, so both places are
  // counted from where the icon was at first.
  const { x, y, width, height } = (await icon!.boundingBox())!;
  const { mouse } = app.page;
  await mouse.move(x + width / 2, y + height / 2);
  await mouse.down();
  // In five steps, so that the page sees a pointer on its way and not a single jump.
  await mouse.move(x - 10, y + height / 2, { steps: 5 });
  await mouse.up();
  // The first entry is the one that is dragged, and only its offset is compared. The list is read
  // again after that, for a copy to hold against redo and the second start.
  await app.until(async () => (await listed(app))[0]?.[2] !== before[0]?.[2], 'the annotation at its new place');
  const moved = await listed(app);
  await app.press('Control+KeyZ');
  // The whole list is compared, so an undo that also changed another mark or a name would show.
  await expect.poll(() => listed(app)).toEqual(before);
  await app.press('Control+Shift+KeyZ');
  await expect.poll(() => listed(app)).toEqual(moved);

  // A double click marks a moment, whose name can be typed at once
  await mouse.click(x - 55, y + height / 2, { count: 2 });
  // Typing goes to whatever has the focus, so the field must have it first.
  await app.page.waitForFunction(`document.activeElement.ariaLabel === 'Annotation name'`);
  await app.type('Rest');
  await app.press('Enter');
  await seeHead(app, 'Rest');
  await app.click('remove annotation button', 'button');
  await expect.poll(() => names(app)).toEqual(['Grip', 'Release', 'Note']);
  await app.press('Control+KeyZ');
  // The mark comes back with its name, at the end of the list, where the check after the restart
  // expects it too.
  await expect.poll(() => names(app)).toEqual(['Grip', 'Release', 'Note', 'Rest']);

  // Found in the list, and shown in the middle
  await app.page.evaluate(
    `(({ main }) => main.scrollable.zoomTo(1))(__varn.project.getProjectModelById('Chart').chartView)`,
  );
  await app.click('Search annotations', 'searchbox');
  await app.type('rel');
  // The chart may show it still.
  await app.page.waitForFunction(
    `![...document.querySelectorAll('li, [role="listitem"]')].some(item => item.textContent.includes('Rest'))`,
  );
  // The search for "rel" has left Release in the list, which is entry 1 of the saved places.
  await app.click('Release', 'listitem');
  const middle = await app.page.evaluate(`(({ main: { scrollable } }) =>
    scrollable.clientPixToTickPos(scrollable.width / 2).offsetInBlock)(__varn.project.getProjectModelById('Chart').chartView)`);
  // The tick at half the chart's width has to be within 20 of the mark, which leaves room for
  // rounding and whole pixels.
  expect(Math.abs(Number(middle) - moved[1]![2])).toBeLessThan(20);
  await app.picture('annotations-found');

  await app.menu('File', 'Exit');
  // Code 0 means a proper end; the next start uses the same folder, so what it shows was read from
  // the disk.
  expect(await app.ended()).toBe(0);
  await app.start();
  await app.page.waitForFunction(`${kAnnotations}?.list.orderedAnnotations.length`);
  // The first three must be just where they were after the redo. The place of Rest depends on
  // where the double click fell, so any number will do.
  expect(await listed(app)).toEqual([...moved, ['Rest', 0, expect.any(Number)]]);
  await app.picture('annotations-again');
  await app.menu('Setup', 'Preset Annotations...');
  await app.seeText('Ctrl');
  // Also where a list shows its signals
  const signals = await (await app.page.waitForSelector('[data-preset] select'))?.boundingBox();
  // A double click near the corner of the list turns it into a text field, which the next line
  // waits for.
  await app.page.mouse.click(signals!.x + 20, signals!.y + 8, { count: 2 });
  await app.page.waitForSelector('[data-preset] input');
  await app.click('Continue', 'button');
}, 300_000);
