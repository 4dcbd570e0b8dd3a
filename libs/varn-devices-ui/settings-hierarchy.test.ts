/*
 * Checks how settings are found and named in a device's tree, how their values read, and how
 * switches translate to numbers. The trees are plain objects made by one small factory, so no
 * engine or device is needed. The path tests go through nested groups and arrays, and the switch
 * table runs each key in both directions.
 */
import { DeviceSettingControlType } from 'engine/protocol/enums';
import { expect, test, vi } from 'vitest';
import {
  displayValueFromSetting,
  elementsOfSettingsPath,
  findOptionByValue,
  pathOfSetting,
  settingRelPath,
  settingsUIItemsAt,
} from './settings-hierarchy';
import { convertToggleValueToDisplayString, describeQuellanToggleElement } from './toggle-encodings';

const setting = (settingName: string, more = {}) => ({
  settingName,
  controlType: DeviceSettingControlType.kControlTypeList,
  value: 1,
  ...more,
});

test('a setting is found anywhere in the tree, also when its record was made anew', () => {
  const range = setting('Range');
  const tree = { name: 'Unit', '': 0, none: null, streams: [{ a: setting('Rate') }, { group: { range } }] };
  expect(elementsOfSettingsPath(tree, range)).toEqual(['streams', '1', 'group', 'range']);
  // The copy is another object with another value, so the search by identity fails and the one by
  // name, control type and id finds it. The value is not compared.
  expect(pathOfSetting(tree, { ...range, value: 5 })).toBe('.streams.1.group.range');
  expect(pathOfSetting(tree, setting('Filter'))).toBeUndefined();
  expect(settingRelPath('inputSettings.range')).toBe('.inputSettings.range');

  const warn = vi.spyOn(console, 'warn').mockReturnValue();
  // The null entry is dropped, and the `streams` array yields no item but a warning, which is the
  // single call expected below.
  expect(settingsUIItemsAt({ ...tree, range, group: { range } }, '.x')).toEqual([
    { type: 'display', name: 'name', value: 'Unit' },
    { type: 'setting', setting: range, path: '.x.range' },
    { type: 'group', name: 'group', children: { range }, path: '.x.group' },
  ]);
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('values read as their options say', () => {
  const options = [{ value: 0.1, display: '100 mV' }];
  expect(displayValueFromSetting(setting('Range', { value: 0.1, options }))).toBe('100 mV');
  // The sum is not strictly equal to 0.1; the tolerant comparison of numbers still finds the
  // option.
  expect(findOptionByValue(options, 0.1 + 1e-12)).toBe(options[0]);
  const controlType = DeviceSettingControlType.kControlTypeCheckBox;
  expect([true, false].map(value => displayValueFromSetting(setting('On', { controlType, value })))).toEqual([
    'True',
    'False',
  ]);
});

// Off is not always 0, nor on always 1: `DefaultUnits` is on at 0, and `Invert` is off at 2.
test.each([
  ['Alarm', 1, 0],
  ['AntiAlias', 2, 0],
  ['DefaultUnits', 0, 1],
  ['Δ CO2', 1, 0],
  ['Invert', 1, 2],
])('the switch %s is on at %d and off at %d', (key, on, off) => {
  const { checkedToValue, valueToChecked } = describeQuellanToggleElement(key, setting(key));
  expect([true, false].map(checked => checkedToValue?.(checked))).toEqual([on, off]);
  expect([on, off].map(value => valueToChecked?.(value))).toEqual([true, false]);
  expect([on, off].map(value => convertToggleValueToDisplayString(key, value))).toEqual(['on', 'off']);
});
