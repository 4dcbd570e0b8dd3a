import { itemCount, kItemsPerChunk, type Level } from './levels';

/**
 * The samples of one channel in one recorded block with their coarser levels, wherever they are kept: in a file, in
 * memory, or made by a calculation.
 */
export interface SampleSource {
  readonly samples: number;
  /** Nothing more will come. */
  readonly isFinished: boolean;
  /** The items from `position * kItemsPerChunk[level]` on, as many as there are; undefined when they were discarded. */
  chunk(level: Level, position: number): Float32Array | undefined;
  /** The items `from … to)` of a chunk, for sources that can find them without reading all of it. */
  part?(level: Level, position: number, from: number, to: number): Float32Array | undefined;
  /** Runs work that reads many parts, which comes cheaper together. */
  readTogether?<T>(work: () => T): T;
  /** Packed moments of the samples in a chunk; undefined where none are kept. */
  moments?(position: number): Float64Array | undefined;
}

/**
 * Copies items into `into` from `at` on, as many as there are, and answers their number. Discarded ones become gaps and
 * are counted apart.
 */
export function readItems(
  source: SampleSource,
  level: Level,
  first: number,
  count: number,
  into: Float32Array,
  at = 0,
): { items: number; discarded: number } {
  const end = Math.min(first + count, itemCount(level, source.samples, source.isFinished));
  const size = kItemsPerChunk[level];
  let discarded = 0;
  let item = Math.max(0, first);
  while (item < end) {
    const position = Math.floor(item / size);
    const offset = item - position * size;
    const wanted = Math.min(end - item, size - offset);
    const part = source.part
      ? source.part(level, position, offset, offset + wanted)
      : source.chunk(level, position)?.subarray(offset, offset + wanted);
    const target = at + item - first;
    if (part) {
      into.set(part, target);
      // A piece that lacks its end has gaps there, not the zeros of a fresh array.
      if (part.length < wanted) into.fill(Number.NaN, target + part.length, target + wanted);
    } else {
      into.fill(Number.NaN, target, target + wanted);
      discarded += wanted;
    }
    item += wanted;
  }
  return { items: Math.max(0, end - first), discarded };
}
