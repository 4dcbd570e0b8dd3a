// @vitest-environment jsdom
import { openWindowWith } from 'app/projects/testing/main-window';
import { WorkspaceProject } from 'app/projects/workspace-project';
import { featureFlags, toggleFeatureFlag } from 'libs/feature-flags/feature-flags';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess } from 'libs/service-api/services';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { setProjectManager } from 'libs/varn-projects/project-manager-access';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { cast } from 'libs/varn-testing/partial-impl';
import { runInAction } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { expect, it, vi } from 'vitest';
import { buildMenuTemplate } from './build-menu-template';
import { plainLabel } from './merge-templates';
import { menuContributions } from './setup-menu-updates';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

/** As "View/Sampling Control". */
const itemsWithKey = (items: readonly MenuItemTemplate[], parent = ''): string[] =>
  items.flatMap(({ label = '', accelerator, submenu }) => {
    const name = parent + plainLabel(label);
    return submenu ? itemsWithKey(submenu, `${name}/`) : accelerator ? name : [];
  });

it('no item of the whole menu loses its key to another', async () => {
  setShell(cast<Shell>({ messages: { on: () => () => {}, send: () => {}, request: async () => ({}) } }));
  await import('app/main/services');
  const services = [...getServicesAccess().services];
  openWindowWith();
  runInAction(() => getServicesAccess().services.replace(services));
  toggleFeatureFlag(featureFlags['For Developers Menu']);
  await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/Menu`;
  getHost().makeFolder(folder, 'make');
  const workspaceProject = new WorkspaceProject(makeProjectFilePath(folder, 'Menu'), true);
  setProjectManager({ workspaceProject, showProjectDialog: () => {} });
  void workspaceProject.init();

  // Items that need a project are there before its first recording is, which waits for the engine's clock.
  const wanted = () => menuContributions().flatMap(items => itemsWithKey(items));
  await expect.poll(wanted).toEqual(expect.arrayContaining(['View/Hide Regions', 'View/Sampling Control']));
  const kept = itemsWithKey(buildMenuTemplate(menuContributions()));
  expect(wanted().filter(name => !kept.includes(name))).toEqual([]);
});
