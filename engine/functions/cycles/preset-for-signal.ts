/** What the names of signals say of their cycles, in words of their own. */
const kWords: readonly [words: RegExp, preset: string][] = [
  [/\b(ECG|EKG|electrocardiogram)/i, 'Heart - ECG'],
  [/\b(pulse|PPG|pleth)/i, 'Heart - Pulse'],
  [/\b(arterial|blood pressure|A?BP\b)/i, 'Heart - Arterial pressure'],
  [/\b(respiration|respiratory|breath)/i, 'Breathing - Respiration'],
];

/** The preset by which cycles are found best in the signal of this name. Nothing when the name does not tell. */
export const presetForSignal = (name: string): string | undefined => kWords.find(([words]) => words.test(name))?.[1];
