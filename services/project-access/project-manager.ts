import type { ProjectManager } from 'app/projects/project-manager';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';

/** The window's project manager with all that it can do; nothing while the program starts. */
export const getFullProjectManager = (): ProjectManager | undefined =>
  getProjectManager() as ProjectManager | undefined;
