/** The tree of a device's settings: how it is walked, and how places in it are named. */
import { isSetting, type SettingRecord } from 'engine/devices/settings-tree';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { assert } from 'libs/utility/assert';
import { displayValueFromSetting, findOptionByValue } from './display-value';

export { displayValueFromSetting, findOptionByValue };

export type DeviceSettingsHierarchy = Readonly<Record<string, unknown>>;

const isRecord = (value: unknown): value is DeviceSettingsHierarchy => typeof value === 'object' && value !== null;

export const isDeviceSetting = (value: unknown): value is SettingRecord => isSetting(value);

/** A group of settings. */
export const isDeviceSettingsHierarchy = (value: unknown): value is DeviceSettingsHierarchy =>
  isRecord(value) && !('length' in value) && !isDeviceSetting(value);

export const isArrayOfDeviceSettingsHierarchy = (value: unknown): value is readonly DeviceSettingsHierarchy[] =>
  isRecord(value) && 'length' in value;

// Paths

export function settingAbsPath(path: string): string {
  assert(path.startsWith('.deviceClasses'), `Absolute setting path expected. Got: '${path}'`, { nonFatal: true });
  return path;
}

/** Of a device or an input, to be appended to its own path. */
export function settingRelPath(path: string): string {
  const isRelative = path !== '' && !path.startsWith('.') && !path.startsWith('deviceClasses');
  assert(isRelative, `Relative setting path expected. Got: '${path}'`, { nonFatal: true });
  return `.${path}`;
}

/** Records are made anew with every fetch of the settings. Names differ among the settings of one input. */
export const deviceSettingEquals = (a: SettingRecord, b: SettingRecord): boolean =>
  a.settingName === b.settingName && a.controlType === b.controlType && a.kvSettingId === b.kvSettingId;

function findPath(
  settings: DeviceSettingsHierarchy,
  isSought: (setting: SettingRecord) => boolean,
  path: readonly string[],
): string[] | undefined {
  for (const [key, value] of Object.entries(settings)) {
    const here = [...path, key];
    if (isDeviceSetting(value)) {
      if (isSought(value)) return here;
    } else if (isRecord(value)) {
      const found = findPath(value, isSought, here);
      if (found) return found;
    }
  }
  return undefined;
}

/** The keys that lead to the setting. The very record is preferred to one like it. */
export const elementsOfSettingsPath = (
  settings: DeviceSettingsHierarchy,
  setting: SettingRecord,
  path: readonly string[] = [],
): string[] | undefined =>
  findPath(settings, other => other === setting, path) ??
  findPath(settings, other => deviceSettingEquals(other, setting), path);

export function pathOfSetting(settings: DeviceSettingsHierarchy, setting: SettingRecord): string | undefined {
  const keys = elementsOfSettingsPath(settings, setting);
  return keys && settingRelPath(keys.join('.'));
}

export const deviceStreamSettingsToHierarchy = (settings: object): DeviceSettingsHierarchy =>
  settings as DeviceSettingsHierarchy;

// One level of the tree

export type SettingsUIItem =
  | { type: 'setting'; setting: SettingRecord; path: string }
  | { type: 'group'; name: string; children: DeviceSettingsHierarchy; path: string }
  | { type: 'display'; name: string; value: unknown };

export function settingsUIItemsAt(settings: DeviceSettingsHierarchy, path: string): SettingsUIItem[] {
  return Object.entries(settings).flatMap(([name, value]): SettingsUIItem[] => {
    const ownPath = `${path}.${name}`;
    if (name === '' || value === undefined || value === null) return [];
    if (isDeviceSetting(value)) return [{ type: 'setting', setting: value, path: ownPath }];
    if (isDeviceSettingsHierarchy(value)) return [{ type: 'group', name, children: value, path: ownPath }];
    if (isArrayOfDeviceSettingsHierarchy(value)) {
      console.warn('unimplemented case in settings hierarchy processing for UI', name, value);
      return [];
    }
    return [{ type: 'display', name, value }];
  });
}

/** False without a device, and for an input that no signal comes from. */
export function streamSamplingEnabled(deviceManager: DeviceManager | undefined, recordedSignalIndex: number): boolean {
  const dataset = deviceManager?.dataset.unwrapOrUndefined();
  const signal = dataset?.signals.ofInput(recordedSignalIndex);
  return signal !== undefined && dataset?.signalWillSample(signal.id) === true;
}
