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

export function noMoments(): Moments {
  return { count: 0, mean: 0, squares: 0 };
}

export function addMoments(into: Moments, { count, mean, squares }: Moments): void {
  if (count === 0) return;
  const total = into.count + count;
  const distance = mean - into.mean;
  into.squares += squares + (distance * distance * into.count * count) / total;
  into.mean += (distance * count) / total;
  into.count = total;
}

/** Gaps are left out, and so are infinite values, which are no samples either. */
export function momentsOf(values: ArrayLike<number>, from: number, to: number): Moments {
  let all = 0;
  for (let i = from; i < to; i++) all += values[i] as number;
  // Most stretches have no gap, which shows in their sum, and need not be looked at value by value.
  if (all - all !== 0 || to <= from) return momentsBetweenGaps(values, from, to);
  const mean = all / (to - from);
  let squares = 0;
  for (let i = from; i < to; i++) squares += ((values[i] as number) - mean) ** 2;
  return { count: to - from, mean, squares };
}

function momentsBetweenGaps(values: ArrayLike<number>, from: number, to: number): Moments {
  let sum = 0;
  let count = 0;
  for (let i = from; i < to; i++) {
    const value = values[i] as number;
    if (value - value !== 0) continue;
    sum += value;
    count++;
  }
  if (count === 0) return noMoments();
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
    const { count, mean, squares } = momentsOf(samples, bin * kSamplesPerMoments, (bin + 1) * kSamplesPerMoments);
    packed.set([count, mean, squares], kNumbers * bin);
  }
  return packed;
}

export function unpackMoments(packed: Float64Array, bin: number): Moments {
  const [count = 0, mean = 0, squares = 0] = packed.subarray(kNumbers * bin, kNumbers * (bin + 1));
  return { count, mean, squares };
}

/** The stored piece of a series in which a sample stands. */
export function chunkOfSample(sample: number): number {
  return Math.floor(sample / kItemsPerChunk[1]);
}
