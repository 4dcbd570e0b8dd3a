import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getDevices } from 'libs/varn-devices/devices';
import { namesOfDisabledDeviceClasses } from 'libs/varn-devices/fake-device-preferences';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { includeEnabledDeviceClasses, makeDevicesMenu } from './fake-devices-menu';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  setHost(createNodeHost({ folder: engine.folder }));
});
afterEach(async () => {
  getUserPreferencesStore().rxUserPreferences({});
  await engine.stop();
});

const findItem = (
  label: string,
  items: readonly MenuItemTemplate[] = makeDevicesMenu(),
): MenuItemTemplate | undefined =>
  items.flatMap(item => (item.label === label ? item : (findItem(label, item.submenu ?? []) ?? [])))[0];
const preference = (key: string) => getUserPreferencesStore().getUserPreference(key);

test('classes of devices are switched off for the next search, once searches are restricted', () => {
  expect(findItem('QuellanClass')).toBeUndefined();
  findItem('Discover only whitelisted devices')?.click?.();
  expect(findItem('QuellanClass')?.checked).toBe(true);
  findItem('QuellanClass')?.click?.();
  expect([findItem('QuellanClass')?.checked, namesOfDisabledDeviceClasses()]).toEqual([false, ['QuellanClass']]);
  includeEnabledDeviceClasses();
  expect(getDevices().deviceClassNamesWhitelist).not.toContain('QuellanClass');
  findItem('QuellanClass')?.click?.();
  expect(namesOfDisabledDeviceClasses()).toEqual([]);
  expect(preference('disabled-device-classes-turned-off')).toEqual([['QuellanClass', false]]);
});

test('test devices are switched off one by one', () => {
  expect(findItem('Test Orvelle')?.checked).toBe(true);
  findItem('Test Orvelle')?.click?.();
  expect(preference('device-turned-off')).toEqual([['TestDeviceName', true]]);
  expect([findItem('Test Orvelle')?.checked, findItem('Test NIBP')?.checked]).toEqual([false, true]);
});
