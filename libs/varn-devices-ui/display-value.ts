import type { SettingRecord } from 'engine/devices/settings-tree';
import { DeviceSettingControlType } from 'engine/protocol/enums';
import { kCommonTxtFalse, kCommonTxtTrue } from 'libs/localisation/common-text-constants';

/** The value of a device's setting as the user reads it. */
export function displayValueFromSetting({ display, options, value, controlType }: SettingRecord): string {
  const text = display ?? options?.find(option => option.value === value)?.display;
  if (text !== undefined) return text;
  if (controlType !== DeviceSettingControlType.kControlTypeCheckBox) return String(value);
  return value === true ? kCommonTxtTrue : kCommonTxtFalse;
}
