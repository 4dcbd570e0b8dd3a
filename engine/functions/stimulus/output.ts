export interface OutputLimits {
  min: number;
  max: number;
  /** Steps of the converter over the whole range; undefined for a preview, which has none. */
  steps?: number;
}

/**
 * What an output makes of a waveform: scaled, limited to its range, and on the nearest step. Steps are counted from 0, so 0
 * stays 0. What is no number becomes 0.
 */
export function toOutput(values: Float32Array, scaling: number, { min, max, steps }: OutputLimits): void {
  const step = steps ? (max - min) / steps : 0;
  for (let i = 0; i < values.length; i++) {
    const scaled = values[i] * scaling;
    let value = scaled - scaled === 0 ? Math.min(max, Math.max(min, scaled)) : 0;
    if (step > 0) value = Math.min(max, Math.max(min, Math.round(value / step) * step));
    values[i] = value;
  }
}
