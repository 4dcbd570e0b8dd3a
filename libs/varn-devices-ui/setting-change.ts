/*
 * Describes a change of one device setting in words: what value it replaces, and how the old and
 * the new value read. The setting is looked up by its path, and a path that leads nowhere throws.
 * Nothing is written here, and the original is read from the record, so the description must be
 * made before the change is applied.
 */
import { atPath, inputKindAt, type SettingRecord } from 'engine/devices/settings-tree';
import { DeviceSettingControlType } from 'engine/protocol/enums';
import { displayValueFromSetting } from './display-value';
import { convertToggleValueToDisplayString } from './toggle-encodings';

export type SettingValue = SettingRecord['value'] | string;

export interface SettingChange {
  settingName: string;
  original: SettingValue;
  originalDisplay: string;
  newDisplay: string;
  isToggle: boolean;
  /** Absent for settings that every input has. */
  inputKind: string | undefined;
}

/**
 * ".streams.0.enabled" gives "enabled"; a path without a dot is returned whole.
 */
export const keyOfPath = (settingPath: string): string => settingPath.slice(settingPath.lastIndexOf('.') + 1);

/** What a change of the setting at a path replaces, and how both values read. */
export function describeChange(
  settings: object | undefined,
  settingPath: string,
  newValue: unknown,
  newDisplay?: string,
): SettingChange {
  const setting = settings && (atPath(settings, settingPath) as SettingRecord | undefined);
  if (!setting) throw new Error(`The device has no setting at ${settingPath}`);
  // Strict equality: a rate that is off by rounding finds no option and takes the caller's text.
  const option = setting.options?.find(({ value }) => value === newValue);
  const isToggle = setting.controlType === DeviceSettingControlType.kControlTypeCheckBox;
  const ownDisplay = () =>
    isToggle ? convertToggleValueToDisplayString(keyOfPath(settingPath), Number(newValue)) : String(newValue);
  return {
    settingName: setting.settingName,
    original: setting.value,
    originalDisplay: displayValueFromSetting(setting),
    newDisplay: option?.display ?? newDisplay ?? ownDisplay(),
    isToggle,
    inputKind: settings && inputKindAt(settings, settingPath),
  };
}
