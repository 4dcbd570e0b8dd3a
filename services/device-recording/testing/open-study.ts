import type { MainWindow } from 'app/projects/testing/main-window';
import type { TestEngine } from 'engine/testing/start-engine';
import { requireExists } from 'libs/utility/assert';
import { OpenedProject } from './opened-project';

/** A project with its first recording, when the engine has done what opening them asks of it. */
export async function openStudy(mainWindow: MainWindow, engine: TestEngine, folder: string, isNew: boolean) {
  const { workspace, project, history, opened } = await OpenedProject.open(mainWindow, folder, isNew);
  await engine.settle();
  return { workspace, project, history, recording: requireExists(opened[0]) };
}
