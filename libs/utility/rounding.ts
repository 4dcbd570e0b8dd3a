/**
 * Rounds to a multiple of 10^`magnitude`: -3 keeps thousandths, 2 rounds to hundreds. Halves go up, also those whose
 * stored value lies just below the half (1.005 to -2 gives 1.01).
 */
export function roundToOrderOfMagnitude(value: number, magnitude: number): number {
  const scale = 10 ** -magnitude;
  return Math.round((value + Number.EPSILON) * scale) / scale;
}

/** The nearest multiple of the resolution. */
export const snapToResolution = (value: number, resolution: number): number =>
  Math.round(value / resolution) * resolution;
