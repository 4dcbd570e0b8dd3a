import type { Level } from 'engine/samples/levels';
import type { DatabaseFile } from '../storage/database-file';

const kLimitBytes = 96e6;

/** Pieces of series lately read from files; scrolling and pointing read the same ones again and again. */
export class ChunkCache {
  private readonly chunks = new Map<string, Float32Array>();
  private size = 0;

  get(file: DatabaseFile, series: number, level: Level, position: number): Float32Array | undefined {
    const key = `${file.key}:${series}:${level}:${position}`;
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
}

export function toFloats(bytes: Uint8Array): Float32Array {
  const aligned = bytes.byteOffset % 4 === 0 ? bytes : bytes.slice();
  return new Float32Array(aligned.buffer as ArrayBuffer, aligned.byteOffset, aligned.byteLength / 4);
}

export function toBytes(floats: Float32Array): Uint8Array {
  return new Uint8Array(floats.buffer, floats.byteOffset, floats.byteLength);
}
