import fs from 'node:fs';
import path from 'node:path';
import type { ProjectManager } from 'app/projects/project-manager';
import { ZorbelError } from 'engine/protocol/error';
import { kPackFiles } from 'engine/protocol/export-messages';
import { startEngine } from 'engine/testing/start-engine';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { getHost, setHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeEach, expect, test } from 'vitest';
import { ExportProjectTask } from './project-exporter';

const engine = startEngine();
afterAll(() => engine.stop());
const host = getHost();
const folder = fs.mkdtempSync(path.join(host.facts.documents, 'exports'));
const target = path.join(folder, 'out', 'Study.vtxpak');
const project = partialImpl<ProjectImpl>({
  path: path.join(folder, 'Study', 'Study.vtxproj'),
  recordingsToDelete: new Set([partialImpl<RecordingHolder>({ recordingId: 'Deleted.vtxrec' })]),
});

function openProject(manager: Partial<ProjectManager> = {}): void {
  const lockProject = <T>(work: () => Promise<T>) => work();
  setProjectManager(
    partialImpl<ProjectManager>({
      activeProject: project,
      projectSampling: false,
      saveProject: async () => {},
      lockProject,
      ...manager,
    }),
  );
}

beforeEach(() => {
  for (const file of [project.path, target]) fs.mkdirSync(path.dirname(file), { recursive: true });
  fs.writeFileSync(project.path, 'project');
  openProject();
});
afterEach(() => {
  setHost(host);
  setProjectManager(undefined);
});

test.each([
  [{ activeProject: undefined }, 'Project closed or errors present.'],
  [{ projectSampling: true }, 'Cannot export project while sampling'],
  [{ saveProject: () => Promise.reject(new Error('The drive is gone.')) }, 'The drive is gone.'],
])('a project that cannot be exported leaves no file: %o', async (manager, reason) => {
  openProject(manager);
  const task = new ExportProjectTask(target);
  await task.beginExport(project);
  expect([task.isFinished, task.error, fs.readdirSync(path.dirname(target))]).toEqual([true, reason, []]);
});

test('a cancelled export leaves no file, a whole one does', async () => {
  const cancelled = new ExportProjectTask(target);
  const isOver = cancelled.beginExport(project);
  expect(cancelled.tryCancel()).toBe(true);
  await isOver;
  expect([cancelled.finishedCancelling, cancelled.error, fs.existsSync(target)]).toEqual(['success', undefined, false]);
  const whole = new ExportProjectTask(target);
  await whole.beginExport(project);
  expect([whole.isFinished, whole.progress, whole.error, await host.isZip(target)]).toEqual([true, 1, undefined, true]);
});

test('a deleted recording is not given away', async () => {
  for (const name of ['Kept.vtxrec', 'Deleted.vtxrec']) fs.writeFileSync(path.join(folder, 'Study', name), '');
  const task = new ExportProjectTask(target);
  await task.beginExport(project);
  const pack = fs.readFileSync(target);
  expect(['Kept.vtxrec', 'Deleted.vtxrec'].map(name => pack.includes(name))).toEqual([true, false]);
});

test('a full drive leaves no file, also when it fills up meanwhile', async () => {
  fs.rmSync(target, { force: true });
  for (const free of [3, 1e9]) {
    setHost({ ...host, freeSpace: async () => ({ free, size: 1e9 }) });
    engine.service.answer(kPackFiles, async ({ path: file }) => {
      fs.writeFileSync(file, 'half');
      throw new ZorbelError('The disk is full.', 'ENOSPC');
    });
    const task = new ExportProjectTask(target);
    await task.beginExport(project);
    expect(task.error).toContain('There is not enough disk space available to export this project.');
    expect(fs.readdirSync(path.dirname(target))).toEqual([]);
  }
});
