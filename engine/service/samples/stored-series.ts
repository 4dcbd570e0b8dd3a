import { joinItems } from 'engine/samples/join-items';
import { LevelBuilder } from 'engine/samples/level-builder';
import {
  finerLevel,
  kCoarserLevels,
  kItemsPerBin,
  kItemsPerChunk,
  type Level,
  writeExtremes,
} from 'engine/samples/levels';
import { packMoments } from 'engine/samples/moments';
import type { SampleSource } from 'engine/samples/sample-source';
import type { DatabaseFile } from '../storage/database-file';
import { kItemsPerRow } from '../storage/schema';
import { type ChunkCache, kRowsPerChunk, readRows, toBytes } from './chunk-cache';
import { readNewest } from './newest-samples';

/** Rows of one series that are written at once before their chunk is full: fewer cost more pages of the index than they save. */
const kRowsAtOnce = 4;

/** One channel of a finished block in a file. */
export class StoredSeries implements SampleSource {
  readonly isFinished = true;

  constructor(
    private readonly file: DatabaseFile,
    private readonly cache: ChunkCache,
    private readonly id: number,
    readonly samples: number,
  ) {}

  chunk(level: Level, position: number): Float32Array | undefined {
    return this.cache.get(this.file, this.id, level, position);
  }

  part(level: Level, position: number, from: number, to: number): Float32Array | undefined {
    return this.cache.part(this.file, this.id, level, position, from, to);
  }

  readTogether<T>(work: () => T): T {
    return this.file.readTogether(work);
  }

  moments(position: number): Float64Array | undefined {
    const { file, id } = this;
    return this.cache.moments(file, id, position, () => readMoments(file, id, position));
  }
}

/**
 * One channel of the filling block in a file. Samples can be read at once. `store` writes the chunks that are full, and what
 * fills several rows of the next one since the last time; `loosePart` is what is left to write.
 */
export class FillingSeries implements SampleSource {
  private unwritten = new Map<string, { level: Level; position: number; items: Float32Array }>();
  private readonly builder = new LevelBuilder((level, position, items) => {
    this.unwritten.set(`${level}:${position}`, { level, position, items });
  });
  /** Views ask for the end of a piece just after it was stored. */
  private lastWritten: typeof this.unwritten = new Map();
  private writtenSamples = 0;
  private writtenInRows = 0;

  constructor(
    private readonly file: DatabaseFile,
    private readonly cache: ChunkCache,
    private readonly id: number,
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

  finish(): void {
    this.builder.finish();
  }

  chunk(level: Level, position: number): Float32Array | undefined {
    return (
      this.builder.openChunk(level, position) ??
      this.unwritten.get(`${level}:${position}`)?.items ??
      this.lastWritten.get(`${level}:${position}`)?.items ??
      this.cache.get(this.file, this.id, level, position)
    );
  }

  moments(position: number): Float64Array | undefined {
    if (this.builder.openChunk(1, position) || this.unwritten.has(`1:${position}`)) return undefined;
    const { file, id } = this;
    return this.cache.moments(file, id, position, () => readMoments(file, id, position));
  }

  /** Part of a transaction; `forget` follows when that has succeeded. */
  store(): void {
    // A drive that fails at the end of a commit may have it all the same: then this is the second time.
    const insert = this.file.prepare(
      'insert or replace into chunk (series, level, position, items) values (?, ?, ?, ?)',
    );
    const insertMoments = this.file.prepare('insert or replace into moments (series, position, bins) values (?, ?, ?)');
    const insertRows = (level: Level, position: number, items: Float32Array) => {
      const first = position * kRowsPerChunk[level];
      const written = level === 1 ? this.writtenInRows / kItemsPerRow : 0;
      for (let row = Math.max(0, written - first); row * kItemsPerRow < items.length; row++) {
        const part = items.subarray(row * kItemsPerRow, (row + 1) * kItemsPerRow);
        insert.run(this.id, level, first + row, toBytes(part));
      }
    };
    for (const { level, position, items } of this.unwritten.values()) {
      insertRows(level, position, items);
      if (level !== 1) continue;
      const { buffer } = packMoments(items);
      insertMoments.run(this.id, position, new Uint8Array(buffer));
    }
    const open = Math.floor(this.samplesInRows / kItemsPerChunk[1]);
    const items = this.builder.openChunk(1, open);
    if (items) insertRows(1, open, items.subarray(0, this.samplesInRows - open * kItemsPerChunk[1]));
    if (this.isFinished) {
      this.file.prepare('update series set samples = ? where id = ?').run(this.samples, this.id);
      this.file.prepare('delete from tail where series = ?').run(this.id);
    }
  }

  get unwrittenSamples(): number {
    return this.samples - this.writtenSamples;
  }

  /** Samples that stand in rows of chunks after the next `store`. */
  get samplesInRows(): number {
    if (this.isFinished) return this.samples;
    const isMuch = this.unwrittenSamples >= kRowsAtOnce * kItemsPerRow;
    if (isMuch) return this.samples - (this.samples % kItemsPerRow);
    return Math.max(this.writtenInRows, this.samples - (this.samples % kItemsPerChunk[1]));
  }

  /** What has come since the last `store` and stands in no row. */
  loosePart(): { series: number; first: number; samples: Float32Array } {
    const first = Math.max(this.samplesInRows, this.writtenSamples);
    const chunk = Math.floor(first / kItemsPerChunk[1]);
    const open = this.builder.openChunk(1, chunk);
    return {
      series: this.id,
      first,
      samples: open?.subarray(first - chunk * kItemsPerChunk[1]) ?? new Float32Array(0),
    };
  }

  forget(): void {
    if (this.unwritten.size > 0) {
      this.lastWritten = this.unwritten;
      this.unwritten = new Map();
    }
    this.writtenInRows = this.samplesInRows;
    this.writtenSamples = this.samples;
  }

  /** The file is another one by now: what is still here of it is written again. */
  startAnew(): void {
    this.unwritten = new Map([...this.lastWritten, ...this.unwritten]);
    this.writtenSamples = 0;
    this.writtenInRows = 0;
  }

  /** Takes up a series whose recorder died: everything up to its last `store` is there again. */
  restore(block: number): void {
    const rows = this.storedRows(1);
    this.writtenInRows = rows * kItemsPerRow;
    const chunks = Math.floor(rows / kRowsPerChunk[1]);
    const begun = readRows(this.file, this.id, 1, chunks * kRowsPerChunk[1], rows) ?? new Float32Array(0);
    this.builder.resume(1, chunks, joinItems([begun, readNewest(this.file, block, this.id, this.writtenInRows)]));
    for (const level of kCoarserLevels) {
      const count = this.storedRows(level) / kRowsPerChunk[level];
      this.builder.resume(level, count, this.binsFrom(level, count * kItemsPerChunk[level]));
    }
    this.writtenSamples = this.samples;
  }

  private storedRows(level: Level): number {
    const row = this.file
      .prepare('select position from chunk where series = ? and level = ? order by position desc limit 1')
      .get(this.id, level) as { position: number } | undefined;
    return row ? row.position + 1 : 0;
  }

  /** Makes the items of a level anew from the level below, which is complete. */
  private binsFrom(level: 10 | 200 | 8000, firstItem: number): Float32Array {
    const finer = finerLevel(level);
    const size = kItemsPerBin[level];
    const items: Float32Array[] = [];
    for (let position = ((firstItem / 2) * size) / kItemsPerChunk[finer]; ; position++) {
      const chunk = this.chunk(finer, position);
      const bins = Math.floor((chunk?.length ?? 0) / size);
      if (!chunk || bins === 0) break;
      const pairs = new Float32Array(2 * bins);
      for (let i = 0; i < bins; i++) writeExtremes(chunk, i * size, (i + 1) * size, pairs, 2 * i);
      items.push(pairs);
    }
    return joinItems(items);
  }
}

function readMoments(file: DatabaseFile, series: number, position: number): Float64Array | undefined {
  // What is no list of numbers counts as missing: the samples say the same.
  const sql =
    "select bins from moments where series = ? and position = ? and typeof(bins) = 'blob' and length(bins) % 8 = 0";
  const row = file.read(() => file.prepare(sql).get(series, position)) as { bins: Uint8Array } | undefined;
  return row && new Float64Array(row.bins.slice().buffer);
}
