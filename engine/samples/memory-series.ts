import { joinItems } from './join-items';
import { LevelBuilder } from './level-builder';
import { kItemsPerChunk, type Level, samplesBeforeTick } from './levels';
import { packMoments } from './moments';
import type { SampleSource } from './sample-source';

/** A piece of a series, wherever it was put. */
export interface PutAway {
  /** undefined: it could not be kept. */
  read(): Float32Array | undefined;
  remove(): void;
}

/** A piece may hold little of a buffer that was made for more. */
function intoMemory(items: Float32Array): PutAway {
  const kept = items.byteLength === items.buffer.byteLength ? items : items.slice();
  return { read: () => kept, remove: () => {} };
}

/** Keeps a series for this run only, all of it or, with `keep`, about that many of its newest samples. */
export class MemorySeries implements SampleSource {
  private readonly chunks = new Map<string, PutAway>();
  /** Of pieces for which somebody has asked. */
  private readonly kept = new Map<number, Float64Array>();
  private isDropped = false;
  private readonly builder = new LevelBuilder((level, position, items) => {
    if (this.isDropped) return;
    this.chunks.set(`${level}:${position}`, this.putAway(items));
    this.discardOld(level, position);
  });

  constructor(
    private readonly keep = Number.POSITIVE_INFINITY,
    private readonly putAway: (items: Float32Array) => PutAway = intoMemory,
  ) {}

  get samples(): number {
    return this.builder.samples;
  }

  get isFinished(): boolean {
    return this.builder.isFinished;
  }

  append(samples: Float32Array, coarser?: readonly Float32Array[]): void {
    this.builder.append(samples, coarser);
  }

  /** What a level has from this item on. */
  itemsFrom(level: Level, first: number): Float32Array {
    const size = kItemsPerChunk[level];
    const parts: Float32Array[] = [];
    for (let position = Math.floor(first / size); ; position++) {
      const chunk = this.chunk(level, position) ?? new Float32Array(0);
      parts.push(chunk.subarray(Math.max(0, first - position * size)));
      if (chunk.length < size) return joinItems(parts);
    }
  }

  finish(): void {
    this.builder.finish();
  }

  chunk(level: Level, position: number): Float32Array | undefined {
    return this.builder.openChunk(level, position) ?? this.chunks.get(`${level}:${position}`)?.read();
  }

  moments(position: number): Float64Array | undefined {
    const known = this.kept.get(position);
    const items = known ? undefined : this.chunks.get(`1:${position}`)?.read();
    if (items) this.kept.set(position, packMoments(items));
    return known ?? this.kept.get(position);
  }

  /** Nobody reads it any more, though a device may still sample into it. */
  drop(): void {
    this.isDropped = true;
    for (const piece of this.chunks.values()) piece.remove();
    this.chunks.clear();
    this.kept.clear();
  }

  private discardOld(level: Level, newest: number): void {
    const kept = Math.ceil(this.keep / (level * kItemsPerChunk[level]));
    const oldest = newest - kept - 1;
    this.chunks.get(`${level}:${oldest}`)?.remove();
    this.chunks.delete(`${level}:${oldest}`);
    if (level === 1) this.kept.delete(oldest);
  }
}

/** The most ticks of which no channel lacks a sample. */
export function completeTicks(
  series: readonly { readonly samples: number }[],
  samplesPerTick: readonly number[],
): number {
  let ticks = Number.POSITIVE_INFINITY;
  series.forEach(({ samples }, i) => {
    const rate = samplesPerTick[i] as number;
    let last = Math.floor(samples / rate + 1e-9);
    while (samplesBeforeTick(last, rate) > samples) last--;
    ticks = Math.min(ticks, last);
  });
  return Number.isFinite(ticks) ? ticks : 0;
}
