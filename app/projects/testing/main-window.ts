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

/** Its projects have notes for recordings, which need no engine. */
export const openMainWindow = (...services: Omit<Service, 'name'>[]): MainWindow =>
  openWindowWith({ models: [kNotesRecordingsProvider] }, ...services);

/** One of the services must provide the recordings. */
export function openWindowWith(...services: Omit<Service, 'name'>[]): MainWindow {
  const page = globalThis as { window?: unknown; addEventListener?: unknown };
  page.window ??= globalThis;
  page.addEventListener ??= () => {};
  new BusyChecker();
  const uiStore = new UIStore({ getProjectManager, getWindowManager: () => ({}) });
  setUIStore(uiStore);
  runInAction(() => {
    const { services: list } = getServicesAccess();
    list.splice(0, list.length, ...services.map((service, i) => ({ name: `service ${i}`, ...service })));
  });
  const getReports = () =>
    getNotificationsStore().notifications.map(({ options }) => `${options.title}: ${options.details}`);
  return { uiStore, getReports };
}
