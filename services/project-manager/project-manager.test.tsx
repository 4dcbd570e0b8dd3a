// @vitest-environment jsdom
import { screen } from '@testing-library/react';
import userEvent from '@testing-library/user-event';
import type { ProjectManager } from 'app/projects/project-manager';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { type getProjectManager, setProjectManager } from 'libs/varn-projects/project-manager-access';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { DriveType } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { projectManagerMenu } from './project-manager-menu';
import { ServiceImpl } from './project-manager-service';
import { getErrorInfo, validateNewProjectName } from './project-name';
import { ProjectProperties } from './project-properties';

preparePageForPopups();
const folder = `${getHost().facts.documents}/Study`;
const path = makeProjectFilePath(folder, 'Study');
getHost().makeFolder(`${folder}/Recordings`, 'make');
getHost().writeText(`${folder}/Recordings/${'r'.repeat(130)}.vtxrec`, '');

let manager: { -readonly [Key in keyof ProjectManager]: ProjectManager[Key] };
beforeEach(() => {
  manager = partialImpl({
    hasOpenProject: true,
    projectBusy: false,
    projectSampling: false,
    saveSnapshotOnClose: true,
    disableAutoloadLastProject: false,
  });
});
afterEach(() => {
  getAppModalAccess().dismissActiveModal();
  setProjectManager(undefined);
  setGlobalProjectInstance(undefined);
});

const menuOf = (index: number) => projectManagerMenu(manager as ProjectManager)[index]?.submenu ?? [];

test('the file menu offers what is possible now', () => {
  const labels = () => menuOf(0).map(({ label, enabled }) => `${label ?? '-'}${enabled === false ? ' (off)' : ''}`);
  expect(labels()).toEqual(['&New Project', '&Projects...', '&Open Project', '&Close Project', '-']);
  getAppModalAccess().setActiveModal({}, () => null, { modalId: 'projectDialog' });
  manager.hasOpenProject = false;
  manager.projectSampling = true;
  expect(labels()).toEqual(['&New Project (off)', '&Open Project (off)']);
  expect(menuOf(1)).toEqual([]);
});

test('a switch is a checkbox only while it is on', () => {
  manager.projectBusy = true;
  expect(menuOf(1)[0]?.submenu?.map(({ type, checked, enabled }) => [type, checked, enabled])).toEqual([
    [undefined, undefined, false],
    [undefined, undefined, false],
    ['checkbox', true, undefined],
    [undefined, undefined, undefined],
  ]);
});

test.each([
  ['Other study', undefined],
  ['', 'Project name cannot be empty'],
  ['a/.b', 'Project name cannot be a path'],
  ['.a?', 'Project name cannot contain the following characters: \\ / : * ? < > | "'],
  ['.a', 'Project name cannot start with a .'],
  ['a'.repeat(255), 'Project name is too long'],
  // By itself it fits, but not with what lies in the folder.
  ['a'.repeat(Math.floor((245 - folder.length) / 2)), 'Project name is too long'],
])('the name "%s" gives: %s', (name, reason) => {
  expect(validateNewProjectName(path, name)).toEqual(reason ? { valid: false, reason } : { valid: true });
});

test.each([
  [new Error('Project Folder already exists.'), /same name exists/],
  [new Error(' Access is denied. '), /open in other applications/],
  ['no error object', /another name/],
])('a failed renaming is explained (%#)', (failure, message) => {
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  expect(getErrorInfo(failure).message).toMatch(message);
});

test('the project is renamed in its panel, which says why a name is refused', async () => {
  manager.renameCurrentProject = vi.fn(async () => {
    throw new Error('Project File already exists.');
  });
  setProjectManager(manager as ReturnType<typeof getProjectManager>);
  setGlobalProjectInstance({ createSession() {}, path, driveType: DriveType.kNetworkDrive });
  renderInTheme(<ProjectProperties />);
  expect(screen.getByText('External storage detected.').title).toMatch(/network drive/);
  const field = screen.getByRole('textbox', { name: 'Project name' });
  await userEvent.clear(field);
  await userEvent.type(field, 'a?{Enter}');
  expect(screen.getByRole('alert').textContent).toMatch(/following characters/);
  await userEvent.tab();
  expect(screen.queryByRole('alert')).toBeNull();
  expect(manager.renameCurrentProject).not.toHaveBeenCalled();
  await userEvent.clear(field);
  await userEvent.type(field, 'a{Enter}');
  expect(manager.renameCurrentProject).toHaveBeenCalledWith('a');
  expect((await screen.findByRole('alert')).textContent).toMatch(/same name exists/);
});

test('at the end of the program the project closes as soon as it is free', async () => {
  manager.projectBusy = true;
  manager.closeProject = vi.fn(async () => {});
  setProjectManager(manager as ReturnType<typeof getProjectManager>);
  const closed = new ServiceImpl('Project Manager').beforeUninitAsync();
  await new Promise(resolve => setTimeout(resolve, 120));
  expect(manager.closeProject).not.toHaveBeenCalled();
  manager.projectBusy = false;
  await closed;
  expect(manager.closeProject).toHaveBeenCalledWith({ closingTarvix: true });
});
