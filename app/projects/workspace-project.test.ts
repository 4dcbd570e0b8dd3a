import { startEngine } from 'engine/testing/start-engine';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { openMainWindow } from './testing/main-window';
import { NotesRecording, type NotesRecordings } from './testing/notes-recordings';
import { WorkspaceProject } from './workspace-project';

const engine = startEngine();
afterAll(() => engine.stop());
const { uiStore, getReports } = openMainWindow();

let number = 0;
let path = '';
beforeEach(() => {
  path = makeProjectFilePath(`${getHost().facts.documents}/${++number}`, 'Study');
  getHost().makeFolder(`${getHost().facts.documents}/${number}`, 'make');
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

async function open(isNew = false) {
  const workspaceProject = new WorkspaceProject(path, isNew);
  const isOpen = await workspaceProject.init();
  const project = workspaceProject.projectModel!;
  return { workspaceProject, isOpen, project, recordings: project?.recordings as NotesRecordings };
}

const recordingFiles = () =>
  getHost()
    .list(`${getHost().facts.documents}/${number}/Recordings`)
    .flatMap(({ name }) => (name.endsWith('.vtxrec') ? name : []));

test('a deleted recording that is taken in again keeps its file and what was done in it', async () => {
  const { workspaceProject, project, recordings } = await open(true);
  recordings.openedRecordings[0]!.uaAdd('before');
  const id = 'Recordings/Recording 1.vtxrec';
  expect(() => project.uaAddRecordingToProject(id)).toThrow('is in the project already');
  await project.uaDeleteSession(id);
  await project.uaAddRecordingToProject(id);
  recordings.openedRecordings[0]!.uaAdd('after');
  await workspaceProject.saveDuringSession();
  expect(await workspaceProject.save()).toBe(true);
  await workspaceProject.close({ isSaved: true });
  expect(recordingFiles()).toEqual(['Recording 1.vtxrec']);
  const again = await open();
  expect(again.recordings.openedRecordings[0]?.notes).toEqual(['before', 'after']);
  await again.workspaceProject.close();
});

test('a deleted recording whose file is gone does not keep the project from closing', async () => {
  const { workspaceProject, project } = await open(true);
  for (let i = 0; i < 2; i++) await project.createSession();
  for (const i of [1, 2]) await project.uaDeleteSession(`Recordings/Recording ${i}.vtxrec`);
  await workspaceProject.saveDuringSession();
  await workspaceProject.close();
  getHost().remove(`${getHost().facts.documents}/${number}/Recordings/Recording 1.vtxrec`);
  const again = await open();
  await again.workspaceProject.save();
  await again.workspaceProject.close({ isSaved: true });
  expect(recordingFiles()).toEqual(['Recording 3.vtxrec']);
});

test('a new recording that gets the old name of another is not taken for it after a crash', async () => {
  const { workspaceProject, project, recordings } = await open(true);
  recordings.openedRecordings[0]!.uaAdd('in the first');
  vi.spyOn(workspaceProject, 'saveDuringSession').mockReturnValueOnce(new Promise(() => {})); // takes too long
  const [holder] = recordings.recordingHolders;
  void project.uaSetRecordingName(holder!, 'Rat');
  await vi.waitUntil(() => holder?.recordingId.includes('Rat'));
  await project.createSession();
  await workspaceProject.close();
  const again = await open();
  expect(
    again.recordings.recordingHolders.map(({ recordingId, recording }) => [recordingId, recording?.notes]),
  ).toEqual([
    ['Recordings/Rat.vtxrec', ['in the first']],
    ['Recordings/Recording 1.vtxrec', []],
  ]);
  await again.workspaceProject.close();
});

test('what is done in a recording that is still being made is not lost in a crash', async () => {
  const { workspaceProject, project, recordings } = await open(true);
  vi.spyOn(NotesRecording.prototype, 'completeEffects').mockImplementationOnce(async () => {
    recordings.openedRecordings[1]?.uaAdd('early');
  });
  await project.createSession();
  await workspaceProject.close();
  const again = await open();
  expect(again.recordings.openedRecordings[1]?.notes).toEqual(['early']);
  expect(getReports()).toEqual([]);
  await again.workspaceProject.close();
});

test('a project whose making was cut off gets its recording when it is opened', async () => {
  const making = new WorkspaceProject(path, true);
  await making.init(async project => {
    project.error = true; // as a kill: nothing more is written
  });
  await making.close();
  const { isOpen, recordings, workspaceProject } = await open();
  expect([isOpen, recordings.openedRecordings.length]).toEqual([true, 1]);
  await workspaceProject.close();
});

test('a new project has a recording, and comes back as it was saved', async () => {
  const { workspaceProject, isOpen, project, recordings } = await open(true);
  expect(uiStore.anyAppError).toBeUndefined();
  expect([isOpen, recordings.recordingHolders.length, workspaceProject.actionsHistory?.canUndo]).toEqual([
    true,
    1,
    false,
  ]);
  recordings.openedRecordings[0]!.uaAdd('a note');
  project.uaSetTimeMode(1);
  expect(await workspaceProject.save()).toBe(true);
  await workspaceProject.close({ isSaved: true });
  const again = await open();
  expect(again.recordings.openedRecordings[0]?.notes).toEqual(['a note']);
  expect(again.workspaceProject.auditHistory.actions.length).toBeGreaterThan(1);
  await again.workspaceProject.close();
  expect(getReports()).toEqual([]);
});
