import { kNotedSettings } from 'engine/devices/input-settings';
import type { SignalSettings } from 'engine/protocol/records';

const kLabels: [keyof SignalSettings, string][] = [
  ['device', 'Device'],
  ['deviceSerial', 'Serial number'],
  ['deviceInput', 'Input'],
  ['inputHardware', 'Input hardware'],
  ['range', 'Range'],
  ...kNotedSettings.map(({ name, label }): [keyof SignalSettings, string] => [name, label]),
];

const kEntities: Record<string, string> = { '&': '&amp;', '<': '&lt;', '>': '&gt;', '"': '&quot;', "'": '&apos;' };

/** An element for each setting that the input has. */
export function settingsToXml(settings: SignalSettings): string {
  const { samplesPerSec } = settings;
  const rate = samplesPerSec >= 1000 ? `${samplesPerSec / 1000} k/s` : `${samplesPerSec} /s`;
  const elements = [`<samplingRate>${rate}</samplingRate>`];
  for (const [name] of kLabels) {
    const value = settings[name];
    if (value !== undefined) elements.push(`<${name}>${escapeXml(String(value))}</${name}>`);
  }
  return `<signalSettings>${elements.join('')}</signalSettings>`;
}

export function settingsToText(settings: SignalSettings): string {
  const lines = [rateText(settings.samplesPerSec)];
  for (const [name, label] of kLabels) {
    const value = settings[name];
    if (value !== undefined) lines.push(`${label} = ${value}`);
  }
  return lines.join('\n');
}

/** "Rate = 100 /s", whole thousands as "2 k/s", whole seconds below 1 Hz as "10 s/sample". */
export function rateText(samplesPerSec: number): string {
  const period = Number((1 / samplesPerSec).toPrecision(12));
  if (samplesPerSec < 1 && Number.isInteger(period)) return `Rate = ${period} s/sample`;
  if (samplesPerSec > 0 && samplesPerSec % 1000 === 0) return `Rate = ${samplesPerSec / 1000} k/s`;
  return `Rate = ${samplesPerSec} /s`;
}

function escapeXml(text: string): string {
  return text.replace(/[&<>"']/g, character => kEntities[character] ?? character);
}
