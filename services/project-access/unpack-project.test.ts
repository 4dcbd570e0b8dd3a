/*
 * Writes small packs to disk, imports them with a real task and compares the task's last state and
 * the contents of the project folder with what is due. One helper makes the archive, another
 * starts the task, lets a test step in and waits for the end. The tests share the projects
 * location and the current host: a project left behind keeps its name taken, and a changed host
 * lasts until the test is over.
 */
import fs from 'node:fs';
import path from 'node:path';
import { startEngine } from 'engine/testing/start-engine';
import { ProjectStorage } from 'libs/varn-project/project-storage';
import { getDefaultProjectsPath, makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost, setHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ZipFile } from 'yazl';
import { getTargetProjectPath } from './import-project';
import { ImportProjectTask } from './import-project-task';

const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const folder = fs.mkdtempSync(path.join(host.facts.documents, 'packs'));
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}));
afterEach(() => setHost(host));

/** Names and texts; a name may be one that no honest archive has. A star makes a second file of the same name. */
async function makePack(name: string, files: Record<string, string>): Promise<string> {
  const zip = new ZipFile();
  for (const [file, text] of Object.entries(files)) {
    // yazl refuses names with "..", so they go in as "__". Without compression a pack is larger
    // than the texts in it, which the test of disk space relies on.
    zip.addBuffer(Buffer.from(text), file.replaceAll('..', '__').replace('*', ''), { compress: false });
  }
  zip.end();
  const parts: Buffer[] = [];
  for await (const part of zip.outputStream) parts.push(part as Buffer);
  const pack = path.join(folder, `${name}.vtxpak`);
  // Both spellings are equally long, so offsets in the archive stay right: "__/__/evil.txt"
  // becomes "../../evil.txt", 14 bytes each. Latin-1 turns each byte into one character and back.
  // A text with "__/" in it would be changed too.
  fs.writeFileSync(pack, Buffer.from(Buffer.concat(parts).toString('latin1').replaceAll('__/', '../'), 'latin1'));
  return pack;
}

async function importPack(pack: string, during?: (task: ImportProjectTask) => void) {
  const target = getTargetProjectPath(pack);
  const task = new ImportProjectTask(pack, target);
  // The task is still waiting for the free space here. `unpackProject` already holds its host, so
  // one set now reaches only later calls of `getHost`.
  during?.(task);
  // A cancelled task sets `finishedCancelling` and leaves `isFinished` false, so either ends the
  // wait.
  await vi.waitFor(() => expect(task.isFinished || task.finishedCancelling !== 'unknown').toBe(true));
  const inside = fs.existsSync(path.dirname(target)) ? fs.readdirSync(path.dirname(target)).sort() : undefined;
  return { task, inside, name: path.basename(target) };
}

test.each([
  ['one project', { 'Old name.vtxproj': 'a', 'Recordings/1.vtxrec': 'r' }, ['Study.vtxproj', 'Recordings'], 'a'],
  ['the one named like the pack', { 'A.VTXPROJ': 'a', 'Study.vtxproj': 'b' }, ['A.VTXPROJ', 'Study.vtxproj'], 'b'],
  ['else the first', { 'b.vtxproj': 'b', 'a.vtxproj': 'a' }, ['Study.vtxproj', 'b.vtxproj'], 'a'],
])('the project file is called like its folder: %s', async (_, files, expected, content) => {
  const { task, inside, name } = await importPack(await makePack('Study', files));
  const at = path.join(getDefaultProjectsPath(), 'Study');
  expect([task.error, task.progress, name, inside]).toEqual([undefined, 1, 'Study.vtxproj', expected.sort()]);
  expect(fs.readFileSync(path.join(at, name), 'utf8')).toBe(content);
  // The next one of the name gets a folder of its own.
  expect(getTargetProjectPath('/somewhere/study.vtxpak')).toContain(path.join('study (1)', 'study (1).vtxproj'));
  // All three cases import a pack called Study; with the folder still there, the next would become
  // "Study (1)".
  fs.rmSync(at, { recursive: true });
});

test('a pack of the first versions becomes a project of today', async () => {
  const model = JSON.stringify({ projectVersion: 8 });
  const files = { 'incremental.json': '', 'Snapshots/model.json': model, 'Snapshots/audit-history.json': '{}' };
  const { task, name } = await importPack(await makePack('Legacy', files));
  expect(task.error).toBeUndefined();
  const storage = new ProjectStorage(makeProjectFilePath(path.join(getDefaultProjectsPath(), 'Legacy'), 'Legacy'));
  expect([name, storage.readSnapshot()]).toEqual(['Legacy.vtxproj', { projectVersion: 8 }]);
  storage.release();
});

test.each([
  [
    'leads out of the folder',
    { '../../evil.txt': 'x', 'a.vtxproj': 'a' },
    /^The file is damaged.* Get a new copy of it\.$/,
  ],
  [
    'has two files that are one here',
    { 'a.vtxproj': 'a', 'Recordings/Ruhe.vtxrec': 'x', 'Recordings/Ruhe.vtxrec*': 'y' },
    /both are called "Ruhe\.vtxrec".*export it again\.$/,
  ],
  ['is no archive', undefined, /not a project pack/],
])('what %s leaves nothing behind', async (_, files, reason) => {
  const pack = files ? await makePack('Bad', files) : path.join(folder, 'Letter.vtxpak');
  if (!files) fs.writeFileSync(pack, 'Dear Ada');
  const { task, inside } = await importPack(pack);
  expect([task.error, inside, task.isFinished]).toEqual([expect.stringMatching(reason), undefined, true]);
  // From the folder of the project, "../../evil.txt" leads to the parent of the projects folder.
  expect(fs.existsSync(path.join(getDefaultProjectsPath(), '..', 'evil.txt'))).toBe(false);
});

test('an archive without a project is told from one', async () => {
  // The archive itself unpacks; the search for a project file fails afterwards, so a folder that
  // was already filled has to go.
  const { task, inside } = await importPack(await makePack('Holiday', { 'beach.jpg': '' }));
  expect([task.error, inside]).toEqual(['There is no project in this file.', undefined]);
});

test('without room nothing is begun', async () => {
  const pack = await makePack('Large', { 'a.vtxproj': 'a'.repeat(1000) });
  // Set before the import, since the task takes its host as soon as it is made. The 1000 stored
  // letters alone exceed 999 bytes.
  setHost({ ...host, freeSpace: async () => ({ free: 999, size: 1e9 }) });
  const { task, inside } = await importPack(pack);
  expect([task.error, inside]).toEqual(['There is not enough disk space available to import this project.', undefined]);
});

// At once means before `registerCancel` has been called: the task only notes the wish, and cancels
// when it is handed the function.
test.each([
  ['at once', (task: ImportProjectTask) => void task.tryCancel()],
  [
    'when the last file is there',
    (task: ImportProjectTask) => {
      // Reads with the first host and cancels after that, so the files are there but the project
      // file is not looked for any more.
      const readZip: typeof host.readZip = async (...args) => {
        await host.readZip(...args);
        task.tryCancel();
      };
      setHost({ ...host, readZip });
    },
  ],
  [
    'while the project file is put right',
    (task: ImportProjectTask) => {
      // Cancels inside `ensureProjectFileInImportedProjectIsValid`, which still runs to its end;
      // the folder is removed after the renaming.
      const list: typeof host.list = at => {
        task.tryCancel();
        return host.list(at);
      };
      setHost({ ...host, list });
    },
  ],
])('cancelled %s, it leaves no folder', async (_, during) => {
  const { task, inside } = await importPack(await makePack('Cancelled', { 'a.vtxproj': 'a' }), during);
  expect([task.finishedCancelling, task.isFinished, task.error, inside]).toEqual([
    'success',
    false,
    undefined,
    undefined,
  ]);
});
