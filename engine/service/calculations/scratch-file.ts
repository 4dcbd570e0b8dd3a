import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { BudgetedMap, type MemoryBudget } from '../memory-budget';
import { toBytes, toFloats } from '../samples/chunk-cache';
import { freeBytes } from '../storage/may-write';

/** Smaller pieces are not worth a trip to the disk. */
const kLeastBytes = 16_384;
/** The drive is asked for its room once for so many bytes. */
const kBytesPerQuestion = 64e6;

/** A piece that was put away. */
export type Stored = Float32Array | { at: number; bytes: number };

/**
 * Room for computed samples, which may be more than fits into memory and are never needed in another run. What has been put
 * away is there as a whole, or `put` has failed. The file has no name once it is open, where the system allows that, so
 * nothing of it outlives the service.
 */
export class ScratchFile {
  private descriptor: number | undefined;
  private path = '';
  private end = 0;
  /** The drive has room up to here. */
  private roomEnd = 0;
  /** Places given back, by their size, and by where they end. */
  private readonly free = new Map<number, Set<number>>();
  private readonly freeByEnd = new Map<number, number>();
  private readonly cache: BudgetedMap<number, Float32Array>;

  constructor(
    memory: MemoryBudget,
    /** Gives back what is needed least; false when there is nothing. */
    private readonly makeRoom: () => boolean,
  ) {
    this.cache = new BudgetedMap(memory);
  }

  put(items: Float32Array): Stored {
    if (items.byteLength < kLeastBytes) return items.slice();
    for (;;) {
      try {
        return this.write(toBytes(items));
      } catch (error) {
        if (!isLackOfRoom(error)) throw error;
        if (!this.makeRoom()) throw new Error(`The drive of the folder ${folder()} is full.`);
      }
    }
  }

  get(stored: Stored): Float32Array {
    if (stored instanceof Float32Array) return stored;
    const { at, bytes } = stored;
    const cached = this.cache.get(at);
    if (cached) return cached;
    const buffer = new Uint8Array(bytes);
    if (fs.readSync(this.open(), buffer, 0, bytes, at) < bytes) {
      throw new Error(`Temporary results in the folder ${folder()} cannot be read.`);
    }
    const items = toFloats(buffer);
    this.cache.set(at, items, bytes);
    return items;
  }

  remove(stored: Stored): void {
    if (stored instanceof Float32Array) return;
    this.cache.delete(stored.at);
    this.giveBack(stored.at, stored.bytes);
    const { end } = this;
    for (let at = this.freeByEnd.get(this.end); at !== undefined; at = this.freeByEnd.get(this.end)) {
      this.takeFree(at, this.end - at);
      this.end = at;
    }
    if (this.end === end) return;
    fs.ftruncateSync(this.open(), this.end);
    this.roomEnd = this.end;
  }

  close(): void {
    if (this.descriptor === undefined) return;
    fs.closeSync(this.descriptor);
    this.descriptor = undefined;
    fs.rmSync(this.path, { force: true });
  }

  private write(bytes: Uint8Array): Stored {
    const file = this.open();
    const [place] = this.free.get(bytes.length) ?? [];
    const at = place ?? this.end;
    if (place === undefined) this.requireRoom(at + bytes.length);
    // A drive that is nearly full takes a part, and says so only the next time.
    for (let done = 0; done < bytes.length; ) done += fs.writeSync(file, bytes, done, bytes.length - done, at + done);
    if (place === undefined) this.end = at + bytes.length;
    else this.takeFree(place, bytes.length);
    return { at, bytes: bytes.length };
  }

  /** Recordings may be made on the same drive: they are left at least as much as is taken here. */
  private requireRoom(end: number): void {
    if (end <= this.roomEnd) return;
    const most = (this.end + freeBytes(folder())) / 2;
    if (end > most) throw Object.assign(new Error('No room is left.'), { code: 'ENOSPC' });
    this.roomEnd = Math.min(most, end + kBytesPerQuestion);
  }

  private giveBack(at: number, bytes: number): void {
    const places = this.free.get(bytes);
    if (places) places.add(at);
    else this.free.set(bytes, new Set([at]));
    this.freeByEnd.set(at + bytes, at);
  }

  private takeFree(at: number, bytes: number): void {
    this.free.get(bytes)?.delete(at);
    this.freeByEnd.delete(at + bytes);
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

function isLackOfRoom(error: unknown): boolean {
  return ['ENOSPC', 'EDQUOT'].includes((error as NodeJS.ErrnoException).code ?? '');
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
