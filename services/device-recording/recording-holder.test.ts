import fs from 'node:fs';
import { followLeftFiles } from 'app/projects/left-files';
import type { ProjectManager } from 'app/projects/project-manager';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine } from 'engine/testing/start-engine';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getNotificationsStore, resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { getHost } from 'shell/host/current-host';
import { afterAll, expect, onTestFinished, test, vi } from 'vitest';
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

test('a recording whose file another program has replaced goes on in a new one, with the project and at the next start', async () => {
  const study = `${getHost().facts.documents}/Shared`;
  getHost().makeFolder(study, 'make');
  const first = new WorkspaceProject(makeProjectFilePath(study, 'Shared'), true);
  expect(await first.init()).toBe(true);
  setProjectManager(partialImpl<ProjectManager>({ openProject: first.projectModel!, openProjectInfo: undefined }));
  onTestFinished(() => setProjectManager(undefined));
  followLeftFiles();
  const file = `${study}/Recordings/Recording 1.vtxrec`;
  fs.copyFileSync(file, `${file}.other`);
  fs.renameSync(`${file}.other`, file);
  const recordings = first.projectModel!.recordings as Recordings;
  void recordings.openedRecordings[0]!.dataset.subjects.uaSetAllChannelsSubject('Rat');
  await vi.waitFor(() => expect(recordings.recordingHolders[0]?.name).toBe('Recording 1 (1)'));
  await first.actionsHistory!.whenListed();
  await first.close();

  const next = new WorkspaceProject(makeProjectFilePath(study, 'Shared'));
  expect(await next.init()).toBe(true);
  const [holder] = (next.projectModel!.recordings as Recordings).recordingHolders;
  expect([holder?.name, holder?.isOpen]).toEqual(['Recording 1 (1)', true]);
  await next.close();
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
