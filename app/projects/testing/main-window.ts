/** The stores of a main window without its page, for tests and benchmarks of whole projects. */
import { BusyChecker } from 'libs/busy';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess } from 'libs/service-api/services';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { runInAction } from 'mobx';
import { kNotesRecordingsProvider } from './notes-recordings';

export interface MainWindow {
  readonly uiStore: UIStore;
  /** What the notifications say. */
  getReports(): string[];
}

export function openMainWindow(...services: Omit<Service, 'name'>[]): MainWindow {
  const page = globalThis as { window?: unknown; addEventListener?: unknown };
  page.window ??= globalThis;
  page.addEventListener ??= () => {};
  new BusyChecker();
  const uiStore = new UIStore({ getProjectManager, getWindowManager: () => ({}) });
  setUIStore(uiStore);
  const all = [{ models: [kNotesRecordingsProvider] }, ...services];
  runInAction(() => {
    const { services: list } = getServicesAccess();
    list.splice(0, list.length, ...all.map((service, i) => ({ name: `service ${i}`, ...service })));
  });
  const getReports = () =>
    getNotificationsStore().notifications.map(({ options }) => `${options.title}: ${options.details}`);
  return { uiStore, getReports };
}
