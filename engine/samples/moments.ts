import { kItemsPerChunk } from './levels';

/**
 * What the mean, the RMS value and the deviation of some samples follow from. Those of parts give those of the whole
 * without losing digits, however far the values lie from zero.
 */
export interface Moments {
  count: number;
  mean: number;
  /** Sum of the squared distances from the mean. */
  squares: number;
}

/** Moments are kept for bins of so many samples, counted from the first of a series; whole bins fill a stored piece. */
export const kSamplesPerMoments = 4000;
const kNumbers = 3;

/** The moments of some samples with their extremes. Of none, `min` is larger than `max`. */
export interface SampleSummary extends Moments {
  min: number;
  max: number;
}

export function noSamples(): SampleSummary {
  return { count: 0, mean: 0, squares: 0, min: Number.POSITIVE_INFINITY, max: Number.NEGATIVE_INFINITY };
}

export function addMoments(into: Moments, { count, mean, squares }: Moments): void {
  if (count === 0) return;
  const total = into.count + count;
  const distance = mean - into.mean;
  into.squares += squares + (distance * distance * into.count * count) / total;
  into.mean += (distance * count) / total;
  into.count = total;
}

export function addSummary(into: SampleSummary, more: SampleSummary): void {
  addMoments(into, more);
  if (more.min < into.min) into.min = more.min;
  if (more.max > into.max) into.max = more.max;
}

/** Gaps are left out, and by the moments infinite values, too. */
export function summarise(values: Float32Array | Float64Array, from: number, to: number): SampleSummary {
  let all = 0;
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  for (let i = from; i < to; i++) {
    const value = values[i] as number;
    all += value;
    if (value < min) min = value;
    if (value > max) max = value;
  }
  // Most stretches have no gap, which shows in their sum, and need not be looked at value by value.
  if (all - all !== 0 || to <= from) return { ...momentsBetweenGaps(values, from, to), min, max };
  const mean = all / (to - from);
  let squares = 0;
  for (let i = from; i < to; i++) squares += ((values[i] as number) - mean) ** 2;
  return { count: to - from, mean, squares, min, max };
}

function momentsBetweenGaps(values: Float32Array | Float64Array, from: number, to: number): Moments {
  let sum = 0;
  let count = 0;
  for (let i = from; i < to; i++) {
    const value = values[i] as number;
    if (value - value !== 0) continue;
    sum += value;
    count++;
  }
  if (count === 0) return noSamples();
  const mean = sum / count;
  let squares = 0;
  for (let i = from; i < to; i++) {
    const value = values[i] as number;
    if (value - value === 0) squares += (value - mean) ** 2;
  }
  return { count, mean, squares };
}

/** The moments of all whole bins in a piece of a series, one after the other. */
export function packMoments(samples: Float32Array): Float64Array {
  const bins = Math.floor(samples.length / kSamplesPerMoments);
  const packed = new Float64Array(kNumbers * bins);
  for (let bin = 0; bin < bins; bin++) {
    const { count, mean, squares } = summarise(samples, bin * kSamplesPerMoments, (bin + 1) * kSamplesPerMoments);
    packed.set([count, mean, squares], kNumbers * bin);
  }
  return packed;
}

export function unpackMoments(packed: Float64Array, bin: number): Moments {
  const at = kNumbers * bin;
  return { count: packed[at] as number, mean: packed[at + 1] as number, squares: packed[at + 2] as number };
}

/** The stored piece of a series in which a sample stands. */
export function chunkOfSample(sample: number): number {
  return Math.floor(sample / kItemsPerChunk[1]);
}
