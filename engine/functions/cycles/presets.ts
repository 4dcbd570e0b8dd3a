/** How cycles are found in one kind of signal. Projects hold the names: never change one. */
export interface CyclePreset {
  name: string;
  /** What the detection value means: a threshold in the signal's unit, or a peak height in standard deviations. */
  search: 'rise' | 'peak after rise' | 'height' | 'deviations';
  /** Means over these seconds are taken, and taken away, before peaks are sought. */
  shortSeconds: number;
  longSeconds: number;
  isSquared: boolean;
  /** Seconds over which the deviation is measured. */
  deviationSeconds: number;
  leastDistance: number;
  /** The detection value of a new calculation, and what "auto" means. */
  value: number;
}

const kGeneral = { shortSeconds: 0, longSeconds: 0, isSquared: false, deviationSeconds: 10, leastDistance: 0 };

export const kCyclePresets: readonly CyclePreset[] = [
  { name: 'General - Peaks', search: 'deviations', ...kGeneral, value: 1.5 },
  { name: 'General - Simple threshold', search: 'rise', ...kGeneral, value: 0 },
  { name: 'General - Peak after threshold', search: 'peak after rise', ...kGeneral, value: 0 },
  { name: 'General - Height', search: 'height', ...kGeneral, value: 0 },
  fitted('Heart - ECG', 0.02, 0.1, 5, 0.2, 3, true),
  fitted('Heart - ECG (small animal)', 0.003, 0.02, 2, 0.05, 3, true),
  fitted('Heart - Arterial pressure', 0.04, 1.5, 5, 0.25, 1.5),
  fitted('Heart - Arterial pressure (small animal)', 0.008, 0.25, 2, 0.05, 1.5),
  fitted('Heart - Pulse', 0.04, 1.5, 5, 0.25, 1.5),
  fitted('Breathing - Respiration', 0.3, 10, 20, 0.4, 1),
];

export const kDefaultCyclePreset = kCyclePresets[0];

/** A name from a newer version works as the default one. */
export function findCyclePreset(name: string): CyclePreset {
  return kCyclePresets.find(preset => preset.name === name) ?? kDefaultCyclePreset;
}

function fitted(
  name: string,
  shortSeconds: number,
  longSeconds: number,
  deviationSeconds: number,
  leastDistance: number,
  value: number,
  isSquared = false,
): CyclePreset {
  return {
    name,
    search: 'deviations',
    shortSeconds,
    longSeconds,
    isSquared,
    deviationSeconds,
    leastDistance,
    value,
  };
}
