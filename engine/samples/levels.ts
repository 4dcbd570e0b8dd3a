/**
 * A series of samples and its three coarser levels. At level n an item stands for n samples: each bin of 2n samples,
 * counted from the first, gives two items, its smallest and its largest value in the order in which they occur. So a line
 * through the items looks like a line through the samples, however many there are.
 */
export type Level = 1 | 10 | 200 | 8000;
export const kCoarserLevels = [10, 200, 8000] as const;
export const kLevels = [1, ...kCoarserLevels] as const;

/** Items in a stored piece of each level. Whole bins of the next level fit, so no bin needs two pieces. */
export const kItemsPerChunk: Record<Level, number> = { 1: 64_000, 10: 32_000, 200: 16_000, 8000: 16_000 };

/** Items of the level below that make one bin. */
export const kItemsPerBin: Record<10 | 200 | 8000, number> = { 10: 20, 200: 40, 8000: 80 };

export function finerLevel(level: 10 | 200 | 8000): 1 | 10 | 200 {
  return level === 10 ? 1 : level === 200 ? 10 : 200;
}

/** A bin that is not full yet counts only when nothing more will come. */
export function itemCount(level: Level, samples: number, isFinished: boolean): number {
  if (level === 1) return samples;
  const bins = samples / (2 * level);
  return 2 * (isFinished ? Math.ceil(bins) : Math.floor(bins));
}

/**
 * Writes the smallest and largest of `values[from … to)` to `into[at]` and `into[at + 1]`, in the order in which they
 * occur. Gaps (NaN) are left out unless there is nothing else. Works on samples and on items alike.
 */
export function writeExtremes(values: Float32Array, from: number, to: number, into: Float32Array, at: number): void {
  let min = Number.POSITIVE_INFINITY;
  let max = Number.NEGATIVE_INFINITY;
  let minAt = -1;
  let maxAt = -1;
  for (let i = from; i < to; i++) {
    const value = values[i] as number;
    if (value < min) {
      min = value;
      minAt = i;
    }
    if (value > max) {
      max = value;
      maxAt = i;
    }
  }
  // Nothing but gaps, or infinite values, which are no samples either.
  if (minAt < 0 || maxAt < 0) {
    into[at] = Number.NaN;
    into[at + 1] = Number.NaN;
    return;
  }
  into[at] = minAt <= maxAt ? min : max;
  into[at + 1] = minAt <= maxAt ? max : min;
}

/** The items of each coarser level that follow from these samples, as far as they fill bins. */
export function coarserLevelsOf(samples: Float32Array): Float32Array[] {
  let finer = samples;
  return kCoarserLevels.map(level => {
    const size = kItemsPerBin[level];
    const items = new Float32Array(2 * Math.floor(finer.length / size));
    for (let item = 0, at = 0; item < items.length; item += 2, at += size) {
      writeExtremes(finer, at, at + size, items, item);
    }
    finer = items;
    return items;
  });
}

/**
 * The number of samples of a channel that stand before a tick. Products like 0.1 × 30 come out a little above their true
 * value, which must not give one sample too many.
 */
export function samplesBeforeTick(tick: number, samplesPerTick: number): number {
  const exact = tick * samplesPerTick;
  return Math.max(0, Math.ceil(exact - exact * 1e-14 - 1e-12));
}
