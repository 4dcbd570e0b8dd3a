import type { MainWindow } from 'app/projects/testing/main-window';
import { WorkspaceProject } from 'app/projects/workspace-project';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { expect } from 'vitest';
import type { Recordings } from '../recordings';

/** The project "Study" in this folder, with its first recording. Fails when anything was reported. */
export async function openStudy(
  { uiStore, getReports }: MainWindow,
  engine: TestEngine,
  folder: string,
  isNew: boolean,
) {
  const workspace = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), isNew);
  expect([await workspace.init(), uiStore.anyAppError, getReports()]).toEqual([true, undefined, []]);
  await engine.settle();
  const project = requireExists(workspace.projectModel);
  const recording = requireExists((project.recordings as Recordings).openedRecordings[0]);
  return { workspace, project, recording, history: requireExists(workspace.actionsHistory) };
}
