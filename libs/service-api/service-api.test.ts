// @vitest-environment jsdom
import { getVarnApi } from 'libs/varn-api/varn-api';
import { allServiceContextMenus } from 'libs/varn-context-menus/all-service-context-menus';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getNotificationsStore, NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { observable, runInAction } from 'mobx';
import { beforeEach, expect, it, vi } from 'vitest';
import { allServiceFileExporters, FileExportType } from './export-file-api';
import {
  defineService,
  getServices,
  initializeServices,
  initializeServicesForProject,
  notifyServices,
  onServiceDefined,
  ServiceBase,
  tryHandleFileWithService,
} from './service-api';
import { type Service, ServiceEvents } from './service-api-interfaces';

// Drives the service registry through registration, publishing, start-up, events and file opening,
// using small fake services, some of which throw on purpose. The registry is a global object and
// the notifications store is shared too, so both are replaced before each test. `define` registers
// services in the order given, and the expected arrays check that order along with what still runs
// after a failure.
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // `getServicesAccess` makes an empty registry at its next call.
  Reflect.deleteProperty(globalThis, '__varnServiceGlobal');
  setNotificationsStore(new NotificationsStore());
});

const define = (...services: Service[]) => services.forEach(defineService);
/**
 * Throws before it could return a promise, so the async walks are tested with a synchronous
 * failure, too.
 */
const failing = (): never => {
  throw new Error('broken');
};

it('keeps the first service of a name and tells listeners of it', () => {
  const names: string[] = [];
  const stop = onServiceDefined(name => names.push(name));
  define({ name: 'a', apis: [{ name: 'api-a', api: 1 }] }, { name: 'a', apis: [{ name: 'api-a', api: 2 }] });
  // Ended before 'b' is defined, which is why `names` holds only 'a' though both services are
  // registered.
  stop();
  define(new ServiceBase('b'));
  expect(getServices().map(({ name }) => name)).toEqual(['a', 'b']);
  expect(names).toEqual(['a']);
  expect(getVarnApi('api-a')).toBe(1);
});

it('publishes apis again when what they are made from changes', () => {
  const manager = observable.box<string | undefined>(undefined);
  define({
    name: 'a',
    // A getter, so that the `autorun` in `defineService` reads the box itself and runs again when
    // it changes.
    get apis() {
      return [{ name: 'manager', api: manager.get() }];
    },
  });
  runInAction(() => manager.set('made later'));
  expect(getVarnApi('manager')).toBe('made later');
});

it('starts services one after the other, those defined meanwhile too, and goes on when one fails', async () => {
  const steps: string[] = [];
  define(
    {
      name: 'slow',
      init: async file => {
        // The wait would let 'last' get in first if services were started side by side.
        await new Promise(resolve => setTimeout(resolve, 5));
        steps.push(`slow ${file}`);
        // Joins the live list during the walk, behind 'last', and is therefore started after it.
        define({ name: 'late', init: () => steps.push('late') });
      },
      initForProject: () => steps.push('project'),
    },
    { name: 'broken', init: failing, initForProject: failing, onEvent: failing },
    { name: 'last', init: () => steps.push('last'), onEvent: event => steps.push(`event ${event}`) },
  );
  await initializeServices('/a.vtxproj');
  await initializeServicesForProject({} as FullProject);
  notifyServices(ServiceEvents.kActiveChartViewClosed);
  expect(steps).toEqual(['slow /a.vtxproj', 'last', 'late', 'project', 'event 3']);
  const { notifications } = getNotificationsStore();
  // One for each failing call of 'broken': `init`, `initForProject` and `onEvent`.
  expect(notifications.map(({ options }) => options.title)).toEqual(
    Array(3).fill("The 'broken' feature is not working"),
  );
});

it('offers a file until one service takes it', async () => {
  expect(await tryHandleFileWithService('/a')).toBe(false);
  const second = vi.fn(() => true);
  define(
    { name: 'without' },
    { name: 'broken', tryHandleFile: failing },
    { name: 'first', tryHandleFile: async file => (file === '/a' ? true : undefined) },
    { name: 'second', tryHandleFile: second },
  );
  expect(await tryHandleFileWithService('/a')).toBe(true);
  expect(second).not.toHaveBeenCalled();
  // For '/b' the service 'first' resolves to undefined, so the walk goes on to 'second'. The
  // failure of 'broken' counts as not taken in both calls.
  expect(await tryHandleFileWithService('/b')).toBe(true);
});

it('gathers what services offer, in their order', () => {
  const exporter = { extension: 'txt', exportType: FileExportType.recording };
  const row = { label: 'Row', ariaLabel: 'Row', enabled: true };
  define(
    { name: 'a', getContextMenuItems: () => undefined },
    { name: 'b', fileExporters: [exporter] },
    { name: 'c', getContextMenuItems: () => [row] },
  );
  // Services without `fileExporters` add nothing, not even an empty entry.
  expect(allServiceFileExporters()).toEqual([exporter]);
  expect(allServiceContextMenus({})).toEqual([[], [row]]);
});
