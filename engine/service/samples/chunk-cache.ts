import { kItemsPerChunk, type Level } from 'engine/samples/levels';
import type { DatabaseFile } from '../storage/database-file';

const kLimitBytes = 96e6;
/** Reading so small a part takes a tenth of the time that the whole chunk needs. */
const kSmallPart = 1 / 10;
const kMostTouched = 10_000;

/** Pieces of series lately read from files; scrolling and pointing read the same ones again and again. */
export class ChunkCache {
  private readonly chunks = new Map<string, Float32Array>();
  private size = 0;
  /** Chunks of which a small part was read. Those that are asked for again are worth keeping. */
  private readonly touched = new Set<string>();

  get(file: DatabaseFile, series: number, level: Level, position: number): Float32Array | undefined {
    const key = keyOf(file, series, level, position);
    const cached = this.chunks.get(key);
    if (cached) {
      // The map keeps the order of insertion, so the first entries are those used longest ago.
      this.chunks.delete(key);
      this.chunks.set(key, cached);
      return cached;
    }
    const row = file.read(() =>
      file
        .prepare('select items from chunk where series = ? and level = ? and position = ?')
        .get(series, level, position),
    ) as { items: Uint8Array } | undefined;
    if (!row) return undefined;
    const items = toFloats(row.items);
    this.chunks.set(key, items);
    this.size += items.byteLength;
    for (const [oldest, { byteLength }] of this.chunks) {
      if (this.size <= kLimitBytes) break;
      this.chunks.delete(oldest);
      this.size -= byteLength;
    }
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
    const key = keyOf(file, series, level, position);
    const isSmall = to - from <= kSmallPart * kItemsPerChunk[level];
    if (!isSmall || this.chunks.has(key) || this.touched.delete(key)) {
      return this.get(file, series, level, position)?.subarray(from, to);
    }
    if (this.touched.size >= kMostTouched) this.touched.clear();
    this.touched.add(key);
    const row = file.read(() =>
      file
        .prepare('select substr(items, ?, ?) as items from chunk where series = ? and level = ? and position = ?')
        .get(4 * from + 1, 4 * (to - from), series, level, position),
    ) as { items: Uint8Array } | undefined;
    return row && toFloats(row.items);
  }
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
