/** Words that say where or how a signal was recorded, and not what it is. */
const kNeutralWords =
  /^(lead|limb|i{1,3}|av[lrf]|v|chest|finger|ear|belt|left|right|human|ch|channel|input|signal|raw|filtered)$/;

const kNames: readonly [name: RegExp, preset: string][] = [
  [/^(ecg|ekg|electrocardiogram)$/, 'Heart - ECG'],
  [/^(pulse|pulse transducer|ppg|pleth|photoplethysmogram)$/, 'Heart - Pulse'],
  [/^(a?bp|(arterial |blood ){1,2}pressure)$/, 'Heart - Arterial pressure'],
  [/^(respiration|respiratory|breathing)$/, 'Breathing - Respiration'],
];

/**
 * The preset by which cycles are found best in the signal of this name. Nothing when a word in it is unknown: "ECG rate",
 * "Stimulus pulse" and "Mouse ECG" need others, and a wrong preset misses cycles that the general one finds.
 */
export function presetForSignal(name: string): string | undefined {
  const words = name.toLowerCase().match(/\p{L}+/gu) ?? [];
  const kind = words.filter(word => !kNeutralWords.test(word)).join(' ');
  return kNames.find(([known]) => known.test(kind))?.[1];
}
