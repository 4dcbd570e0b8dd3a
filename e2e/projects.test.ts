/*
 * Tests the life of projects: creating, renaming, closing, importing, moving, and opening ones
 * that are damaged or lack files. The user's part goes through menus and dialogs, while the tests
 * prepare old, lost or broken projects directly on the disk. Where they change a project that the
 * program knows, they stop it first and start it again afterwards. Each step that opens a project
 * ends by waiting until that project is completely open, since the next step needs its menus.
 */
import fs from 'node:fs';
import path from 'node:path';
import { writeZip } from 'shell/host/zip';
import { expect, test } from 'vitest';
import { type App, startApp } from './harness';
import { recordShortly } from './short-recording';

const folderOf = (app: App): string => path.join(app.documents, 'Varnel Tarvix', 'Projects');

/** While units are searched for, the program asks before it closes a project. */
const startProgram = () => startApp({ words: ['--suppress-device-search'] });

/** The title names the project from the start; the menus are complete when it is open. */
async function seeProject(app: App, name: string): Promise<void> {
  // The name is quoted by JSON.stringify, so that quotation marks or backslashes in it cannot
  // break the expression. The conditions have to hold together, as the title alone is there too
  // early.
  const isOpen = `document.title === ${JSON.stringify(`${name} - Varnel Tarvix`)} && document.querySelector('aside')
    && document.getElementById('menu-bar').innerText.includes('Commands')`;
  // Replaces the bare timeout by an error that names the project and quotes what the window shows
  // instead.
  await app.page.waitForFunction(isOpen).catch(async () => {
    throw new Error(`${name} does not open. The window shows: ${await app.page.evaluate('document.body.innerText')}`);
  });
}

const countRows = (app: App): Promise<number> =>
  app.evaluate(() => document.querySelectorAll('dialog [role="listitem"]').length);

test('a project is created, renamed, closed and opened again', async () => {
  const app = await startProgram();
  await seeProject(app, 'Untitled project 1');
  await app.menu('File', 'New Project');
  await seeProject(app, 'Untitled project 2');

  await app.menu('View', 'Project');
  const name = await app.find('Project name', 'textbox');
  // Three clicks select the whole name, so that typing replaces it and does not add to it.
  await name.click({ count: 3 });
  await app.type('Grip/');
  await app.seeText('Project name cannot be a path');
  // Removes just the slash: 'Grip/' becomes 'Grip', which is then accepted.
  await app.press('Backspace');
  await app.press('Enter');
  await seeProject(app, 'Grip');
  // The rename has reached the disk, for the folder as well as for the file in it.
  expect(fs.existsSync(path.join(folderOf(app), 'Grip', 'Grip.vtxproj'))).toBe(true);

  await name.click({ count: 3 });
  await app.type('Untitled project 1');
  await app.press('Enter');
  // The first project still has this name, so it is refused and the open one stays Grip.
  await app.seeText('A project with the same name exists. Please use a different name.');

  await app.menu('File', 'Close Project');
  await app.find('Search projects', 'searchbox');
  // The two are 'Untitled project 1' and 'Grip': renaming has left no third entry behind.
  expect(await countRows(app)).toBe(2);
  await app.press('Escape'); // without a project there is nothing to go back to
  await app.picture('projects-closed');
  const row = await app.find('Grip', 'listitem');
  await row.click({ count: 2 });
  await seeProject(app, 'Grip');
});

test('a project that is gone can be forgotten, and one from an old place is moved', async () => {
  const app = await startProgram();
  await seeProject(app, 'Untitled project 1');
  await app.menu('File', 'New Project');
  await seeProject(app, 'Untitled project 2');
  await app.stop();
  const old = path.join(app.dataFolder, 'Projects', 'Class of 2019');
  // Moves the first project to the old place under a new name. Its file is renamed in the next
  // line, as a project file is called like its folder.
  fs.renameSync(path.join(folderOf(app), 'Untitled project 1'), old);
  fs.renameSync(path.join(old, 'Untitled project 1.vtxproj'), path.join(old, 'Class of 2019.vtxproj'));
  const list = path.join(app.dataFolder, 'Projects', 'recent-projects.json');
  const { paths } = JSON.parse(fs.readFileSync(list, 'utf8'));
  // The old place is put in front of the known paths, which are kept. Among them is that of
  // 'Untitled project 1', whose folder is gone now, so one file serves both cases.
  fs.writeFileSync(list, JSON.stringify({ version: 2, paths: [path.join(old, 'Class of 2019.vtxproj'), ...paths] }));

  await app.start();
  await seeProject(app, 'Untitled project 2');
  await app.menu('File', 'Projects...');
  await (await app.find('Untitled project 1', 'listitem')).click({ count: 2 });
  await app.seeText('Cannot locate project');
  await app.click('Forget', 'button');
  await app.loseText('Untitled project 1');
  await app.click('What to do with this project', 'button');
  await app.click('Upgrade', 'button');
  await seeProject(app, 'Class of 2019');
  // The project was moved and not copied: the old folder is gone, and the new one has its
  // recordings.
  expect(fs.existsSync(old)).toBe(false);
  expect(fs.existsSync(path.join(folderOf(app), 'Class of 2019', 'Recordings'))).toBe(true);
});

test('a project pack becomes a project of its own', async () => {
  const app = await startProgram();
  await seeProject(app, 'Untitled project 1');
  await app.menu('File', 'New Project'); // the first one is whole on the disk
  await seeProject(app, 'Untitled project 2');
  const pack = path.join(app.data, 'Untitled project 1.vtxpak');
  // Makes the pack from the project's folder directly, without the program's own export.
  await writeZip(pack, [{ path: path.join(folderOf(app), 'Untitled project 1'), name: '' }]);

  await app.menu('File', 'Open Project');
  await app.chooseFile(pack);
  await app.click('Import project', 'button');
  await app.seeText('The project was imported');
  await app.picture('projects-imported');
  await app.press('Tab'); // the button that had the focus is gone; the next one is not behind the dialog
  await app.press('Enter');
  // The original is still in the projects folder, so the imported one gets a number behind its
  // name.
  await seeProject(app, 'Untitled project 1 (1)');
  await app.seeText('Recording 1');
});

test('what is no project says so, and the open one stays', async () => {
  const app = await startProgram();
  await seeProject(app, 'Untitled project 1');
  const file = path.join(app.data, 'Letter.vtxproj');
  // Ten characters a thousand times make a file of 10,000, which has content but is no project.
  fs.writeFileSync(file, 'Dear Ada, '.repeat(1000));
  await app.menu('File', 'Open Project');
  await app.chooseFile(file);
  await app.seeText('The project could not be opened');
  await app.seeText('The file was left as it is.');
  await app.picture('projects-damaged');
  await app.click('OK', 'button');
  await seeProject(app, 'Untitled project 1');
  await app.seeText('Recording 1');
  // Opening has failed without writing to the file, as the message on the screen promised.
  expect(fs.readFileSync(file, 'utf8')).toMatch(/^Dear Ada/);
});

test('a project that the program was started with, and could not open, does not take the place of the next one', async () => {
  const app = await startProgram();
  await seeProject(app, 'Untitled project 1');
  await app.stop();
  const file = path.join(app.data, 'Letter.vtxproj');
  fs.writeFileSync(file, 'Dear Ada, '.repeat(1000));
  // This start gets the damaged file as an argument, as when a user opens it from the desktop.
  await app.start([file, '--suppress-device-search']);
  await app.seeText('The project could not be opened');
  await app.click('View projects list', 'button');
  await (await app.find('Untitled project 1', 'listitem')).click({ count: 2 });
  await seeProject(app, 'Untitled project 1');
  // The files of the command line are handed over behind this.
  await app.click('New recording', 'button');
  await app.seeText('Recording 2');
  await seeProject(app, 'Untitled project 1');
});

test('recordings that a project from a backup does not know are offered once, and lost ones can be removed', async () => {
  // Starts without the switch that the other tests use, because this one needs the search to find
  // units to record from.
  const app = await startApp();
  await seeProject(app, 'Untitled project 1');
  await app.seeText('Simulated'); // new recordings take over the units of the first one
  await app.stop();
  const folder = path.join(folderOf(app), 'Untitled project 1');
  const file = path.join(folder, 'Untitled project 1.vtxproj');
  // Copied while the program is stopped, and before the second recording is made: this state of
  // the project knows only 'Recording 1'.
  fs.copyFileSync(file, path.join(app.data, 'backup'));
  await app.start();
  await app.click('New recording', 'button');
  await app.seeText('Recording 2');
  await recordShortly(app);
  await app.stop();

  // Brings back the older project file and then changes the recordings beside it. 'Recording 1' is
  // known but has no file, while 'Recording 2' and its copy 'Recording 3' have files but are not
  // known.
  fs.copyFileSync(path.join(app.data, 'backup'), file);
  const at = (name: string) => path.join(folder, 'Recordings', `${name}.vtxrec`);
  fs.rmSync(at('Recording 1'));
  fs.copyFileSync(at('Recording 2'), at('Recording 3'));
  await app.start();
  await app.seeText('“Recording 2”, “Recording 3”');
  await app.picture('projects-from-backup');
  await app.click('Add to project', 'button');
  await app.click('Continue', 'button'); // the dialog keeps the user from recording into one that the chart turns to meanwhile
  await app.seeText('1 block');
  await app.click('Remove from project', 'button');
  await app.loseText('Recording not loaded');
  // Asks the open project for the names at each call. The arrays are compared as JSON text in the
  // wait, which also checks their order.
  const known = () => app.page.evaluate('__varn.project.recordings.recordingHolders.map(({ name }) => name)');
  await app.until(async () => JSON.stringify(await known()) === '["Recording 2","Recording 3"]', 'the others');
  await app.stop();
  await app.start();
  await app.seeText('1 block');
  // After another start both recordings are still there, the lost one has not come back, and no
  // warning is shown.
  expect([await known(), await app.page.$('[aria-label="Warning"]')]).toEqual([['Recording 2', 'Recording 3'], null]);
});
