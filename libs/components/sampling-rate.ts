/** How sampling rates are compared and written. Rates are in samples per second. */

/** Equal but for the error of a rate that was worked out from its inverse. */
export const floatEqual = (a: number, b: number): boolean =>
  Math.abs(a - b) <= 1e-9 * Math.max(1, Math.abs(a), Math.abs(b));

/** Decimals only where a device's rate has them. */
const twoDecimals = (value: number): string => value.toFixed(2).replace(/\.00$/, '');

/** From the slowest: "2 s/sample", "400 Hz", "1.50 kHz". */
export function samplesPerSecDisplayValue(rate: number): string {
  if (rate >= 1000) return `${twoDecimals(rate / 1000)} kHz`;
  if (rate >= 1) return `${twoDecimals(rate)} Hz`;
  return `${Math.round(1 / rate)} s/sample`;
}
