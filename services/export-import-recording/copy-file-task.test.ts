import fs from 'node:fs';
import path from 'node:path';
import { startEngine } from 'engine/testing/start-engine';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { supplyProjectParts } from 'libs/varn-project/project-parts';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { openRootFileStorage, QelStorageSysMode } from 'libs/zorbel';
import { commitPromise, doWithStream } from 'libs/zorbel-sys/qel-stream';
import { getHost, setHost } from 'shell/host/current-host';
import { HostError } from 'shell/host/host-error';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { AddRecordingsViewModel } from './add-recording-view-model';
import { copyDatabase } from './copy-database';
import { CopyFileTask, connectRecordingToProject } from './copy-file-task';
import { getParentProject } from './parent-project';

vi.mock('libs/varn-log/log', () => ({ log: () => '' }));
vi.stubGlobal('window', globalThis);
const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const folder = fs.mkdtempSync(path.join(host.facts.documents, 'copies'));
const source = path.join(folder, 'Rat 1.vtxrec');
const projectFolder = path.join(folder, 'Study');
const recordings = path.join(projectFolder, 'Recordings');
fs.mkdirSync(projectFolder);
fs.writeFileSync(path.join(projectFolder, 'Study.vtxproj'), '');
const uaAddRecordingToProject = vi.fn(async () => {});
const project = partialImpl<FullProject>({
  path: path.join(projectFolder, 'Study.vtxproj'),
  getProjectFolderPath: () => projectFolder,
  getTakenRecordingIds: () => [],
  recordings: partialImpl<FullProject['recordings']>({ getRecordingHolder: () => undefined }),
  uaAddRecordingToProject,
});
supplyProjectParts({ handleLegacyRecording: async record => record });
beforeEach(() => setGlobalProjectInstance(project));
afterEach(() => {
  setHost(host);
  setGlobalProjectInstance();
});

test.each([
  ['a damaged file', () => {}, 'Could not add Rat 1.vtxrec to the project. '],
  [
    'a full drive',
    () => setHost({ ...host, freeSpace: async () => ({ free: 3, size: 100 }) }),
    `Could not copy Rat 1.vtxrec to ${recordings}. There is not enough disk space available.`,
  ],
  [
    'a drive that fills up meanwhile',
    () => setHost({ ...host, copyFile: () => Promise.reject(Object.assign(new Error('no'), { code: 'ENOSPC' })) }),
    `Could not copy Rat 1.vtxrec to ${recordings}. There is not enough disk space available.`,
  ],
  [
    'a folder that is read-only',
    () => setHost({ ...host, copyFile: () => Promise.reject(new HostError('EPERM: copyfile', 'EPERM')) }),
    `Could not copy Rat 1.vtxrec to ${recordings}. Check that the file is there and can be read`,
  ],
])('%s leaves nothing in the project, and the reason is said', async (_, prepare, reason) => {
  fs.writeFileSync(source, 'no recording');
  prepare();
  const task = new CopyFileTask(source, project);
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  expect(task.error?.slice(0, reason.length)).toBe(reason);
  expect(fs.readdirSync(recordings)).toEqual([]);
  expect(uaAddRecordingToProject).not.toHaveBeenCalled();
});

/** With this text in it. */
async function makeRecordingFile(file: string, snapshot: string): Promise<void> {
  fs.rmSync(file, { force: true });
  const mode = QelStorageSysMode.kQelStgWritableDefault | QelStorageSysMode.kQelStgCreate;
  const storage = openRootFileStorage(file, mode);
  await doWithStream(storage, kSnapshotStreamName, stream => stream.writeFile(snapshot));
  await commitPromise(storage);
  storage.release();
}

test.each(['Rat 1.vtxrec', 'Rat 1.qelcht'])(
  'the damaged text in %s is told once, before the project reads it',
  async name => {
    const importFileAsync = vi.fn();
    await makeRecordingFile(path.join(folder, name), '{ "state" ');
    const task = new CopyFileTask(path.join(folder, name), Object.assign(project, { importFileAsync }));
    await vi.waitFor(() => expect(task.isFinished).toBe(true));
    expect(task.error).toMatch(/Could not .*Rat 1.*The file of the recording is damaged/);
    expect(fs.readdirSync(recordings)).toEqual([]);
    for (const add of [uaAddRecordingToProject, importFileAsync]) expect(add).not.toHaveBeenCalled();
  },
);

test('the file of a recording that was deleted before its adding had ended stays: the deletion can be undone', async () => {
  await makeRecordingFile(source, '{}');
  const task = new CopyFileTask(source, project);
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  expect([task.error, uaAddRecordingToProject.mock.calls.length]).toEqual([undefined, 1]);
  expect(fs.readdirSync(recordings)).toEqual(['Rat 1.vtxrec']);
  fs.rmSync(path.join(recordings, 'Rat 1.vtxrec'));
  uaAddRecordingToProject.mockClear();
});

test('one that lies in the folder of the project is added where it lies, and lacks nothing', async () => {
  const file = path.join(recordings, 'Unknown.vtxrec');
  await makeRecordingFile(file, '{}');
  fs.writeFileSync(`${file}.lock`, ''); // as of a recording that has just been deleted
  const run = new AddRecordingsViewModel([file], project);
  run.performTasksInSequence();
  await vi.waitFor(() => expect(run.allTasksComplete).toBe(true));
  expect([run.hasCopied, run.filesInUse, uaAddRecordingToProject.mock.calls]).toEqual([
    false,
    [],
    [['Recordings/Unknown.vtxrec', { isCopy: false }]],
  ]);
  expect(fs.readdirSync(recordings).filter(name => name.endsWith('.vtxrec'))).toEqual(['Unknown.vtxrec']);
  for (const left of [file, `${file}.lock`]) fs.rmSync(left, { force: true });
  uaAddRecordingToProject.mockClear();
});

test('one that may be that of another project in the same folder is copied', async () => {
  const file = path.join(recordings, 'Theirs.vtxrec');
  const other = path.join(projectFolder, 'Other.vtxproj');
  await makeRecordingFile(file, '{}');
  fs.writeFileSync(other, '');
  const task = new CopyFileTask(file, project);
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  expect(uaAddRecordingToProject.mock.calls).toEqual([['Recordings/Theirs (1).vtxrec', { isCopy: true }]]);
  for (const made of [file, other, path.join(recordings, 'Theirs (1).vtxrec')]) fs.rmSync(made);
  uaAddRecordingToProject.mockClear();
});

test('a copy is opened when no commit is under way for which the window would stand still', async () => {
  await makeRecordingFile(source, '{}');
  let filesAreFree = () => {};
  vi.spyOn(engine.connection, 'request').mockImplementationOnce((_message, _body, done) => {
    filesAreFree = () => done(null);
  });
  const ask = vi.spyOn(engine.connection, 'ask');
  const task = new CopyFileTask(source, project);
  await vi.waitFor(() => expect(fs.readdirSync(recordings)).toEqual(['Rat 1.vtxrec']));
  await engine.settle();
  expect(ask).not.toHaveBeenCalled();
  filesAreFree();
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  expect([task.error, ask.mock.calls.length > 0]).toEqual([undefined, true]);
  fs.rmSync(path.join(recordings, 'Rat 1.vtxrec'));
  uaAddRecordingToProject.mockClear();
});

test('a run names the files that are open elsewhere: their copies may lack the end', async () => {
  await makeRecordingFile(source, '{}');
  fs.writeFileSync(`${source}.lock`, '');
  const run = new AddRecordingsViewModel([source], project);
  run.performTasksInSequence();
  await vi.waitFor(() => expect(run.allTasksComplete).toBe(true));
  expect([run.hasCopied, run.filesInUse]).toEqual([true, [source]]);
  for (const file of [`${source}.lock`, path.join(recordings, 'Rat 1.vtxrec')]) fs.rmSync(file);
  uaAddRecordingToProject.mockClear();
});

test('a recording that gets the name of a copy while that is being made keeps its data', async () => {
  await makeRecordingFile(source, '{}');
  const renamed = path.join(recordings, 'Rat 1.vtxrec');
  const copyFile = (from: string, to: string) => {
    fs.writeFileSync(renamed, 'recorded');
    return host.copyFile(from, to);
  };
  setHost({ ...host, copyFile });
  const task = new CopyFileTask(source, project);
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  const names = ['Rat 1 (1).vtxrec', 'Rat 1.vtxrec'];
  expect([task.error, fs.readdirSync(recordings), fs.readFileSync(renamed, 'utf8')]).toEqual([
    undefined,
    names,
    'recorded',
  ]);
  for (const name of names) fs.rmSync(path.join(recordings, name));
  uaAddRecordingToProject.mockClear();
});

test('a run whose last file is under way has nothing left to cancel, and ends as complete', async () => {
  await makeRecordingFile(source, '{}');
  const run = new AddRecordingsViewModel([source], project);
  run.performTasksInSequence();
  run.cancelPendingTasks();
  await vi.waitFor(() => expect(run.allTasksComplete).toBe(true));
  expect(run.cancelled).toBe(false);
  fs.rmSync(path.join(recordings, 'Rat 1.vtxrec'));
  uaAddRecordingToProject.mockClear();
});

test('a recording of the older program is not begun on a full drive', async () => {
  const file = path.join(folder, 'Rat.qelcht');
  fs.writeFileSync(file, 'a recording');
  setHost({ ...host, freeSpace: async () => ({ free: 3, size: 100 }) });
  const task = new CopyFileTask(file, project);
  await vi.waitFor(() => expect(task.isFinished).toBe(true));
  expect(task.error).toBe(`Could not copy Rat.qelcht to ${recordings}. There is not enough disk space available.`);
});

test('a damaged file that lies in the project is refused before anything is done with it', async () => {
  fs.writeFileSync(path.join(recordings, 'Bad.vtxrec'), 'no recording');
  await expect(connectRecordingToProject(path.join(recordings, 'Bad.vtxrec'), project)).rejects.toThrow('Bad.vtxrec');
  expect(uaAddRecordingToProject).not.toHaveBeenCalled();
  fs.rmSync(path.join(recordings, 'Bad.vtxrec'));
});

test('a copy has one state of the file, with the journal of a crash and without that of another file', async () => {
  const copy = path.join(folder, 'copy', 'Rat 1.vtxrec');
  const contents = () =>
    fs.readdirSync(path.dirname(copy)).map(name => fs.readFileSync(`${folder}/copy/${name}`, 'utf8'));
  fs.mkdirSync(path.dirname(copy));
  fs.writeFileSync(`${copy}-journal`, 'of a removed file');
  fs.writeFileSync(source, 'before');
  const copyFile = vi.fn(async (from: string, to: string) => {
    await host.copyFile(from, to);
    expect(fs.existsSync(copy), 'before it is whole').toBe(false);
    if (copyFile.mock.calls.length === 1) fs.writeFileSync(source, 'after it');
  });
  setHost({ ...host, copyFile });
  await copyDatabase(source, () => copy);
  expect(contents()).toEqual(['after it']);

  fs.rmSync(copy);
  fs.writeFileSync(`${source}-journal`, 'journal');
  await copyDatabase(source, () => copy);
  expect(contents()).toEqual(['after it', 'journal']);
  fs.rmSync(`${source}-journal`);

  fs.rmSync(path.dirname(copy), { recursive: true });
  fs.mkdirSync(path.dirname(copy));
  setHost({
    ...host,
    copyFile: (from, to) => host.copyFile(from, to).then(() => fs.appendFileSync(source, 'x')),
  });
  await expect(copyDatabase(source, () => copy)).rejects.toThrow('keeps changing');
  expect(contents()).toEqual([]);
});

test('a recording belongs to the only project above its folder', () => {
  const file = path.join(recordings, 'Rat 1.vtxrec');
  fs.rmSync(project.path);
  expect(getParentProject(file)).toBeUndefined();
  fs.writeFileSync(project.path, '');
  expect(getParentProject(file)).toBe(project.path);
  expect(getParentProject(source)).toBeUndefined();
  fs.writeFileSync(path.join(projectFolder, 'Other.vtxproj'), '');
  expect(getParentProject(file)).toBeUndefined();
});
