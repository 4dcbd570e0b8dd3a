import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { toBytes, toFloats } from '../samples/chunk-cache';

/** Smaller pieces are not worth a trip to the disk. */
const kLeastBytes = 16_384;
const kCachedBytes = 48e6;

/** A piece that was put away. */
export type Stored = Float32Array | { at: number; bytes: number };

/**
 * Room for computed samples, which may be more than fits into memory and are never needed in another run. The file has no
 * name once it is open, where the system allows that, so nothing of it outlives the service.
 */
export class ScratchFile {
  private descriptor: number | undefined;
  private path = '';
  private end = 0;
  /** Places given back, by their size. */
  private readonly free = new Map<number, number[]>();
  private readonly cache = new Map<number, Float32Array>();
  private cachedBytes = 0;

  put(items: Float32Array): Stored {
    const bytes = items.byteLength;
    if (bytes < kLeastBytes) return items.slice();
    const at = this.free.get(bytes)?.pop() ?? this.end;
    fs.writeSync(this.open(), toBytes(items), 0, bytes, at);
    this.end = Math.max(this.end, at + bytes);
    return { at, bytes };
  }

  get(stored: Stored): Float32Array {
    if (stored instanceof Float32Array) return stored;
    const { at, bytes } = stored;
    const cached = this.cache.get(at);
    if (cached) {
      // The map keeps the order of insertion, so the first entries are those used longest ago.
      this.cache.delete(at);
      this.cache.set(at, cached);
      return cached;
    }
    const buffer = new Uint8Array(bytes);
    fs.readSync(this.open(), buffer, 0, bytes, at);
    const items = toFloats(buffer);
    this.cache.set(at, items);
    this.cachedBytes += bytes;
    for (const [oldest, { byteLength }] of this.cache) {
      if (this.cachedBytes <= kCachedBytes) break;
      this.cache.delete(oldest);
      this.cachedBytes -= byteLength;
    }
    return items;
  }

  remove(stored: Stored): void {
    if (stored instanceof Float32Array) return;
    const { at, bytes } = stored;
    if (this.cache.delete(at)) this.cachedBytes -= bytes;
    const places = this.free.get(bytes);
    if (places) places.push(at);
    else this.free.set(bytes, [at]);
  }

  close(): void {
    if (this.descriptor === undefined) return;
    fs.closeSync(this.descriptor);
    this.descriptor = undefined;
    fs.rmSync(this.path, { force: true });
  }

  private open(): number {
    if (this.descriptor === undefined) {
      this.path = path.join(folder(), `varnel-tarvix-${process.pid}-${Date.now().toString(36)}.tmp`);
      this.descriptor = fs.openSync(this.path, 'wx+', 0o600);
      try {
        fs.unlinkSync(this.path);
      } catch {
        // Windows keeps an open file until it is closed.
      }
    }
    return this.descriptor;
  }
}

/** The usual folder for temporary files lies in memory on some systems. */
function folder(): string {
  try {
    if (process.platform === 'linux') {
      fs.accessSync('/var/tmp', fs.constants.W_OK);
      return '/var/tmp';
    }
  } catch {
    // It is not there on every system.
  }
  return os.tmpdir();
}
