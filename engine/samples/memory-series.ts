import { LevelBuilder } from './level-builder';
import { kItemsPerChunk, type Level, samplesBeforeTick } from './levels';
import { packMoments } from './moments';
import type { SampleSource } from './sample-source';

/** Keeps a series in memory, all of it or, with `keep`, about that many of its newest samples. */
export class MemorySeries implements SampleSource {
  private readonly chunks = new Map<string, Float32Array>();
  private readonly kept = new Map<number, Float64Array>();
  private readonly builder = new LevelBuilder((level, position, items) => {
    if (level === 1) this.kept.set(position, packMoments(items));
    // A piece may hold little of a buffer that was made for more.
    this.chunks.set(`${level}:${position}`, items.slice());
    this.discardOld(level, position);
  });

  constructor(private readonly keep = Number.POSITIVE_INFINITY) {}

  get samples(): number {
    return this.builder.samples;
  }

  get isFinished(): boolean {
    return this.builder.isFinished;
  }

  append(samples: Float32Array): void {
    this.builder.append(samples);
  }

  finish(): void {
    this.builder.finish();
  }

  chunk(level: Level, position: number): Float32Array | undefined {
    return this.builder.openChunk(level, position) ?? this.chunks.get(`${level}:${position}`);
  }

  moments(position: number): Float64Array | undefined {
    return this.kept.get(position);
  }

  private discardOld(level: Level, newest: number): void {
    const kept = Math.ceil(this.keep / (level * kItemsPerChunk[level]));
    this.chunks.delete(`${level}:${newest - kept - 1}`);
    if (level === 1) this.kept.delete(newest - kept - 1);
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
