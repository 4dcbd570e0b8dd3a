import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getDevices } from 'libs/varn-devices/devices';
import {
  allFakeTestDevices,
  allSupportedQelDeviceClassNames,
  type FakeTestDevice,
} from 'libs/varn-devices/devices-interfaces';
import {
  allowDeviceWhitelisting,
  deviceClassDisabled,
  fakeDeviceDisabled,
  setAllowDeviceWhitelisting,
  setFakeDeviceDisabled,
  updateDeviceClassDisabled,
} from 'libs/varn-devices/fake-device-preferences';

export function includeEnabledDeviceClasses(): void {
  for (const name of allSupportedQelDeviceClassNames) {
    getDevices().setDeviceClassIncludedInSearches(name, !deviceClassDisabled(name));
  }
}

const menuForFakeDeviceClass = (name: string): MenuItemTemplate => ({
  label: name,
  type: 'checkbox',
  checked: !deviceClassDisabled(name),
  click: () => updateDeviceClassDisabled(name, !deviceClassDisabled(name)),
});

const menuForFakeDeviceClasses = (): MenuItemTemplate[] =>
  allowDeviceWhitelisting()
    ? allSupportedQelDeviceClassNames.map(menuForFakeDeviceClass)
    : [
        {
          label: "Enabling/disabling individual device types disabled. Select 'Discover only whitelisted devices'",
          enabled: false,
        },
      ];

const menuForFakeDevice = ({ id, name }: FakeTestDevice): MenuItemTemplate => ({
  label: name,
  type: 'checkbox',
  checked: !fakeDeviceDisabled(id),
  click: () => setFakeDeviceDisabled(id, !fakeDeviceDisabled(id)),
});

export const makeDevicesMenu = (): MenuItemTemplate[] => [
  { type: 'separator' },
  {
    label: 'Discover only whitelisted devices',
    type: 'checkbox',
    checked: allowDeviceWhitelisting(),
    click: () => setAllowDeviceWhitelisting(!allowDeviceWhitelisting()),
  },
  { type: 'separator' },
  { label: 'Enabled Device Classes', submenu: menuForFakeDeviceClasses() },
  { type: 'separator' },
  { label: 'Connected Open Devices', submenu: allFakeTestDevices.map(menuForFakeDevice) },
];
