/** How cycles are found in one kind of signal. Projects hold the names: never change one. */
export interface CyclePreset {
  name: string;
  /** What the detection value means: a threshold in the signal's unit, or a peak height in standard deviations. */
  search: 'rise' | 'peak after rise' | 'height' | 'deviations';
  /** Peaks are sought in the strength of the signal, not in the signal itself. */
  strength?: StrengthSeconds;
  /** Means over these seconds are taken, and taken away, before peaks are sought. */
  shortSeconds: number;
  longSeconds: number;
  /** What is below zero after that counts as zero. */
  isUpperPart: boolean;
  /** Seconds over which the deviation is measured, and how many must be there for the first time. */
  deviationSeconds: number;
  firstSeconds: number;
  /** Of these seconds the loudest ones, which may hold an artefact, are left out: this part of them. */
  loudestPart: number;
  leastDistance: number;
  /** What follows a beat within these seconds and is much less steep is its T wave. */
  tWaveWithin: number;
  /** The detection value of a new calculation, and what "auto" means. */
  value: number;
}

/** How far the means over two lengths of time differ, and over how long this is taken together. */
export interface StrengthSeconds {
  fine: number;
  coarse: number;
  together: number;
}

const kGeneral = {
  shortSeconds: 0,
  longSeconds: 0,
  isUpperPart: false,
  deviationSeconds: 10,
  firstSeconds: 10,
  loudestPart: 0,
  leastDistance: 0,
  tWaveWithin: 0,
};
const kSmallAnimal = { deviationSeconds: 2, firstSeconds: 2, leastDistance: 0.05 };

export const kCyclePresets: readonly CyclePreset[] = [
  { ...kGeneral, name: 'General - Peaks', search: 'deviations', value: 1.5 },
  { ...kGeneral, name: 'General - Simple threshold', search: 'rise', value: 0 },
  { ...kGeneral, name: 'General - Peak after threshold', search: 'peak after rise', value: 0 },
  { ...kGeneral, name: 'General - Height', search: 'height', value: 0 },
  {
    ...kGeneral,
    name: 'Heart - ECG',
    search: 'deviations',
    strength: { fine: 0.02, coarse: 0.12, together: 0.1 },
    longSeconds: 0.8,
    isUpperPart: true,
    firstSeconds: 5,
    loudestPart: 1 / 5,
    leastDistance: 0.2,
    tWaveWithin: 0.36,
    value: 1.3,
  },
  {
    ...kGeneral,
    ...kSmallAnimal,
    name: 'Heart - ECG (small animal)',
    search: 'deviations',
    strength: { fine: 0.003, coarse: 0.02, together: 0.015 },
    longSeconds: 0.12,
    isUpperPart: true,
    value: 1.3,
  },
  {
    ...kGeneral,
    name: 'Heart - Arterial pressure',
    search: 'deviations',
    shortSeconds: 0.04,
    longSeconds: 1.5,
    deviationSeconds: 5,
    firstSeconds: 5,
    leastDistance: 0.25,
    value: 1.5,
  },
  {
    ...kGeneral,
    ...kSmallAnimal,
    name: 'Heart - Arterial pressure (small animal)',
    search: 'deviations',
    shortSeconds: 0.008,
    longSeconds: 0.25,
    value: 1.5,
  },
  {
    ...kGeneral,
    name: 'Heart - Pulse',
    search: 'deviations',
    shortSeconds: 0.08,
    longSeconds: 0.7,
    isUpperPart: true,
    firstSeconds: 5,
    loudestPart: 1 / 5,
    leastDistance: 0.25,
    value: 1.4,
  },
  {
    ...kGeneral,
    name: 'Breathing - Respiration',
    search: 'deviations',
    shortSeconds: 0.3,
    longSeconds: 10,
    deviationSeconds: 20,
    firstSeconds: 20,
    leastDistance: 0.4,
    value: 1,
  },
];

export const kDefaultCyclePreset = kCyclePresets[0];

/** A name from a newer version works as the default one. */
export function findCyclePreset(name: string): CyclePreset {
  return kCyclePresets.find(preset => preset.name === name) ?? kDefaultCyclePreset;
}
