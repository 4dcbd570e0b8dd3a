import fs from 'node:fs';
import { kFindRuns } from 'engine/devices/messages';
import { ZorbelError } from 'engine/protocol/error';
import { kWaitForFiles } from 'engine/protocol/file-messages';
import { kOnward } from 'engine/service/service';
import { FileLock } from 'engine/service/storage/file-lock';
import { startEngine } from 'engine/testing/start-engine';
import { BusyChecker } from 'libs/busy';
import type { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { getUndoHistory, undoHistoryExists } from 'libs/undohistory/undo-history-access';
import { getProject } from 'libs/varn-project/project-access';
import { ProjectStorage } from 'libs/varn-project/project-storage';
import { getAppDataProjectsPath, getDefaultProjectsPath, makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { readWorkspace, writeWorkspace } from 'libs/varn-workspace/workspace-storage';
import { getHost, setHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { MessageBox, Shell } from 'shell/page/shell';
import { afterAll, afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { initProjectManager } from './init-project-manager';
import { tellOfLeftFiles } from './left-files';
import type { ProjectManager } from './project-manager';
import { openMainWindow } from './testing/main-window';
import type { NotesRecordings } from './testing/notes-recordings';

const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const events: string[] = [];
const { uiStore, getReports } = openMainWindow({
  onEvent: (event: ServiceEvents, project) => void events.push(`${event} ${Boolean(project)}`),
});
const messageBox = vi.fn(async (_box: MessageBox) => 0);
const errorBox = vi.fn(async (_title: string, _message: string) => {});
setShell(partialImpl<Shell>({ dialogs: { messageBox, errorBox }, messages: { on: () => () => {}, send: () => {} } }));

let manager: ProjectManager;
beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  for (const folder of [getAppDataProjectsPath(), getDefaultProjectsPath()]) fs.rmSync(folder, { recursive: true });
  uiStore.setAppStatus(AppStatus.Initialize);
  manager = await initProjectManager();
  events.length = 0;
  messageBox.mockReset().mockResolvedValue(0);
});
afterEach(async () => {
  setHost(host);
  uiStore.setAppStatus(AppStatus.Ready);
  if (manager.hasOpenProject) await manager.closeProject({ closingTarvix: true });
});

const recordingsOf = ({ openProject }: ProjectManager) => openProject?.recordings as NotesRecordings;
const nameOf = ({ openProjectInfo }: ProjectManager) => openProjectInfo?.name;

test('the first start makes a project, the next one opens it again', async () => {
  expect([nameOf(manager), uiStore.appStatus]).toEqual(['Untitled project 1', AppStatus.Ready]);
  recordingsOf(manager).openedRecordings[0]?.uaAdd('kept');
  await manager.closeProject({ closingTarvix: true });
  expect([getProject(), undoHistoryExists()]).toEqual([undefined, false]);

  manager = await initProjectManager();
  expect(recordingsOf(manager).openedRecordings[0]?.notes).toEqual(['kept']);
  expect([nameOf(manager), manager.recentProjects.numProjects]).toEqual(['Untitled project 1', 1]);

  await manager.closeProject();
  expect([uiStore.appStatus, (await readWorkspace()).activeProjectPath]).toEqual([AppStatus.NoProject, null]);
  await expect(manager.closeProject()).rejects.toThrow('No project to close.');
  manager = await initProjectManager();
  expect([manager.hasOpenProject, uiStore.appStatus]).toEqual([false, AppStatus.NoProject]);
});

test('what a kill has left of an import goes at the next start', async () => {
  await manager.closeProject();
  const projects = () => fs.readdirSync(getDefaultProjectsPath());
  fs.mkdirSync(`${getDefaultProjectsPath()}/P7.unfinished.tmp/Recordings`, { recursive: true });
  manager = await initProjectManager();
  await vi.waitFor(() => expect(projects()).toEqual(['Untitled project 1']));
});

test('projects take turns; each operation runs alone', async () => {
  const first = manager.openProjectInfo?.fullPath ?? '';
  let blocks: boolean | undefined;
  const creating = manager.createProject(async () => {
    ({ blocks } = manager.isBusy() ?? {});
  });
  expect([manager.projectBusy, manager.activeProject]).toEqual([true, undefined]);
  await expect(manager.loadProject('/other')).rejects.toThrow('Attempting to load a project while');
  await expect(manager.saveProject()).rejects.toThrow('Attempting to save the current project while it is still busy');
  await creating;
  expect([blocks, nameOf(manager), events]).toEqual([true, 'Untitled project 2', ['0 true', '1 true']]);
  const second = manager.openProjectInfo?.fullPath ?? '';

  const project = await manager.loadProject(first);
  expect([project, manager.recentProjects.projectPaths.paths]).toEqual([manager.activeProject, [second, first]]);
  events.length = 0;
  expect([await manager.loadProject(first), events]).toEqual([project, []]);
});

test('a project is renamed with its folder, or not at all', async () => {
  await manager.createProject();
  await expect(manager.renameCurrentProject('Untitled project 1')).rejects.toThrow('Project Folder already exists.');
  expect((await readWorkspace()).activeProjectPath).toContain('Untitled project 2');
  await manager.renameCurrentProject('Rat study. '); // Windows has no such folders
  const path = makeProjectFilePath(`${getDefaultProjectsPath()}/Rat study`, 'Rat study');
  expect(await readWorkspace()).toEqual({ activeProjectPath: path, version: 2 });
  expect(manager.recentProjects.projectPaths.paths.at(-1)).toBe(path);
  recordingsOf(manager).openedRecordings[0]?.uaAdd('goes on');
  await manager.saveProject();
  expect(getUndoHistory().canUndo).toBe(false);
});

/** A lock that nobody holds any more is collected, and with it the lock ends. */
const held: FileLock[] = [];

test.each(['the folder', 'only the file'])('killed while %s is renamed, the project is found again', async done => {
  const { fullPath } = manager.openProjectInfo!;
  await manager.closeProject();
  const folder = `${getDefaultProjectsPath()}/Untitled project 1`;
  const renamed = makeProjectFilePath(`${getDefaultProjectsPath()}/New`, 'New');
  writeWorkspace({ activeProjectPath: fullPath, version: 2, renamedProjectPath: renamed });
  host.rename(fullPath, `${folder}/New.vtxproj`);
  if (done === 'the folder') host.rename(folder, `${getDefaultProjectsPath()}/New`);
  manager = await initProjectManager();
  expect([nameOf(manager), manager.recentProjects.numProjects]).toEqual(['New', 1]);
});

test('a project that closes without being saved keeps also what changed without an action just before', async () => {
  manager.setSaveSnapshotOnClose(false);
  recordingsOf(manager).openedRecordings[0]?.uaAdd('undoable');
  manager.openProject?.setSelectionPropertiesCalc('Maximum');
  await manager.closeProject({ closingTarvix: true });
  manager = await initProjectManager();
  expect(manager.openProject?.selectionCalculationClassNames).toEqual(['Mean', 'Maximum']);
  expect(getUndoHistory().canUndo).toBe(true);
  manager.setSaveSnapshotOnClose(true);
});

test('closing asks about work that goes on, and ends sampling before it saves', async () => {
  const recordings = recordingsOf(manager);
  const [recording] = recordings.openedRecordings;
  recording!.isSampling = true;
  await expect(manager.saveProject()).rejects.toThrow('Cannot save while sampling.');
  await manager.closeProject();
  expect([manager.hasOpenProject, messageBox.mock.calls[0]?.[0].buttons]).toEqual([
    true,
    ['Do not close the project', 'Close anyway'],
  ]);
  const wasSampling: boolean[] = [];
  recording!.preSerialize = async () => void wasSampling.push(recording!.isSampling);
  messageBox.mockResolvedValue(1);
  await manager.closeProject();
  expect([manager.hasOpenProject, wasSampling]).toEqual([false, [false]]);
});

test('work that cannot be stopped keeps the project open', async () => {
  const activity = { isBusy: () => ({ message: 'Exporting', interrupt: () => false }) };
  const end = new BusyChecker().registerActivity(activity);
  messageBox.mockResolvedValue(1);
  await manager.closeProject();
  end();
  expect(messageBox.mock.calls.map(([{ buttons }]) => buttons.length)).toEqual([2, 1]);
  expect(manager.hasOpenProject).toBe(true);
});

test('closing asks about all work, also what begins meanwhile, and stops it after the last answer', async () => {
  const working: { message: string; blocks?: boolean; interrupt: () => boolean }[] = [];
  const stopped: string[] = [];
  const work = (message: string, blocks = false) => ({ message, blocks, interrupt: () => stopped.push(message) > 0 });
  const activities = [0, 1, 2].map(index => ({ isBusy: () => working[index] }));
  const ends = activities.map(activity => new BusyChecker().registerActivity(activity));
  working.push(work('Sampling'), work('Exporting'));
  messageBox.mockImplementation(async ({ message }) => {
    if (message === 'Exporting') working.push(work('Importing', true));
    return message === 'Importing' ? 0 : 1;
  });
  await manager.closeProject();
  const asked = () => messageBox.mock.calls.map(([{ message }]) => message);
  expect([asked(), stopped, manager.hasOpenProject]).toEqual([['Sampling', 'Exporting', 'Importing'], [], true]);

  working.splice(1);
  messageBox.mockReset().mockResolvedValue(1);
  await manager.closeProject();
  for (const end of ends) end();
  expect([asked(), stopped, manager.hasOpenProject]).toEqual([['Sampling'], ['Sampling'], false]);
});

test('files of deleted recordings go when the project was saved without them, and stay while it is broken', async () => {
  const { fullPath } = manager.openProjectInfo!;
  const folder = fullPath.replace(/[^/]*$/, 'Recordings');
  const files = () => host.list(folder).flatMap(({ name }) => (name.endsWith('.vtxrec') ? name : []));
  await manager.openProject!.createSession();
  await manager.openProject!.uaDeleteSession('Recordings/Recording 1.vtxrec');
  manager.openProject!.error = true;
  await manager.closeProject();
  expect(files()).toHaveLength(2);

  await manager.loadProject(fullPath);
  await getUndoHistory().undo();
  expect(recordingsOf(manager).openedRecordings).toHaveLength(2);
  await getUndoHistory().redo();
  await manager.closeProject();
  expect(files()).toEqual(['Recording 2.vtxrec']);
});

test('a project in which something is still being recorded opens beside another one, whoever has its files until then', async () => {
  const { service } = engine;
  const { fullPath } = manager.openProjectInfo!;
  const folder = fullPath.replace(/\/[^/]*$/, '');
  await manager.createProject();
  const elsewhere = FileLock.take(fullPath);
  const run = { file: `${folder}/Recordings/Recording 1.vtxrec`, endUtc: null, isStimulating: false };
  service.answerFirst(kFindRuns, () => ({ runs: [run], wokeAt: null }));
  service.hear(kWaitForFiles, asked => asked.folder === folder && elsewhere.release());
  onTestFinished(() => {
    service.answerFirst(kFindRuns, () => kOnward);
    service.hear(kWaitForFiles, () => {});
  });
  expect(await manager.loadProject(fullPath)).toBeDefined();
});

const at = (name: string) => `${getDefaultProjectsPath()}/${name}.vtxproj`;
test.each<[string, () => unknown, message: string, wayOn: string]>([
  ['missing', () => {}, 'does not exist', 'Open Project'],
  ['damaged', () => host.writeText(at('damaged'), 'x'.repeat(500)), 'damaged', 'added to a new project'],
  [
    'a renamed archive',
    async () => {
      host.writeText(at('in it'), 'text');
      await host.writeZip(at('a renamed archive'), [{ path: at('in it'), name: 'a' }]);
    },
    'was not made by this program',
    'an archive of a project',
  ],
  ['from a later version', () => writeSnapshot('from a later version', { projectVersion: 12 }), 'v12', 'update'],
  [
    'from too early a version',
    () => writeSnapshot('from too early a version', {}),
    'is missing',
    'no longer supported',
  ],
  [
    'without its content',
    () => writeSnapshot('without its content', { projectVersion: 11, project: {} }),
    'cannot be read',
    'added to a new project',
  ],
  [
    'in use',
    async () => {
      await writeSnapshot('in use', {});
      held.push(FileLock.take(at('in use')));
    },
    'open in another program',
    'Close the project',
  ],
  [
    'on a read-only disk',
    () => {
      host.writeText(at('on a read-only disk'), '');
      vi.spyOn(FileLock, 'take').mockImplementationOnce(() => {
        throw new ZorbelError('Access is denied.', 'EACCES');
      });
    },
    'Access is denied.',
    'if the project is readonly',
  ],
])('a project that is %s says so, and how to go on', async (name, make, message, wayOn) => {
  await make();
  const contents = () => host.exists(at(name)) && fs.readFileSync(at(name), 'latin1');
  const before = contents();
  if (name !== 'without its content') {
    const open = manager.activeProject;
    expect(await manager.loadProject(at(name))).toBeUndefined();
    expect([manager.activeProject === open, uiStore.anyAppError]).toEqual([true, undefined]);
    expect(errorBox).toHaveBeenCalledWith('The project could not be opened', expect.stringContaining(message));
    expect(errorBox).toHaveBeenCalledWith('The project could not be opened', expect.stringContaining(wayOn));
    if (name === 'on a read-only disk') await make();
    await manager.closeProject();
  }
  expect(await manager.loadProject(at(name))).toBeUndefined();
  expect([manager.hasOpenProject, uiStore.appStatus]).toEqual([false, AppStatus.Error]);
  expect(uiStore.anyAppError?.details.join()).toContain(message);
  expect(uiStore.anyAppError?.description?.join() ?? '').toContain(wayOn);
  expect(contents() === before).toBe(true);

  await manager.createProject();
  expect([manager.hasActiveProject, uiStore.anyAppError]).toEqual([true, undefined]);
});

async function writeSnapshot(name: string, record: object): Promise<void> {
  const storage = new ProjectStorage(at(name));
  await storage.writeSnapshot({ preSerialize: async () => {}, write: () => record });
  storage.release();
}

test('on a full disk the project stays open with a message, and nothing is lost', async () => {
  const { fullPath } = manager.openProjectInfo!;
  recordingsOf(manager).openedRecordings[0]?.uaAdd('written');
  const storage = manager.workspaceProject!.projectStorage!;
  const full = vi.spyOn(storage, 'commit').mockRejectedValue(new Error('The disk is full. Free some space.'));
  await manager.saveProject();
  expect(uiStore.anyAppError).toMatchObject({
    details: ['The disk is full. Free some space.'],
    projectPaths: fullPath,
  });
  expect(manager.hasOpenProject).toBe(true);

  // It may never be saved again, as when a file is damaged: what is only in memory must stay in reach.
  const open = manager.openProject;
  expect(await manager.loadProject(fullPath)).toBe(open);
  expect([uiStore.anyAppError, uiStore.appStatus]).toEqual([undefined, AppStatus.Ready]);
  expect(getReports().at(-1)).toContain('The disk is full. Free some space. Recordings can be exported');
  await manager.createProject();
  expect([uiStore.anyAppError?.details, manager.openProject === open]).toEqual([
    ['The disk is full. Free some space.'],
    true,
  ]);

  full.mockRestore();
  await manager.loadProject(fullPath);
  expect(uiStore.anyAppError).toBeUndefined();
  expect(recordingsOf(manager).openedRecordings[0]?.notes).toEqual(['written']);
});

test.each([
  ['be saved', () => vi.spyOn(manager.workspaceProject!.projectStorage!, 'commit')],
  [
    'stop its recordings',
    () => vi.spyOn(Object.assign(recordingsOf(manager), { stop: () => Promise.resolve() }), 'stop'),
  ],
])(
  'a project that cannot %s gives way to another one only when the user goes on without its changes',
  async (_, find) => {
    const { fullPath } = manager.openProjectInfo!;
    recordingsOf(manager).openedRecordings[0]?.uaAdd('only in memory');
    const full = find().mockRejectedValue(new Error('The disk is full. Free some space.'));
    const createAnother = async () => {
      await manager.createProject();
      return [nameOf(manager), uiStore.appStatus, messageBox.mock.calls.length];
    };
    expect(await createAnother()).toEqual(['Untitled project 1', AppStatus.Error, 0]);
    expect(await createAnother()).toEqual(['Untitled project 1', AppStatus.Error, 1]);
    expect(messageBox.mock.lastCall?.[0]).toMatchObject({
      message: 'Changes in “Untitled project 1” could not be saved. Go on without them?',
      buttons: ['Do not close the project', 'Go on without them'],
    });
    messageBox.mockResolvedValue(1);
    expect(await createAnother()).toEqual(['Untitled project 2', AppStatus.Ready, 2]);
    full.mockRestore();
    expect(await manager.loadProject(fullPath)).toBeDefined();
  },
);

test('a project that cannot be saved when the program ends stays open however often that is tried, and is saved in the end', async () => {
  recordingsOf(manager).openedRecordings[0]?.uaAdd('kept');
  const storage = manager.workspaceProject!.projectStorage!;
  const full = vi.spyOn(storage, 'commit').mockRejectedValue(new Error('The disk is full. Free some space.'));
  for (const _ of ['Exit', 'Try again']) {
    await manager.closeProject({ closingTarvix: true });
    expect([uiStore.anyAppError?.details, manager.hasOpenProject]).toEqual([
      ['The disk is full. Free some space.'],
      true,
    ]);
  }
  full.mockRestore();
  await manager.closeProject({ closingTarvix: true });
  expect([uiStore.anyAppError, manager.hasOpenProject]).toEqual([undefined, false]);
  manager = await initProjectManager();
  expect([recordingsOf(manager).openedRecordings[0]?.notes, getUndoHistory().canUndo]).toEqual([['kept'], false]);
});

test('a project that could not be saved can be gone back to, and is saved when that is possible again', async () => {
  const storage = manager.workspaceProject!.projectStorage!;
  const full = vi.spyOn(storage, 'commit').mockRejectedValue(new Error('The disk is full. Free some space.'));
  await manager.closeProject({ closingTarvix: true });
  expect([uiStore.appStatus, manager.hasActiveProject]).toEqual([AppStatus.Error, false]);
  manager.goBackToProject();
  expect([uiStore.appStatus, manager.hasActiveProject]).toEqual([AppStatus.Ready, true]);
  recordingsOf(manager).openedRecordings[0]?.uaAdd('added since');
  full.mockRestore();
  await manager.closeProject({ closingTarvix: true });
  manager = await initProjectManager();
  expect(recordingsOf(manager).openedRecordings[0]?.notes).toEqual(['added since']);
});

test('a project whose file another program has replaced keeps its name until it closes, and is opened at the next start', async () => {
  tellOfLeftFiles();
  const { fullPath } = manager.openProjectInfo!;
  fs.copyFileSync(fullPath, `${fullPath}.other`);
  fs.renameSync(`${fullPath}.other`, fullPath);
  recordingsOf(manager).openedRecordings[0]?.uaAdd('kept');
  const place = fullPath.replace('.vtxproj', ' (1).vtxproj');
  await vi.waitFor(async () => expect((await readWorkspace()).activeProjectPath, 'after a kill').toBe(place));
  expect(nameOf(manager)).toBe('Untitled project 1');
  await manager.closeProject({ closingTarvix: true });
  manager = await initProjectManager();
  expect([nameOf(manager), recordingsOf(manager).openedRecordings[0]?.notes]).toEqual([
    'Untitled project 1 (1)',
    ['kept'],
  ]);
  expect(manager.recentProjects.projectPaths.paths).toEqual([place]);
});

test('a broken project that cannot be closed does not keep the next one from opening', async () => {
  manager.openProject!.error = true;
  const broken = manager.workspaceProject!;
  const close = broken.close.bind(broken);
  vi.spyOn(broken, 'close').mockImplementation(async options => {
    await close(options);
    throw new Error('Its file was moved.');
  });
  await manager.createProject();
  expect([manager.hasActiveProject, uiStore.anyAppError, manager.workspaceProject === broken]).toEqual([
    true,
    undefined,
    false,
  ]);
});
