import type { ProjectManager } from 'app/projects/project-manager';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getShell } from 'shell/page/current-shell';

/** Loads the window again. What is not saved before comes back from the files of the project. */
export const reloadApp = (): Promise<void> => reload(false);
/** With scripts and styles that the browser may have kept. */
export const forceReloadApp = (): Promise<void> => reload(true);

async function reload(pastCache: boolean): Promise<void> {
  const manager = getProjectManager() as ProjectManager | undefined;
  if (manager?.saveSnapshotOnClose && manager.hasActiveProject && !manager.projectSampling) {
    await handleErrorAsync(() => manager.saveProject({ inBackground: true }));
  }
  await getShell().reload(pastCache);
}
