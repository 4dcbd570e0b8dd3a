import type { SettingOption, SettingRecord } from 'engine/devices/settings-tree';
import { DeviceSettingControlType } from 'engine/protocol/enums';
import { floatEqual } from 'libs/components/sampling-rate';
import { kCommonTxtFalse, kCommonTxtTrue } from 'libs/localisation/common-text-constants';

/** The value of a device's setting as the user reads it. */
export function displayValueFromSetting({ display, options, value, controlType }: SettingRecord): string {
  const text = display ?? findOptionByValue(options, value)?.display;
  if (text !== undefined) return text;
  if (controlType !== DeviceSettingControlType.kControlTypeCheckBox) return String(value);
  return value === true ? kCommonTxtTrue : kCommonTxtFalse;
}

/** Rates are worked out from durations, and so are never quite equal. */
export const findOptionByValue = <Option extends Pick<SettingOption, 'value'>>(
  options: readonly Option[] | undefined,
  value: unknown,
): Option | undefined =>
  options?.find(option => option.value === value || (typeof value === 'number' && floatEqual(option.value, value)));
