/*
 * Tests the main window as a user meets it: start and restart, menus by keyboard, the theme,
 * closing, and what is shown when a service or the project fails. Each test starts a program of
 * its own, whose app object outlives a stop and can be started again on the same data. Strings
 * given to evaluate run in the page, where they reach the globals of the program.
 */
import fs from 'node:fs';
import path from 'node:path';
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';

const isLight = (app: App) => app.page.evaluate(`document.documentElement.dataset.theme === 'light'`);
/**
 * Reads the file anew at each call, so it shows what has reached the disk and not what the program
 * holds in memory.
 */
const readPreferences = (app: App) =>
  JSON.parse(fs.readFileSync(path.join(app.dataFolder, 'user-preferences.json'), 'utf8'));

test('starts into a project, and into the same one again with what was done in it', async () => {
  const app = await startApp();
  const title = await app.page.title();
  expect(title).toMatch(/^Untitled project 1 - Varnel Tarvix/);

  // Who drags across the window moves things, and marks no texts.
  const { mouse } = app.page;
  await mouse.move(100, 50);
  await mouse.down();
  await mouse.move(500, 400, { steps: 5 });
  await mouse.up();
  expect(await app.page.evaluate('String(getSelection())')).toBe('');

  await app.menu('View', 'Groups');
  await app.click('Create new group');
  await app.seeText('0 subjects');
  await app.picture('main-window');
  await app.stop();

  await app.start();
  // The same title means that the first project was opened again and no second one was created.
  expect(await app.page.title()).toBe(title);
  await app.menu('View', 'Groups');
  await app.seeText('0 subjects');
});

test('the menus work by keyboard, and the chosen theme stays', async () => {
  const app = await startApp();
  // Alt+V opens the View menu, then M and D choose Theme and Dark by their letters. Each entry is
  // looked up before its key is pressed, so that no key is sent ahead of its menu.
  await app.press('Alt+KeyV');
  await app.find('Theme', 'menuitem');
  await app.press('KeyM');
  await app.find('Dark', 'menuitemcheckbox');
  await app.press('KeyD');
  await app.page.waitForFunction(`document.documentElement.dataset.theme === 'dark'`);
  await app.picture('main-window-dark');
  await app.press('Control+Shift+KeyH');
  await app.page.waitForFunction(`document.documentElement.dataset.theme === 'light'`);
  expect(readPreferences(app)).toMatchObject({ theme: 'LIGHT', themeSetByUser: true });

  const scheme = (value: string) => app.page.emulateMediaFeatures([{ name: 'prefers-color-scheme', value }]);
  // The system asks for dark from here on, yet the window stays light, because the user has chosen
  // that.
  await scheme('dark');
  expect(await isLight(app)).toBe(true);
  // Hands the choice back to the system: the window turns dark with the emulated scheme, and then
  // follows it to light.
  await app.press('Control+Shift+KeyK');
  await app.page.waitForFunction(`document.documentElement.dataset.theme === 'dark'`);
  await scheme('light');
  await app.page.waitForFunction(`document.documentElement.dataset.theme === 'light'`);
});

/** As services reach the task list; the task runs until it is cancelled. */
const startTask = `(() => {
  const tasks = __varnServiceGlobal.services.find(({ name }) => name === 'Tasks').statusBarTools[0].modelProvider();
  tasks.addTask('Exporting', () => ({
    isFinished: false, progress: 0.5, progressIsIndeterminate: false, finishedCancelling: 'unknown',
    tryCancel() { this.finishedCancelling = 'success'; return true; },
  }));
})()`;

test('closing asks while something runs, and ends the program when the user agrees', async () => {
  const app = await startApp({ words: ['--suppress-device-search'] }); // which would be asked about first
  await app.page.evaluate(startTask);
  await app.seeText('Exporting:');
  await app.clickClose();
  await app.seeText('You currently have 1 task running.');
  await app.clickClose(); // asks no second time
  await app.answer('Do not close the project');
  await app.loseText('You currently have 1 task running.');
  await app.page.waitForSelector('[data-focused] [placeholder^="Search recordings"]'); // it has the focus again
  await app.menu('File', 'Exit');
  await app.answer('Close anyway');
  expect(await app.ended()).toBe(0);
});

test('a service that fails is named, and the window works', async () => {
  const app = await startApp();
  // Put into the live list while the window is open; both its toolbar tool and its menu throw.
  // With void, the new length that push returns is not sent back.
  await app.page.evaluate(`void __varnServiceGlobal.services.push({
    name: 'Broken',
    toolbarTools: [{ order: 1, component: () => { throw new Error('no tool'); } }],
    getMenu() { throw new Error('no menu'); },
  })`);
  await app.seeText("The menu of the 'Broken' feature is not working");
  await app.press('Escape');
  await app.loseText("The menu of the 'Broken' feature is not working");
  await app.menu('View', 'History');
  await app.picture('main-window-broken-service');
  // The errors were provoked here. Setting the length empties the same array, so whoever else
  // holds it sees it empty too.
  app.errors.length = 0;
});

test('a project that cannot be read leaves a way on', async () => {
  const app = await startApp();
  const title = await app.page.title();
  // The project file is spoilt while the program is down, so that no save can write over it.
  await app.stop();
  // 'Untitled project 1 - Varnel Tarvix' gives 'Untitled project 1', which names both the folder
  // and the file in it.
  const [name] = title.split(' - ');
  fs.writeFileSync(path.join(app.documents, 'Varnel Tarvix', 'Projects', name, `${name}.vtxproj`), 'no project');
  await app.start();
  await app.seeText('The project could not be opened');
  await app.picture('main-window-error');
  await app.click('View projects list', 'button');
  await app.click('New Project', 'button');
  await app.seeText('Move the mouse over an item');
  app.errors.length = 0;
});
