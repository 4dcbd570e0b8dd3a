/** A main window without its page, whose projects have real recordings. */
import { BusyChecker } from 'libs/busy';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess } from 'libs/service-api/services';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { runInAction } from 'mobx';
import { DeviceRecordingImpl, kDeviceRecordingId } from '../device-recording-model';

export interface ProjectWindow {
  readonly uiStore: UIStore;
  /** What the notifications say. */
  getReports(): string[];
}

export function openProjectWindow(...services: Omit<Service, 'name'>[]): ProjectWindow {
  const page = globalThis as { window?: unknown; addEventListener?: unknown };
  page.window ??= globalThis;
  page.addEventListener ??= () => {};
  new BusyChecker();
  const uiStore = new UIStore({ getProjectManager, getWindowManager: () => ({}) });
  setUIStore(uiStore);
  const recordings = { models: [{ id: kDeviceRecordingId, modelFactory: () => new DeviceRecordingImpl() }] };
  runInAction(() => {
    const { services: list } = getServicesAccess();
    list.splice(
      0,
      list.length,
      ...[recordings, ...services].map((service, i) => ({ name: `service ${i}`, ...service })),
    );
  });
  const getReports = () =>
    getNotificationsStore().notifications.map(({ options }) => `${options.title}: ${options.details}`);
  return { uiStore, getReports };
}
