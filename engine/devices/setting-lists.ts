/** Makers of setting records and the option lists that many inputs share. */
import { DeviceSettingControlType } from '../protocol/enums';
import type { SettingOption, SettingRecord } from './settings-tree';

/**
 * The options are copied, so records made from one shared list can be changed separately. `more`
 * comes last and overrides whatever was set before it.
 */
export function list(
  settingName: string,
  value: number,
  options: SettingOption[],
  more?: Partial<SettingRecord>,
): SettingRecord {
  // Found by exact equality. A value that is not among the options is kept, but the record then
  // has no `display` key at all.
  const display = options.find(option => option.value === value)?.display;
  return {
    settingName,
    controlType: DeviceSettingControlType.kControlTypeList,
    value,
    ...(display === undefined ? {} : { display }),
    options: options.map(option => ({ ...option })),
    ...more,
  };
}

/**
 * The value is stored as given, number or boolean; which number means on depends on the setting,
 * see `switchValues`.
 */
export function toggle(settingName: string, value: number | boolean, more?: Partial<SettingRecord>): SettingRecord {
  return { settingName, controlType: DeviceSettingControlType.kControlTypeCheckBox, value, ...more };
}

/**
 * A button has no state of its own, so its value is 0 unless `more` says otherwise.
 */
export function button(settingName: string, kvSettingId: number, more?: Partial<SettingRecord>): SettingRecord {
  return { settingName, controlType: DeviceSettingControlType.kControlTypeButton, value: 0, kvSettingId, ...more };
}

/** 1000 and "Hz" give "1 kHz", 0.005 and "V" give "5 mV". */
function quantityText(value: number, unit: string): string {
  // Zero is below every step and would otherwise come out with the prefix "n".
  if (value === 0) return `0 ${unit}`;
  const steps: [number, string][] = [
    [1e3, 'k'],
    [1, ''],
    [1e-3, 'm'],
    [1e-6, 'µ'],
  ];
  // The tiny surplus keeps a value that rounding left just under a step on that step:
  // 0.0009999999999 V counts as 0.001 and reads "1 mV", not "1000 µV".
  const size = Math.abs(value) * (1 + 1e-9);
  const [factor, prefix] = steps.find(([least]) => size >= least) ?? [1e-9, 'n'];
  // Nine digits cut off the rounding noise of the division, and `Number` drops the trailing zeros.
  // The sign survives, because `size` served only to choose the step.
  return `${Number((value / factor).toPrecision(9))} ${prefix}${unit}`;
}

export function quantities(unit: string, values: readonly number[]): SettingOption[] {
  return values.map(value => ({ value, display: quantityText(value, unit) }));
}

const kRates = [1, 10, 100, 200, 400, 1000, 2000, 4000, 10_000, 20_000, 40_000, 100_000];
export const kRateOptions = kRates.map(value => ({ value, display: rateText(value) }));
/** For signals that change over minutes. */
export const kSlowRateOptions = [0.1, 0.5, ...kRates].map(value => ({ value, display: rateText(value) }));

/**
 * Slow rates stay in hertz: 0.5 gives "0.5 Hz", where `quantityText` would give "500 mHz".
 */
function rateText(value: number): string {
  return value < 1 ? `${value} Hz` : quantityText(value, 'Hz');
}

export const kAmplifierRanges = quantities('V', [10, 5, 2, 1, 0.5, 0.2, 0.1, 0.05, 0.02, 0.01]);
export const kFrontEndRanges = quantities('V', [0.1, 0.05, 0.02, 0.01, 0.005, 0.002, 0.001, 0.0005, 0.0002, 0.0001]);

/**
 * Put in by hand, since `quantities` would show zero as "0 Hz".
 */
const kOff = { value: 0, display: 'Off' };
export const kAmplifierLowPass = [kOff, ...quantities('Hz', [1000, 200, 100, 50, 10])];
/**
 * Has no entry for off, so `list` finds no display for a value of 0 here.
 */
export const kFrontEndLowPass = quantities('Hz', [5000, 2000, 1000, 500, 200, 100, 50]);
export const kPodLowPass = [kOff, ...quantities('Hz', [10, 1])];
/** The panel offers "Zero" for direct current and neither "Zero" nor "DC restore" for the highest choice. */
export const kHighPass: SettingOption[] = [
  { value: 0, display: 'DC', metadata: 'EnableZero' },
  { value: 0.5, display: '0.5 Hz' },
  { value: 1, display: '1 Hz' },
  { value: 10, display: '10 Hz', metadata: 'DisableDCControls' },
];
