/**
 * How switches of a recording unit are written as numbers. Each family of settings has its own way, which hardware and stored
 * recordings share.
 */
import type { SettingRecord } from 'engine/devices/settings-tree';
import type { DeviceUISettingElement } from './device-ui-elements';

interface ToggleEncoding {
  checkedToValue(checked: boolean): number;
  valueToChecked(value: SettingRecord['value']): boolean;
}

const encoding = (on: number, off: number): ToggleEncoding => ({
  checkedToValue: checked => (checked ? on : off),
  valueToChecked: value => Number(value) === on,
});

const kQuellan = encoding(1, 2);
const kPod = encoding(1, 0);
const kAntiAlias = encoding(2, 0);
/** On stands for the units of the pod, off for those of the user. */
const kDefaultUnits = encoding(0, 1);

const kEncodings: Readonly<Record<string, ToggleEncoding>> = {
  Alarm: kPod,
  Offset: kPod,
  'x10 Gain': kPod,
  'Δ Temp': kPod,
  'Δ Oxygen': kPod,
  'Δ CO2': kPod,
  AntiAlias: kAntiAlias,
  kSetAntiAlias: kAntiAlias,
  DefaultUnits: kDefaultUnits,
};

export const { checkedToValue: quellanCheckedToValue, valueToChecked: quellanValueToChecked } = kQuellan;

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
  ...(kEncodings[settingKey] ?? kQuellan),
  ...(disabled !== undefined && { disabled }),
  ...(info !== undefined && { info }),
});

/** For summaries of changes: what the switch showed. */
export const convertToggleValueToDisplayString = (settingKey: string, value: number): 'on' | 'off' =>
  (kEncodings[settingKey] ?? kQuellan).valueToChecked(value) ? 'on' : 'off';
