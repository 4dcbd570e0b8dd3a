import fs from 'node:fs';
import { tellOfLeftFiles } from 'app/projects/left-files';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine } from 'engine/testing/start-engine';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, test, vi } from 'vitest';
import { RecordingHolder } from './recording-holder';
import type { Recordings } from './recordings';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const engine = startEngine();
afterAll(() => engine.stop());
const { uiStore, getReports } = openProjectWindow();

const folder = `${getHost().facts.documents}/Study`;
getHost().makeFolder(folder, 'make');
const path = makeProjectFilePath(folder, 'Study');
async function open(isNew = false) {
  const session = new WorkspaceProject(path, isNew);
  expect(await session.init()).toBe(true);
  return { session, project: session.projectModel!, recordings: session.projectModel!.recordings as Recordings };
}

test('recordings follow their project when it is renamed', async () => {
  const old = `${getHost().facts.documents}/Untitled`;
  getHost().makeFolder(old, 'make');
  const session = new WorkspaceProject(makeProjectFilePath(old, 'Untitled'), true);
  expect(await session.init()).toBe(true);
  const project = session.projectModel!;
  const recordings = project.recordings as Recordings;
  const renamed = `${getHost().facts.documents}/Lesson`;
  session.setName(makeProjectFilePath(renamed, 'Lesson'));
  await project.createSessionFromRecordingAsync(recordings.openedRecordings[0]!);
  expect(recordings.recordingHolders.map(holder => holder.lastGoodFullPath)).toEqual([
    `${renamed}/Recordings/Recording 1.vtxrec`,
    `${renamed}/Recordings/Recording 2.vtxrec`,
  ]);
  await session.close();
});

test.each([
  ['moved away for a while', true, ['Recording 1.vtxrec']],
  ['replaced', false, ['Recording 1 (1).vtxrec', 'Recording 1.vtxrec']],
])('a recording whose file another program has %s keeps its name, and all steps', async (_, isBack, files) => {
  const study = `${getHost().facts.documents}/Shared ${files.length}`;
  getHost().makeFolder(study, 'make');
  const session = new WorkspaceProject(makeProjectFilePath(study, 'Shared'), true);
  expect(await session.init()).toBe(true);
  tellOfLeftFiles();
  const folder = `${study}/Recordings`;
  const file = `${folder}/Recording 1.vtxrec`;
  const recordings = session.projectModel!.recordings as Recordings;
  const { subjects } = recordings.openedRecordings[0]!.dataset;
  const history = session.actionsHistory!;
  await subjects.uaSetAllChannelsSubject('Rat');
  await history.whenWritten();
  if (!isBack) fs.copyFileSync(file, `${study}/other`);
  fs.renameSync(file, `${study}/away`);
  if (!isBack) fs.renameSync(`${study}/other`, file);
  const others = isBack ? undefined : fs.readFileSync(file);
  await history.undo();
  await vi.waitFor(() => expect(getNotificationsStore().notifications).toHaveLength(1));
  expect([recordings.recordingHolders[0]?.name, history.canRedo, history.canUndo]).toEqual([
    'Recording 1',
    true,
    false,
  ]);
  await history.redo();
  await history.whenWritten();
  await engine.settle();
  fs.cpSync(study, `${study} killed`, { recursive: true });
  if (isBack) fs.renameSync(`${study}/away`, file);
  await session.save();
  await session.close({ isSaved: true });
  resetNotificationsStore();
  expect(fs.readdirSync(folder).sort()).toEqual(files);
  const next = new WorkspaceProject(makeProjectFilePath(study, 'Shared'));
  expect(await next.init()).toBe(true);
  const [own] = (next.projectModel!.recordings as Recordings).openedRecordings;
  expect([own?.id, own?.dataset.subjects.allChannelsSubject.name]).toEqual([`Recordings/${files[0]}`, 'rat']);
  await next.close();
  if (others) expect(fs.readFileSync(file).equals(others)).toBe(true);

  const killed = new WorkspaceProject(makeProjectFilePath(`${study} killed`, 'Shared'));
  expect(await killed.init()).toBe(true);
  const { openedRecordings } = killed.projectModel!.recordings as Recordings;
  const states = openedRecordings.map(({ id, dataset }) => [id, dataset.subjects.allChannelsSubject.name]);
  expect(states).toEqual([['Recordings/Recording 1.vtxrec', 'rat']]);
  await killed.actionsHistory!.undo();
  expect(openedRecordings[0]!.dataset.subjects.allChannelsSubject.name).toBe('');
  await killed.save();
  await killed.close({ isSaved: true });
  expect(getNotificationsStore().notifications).toEqual([]);
  expect(fs.readdirSync(`${study} killed/Recordings`).sort()).toEqual(files);
  if (others) expect(fs.readFileSync(`${study} killed/Recordings/Recording 1.vtxrec`).equals(others)).toBe(true);
});

test('what another program has put in the place of a recording stays when that is deleted, also at the next start', async () => {
  const study = `${getHost().facts.documents}/Deleted`;
  getHost().makeFolder(study, 'make');
  const session = new WorkspaceProject(makeProjectFilePath(study, 'Deleted'), true);
  expect(await session.init()).toBe(true);
  const file = `${study}/Recordings/Recording 1.vtxrec`;
  fs.copyFileSync(file, `${study}/other`);
  fs.renameSync(`${study}/other`, file);
  await (session.projectModel!.recordings as Recordings).openedRecordings[0]!.dataset.subjects.uaSetAllChannelsSubject(
    'Rat',
  );
  await session.projectModel!.uaDeleteSession('Recordings/Recording 1.vtxrec');
  await session.save();
  await session.close({ isSaved: true });
  const next = new WorkspaceProject(makeProjectFilePath(study, 'Deleted'));
  expect(await next.init()).toBe(true);
  await next.close();
  expect(fs.readdirSync(`${study}/Recordings`)).toEqual(['Recording 1.vtxrec']);
});

test('a recording that cannot be opened is reported once, stays in the project, and opens when its file is back', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const first = await open(true);
  await first.project.createSessionFromRecordingAsync(first.recordings.openedRecordings[0]!);
  expect(first.recordings.recordingHolders.map(({ name }) => name)).toEqual(['Recording 1', 'Recording 2']);
  await first.session.save();
  await first.session.close({ isSaved: true });

  const file = `${folder}/Recordings/Recording 1.vtxrec`;
  fs.renameSync(file, `${file}.away`);
  const { session, recordings } = await open();
  const [lost] = recordings.recordingHolders;
  expect(recordings.recordingHolders.map(({ isOpen }) => isOpen)).toEqual([false, true]);
  expect(await lost!.readRecording()).toBeUndefined();
  const reports = getReports().filter(report => report.startsWith('Recording not loaded'));
  expect(reports).toHaveLength(1);
  expect(reports[0]).toContain(`The recording was last loaded at location: ${file}.`);
  expect(lost!.write()).toEqual({
    pLastGoodProjectPath: folder,
    pRecordingId: 'Recordings/Recording 1.vtxrec',
    version: 1,
  });

  fs.renameSync(`${file}.away`, file);
  lost!.enableRetryOpen();
  const [one, other] = await Promise.all([lost!.readRecording(), lost!.readRecording()]);
  expect(one).toBeDefined();
  expect(other).toBe(one);

  expect(recordings.addRecordingHolder(new RecordingHolder({ recordingId: lost!.recordingId }))).toBe(true);
  recordings.addRecordingHolder(new RecordingHolder({ recordingId: 'last' }), 99);
  expect(recordings.getIndexOfRecording('last')).toBe(2);
  // Ids come from files.
  const outside = recordings.makeRecordingHolder('../outside.vtxrec');
  expect(await outside.readRecording()).toBeUndefined();
  expect(getReports().at(-1)).toContain("The recording: '../outside.vtxrec' was unable to be loaded.");
  expect(fs.existsSync(`${folder}/../outside.vtxrec`)).toBe(false);
  recordings.selectRecording(one!);
  expect(uiStore.idOfActiveProperties).toBe('RecordingProperties');
  const all = recordings.recordingHolders;
  for (const { recordingId } of all) recordings.remove(recordingId);
  expect(uiStore.idOfActiveProperties).toBeUndefined();
  for (const holder of all) recordings.addRecordingHolder(holder);
  await session.close();
});

test('a recording whose file is lost can be removed from the project, whatever comes of the file', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const study = `${getHost().facts.documents}/Lost`;
  getHost().makeFolder(study, 'make');
  const start = async (isNew = false) => {
    resetNotificationsStore();
    const session = new WorkspaceProject(makeProjectFilePath(study, 'Lost'), isNew);
    expect(await session.init()).toBe(true);
    const recordings = session.projectModel!.recordings as Recordings;
    const list = () => recordings.recordingHolders.map(({ name, isOpen }) => `${name}${isOpen ? '' : ', lost'}`);
    return { session, project: session.projectModel!, history: session.actionsHistory!, recordings, list };
  };
  const first = await start(true);
  await first.project.createSession();
  await first.session.save();
  await first.session.close({ isSaved: true });
  const file = `${study}/Recordings/Recording 1.vtxrec`;
  fs.renameSync(file, `${study}/away`);

  const { session, project, history, list } = await start();
  const removal = () => getNotificationsStore().notifications.flatMap(({ options }) => options.actions ?? []);
  expect([list(), removal().map(({ text }) => text)]).toEqual([
    ['Recording 1, lost', 'Recording 2'],
    ['Remove from project'],
  ]);
  removal()[0]!.performAction?.();
  await vi.waitFor(() => expect(list()).toEqual(['Recording 2']));
  await project.createSession();
  expect(list(), 'an undo would find the data of another one under its name').toEqual(['Recording 2', 'Recording 3']);
  await history.undo();
  await history.undo();
  expect([list(), removal().length]).toEqual([['Recording 1, lost', 'Recording 2'], 1]);
  await history.redo();
  fs.renameSync(`${study}/away`, file);
  await project.uaAddRecordingToProject('Recordings/Recording 1.vtxrec');
  expect(list()).toEqual(['Recording 2', 'Recording 1']);
  await history.undo();
  await history.whenWritten();
  project.error = true; // the program is killed
  await session.close();

  const killed = await start();
  expect(killed.list()).toEqual(['Recording 2']);
  await killed.history.undo();
  expect([killed.list(), getReports()]).toEqual([['Recording 1', 'Recording 2'], []]);
  await killed.history.redo();
  expect(killed.list()).toEqual(['Recording 2']);
  await killed.session.save();
  await killed.session.close({ isSaved: true });
  expect(fs.existsSync(file)).toBe(true);
});

test('a holder says what it lacks', async () => {
  const holder = new RecordingHolder({ recordingId: 'a' });
  await expect(holder.createRecording()).rejects.toThrow('cannot create recording without dependencies set');
  holder.setDependencies({ projectFolderPath: '/' });
  await expect(holder.readRecording()).rejects.toThrow('cannot open recording without dependency datasetPaths set');
});
