import { getPath } from 'libs/file-utility/path';
import { handleErrorAsync } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { getDefaultProjectsPath } from 'libs/varn-projects/projects-util';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { getHost } from 'shell/host/current-host';
import { ProjectManager } from './project-manager';

/** A kill in their midst leaves all that was unpacked by then. */
async function removeUnfinishedImports(): Promise<void> {
  const folder = getDefaultProjectsPath();
  const left = getHost()
    .list(folder)
    .filter(({ name, kind }) => kind === 'folder' && name.endsWith('.unfinished.tmp'));
  for (const { name } of left) await getHost().removeFolder(getPath().join(folder, name));
}

/** Called once, when the services are ready. Resolves when the last project is open, or the user is asked for one. */
export async function initProjectManager(): Promise<ProjectManager> {
  log('Initialising project manager');
  const projectManager = new ProjectManager();
  setProjectManager(projectManager);
  await projectManager.load();
  if (!getHost().facts.restartedAfter) void handleErrorAsync(removeUnfinishedImports);
  getUIStore()?.checkProjectManagement?.();
  log('Project manager initialised');
  return projectManager;
}
