/** All services in a window without its page, and the menu that they make. */
import 'app/main/services';
import { openWindowWith } from 'app/projects/testing/main-window';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { featureFlags, toggleFeatureFlag } from 'libs/feature-flags/feature-flags';
import { getServicesAccess } from 'libs/service-api/services';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { configureLogFileName } from 'libs/varn-log/log';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { runInAction } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';

export { buildMenuTemplate } from '../build-menu-template';
export { menuContributions } from '../setup-menu-updates';

export async function openProject(): Promise<void> {
  configureLogFileName();
  // Listening returns a function because callers keep it to stop listening later. No message ever
  // arrives through this shell, and each request is answered with an empty object.
  setShell(partialImpl<Shell>({ messages: { on: () => () => {}, send: () => {}, request: async () => ({}) } }));
  // A copy taken before openWindowWith and put back after it. Whatever that call does to the list,
  // the menu is made from the services that the import at the top registered.
  const services = [...getServicesAccess().services];
  openWindowWith();
  runInAction(() => getServicesAccess().services.replace(services));
  toggleFeatureFlag(featureFlags['For Developers Menu']);
  await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/Menu`;
  getHost().makeFolder(folder, 'make');
  const workspaceProject = new WorkspaceProject(makeProjectFilePath(folder, 'Menu'), true);
  // Set before init starts, so that code which asks for the project manager during init finds this
  // one.
  setProjectManager({ workspaceProject, showProjectDialog: () => {} });
  // Not awaited: openProject resolves while init may still be going on, so a caller has to poll
  // for menu items that depend on the project.
  void workspaceProject.init();
}
