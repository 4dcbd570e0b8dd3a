import { startEngine } from 'engine/testing/start-engine';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { openMainWindow } from './testing/main-window';
import type { NotesRecordings } from './testing/notes-recordings';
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
