/*
 * Checks that work done while other panels and dialogs are open survives a kill of the process. A
 * preset and a second recording are added beside an open signal page, and a file is dropped while
 * the calculation builder is shown. One expression over the names then has to hold both before the
 * kill and after the restart.
 */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { expect, test } from 'vitest';
import { startApp } from './harness';
import { dropFiles, openSignalPage, patiently, recordShortly } from './short-recording';

/** Of the recordings, and of the annotation presets. */
const kNames = `[
  ...(__varn.project?.recordings.openedRecordings ?? []),
  ...(__varn.project?.getProjectModelById('Annotation Presets Service Manager')?.presetAnnotationsData ?? []),
].map(({ name, annotationName }) => name ?? annotationName).join()`;

test('what is done in the project beside an open panel, and in a dialog without steps, is there after a kill', async () => {
  const app = await startApp();
  await recordShortly(app);
  await app.menu('Setup', 'Preset Annotations...');
  await app.click('Add a new annotation preset', 'button');
  await app.type('Release');
  await app.press('Enter');
  await app.click('Continue', 'button');

  await openSignalPage(app, 'ECG', 'Add signal calculation');
  await app.click('Choose calculation type: No calculation');
  await (await app.find('Smoothing')).hover();
  await app.click('Smooth');
  await app.click('Customize...', 'button');
  const pack = path.join(app.data, 'Study.vtxpak');
  fs.writeFileSync(pack, 'a pack');
  await dropFiles(app, pack);
  await wait(500);
  // Several open panels can have a button with this id, so the last one in the document is taken.
  await (await app.page.$$('#cancel')).at(-1)?.click(); // of the builder, which is still there

  await app.menu('File', 'New Recording');
  // A name can be listed while its action is still running; the kill has to wait until the action
  // is over.
  const isIdle = '!__varn.projectManager.workspaceProject.actionsHistory.actionInProgress';
  const all = `${kNames} === 'Recording 1,Recording 2,Release' && ${isIdle}`;
  await app.page.waitForFunction(all, patiently);
  // Unlike a stop, this gives the program no chance to save on its way out, so what is found later
  // was on the disk already.
  await app.killProcess();
  await app.start();
  await app.page.waitForFunction(all, patiently);
  expect(app.errors).toEqual([]);
}, 240_000);
