import { damaged } from 'engine/protocol/error';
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

interface Row {
  file: DatabaseFile;
  series: number;
  position: number;
  items: Float32Array;
}

/** Pieces of series lately read from files; scrolling and pointing read the same ones again and again. */
export class ChunkCache {
  private readonly pieces: BudgetedMap<string, Float32Array>;
  /** The last row read of each level. Others are not kept: regions all over a recording would fill the memory with them. */
  private readonly lastRows = new Map<Level, Row>();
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
    const key = keyOf(file, series, level, position);
    const known = this.pieces.get(key);
    if (known) return known;
    const rows = kRowsPerChunk[level];
    const items = readRows(file, series, level, position * rows, (position + 1) * rows);
    if (items) this.pieces.set(key, items, items.byteLength);
    return items;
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
    if (to - from > kSmallPart * kItemsPerChunk[level] || this.pieces.has(keyOf(file, series, level, position))) {
      return this.get(file, series, level, position)?.subarray(from, to);
    }
    const first = Math.floor(from / kItemsPerRow);
    const last = Math.floor((to - 1) / kItemsPerRow);
    const items = first === last ? undefined : new Float32Array(to - from);
    for (let row = first; row <= last; row++) {
      const found = this.row(file, series, level, position * kRowsPerChunk[level] + row);
      if (!found) return undefined;
      const start = row * kItemsPerRow;
      const part = found.subarray(Math.max(0, from - start), to - start);
      if (!items) return part;
      items.set(part, Math.max(0, start - from));
    }
    return items;
  }

  private row(file: DatabaseFile, series: number, level: Level, position: number): Float32Array | undefined {
    const last = this.lastRows.get(level);
    if (last?.position === position && last.series === series && last.file === file) return last.items;
    const items = readRows(file, series, level, position, position + 1);
    if (items) this.lastRows.set(level, { file, series, position, items });
    return items;
  }
}

/** undefined: they are not in the file any more. */
export function readRows(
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
      .pluck()
      .all(series, level, first, end),
  ) as Uint8Array[];
  if (!rows.every(items => items instanceof Uint8Array)) throw damaged(file.path);
  if (rows.length <= 1) return rows[0] && toFloats(rows[0]);
  const bytes = new Uint8Array(rows.reduce((length, items) => length + items.length, 0));
  let at = 0;
  for (const items of rows) {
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

/** No sample takes fewer in a file: what claims to be longer than its file cannot be. */
export const kLeastBytesOfSample = Float32Array.BYTES_PER_ELEMENT;

export function toBytes(floats: Float32Array): Uint8Array {
  return new Uint8Array(floats.buffer, floats.byteOffset, floats.byteLength);
}
