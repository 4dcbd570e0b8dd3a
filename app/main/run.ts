import { setupMenuUpdates } from 'app/menu/setup-menu-updates';
import { initProjectManager } from 'app/projects/init-project-manager';
import { stayAwakeForRuns } from 'app/projects/other-runs';
import { passOnUserPreferences } from 'app/user-preferences/user-preferences-store';
import { setupMainProcessArgs } from 'libs/args/renderer';
import { localise } from 'libs/localisation/localise';
import { initializeServices } from 'libs/service-api/service-api';
import { handleErrorAsync, kFatalErrorTitle } from 'libs/varn-errors/handle-error';
import { upgradeProjects } from 'libs/varn-projects/upgrade-projects';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { createWebWorkers, ZorbelWebWorkers } from './engine-workers';
import { getFirstFile } from './opened-files';
import { renderApp } from './render-app';
import { followSystemTheme } from './system-theme';
import { followWindowTitle } from './window-title';
import { startZorbel } from './zorbel-start';

/** Whatever fails on the way is shown, and the start goes on. Resolves when there is a window; one with a menu, in the end. */
export async function run(): Promise<void> {
  const services = fatal(() => import('./services'));
  startZorbel();
  const startedWorkers = createWebWorkers(new ZorbelWebWorkers());
  await setupMainProcessArgs();
  passOnUserPreferences();
  followSystemTheme();
  await services;
  renderApp();
  // Not awaited: whoever learns that the start has failed gives up the page, and from now on there may be work in it.
  void openFirstProject(startedWorkers);
}

async function openFirstProject(startedWorkers: ReturnType<typeof createWebWorkers>): Promise<void> {
  followWindowTitle();
  await fatal(upgradeProjects);
  const workers = await startedWorkers;
  if (workers.isError) {
    getUIStore()?.onFatalError?.(
      localise('app-index.webworkers.error.title', 'Failed to start up Varnel Tarvix'),
      workers.error,
    );
  }
  await fatal(() => initializeServices(getFirstFile()));
  stayAwakeForRuns();
  await fatal(initProjectManager);
  setupMenuUpdates();
}

const fatal = (step: () => Promise<unknown>): Promise<unknown> =>
  handleErrorAsync(step, { type: 'fatal', title: () => kFatalErrorTitle });
