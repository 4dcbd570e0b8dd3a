/** What a project finds in the main window, for tests and benchmarks that have none. */
import { BusyChecker } from 'libs/busy';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess } from 'libs/service-api/services';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import type { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import type { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { runInAction } from 'mobx';

export interface TestWindow {
  history: UndoHistory;
  /** Titles of notifications, and what they say. */
  readonly reports: string[];
  /** Replaces all services. */
  setServices(...services: Omit<Service, 'name'>[]): void;
}

export function openTestWindow(): TestWindow {
  // Projects are published in the window's store.
  (globalThis as { window?: unknown }).window ??= globalThis;
  new BusyChecker();
  const store: Partial<UIStore> = {
    persistentStore: undefined,
    setPersistent(persistentStore: UIPersistentStoreImpl) {
      store.persistentStore = persistentStore;
    },
    get idOfActiveProperties() {
      return store.persistentStore?.activeProperties.id;
    },
    setActivePopup: () => '',
    showGroupPropertiesInSidebar: () => store.persistentStore?.activeProperties.set('GroupProperties'),
    showActiveChartViewPropertiesInSidebar: () => store.persistentStore?.activeProperties.set('Default'),
  };
  setUIStore(store as UIStore);
  const reports: string[] = [];
  setErrorDisplay({ showNotification: (_id, { title, details }) => reports.push(`${title}: ${details}`) });
  const history = new UndoHistory();
  setProjectUndoHistory(history);
  return {
    history,
    reports,
    setServices: (...services) =>
      runInAction(() => {
        const { services: list } = getServicesAccess();
        list.splice(0, list.length, ...services.map((service, i) => ({ name: `service ${i}`, ...service })));
      }),
  };
}
