/**
 * The settings of inputs that mean the same on every kind of hardware: which numbers a switch is written as, and under which
 * names and words a setting is noted with the data. To add one, give it a row here and put it on the inputs that have it
 * (`input-kinds.ts`); what it does to the signal stands in `signals/conditioning.ts`.
 * Which settings the panel of an input shows is listed in `services/quellan-ui`.
 */
import type { SignalSettings } from '../protocol/records';
import { type InputSettings, isSetting, type SettingRecord } from './settings-tree';

/** How a setting stands among those of a block. */
export interface NotedSetting {
  name: Exclude<keyof SignalSettings, 'samplesPerSec' | 'isInputNamed'>;
  /** In the settings as text. */
  label: string;
  /** In the chart. */
  title: string;
  form: 'hertz' | 'switch' | 'text';
}

interface InputSettingRow {
  /** Hardware has its own keys for some: an input has one of them. */
  keys: readonly string[];
  /** What a switch writes. */
  on?: number;
  off?: number;
  noted?: NotedSetting;
}

const hertz = (name: NotedSetting['name'], label: string, title: string): Pick<InputSettingRow, 'noted'> => ({
  noted: { name, label, title, form: 'hertz' },
});
const noted = (name: NotedSetting['name'], label: string, title = label): Pick<InputSettingRow, 'noted'> => ({
  noted: { name, label, title, form: 'switch' },
});

const kInputSettings: readonly InputSettingRow[] = [
  { keys: ['LPFilter'], ...hertz('lowPassFilter', 'Low-pass filter', 'Low Pass') },
  { keys: ['HPFilter', '&High Pass'], ...hertz('highPassFilter', 'High-pass filter', 'High Pass') },
  { keys: ['MainsFilter'], on: 1, off: 2, ...noted('mainsFilter', 'Mains filter', 'Mains Filter') },
  { keys: ['MainsNotch'], on: 1, off: 2, ...noted('mainsNotch', 'Mains notch', 'Mains Notch') },
  { keys: ['Invert'], on: 1, off: 2, ...noted('invert', 'Invert', 'Inverted') },
  { keys: ['AntiAlias', 'kSetAntiAlias'], on: 2, off: 0, ...noted('antiAlias', 'Anti-alias') },
  { keys: ['ACCoupled'], on: 1, off: 2, ...noted('acCoupled', 'AC coupled', 'AC Coupled') },
  { keys: ['Differential'], on: 2, off: 1, ...noted('differential', 'Differential') },
  { keys: ['x10 Gain'], on: 1, off: 0, ...noted('gain', 'x10 gain', 'x10 Gain') },
  // Stands among the zeros of an input.
  { keys: [], noted: { name: 'offset', label: 'Offset', title: 'Offset', form: 'text' } },
  { keys: ['Alarm', 'Offset', 'Δ Temp', 'Δ Oxygen', 'Δ CO2'], on: 1, off: 0 },
  // On stands for the units of the pod, off for those of the user.
  { keys: ['DefaultUnits'], on: 0, off: 1 },
];

export const kNotedSettings: readonly NotedSetting[] = kInputSettings.flatMap(({ noted }) => noted ?? []);

const kSwitches = new Map(
  kInputSettings.flatMap(({ keys, on, off }) =>
    on === undefined || off === undefined ? [] : keys.map(key => [key, { on, off }] as const),
  ),
);

/** The numbers of a switch. */
export const switchValues = (key: string): { on: number; off: number } => kSwitches.get(key) ?? { on: 1, off: 2 };

export const isSwitchedOn = (key: string, value: SettingRecord['value'] | undefined): boolean =>
  value !== undefined && Number(value) === switchValues(key).on;

/** The settings that the hardware has, as they are noted with a block: "100", "1 k", "on" or "off". */
export function notedSettings(settings: InputSettings): Partial<SignalSettings> {
  const texts: Partial<SignalSettings> = {};
  for (const { keys, noted } of kInputSettings) {
    for (const key of keys) {
      const setting = settings[key];
      if (!noted || !isSetting(setting) || setting.hwSupport === false) continue;
      const { value } = setting;
      texts[noted.name] = noted.form === 'hertz' ? hertzText(Number(value)) : isSwitchedOn(key, value) ? 'on' : 'off';
    }
  }
  return texts;
}

function hertzText(hertz: number): string {
  if (hertz === 0) return 'off';
  return hertz >= 1000 ? `${hertz / 1000} k` : String(hertz);
}
