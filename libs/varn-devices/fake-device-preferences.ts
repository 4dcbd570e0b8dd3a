/**
 * Which classes of devices are looked for, and which of the engine's test devices are there: choices of those who develop
 * devices. Lists of pairs are maps as the preferences file holds them.
 */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { setMockSerialPortsEnabled } from 'libs/zorbel';
import { getDevices } from './devices';
import { allFakeTestDevices } from './devices-interfaces';

const kAllowDeviceWhitelisting = 'allow-device-whitelisting';
const kFakeDeviceInfosPrefsKey = 'device-turned-off';
const kDisabledDeviceClassesPrefsKey = 'disabled-device-classes-turned-off';

const read = (key: string): Map<string, boolean> | undefined => {
  const pairs = getUserPreferencesStore().getUserPreference(key);
  return pairs === undefined ? undefined : new Map(pairs as [string, boolean][]);
};
const write = (key: string, name: string, isOff: boolean): void =>
  getUserPreferencesStore().setUserPreference(key, [...(read(key) ?? new Map()).set(name, isOff)]);

/** Whether searches are restricted to the classes that are included in them. */
export const allowDeviceWhitelisting = (): boolean =>
  getUserPreferencesStore().getUserPreference(kAllowDeviceWhitelisting) === true;

export const setAllowDeviceWhitelisting = (isAllowed: boolean): void =>
  getUserPreferencesStore().setUserPreference(kAllowDeviceWhitelisting, isAllowed);

/** Also tells the engine which test devices are there, as soon as any was ever turned off. */
export function fakeDeviceDisabled(id: string): boolean {
  const turnedOff = read(kFakeDeviceInfosPrefsKey);
  if (!turnedOff) return false;
  setMockSerialPortsEnabled(allFakeTestDevices.map(device => !turnedOff.get(device.id)));
  return turnedOff.get(id) === true;
}
export const setFakeDeviceDisabled = (id: string, isOff: boolean): void => write(kFakeDeviceInfosPrefsKey, id, isOff);

export const deviceClassDisabled = (name: string): boolean => read(kDisabledDeviceClassesPrefsKey)?.get(name) === true;

export const namesOfDisabledDeviceClasses = (): string[] =>
  [...(read(kDisabledDeviceClassesPrefsKey) ?? [])].filter(([, isOff]) => isOff).map(([name]) => name);

/** Holds for the next search. */
export function updateDeviceClassDisabled(name: string, isOff: boolean): void {
  write(kDisabledDeviceClassesPrefsKey, name, isOff);
  getDevices().setDeviceClassIncludedInSearches(name, !isOff);
}
