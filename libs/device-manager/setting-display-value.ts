import { samplesPerSecDisplayValue } from 'libs/components/sampling-rate';

/** Nothing for numbers whose meaning only the setting's options tell. */
export function settingDisplayValue(settingType: string, value: unknown): string | undefined {
  if (typeof value === 'string') return value;
  if (typeof value === 'boolean') return String(value);
  return settingType === 'samplesPerSec' && typeof value === 'number' ? samplesPerSecDisplayValue(value) : undefined;
}
