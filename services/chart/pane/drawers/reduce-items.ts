/**
 * Coarser items between the engine's levels of detail, so that a view never draws many more strokes than it has pixels.
 * As there, two in a row are the extremes of a run in the order in which they occur. A run that is not complete counts
 * only when nothing more will come.
 */
import type { Chunk } from 'libs/chart-dataset/chunk';

/** Both kinds of chunk, full ones and their runs, divide by this without a rest. */
export const kMaxReduction = 64;
/** Between this many and twice as many items are drawn for each pixel of the canvas: so every column has a run of its own. */
const kLeastItemsPerPixel = 2;

export function reductionFor(itemsPerPixel: number): number {
  let reduction = 1;
  while (reduction < kMaxReduction && itemsPerPixel / reduction >= 2 * kLeastItemsPerPixel) reduction *= 2;
  return reduction;
}

export function reducedLength(items: number, reduction: number, isComplete: boolean): number {
  if (reduction === 1) return items;
  const runs = items / (2 * reduction);
  return 2 * (isComplete ? Math.ceil(runs) : Math.floor(runs));
}

/** Writes the reduced items from `first` to `end`, at their places. */
export function reduceItems(
  items: Float32Array,
  reduction: number,
  first: number,
  end: number,
  reduced: Float32Array,
): void {
  const runLength = 2 * reduction;
  for (let place = first - (first % 2); place < end; place += 2) {
    const start = place * reduction;
    const runEnd = Math.min(start + runLength, items.length);
    let min = Number.POSITIVE_INFINITY;
    let max = Number.NEGATIVE_INFINITY;
    let minAt = 0;
    let maxAt = 0;
    for (let i = start; i < runEnd; i++) {
      const value = items[i] as number; // a gap is neither less nor more than anything
      if (value < min) {
        min = value;
        minAt = i;
      }
      if (value > max) {
        max = value;
        maxAt = i;
      }
    }
    const isGap = min > max;
    reduced[place] = isGap ? Number.NaN : minAt <= maxAt ? min : max;
    reduced[place + 1] = isGap ? Number.NaN : minAt <= maxAt ? max : min;
  }
}

const reducedNext = new Float32Array(2);

/** The value to which the line of a chunk leads; none while the next chunk has no data. Valid until the next call. */
export function valueBehind(next: Chunk | undefined, reduction: number): Float32Array | undefined {
  const items = next?.get();
  if (!items || reduction === 1) return items ?? undefined;
  if (reducedLength(items.length, reduction, next?.getIsFull() ?? false) === 0) return undefined;
  reduceItems(items, reduction, 0, 2, reducedNext);
  return reducedNext;
}
