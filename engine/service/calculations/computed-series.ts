import { LevelBuilder } from 'engine/samples/level-builder';
import type { Level } from 'engine/samples/levels';
import { packMoments } from 'engine/samples/moments';
import type { SampleSource } from 'engine/samples/sample-source';
import { placeNotLess } from 'libs/utility/array';
import type { Advanced } from '../workers/work';
import type { ScratchFile, Stored } from './scratch-file';

/**
 * The results of a calculation over one block, with their coarser levels and events. Every sample that it counts can be read.
 */
export class ComputedSeries implements SampleSource {
  newest = Number.NaN;
  /** On the drive. */
  storedBytes = 0;
  private readonly events: number[] = [];
  private readonly gaps: number[] = [];
  private readonly chunks = new Map<string, Stored>();
  private readonly kept = new Map<number, Float64Array>();
  private readonly builder = new LevelBuilder((level, position, items) => {
    if (level === 1) this.kept.set(position, this.given.shift() ?? packMoments(items));
    this.chunks.set(`${level}:${position}`, this.putAway(items));
  });
  /** Moments of the pieces that are being added. */
  private given: Float64Array[] = [];
  /** Why there is no room for more. */
  trouble: string | undefined;

  constructor(private readonly scratch: ScratchFile) {}

  get samples(): number {
    return this.builder.samples;
  }

  get isFinished(): boolean {
    return this.builder.isFinished;
  }

  append({ samples, summary, marks }: Omit<Advanced, 'isFinished'>): void {
    if (samples.length === 0) return;
    this.given = summary?.moments ?? [];
    this.builder.append(samples, summary?.coarser);
    this.newest = samples[samples.length - 1] as number;
    for (const event of marks?.events ?? []) this.events.push(event);
    for (const border of marks?.gaps ?? []) this.gaps.push(border);
  }

  finish(): void {
    this.builder.finish();
  }

  chunk(level: Level, position: number): Float32Array | undefined {
    const open = this.builder.openChunk(level, position);
    if (open) return open;
    const stored = this.chunks.get(`${level}:${position}`);
    return stored && this.scratch.get(stored);
  }

  moments(position: number): Float64Array | undefined {
    return this.kept.get(position);
  }

  /** `from … to)` */
  eventsBetween(from: number, to: number): Float64Array {
    return Float64Array.from(this.events.slice(placeNotLess(this.events, from), placeNotLess(this.events, to)));
  }

  /** First and end of each gap that touches `from … to)`. */
  gapsBetween(from: number, to: number): Float64Array {
    const { gaps } = this;
    // Borders rise, so a gap whose end lies behind `from` begins at an even place.
    let place = placeNotLess(gaps, from + 1);
    place -= place % 2;
    const found: number[] = [];
    for (; place < gaps.length && (gaps[place] as number) < to; place += 2) {
      found.push(gaps[place] as number, gaps[place + 1] as number);
    }
    return Float64Array.from(found);
  }

  drop(): void {
    for (const stored of this.chunks.values()) this.scratch.remove(stored);
    this.chunks.clear();
    this.kept.clear();
  }

  /** What does not fit on the drive stays in memory: it is little, since nothing should follow. */
  private putAway(items: Float32Array): Stored {
    try {
      const stored = this.scratch.put(items);
      if (!(stored instanceof Float32Array)) this.storedBytes += stored.bytes;
      return stored;
    } catch (error) {
      this.trouble = (error as Error).message;
      return items.slice();
    }
  }
}
