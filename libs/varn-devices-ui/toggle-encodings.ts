/**
 * How switches of a recording unit are written as numbers. Each family of settings has its own way, which hardware and stored
 * recordings share.
 */
import { isSwitchedOn, switchValues } from 'engine/devices/input-settings';
import type { SettingRecord } from 'engine/devices/settings-tree';
import type { DeviceUISettingElement } from './device-ui-elements';

interface ToggleEncoding {
  checkedToValue(checked: boolean): number;
  valueToChecked(value: SettingRecord['value']): boolean;
}

function encodingOf(settingKey: string): ToggleEncoding {
  const { on, off } = switchValues(settingKey);
  return { checkedToValue: checked => (checked ? on : off), valueToChecked: value => Number(value) === on };
}

/** Of all switches that do not say otherwise. */
export const { checkedToValue: quellanCheckedToValue, valueToChecked: quellanValueToChecked } = encodingOf('');

/** A check box for the setting that stands under the key. */
export const describeQuellanToggleElement = (
  settingKey: string,
  setting: SettingRecord,
  disabled?: boolean,
  info?: string,
): DeviceUISettingElement => ({
  type: 'setting',
  controlType: 'toggle',
  setting,
  ...encodingOf(settingKey),
  ...(disabled !== undefined && { disabled }),
  ...(info !== undefined && { info }),
});

/** For summaries of changes: what the switch showed. */
export const convertToggleValueToDisplayString = (settingKey: string, value: number): 'on' | 'off' =>
  isSwitchedOn(settingKey, value) ? 'on' : 'off';
