import { LevelBuilder } from 'engine/samples/level-builder';
import { kItemsPerChunk, type Level } from 'engine/samples/levels';
import type { ShiftedLevels } from 'engine/samples/sample-piece';
import type { SampleSource } from 'engine/samples/sample-source';
import { BudgetedMap, MemoryBudget } from '../memory-budget';
import type { DatabaseFile } from '../storage/database-file';
import type { CommitPart } from '../storage/open-file';
import { toBytes, toFloats } from './chunk-cache';

interface Made {
  samples: number;
  chunks: Map<string, Float32Array>;
}

/**
 * Coarse levels of blocks that a deletion cut: their bins begin at another sample than the source's. Making them reads
 * every sample, so that is done in small steps beside everything else; they go into the file with the next commit.
 */
export class ShiftedLevelsMaker implements CommitPart {
  private readonly made: BudgetedMap<string, Made>;
  private readonly unwritten = new Set<string>();
  private readonly underWay = new Set<string>();

  /** Without a file the levels are only kept in memory. What gives way there is made again when needed. */
  constructor(
    private readonly file: DatabaseFile | undefined,
    memory = new MemoryBudget(Number.POSITIVE_INFINITY),
  ) {
    this.made = new BudgetedMap(memory);
  }

  get isChanged(): boolean {
    return this.unwritten.size > 0;
  }

  of(source: SampleSource, series: number): ShiftedLevels {
    return {
      get: (level, firstSample) => {
        const made = this.find(`${series}:${firstSample}`, series, firstSample, source);
        return (
          made && {
            samples: made.samples,
            isFinished: true,
            chunk: (_level, position) => made.chunks.get(`${level}:${position}`),
          }
        );
      },
    };
  }

  /** Resolves true when the levels were made now, false when somebody else is at it. Fails when the file is closed meanwhile. */
  async make(source: SampleSource, series: number, firstSample: number): Promise<boolean> {
    const key = `${series}:${firstSample}`;
    if (this.underWay.has(key) || this.made.has(key)) return false;
    this.underWay.add(key);
    try {
      this.keep(key, await this.build(source, firstSample));
    } finally {
      this.underWay.delete(key);
    }
    if (this.file && !this.file.isReadOnly) this.unwritten.add(key);
    return true;
  }

  private async build(source: SampleSource, firstSample: number): Promise<Made> {
    const chunks = new Map<string, Float32Array>();
    const builder = new LevelBuilder((level, position, items) => {
      if (level === 200 || level === 8000) chunks.set(`${level}:${position}`, items.slice());
    });
    const size = kItemsPerChunk[1];
    for (let sample = firstSample; sample < source.samples; ) {
      const position = Math.floor(sample / size);
      const end = Math.min(source.samples, (position + 1) * size);
      const chunk = source.chunk(1, position) ?? new Float32Array(end - position * size).fill(Number.NaN);
      builder.append(chunk.subarray(sample - position * size, end - position * size));
      sample = end;
      await new Promise(resolve => setImmediate(resolve));
    }
    builder.finish();
    return { samples: source.samples - firstSample, chunks };
  }

  store(): void {
    const insert = this.file?.prepare(
      'insert or replace into shifted_chunk (series, sample, level, position, items) values (?, ?, ?, ?, ?)',
    );
    for (const key of this.unwritten) {
      for (const [chunk, items] of this.made.get(key)?.chunks ?? []) {
        insert?.run(...key.split(':').map(Number), ...chunk.split(':').map(Number), toBytes(items));
      }
    }
  }

  forget(): void {
    this.unwritten.clear();
  }

  private find(key: string, series: number, firstSample: number, source: SampleSource): Made | undefined {
    const made = this.made.get(key);
    if (made || !this.file) return made;
    const rows = this.file.read(() =>
      this.file
        ?.prepare('select level, position, items from shifted_chunk where series = ? and sample = ?')
        .all(series, firstSample),
    ) as { level: Level; position: number; items: Uint8Array }[];
    if (rows.length === 0) return undefined;
    const stored: Made = {
      samples: source.samples - firstSample,
      chunks: new Map(rows.map(({ level, position, items }) => [`${level}:${position}`, toFloats(items)])),
    };
    this.keep(key, stored);
    return stored;
  }

  private keep(key: string, made: Made): void {
    const bytes = [...made.chunks.values()].reduce((sum, { byteLength }) => sum + byteLength, 0);
    this.made.set(key, made, bytes);
  }
}
