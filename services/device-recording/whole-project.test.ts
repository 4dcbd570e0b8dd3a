import { WorkspaceProject } from 'app/projects/workspace-project';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getDevices } from 'libs/varn-devices/devices';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import type { Recordings } from './recordings';
import { openProjectWindow } from './testing/project-window';

let engine: TestEngine;
const { uiStore, getReports } = openProjectWindow();
beforeAll(async () => {
  engine = startEngine();
  const search = getDevices().searchForDevices();
  await engine.clock.advance(0.5);
  await search;
});
afterAll(() => engine.stop());

async function open(path: string, isNew = false) {
  const session = new WorkspaceProject(path, isNew);
  const isOpen = await session.init();
  expect([isOpen, uiStore.anyAppError]).toEqual([true, undefined]);
  const project = session.projectModel!;
  return { session, project, recordings: project.recordings as Recordings, history: session.actionsHistory! };
}

test('from a new project to one that is opened again', async () => {
  const folder = `${getHost().facts.documents}/Study`;
  getHost().makeFolder(folder, 'make');
  const path = makeProjectFilePath(folder, 'Study');
  const { session, project, recordings, history } = await open(path, true);
  const recording = recordings.openedRecordings[0]!;
  expect(recording.deviceManager.deviceProxies.map(({ displayName }) => displayName)).toEqual([
    'Quellan Q8 (simulated)',
  ]);
  expect(recording.dataset.signals.recorded).toHaveLength(8);

  const started = recording.setSampling(true);
  await engine.clock.advance(3);
  await started;
  expect(recording.isSampling).toBe(true);
  await recording.setSampling(false);
  expect([recording.isSampling, recording.dataset.blockLengths]).toEqual([false, [3000]]);

  await project.uaSetRecordingName(recordings.recordingHolders[0]!, 'Rat 1');
  expect([recording.id, recording.name]).toEqual(['Recordings/Rat 1.vtxrec', 'Rat 1']);
  await project.createSessionFromRecordingAsync(recording, { name: 'Rat 2' });
  expect(recordings.recordingHolders.map(({ name }) => name)).toEqual(['Rat 1', 'Rat 2']);
  const [, copy] = recordings.openedRecordings;
  expect(copy!.deviceManager.deviceProxies).toHaveLength(1);
  expect([copy!.dataset.blockLengths, copy!.dataset.signals.recorded.length]).toEqual([[], 8]);
  await project.uaDeleteSession(recording.id);
  expect(recordings.recordingHolders.map(({ name }) => name)).toEqual(['Rat 2']);
  await history.undo();
  expect(recordings.recordingHolders.map(({ name }) => name)).toEqual(['Rat 1', 'Rat 2']);

  expect(await session.save()).toBe(true);
  await session.close({ isSaved: true });
  expect(getReports()).toEqual([]);
  const again = await open(path);
  expect(again.recordings.recordingHolders.map(({ name }) => name)).toEqual(['Rat 1', 'Rat 2']);
  const [first, second] = again.recordings.openedRecordings;
  expect(first!.dataset.blockLengths).toEqual([3000]);
  expect(second!.dataset.blockLengths).toEqual([]);
  await again.session.close();
  expect(getReports()).toEqual([]);
});
