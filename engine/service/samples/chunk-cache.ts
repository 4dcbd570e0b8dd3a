import { kItemsPerChunk, type Level } from 'engine/samples/levels';
import { BudgetedMap, type MemoryBudget } from '../memory-budget';
import type { DatabaseFile } from '../storage/database-file';
import { kItemsPerRow } from '../storage/schema';

/** Of a chunk that is needed for less than this part, only the rows that are needed are read. */
const kSmallPart = 1 / 8;

export const kRowsPerChunk: Record<Level, number> = {
  1: kItemsPerChunk[1] / kItemsPerRow,
  10: kItemsPerChunk[10] / kItemsPerRow,
  200: kItemsPerChunk[200] / kItemsPerRow,
  8000: kItemsPerChunk[8000] / kItemsPerRow,
};

/** Pieces of series lately read from files; scrolling and pointing read the same ones again and again. */
export class ChunkCache {
  /** Whole chunks, and single rows of others. */
  private readonly pieces: BudgetedMap<string, Float32Array>;
  private readonly momentsOfPieces: BudgetedMap<string, Float64Array>;

  constructor(memory: MemoryBudget) {
    this.pieces = new BudgetedMap(memory);
    this.momentsOfPieces = new BudgetedMap(memory);
  }

  /** What `read` finds of a chunk's moments; every statistic of a range asks for the same ones. */
  moments(
    file: DatabaseFile,
    series: number,
    position: number,
    read: () => Float64Array | undefined,
  ): Float64Array | undefined {
    const key = keyOf(file, series, 1, position);
    const known = this.momentsOfPieces.get(key);
    if (known) return known;
    const moments = read();
    if (moments) this.momentsOfPieces.set(key, moments, moments.byteLength);
    return moments;
  }

  get(file: DatabaseFile, series: number, level: Level, position: number): Float32Array | undefined {
    return this.find(keyOf(file, series, level, position), () => {
      const rows = kRowsPerChunk[level];
      return readRows(file, series, level, position * rows, (position + 1) * rows);
    });
  }

  /** The items `from … to)` of a chunk. */
  part(
    file: DatabaseFile,
    series: number,
    level: Level,
    position: number,
    from: number,
    to: number,
  ): Float32Array | undefined {
    const key = keyOf(file, series, level, position);
    if (to - from > kSmallPart * kItemsPerChunk[level] || this.pieces.has(key)) {
      return this.get(file, series, level, position)?.subarray(from, to);
    }
    const first = Math.floor(from / kItemsPerRow);
    const last = Math.floor((to - 1) / kItemsPerRow);
    const items = first === last ? undefined : new Float32Array(to - from);
    for (let row = first; row <= last; row++) {
      const place = position * kRowsPerChunk[level] + row;
      const found = this.find(`${key}:${row}`, () => readRows(file, series, level, place, place + 1));
      if (!found) return undefined;
      const start = row * kItemsPerRow;
      const part = found.subarray(Math.max(0, from - start), to - start);
      if (!items) return part;
      items.set(part, Math.max(0, start - from));
    }
    return items;
  }

  private find(key: string, read: () => Float32Array | undefined): Float32Array | undefined {
    const cached = this.pieces.get(key);
    if (cached) return cached;
    const items = read();
    if (items) this.pieces.set(key, items, items.byteLength);
    return items;
  }
}

/** undefined: they are not in the file any more. */
function readRows(
  file: DatabaseFile,
  series: number,
  level: Level,
  first: number,
  end: number,
): Float32Array | undefined {
  const rows = file.read(() =>
    file
      .prepare(
        'select items from chunk where series = ? and level = ? and position >= ? and position < ? order by position',
      )
      .all(series, level, first, end),
  ) as { items: Uint8Array }[];
  if (rows.length <= 1) return rows[0] && toFloats(rows[0].items);
  const bytes = new Uint8Array(rows.reduce((length, { items }) => length + items.length, 0));
  let at = 0;
  for (const { items } of rows) {
    bytes.set(items, at);
    at += items.length;
  }
  return toFloats(bytes);
}

function keyOf(file: DatabaseFile, series: number, level: Level, position: number): string {
  return `${file.key}:${series}:${level}:${position}`;
}

export function toFloats(bytes: Uint8Array): Float32Array {
  const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice();
  return new Float32Array(aligned.buffer as ArrayBuffer, aligned.byteOffset, aligned.byteLength / 4);
}

export function toBytes(floats: Float32Array): Uint8Array {
  return new Uint8Array(floats.buffer, floats.byteOffset, floats.byteLength);
}
