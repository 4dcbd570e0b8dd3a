import fs from 'node:fs';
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

test('a file that is taken in under the old name of another recording is not taken for that one', async () => {
  const { workspaceProject, project, recordings } = await open(true);
  await workspaceProject.saveDuringSession();
  const folder = `${getHost().facts.documents}/${number}`;
  await getHost().copyFile(`${folder}/Recordings/Recording 1.vtxrec`, `${folder}/Recording 1.vtxrec`);
  recordings.openedRecordings[0]!.uaAdd('in the first');
  await project.uaSetRecordingName(recordings.recordingHolders[0]!, 'Rat');
  await getHost().copyFile(`${folder}/Recording 1.vtxrec`, `${folder}/Recordings/Recording 1.vtxrec`);
  await project.uaAddRecordingToProject('Recordings/Recording 1.vtxrec');
  expect(recordings.openedRecordings.map(({ notes }) => notes)).toEqual([['in the first'], []]);
  await workspaceProject.close();
});

test('what a kill has left of a recording that was being made is gone, and the next one gets its name', async () => {
  const { workspaceProject, project } = await open(true);
  const { recording, rootStorage } = await project.datasetPaths.createNewRecording();
  recording?.release();
  rootStorage?.release();
  await workspaceProject.close();
  expect(recordingFiles()).toHaveLength(2);
  const again = await open();
  expect(recordingFiles()).toEqual(['Recording 1.vtxrec']);
  await again.project.createSession();
  expect([again.recordings.openedRecordings.length, getReports()]).toEqual([2, []]);
  await again.workspaceProject.close();
});

test.each(['can still be redone', 'is forgotten'])(
  'a recording whose making was undone before a kill, and %s, leaves its file when the project closes',
  async when => {
    const { workspaceProject, project, recordings } = await open(true);
    await project.createSession();
    await workspaceProject.actionsHistory!.undo();
    if (when === 'is forgotten') recordings.openedRecordings[0]!.uaAdd('instead');
    await workspaceProject.close();
    const again = await open();
    if (when !== 'is forgotten') {
      await again.workspaceProject.actionsHistory!.redo();
      expect(again.recordings.openedRecordings).toHaveLength(2);
      await again.workspaceProject.actionsHistory!.undo();
    }
    expect(await again.workspaceProject.save()).toBe(true);
    await again.workspaceProject.close({ isSaved: true });
    expect(recordingFiles()).toEqual(['Recording 1.vtxrec']);
  },
);

test('a new recording does not get the name that another had when the project was saved: a crash would make it that one', async () => {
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
    ['Recordings/Recording 2.vtxrec', []],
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

test('a project that is saved while it gets a recording is written with the step that undoes this', async () => {
  const { workspaceProject, project } = await open(true);
  const numSteps = () => workspaceProject.actionsHistory?.getActions().actions.length;
  let saved: Promise<number | undefined> | undefined;
  vi.spyOn(NotesRecording.prototype, 'completeEffects').mockImplementationOnce(async () => {
    saved = workspaceProject.saveDuringSession().then(numSteps);
    await new Promise(resolve => setTimeout(resolve, 200));
  });
  await project.createSession();
  expect(await saved).toBe(1);
  await workspaceProject.close();
});

test('what changes without an action is saved while a recording takes long to be made', async () => {
  const { workspaceProject, project } = await open(true);
  const { datasetPaths } = project;
  const create = datasetPaths.createNewRecording.bind(datasetPaths);
  let goOn = () => {};
  vi.spyOn(datasetPaths, 'createNewRecording').mockImplementationOnce(async () => {
    await new Promise<void>(resolve => {
      goOn = resolve;
    });
    return create();
  });
  const made = project.createSession();
  const saved = vi.spyOn(workspaceProject, 'saveDuringSession');
  project.setSelectionPropertiesCalc('Maximum');
  await vi.waitFor(() => expect(saved).toHaveBeenCalledOnce(), 5000);
  await saved.mock.results[0]?.value;
  goOn();
  await made;
  await workspaceProject.close();
});

test('a kill while a recording is made leaves nothing, and keeps no name from the next one', async () => {
  const { workspaceProject, project } = await open(true);
  const { recording, rootStorage } = await project.datasetPaths.createNewRecording();
  recording?.release();
  rootStorage?.release();
  await workspaceProject.close();
  const folder = `${getHost().facts.documents}/${number}/Recordings`;
  await getHost().copyFile(`${folder}/Recording 1.vtxrec`, `${folder}/Another.vtxrec`);
  expect(recordingFiles()).toHaveLength(3);
  const again = await open();
  expect(recordingFiles().sort()).toEqual(['Another.vtxrec', 'Recording 1.vtxrec']);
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

test('a project whose steps are done again after a kill shows before a slow drive has its save', async () => {
  const killed = await open(true);
  killed.recordings.openedRecordings[0]!.uaAdd('kept');
  await killed.workspaceProject.close();
  const commit = vi.spyOn(engine.parts.files, 'commit');
  const { recordings, workspaceProject } = await open();
  expect([recordings.openedRecordings[0]?.notes, commit.mock.calls]).toEqual([['kept'], []]);
  await vi.waitFor(() => expect(commit).toHaveBeenCalledTimes(2)); // one for each file
  commit.mockRestore();
  await workspaceProject.close();
});

test('closing waits for a save that is under way', async () => {
  const { workspaceProject, recordings } = await open(true);
  recordings.openedRecordings[0]!.uaAdd('kept');
  const saving = workspaceProject.saveDuringSession();
  await workspaceProject.close();
  await expect(saving).resolves.toBeUndefined();
  const again = await open();
  expect(again.recordings.openedRecordings[0]?.notes).toEqual(['kept']);
  await again.workspaceProject.close();
});

test('a save that still waits when the project closes leaves its files to that, and fails with it', async () => {
  const { workspaceProject, recordings } = await open(true);
  recordings.openedRecordings[0]!.uaAdd('kept');
  await engine.settle();
  const commit = vi.spyOn(engine.parts.files, 'commit').mockImplementationOnce(() => {
    throw new Error('The drive is full.');
  });
  const saveTwice = () =>
    Promise.allSettled([
      workspaceProject.saveDuringSession({ onlyChanged: true, mayJoin: true }),
      workspaceProject.save(),
    ]);
  expect((await saveTwice()).map(({ status }) => status)).toEqual(['rejected', 'rejected']);
  commit.mockClear();
  expect((await saveTwice()).map(({ status }) => status)).toEqual(['fulfilled', 'fulfilled']);
  expect(commit).toHaveBeenCalledTimes(2); // one for each file
  commit.mockRestore();
  await workspaceProject.close({ isSaved: true });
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

test('a recording whose file is read-only can be looked at, and keeps the project neither from opening nor from closing', async () => {
  const made = await open(true);
  await made.project.createSession();
  const file = `${getHost().facts.documents}/${number}/Recordings/Recording 1.vtxrec`;
  made.recordings.openedRecordings[0]!.uaAdd('before');
  await made.workspaceProject.save();
  await made.workspaceProject.close();
  let isReadOnly = true;
  const access = fs.accessSync;
  vi.spyOn(fs, 'accessSync').mockImplementation((path, mode) => {
    if (path === file && isReadOnly) throw new Error('EACCES');
    access(path, mode);
  });

  for (const _ of ['opened', 'opened again']) {
    const { workspaceProject, recordings } = await open();
    const [fixed, other] = recordings.openedRecordings;
    expect(fixed?.notes).toEqual(['before']);
    expect(() => fixed!.uaAdd('refused')).toThrow('Recordings/Recording 1.vtxrec can only be read');
    expect(fixed?.notes).toEqual(['before']);
    other!.uaAdd('done');
    expect(await workspaceProject.save()).toBe(true);
    await workspaceProject.close({ isSaved: true });
  }
  isReadOnly = false;
  const { workspaceProject, recordings } = await open();
  expect(recordings.openedRecordings[1]?.notes).toEqual(['done', 'done']);
  // A step that is in the project's file alone, as after a kill.
  const old = fs.readFileSync(file);
  recordings.openedRecordings[0]!.uaAdd('later');
  await workspaceProject.close();
  fs.writeFileSync(file, old);
  isReadOnly = true;
  const last = await open();
  expect([last.isOpen, last.recordings.openedRecordings[0]?.notes]).toEqual([true, ['before', 'later']]);
  await expect(last.workspaceProject.save()).rejects.toThrow('Recording 1.vtxrec could only be read');
  await last.workspaceProject.close().catch(() => {});
});
