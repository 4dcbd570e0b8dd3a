/** For those who develop devices: which classes of devices are looked for, and which test devices are there. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { type MenuItemTemplate, ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { allFakeTestDevices } from 'libs/varn-devices/devices-interfaces';
import { fakeDeviceDisabled } from 'libs/varn-devices/fake-device-preferences';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { includeEnabledDeviceClasses, makeDevicesMenu } from './fake-devices-menu';

export class ServiceImpl extends ServiceBase {
  /** The menu, which also tells the engine, may come after the only search. */
  init(): void {
    fakeDeviceDisabled(allFakeTestDevices[0]?.id ?? '');
  }

  onEvent(event: ServiceEvents, project?: FullProject): void {
    if (event === ServiceEvents.kProjectHasChanged && project) includeEnabledDeviceClasses();
  }

  getMenu(project?: FullProject): MenuItemTemplate[] {
    if (!project) return [];
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [{ label: 'Devices', submenu: makeDevicesMenu() }],
      },
    ];
  }
}

defineService(new ServiceImpl('Fake device testing support'));
