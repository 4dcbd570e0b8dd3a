/*
 * Runs ProjectDialogModel with an initialised project manager and project files that really lie on
 * the disk, while one engine runs for all tests. The tests share a window, a host and a shell, so
 * the hooks empty both project folders and make a new manager and model before each test, then put
 * the host back and close the project after it. Further projects are copies of the open project's
 * file, so the manager must have one open before makeProject is called. The tests look at the
 * order of the listed paths, the popover and the errors that reach the user.
 */
import fs from 'node:fs';
import path from 'node:path';
import { initProjectManager } from 'app/projects/init-project-manager';
import type { ProjectManager } from 'app/projects/project-manager';
import { openMainWindow } from 'app/projects/testing/main-window';
import { startEngine } from 'engine/testing/start-engine';
import { getAppDataProjectsPath, getDefaultProjectsPath } from 'libs/varn-projects/projects-util';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { getHost, setHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ProjectDialogModel, TDisplayedPopover } from './project-dialog-model';

const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const { uiStore, getReports } = openMainWindow();
const errorBox = vi.fn(async () => {});
setShell(partialImpl<Shell>({ dialogs: { errorBox }, messages: { on: () => () => {}, send: () => {} } }));

let manager: ProjectManager;
let model: ProjectDialogModel;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Without the force option rmSync throws when a folder is missing, so both must exist when a
  // test begins.
  for (const folder of [getAppDataProjectsPath(), getDefaultProjectsPath()]) fs.rmSync(folder, { recursive: true });
  uiStore.setAppStatus(AppStatus.Initialize);
  manager = await initProjectManager();
  model = new ProjectDialogModel(manager);
});
afterEach(async () => {
  // Comes before the closing, so that the project is closed with the full host even after a test
  // that put in a failing moveFolder.
  setHost(host);
  if (manager.hasOpenProject) await manager.closeProject({ closingTarvix: true });
});

/**
 * The folder and the file share a name unless a second one is given: 'Cat' gives Cat/Cat.vtxproj
 * in the default folder.
 */
const inDefault = (name: string, file = name) => path.join(getDefaultProjectsPath(), name, `${file}.vtxproj`);
const inLegacy = (name: string) => path.join(getAppDataProjectsPath(), name, `${name}.vtxproj`);
const namesShown = () => model.visibleProjectPaths.map(one => path.basename(one, '.vtxproj'));

/** A copy of the open project under another name. */
async function makeProject(file: string): Promise<string> {
  fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.copyFileSync(manager.openProjectInfo!.fullPath, file);
  // Logging puts the file last among the recent paths, so the order of makeProject calls decides
  // the order that the tests expect.
  await manager.recentProjects.logProjectAccess(file);
  return file;
}

test('usable projects come first, then old ones, then those that are gone; the latest of each on top', async () => {
  await manager.recentProjects.logProjectAccess(inDefault('Lost'));
  for (const file of [inLegacy('Old'), inDefault('Rat'), inDefault('Cat')]) await makeProject(file);
  // The recent paths are Untitled project 1, Lost, Old, Rat, Cat. The usable ones among them are
  // Untitled project 1, Rat and Cat, shown in reverse; Old lies in the legacy folder and Lost
  // never had a file.
  expect(namesShown()).toEqual(['Cat', 'Rat', 'Untitled project 1', 'Old', 'Lost']);
  model.setSearch(' RAT');
  expect(namesShown()).toEqual(['Rat']);
});

test('a project that goes while the dialog is open is missed when it is opened', async () => {
  const file = await makeProject(inDefault('Rat'));
  expect(model.getProjectStatus(file).exists).toBe(true);
  fs.rmSync(file);
  // Opening looks at the disk itself, so it notices the missing file without a refresh before it.
  await model.openSelectedProject(file);
  expect(model.isDisplayed(file, TDisplayedPopover.kProjectNotFound)).toBe(true);
  model.refreshFileStatusCache();
  expect([model.getProjectStatus(file).exists, model.displayedPopover]).toEqual([false, null]);
});

test('an old project moves to a free name and opens, also when it is the open one', async () => {
  // Takes the name in the default folder, so the old project has to become 'Class (1)'.
  await makeProject(inDefault('Class'));
  const old = await makeProject(inLegacy('Class'));
  // Makes the old project the open one, so the move has to close it first.
  await manager.loadProject(old);
  await model.moveAndOpenProject(old);
  const moved = inDefault('Class (1)');
  expect([manager.openProjectInfo?.fullPath, fs.existsSync(path.dirname(old)), getReports()]).toEqual([
    moved,
    false,
    [],
  ]);
  expect(model.allProjects.filter(one => one.includes('Class'))).toEqual([inDefault('Class'), moved]);
});

test('a move that fails leaves the project as it was, and says so', async () => {
  await makeProject(inDefault('Class'));
  const old = await makeProject(inLegacy('Class'));
  const moveFolder = async () => {
    throw new Error('The disk is full');
  };
  setHost({ ...host, moveFolder });
  await model.moveAndOpenProject(old);
  // As 'Class' is taken, the file is renamed to 'Class (1).vtxproj' before the folder is moved.
  // Finding only 'Class.vtxproj' shows that it was renamed back, and the recent list still ends
  // with the old path.
  expect([fs.readdirSync(path.dirname(old)), model.allProjects.at(-1)]).toEqual([['Class.vtxproj'], old]);
  expect(getReports()).toEqual([`Project move failed: Project file location:\n${old}\nThe disk is full`]);
  expect(errorBox).not.toHaveBeenCalled();

  // Where no notification would be seen, a box says it.
  await manager.closeProject();
  await model.moveAndOpenProject(old);
  expect(errorBox).toHaveBeenCalledWith('Project move failed', expect.stringContaining('The disk is full'));
});
