/*
 * Checks that keyboard input ends up where the user means it to, while fields, recordings,
 * messages and devices change around it. The tests type and click like a user, and then compare
 * the models behind the page, the fields or the text on the screen. Many steps leave out Enter on
 * purpose to the test: the next key or click has to end the typing by itself. Waits on the state
 * of the recordings stand between steps that depend on them, so their order has to stay.
 */
import { expect, test } from 'vitest';
import { startApp } from './harness';

test('a subject that is typed goes to its recording, whatever is made or started by key', async () => {
  const app = await startApp();
  const recordings = '__varn.project.recordings.openedRecordings';
  await app.page.waitForFunction(`__varn.project && ${recordings}.at(-1)?.canSample`);
  await app.click('Subject name');
  await app.type('Mouse 1');
  // No Enter comes before it, so the shortcut itself has to hand the typed name to the first
  // recording before the second one takes over.
  await app.press('Control+KeyN');
  await app.page.waitForFunction(`${recordings}.length === 2 && ${recordings}.at(-1).canSample`);
  await app.click('Subject name');
  // Selects what the field holds, so that the next typing replaces it instead of adding to it.
  await app.press('Control+KeyA');
  await app.type('Mouse 2');
  await app.press('Control+Space');
  await app.page.waitForFunction(`${recordings}.at(-1).isSampling`);
  await app.type('x'); // may be the key of a mark, and is no letter of the name any more
  await app.press('Control+Space');
  await app.page.waitForFunction(`!${recordings}.at(-1).isSampling`);
  const subjects = `${recordings}.map(({ dataset }) => dataset.subjects.allChannelsSubject.name)`;
  // Subjects are kept in lower case, whatever was typed. Both names are checked, as a late commit
  // would put the second one on the first recording.
  expect(await app.page.evaluate(subjects)).toEqual(['mouse 1', 'mouse 2']);
});

test('what is typed while a new recording is on its way does not name the subject of the former one', async () => {
  const app = await startApp();
  const recordings = '__varn.project.recordings.openedRecordings';
  await app.page.waitForFunction(`__varn.project && ${recordings}.at(-1)?.canSample`);
  await app.click('Subject name');
  await app.type('Mouse 1');
  await app.menu('File', 'New Recording (Default Settings)');
  await app.type('Mouse 2'); // the field has the keyboard again when the menu closes
  await app.page.waitForFunction(`${recordings}.length === 2`);
  // The first recording, not the latest: the text typed during the change must not have reached
  // it.
  const subject = `${recordings}[0].dataset.subjects.allChannelsSubject.name`;
  expect(await app.page.evaluate(subject)).toBe('mouse 1');
});

test('a new recording can be named and started from the moment at which it is asked for', async () => {
  const app = await startApp();
  const recordings = '__varn.project.recordings.openedRecordings';
  await app.page.waitForFunction(`__varn.project && ${recordings}.at(-1)?.canSample`);
  await app.click('Subject name');
  await app.type('Mouse 1');
  // Found before the new recording is asked for, so the clicks below go to these very elements.
  // They have to stay in the page throughout the change.
  const [name, subject] = await Promise.all(['Recording name', 'Subject name'].map(field => app.find(field)));
  // Holds back the next recording until `makeIt` is called, which makes the short time of its
  // creation as long as the test needs. Without it, the typing below could come after the
  // recording is there.
  await app.page.evaluate(`(() => {
    const [source] = __varn.project.recordings.recordingHolders;
    const goOn = new Promise(resolve => Object.assign(window, { makeIt: resolve }));
    source.readRecording = () => goOn.then(() => source.recording);
  })()`);
  await app.press('Control+KeyN');
  await name?.click({ count: 3 });
  await app.type('Second');
  await subject?.click({ count: 3 });
  await app.type('Mou');
  // The name is cut in two here: "Mou" is typed before the recording exists and "se 2" after. Only
  // if the field keeps both its text and the keyboard do they join to "Mouse 2".
  await app.page.evaluate('makeIt()');
  await app.page.waitForFunction(`${recordings}.length === 2 && !__varn.project.recordingInTheMaking`);
  await app.type('se 2');
  await app.press('Control+Space');
  // The recording's name keeps its capital, unlike the subjects below.
  await app.page.waitForFunction(`${recordings}.at(-1).isSampling && ${recordings}.at(-1).name === 'Second'`);
  const subjects = `${recordings}.map(({ dataset }) => dataset.subjects.allChannelsSubject.name)`;
  expect(await app.page.evaluate(subjects)).toEqual(['mouse 1', 'mouse 2']);
});

test('what is pressed gets the click, also when the end of the typing has moved it', async () => {
  const app = await startApp();
  await app.menu('File', 'New Recording');
  await app.seeText('Chart View:\nRecording 2');
  const name = await app.find('Recording name', 'textbox');
  await name.click({ count: 3 });
  await app.type('Before the others');
  const other = await app.page.waitForSelector('::-p-text(Recording 1)'); // makes way for the new name
  // Pressed while the name is still being edited. Ending the edit puts the new name into the page
  // and moves this entry, yet the click must still open Recording 1.
  await other?.click();
  await app.seeText('Chart View:\nRecording 1');
});

test('why a number is refused hides nothing that the user goes on to', async () => {
  const app = await startApp();
  await app.click('Show Region Generator', 'button');
  await app.click('New generator', 'button');
  await app.click('Start offset');
  // Not a number with a unit that the field accepts, so leaving the field brings up the message.
  await app.type('2 s 5');
  await app.press('Tab');
  await app.seeText('Not a valid number');
  const duration = await app.find('Region duration');
  await duration.click({ offset: { x: 30, y: 12 }, count: 3 }); // under the message
  await app.loseText('Not a valid number');
  await app.type('7');
  await app.press('Tab');
  // The refused text is still there: going back to the field shows the reason again, until a valid
  // number replaces it.
  await app.click('Start offset');
  await app.seeText('Not a valid number');
  await app.press('Control+KeyA');
  await app.type('3');
  await app.press('Enter');
  // Reads what the field itself shows, so a value that was accepted but displayed differently
  // would be noticed.
  const textOf = (name: string) => app.page.$eval(`[aria-label="${name}"]`, field => (field as HTMLInputElement).value);
  expect([await textOf('Start offset'), await textOf('Region duration')]).toEqual(['3', '7']);
});

test('a device that comes or goes with its signals moves no field away from under the pointer', async () => {
  const app = await startApp();
  await app.click('Show Region Generator', 'button');
  await app.click('New generator', 'button');
  // The vertical places of one field in the generator and one of the recording, compared as a pair
  // before and after the device goes.
  const heights = async () => {
    const fields = await Promise.all(['Start offset', 'Subject name'].map(name => app.find(name)));
    return Promise.all(fields.map(async field => (await field.boundingBox())?.y));
  };
  await app.page.waitForFunction('__varn.project.recordings.openedRecordings[0].canSample');
  // The device must have arrived and its hint be gone before the first measurement, or both would
  // be taken in the same state.
  await app.loseText('Connect a recording unit');
  const withSignals = await heights();
  await app.press('Control+KeyZ'); // takes back the device that the recording was given
  await app.seeText('Connect a recording unit');
  expect(await heights()).toEqual(withSignals);
});

test('whatever was corrected while recording, the next keys mark it again', async () => {
  const app = await startApp();
  const { page } = app;
  const annotations = `__varn.project.getProjectModelById('Annotations')`;
  await page.waitForFunction(`__varn.project?.recordings.openedRecordings.at(-1)?.canSample`);
  // Makes two marks with the plain keys B and 3. A new preset goes to the end of the list, so its
  // index is the length minus one, and the key has to be described by `updateKeyState` before
  // `setPresetKeys` assigns it.
  await page.evaluate(`(presets => {
    for (const eventCode of ['B', '3']) {
      presets.addNewPreset();
      const index = presets.presetAnnotationsData.length - 1;
      presets.updateAnnotationName('Mark ' + eventCode, index);
      presets.updateKeyState({ eventCode, eventKeyModifier: 0, isShortcutKey: false, isNoModifier: true });
      presets.setPresetKeys(index);
    }
  })(__varn.project.getProjectModelById('Annotation Presets Service Manager'))`);
  await app.menu('View', 'Annotations');
  await app.click('Recording name');
  await app.press('Control+KeyA');
  await app.type('Session');
  await app.press('Enter');
  await app.press('Control+Space');
  // Marks can only be set once this holds; a key pressed earlier might be lost.
  await page.waitForFunction(`${annotations}.canAddNextAnnotation()`);
  const names = () =>
    page.evaluate(`${annotations}.list.orderedAnnotations.map(({ name }) => name)`) as Promise<string[]>;
  let expected = 0;
  // Presses both keys and waits until the list has grown by two. It is called after each
  // correction: a key that still went into a field would leave the count short. Six calls make
  // twelve marks.
  const mark = async () => {
    await app.press('KeyB');
    await app.press('Digit3');
    expected += 2;
    await expect.poll(names).toHaveLength(expected);
  };
  await mark();

  await app.click('Subject name');
  await app.type('anna');
  await app.press('Enter');
  await mark();

  await app.click('Mark B', 'listitem');
  await app.click('Annotation name', 'textbox');
  await app.press('Control+KeyA');
  // The new name also serves to find this annotation again at the end, among all the marks with
  // the same names.
  await app.type('First');
  await app.press('Enter');
  await mark();

  await page.click('[aria-label="Annotation"] [role="combobox"]');
  for (const tag of ['late', 'bad', '']) {
    await app.type(tag);
    await app.press('Enter'); // in the empty field it ends the typing
  }
  await mark();

  await page.click('[aria-label="Annotation"] [role="combobox"]');
  await app.type('wet');
  // Here Tab ends the entry instead of Enter. The tag is taken away again at once, so "wet" must
  // be missing from the tags at the end.
  await app.press('Tab');
  await app.click('Remove tag wet', 'button');
  await mark();

  await app.click('Time from the start of the block');
  await app.press('End');
  // Adds a digit behind the last one. With two decimals shown, 1.23 becomes 1.232, which is 1232
  // milliseconds, and the remainder by 10 is the 2 expected below.
  await app.type('2');
  await app.press('Enter');
  await mark();

  await app.press('Control+Space');
  const first = `${annotations}.list.orderedAnnotations.find(({ name }) => name === 'First')`;
  // Looks at all corrections together at the end, so one that a later step had undone would show
  // up here.
  expect(
    await page.evaluate(`(({ tags, secondsFromStartOfBlock }, { name, dataset }) => [
      tags.map(({ name }) => name), Math.round(secondsFromStartOfBlock * 1000) % 10, name, dataset.subjects.allChannelsSubject.name,
    ])(${first}, __varn.project.recordings.openedRecordings.at(-1))`),
  ).toEqual([['late', 'bad'], 2, 'Session', 'anna']);
});
