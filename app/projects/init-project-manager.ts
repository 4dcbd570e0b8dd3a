import { log } from 'libs/varn-log/log';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { ProjectManager } from './project-manager';

/** Called once, when the services are ready. Resolves when the last project is open, or the user is asked for one. */
export async function initProjectManager(): Promise<ProjectManager> {
  log('Initialising project manager');
  const projectManager = new ProjectManager();
  setProjectManager(projectManager);
  await projectManager.load();
  getUIStore()?.checkProjectManagement?.();
  log('Project manager initialised');
  return projectManager;
}
