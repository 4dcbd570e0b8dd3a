import { ZorbelError } from 'engine/protocol/error';
import type { BlockSetup, RecordedBlock, RecordedChannel, StoredAnnotation } from 'engine/protocol/records';
import { kItemsPerChunk, samplesBeforeTick } from 'engine/samples/levels';
import { completeTicks } from 'engine/samples/memory-series';
import type { SampleSource } from 'engine/samples/sample-source';
import { type DatabaseFile, notWritable } from '../storage/database-file';
import type { NeededTicks } from '../storage/open-file';
import { type ChunkCache, kRowsPerChunk } from './chunk-cache';
import { FillingSeries, StoredSeries } from './stored-series';

interface BlockRow {
  number: number;
  setup: string;
  ticks: number;
  finished: number;
}

/** A block that fills, or whose end is still to be written: its channels, and what of it is safely in the file. */
export interface FillingBlock {
  readonly block: RecordedBlock;
  readonly series: FillingSeries[];
}

/**
 * The recorded blocks of one file. They are written by commits of their own, apart from what the page saves, and never
 * changed once they are finished.
 */
export class FileBlocks {
  private readonly filling = new Map<number, FillingBlock>();
  private readonly finished = new Map<string, SampleSource>();
  private readonly seriesIds = new Map<string, number>();

  constructor(
    private readonly file: DatabaseFile,
    private readonly cache: ChunkCache,
  ) {
    this.closeLeftBlocks();
  }

  /** Samples may be here that are not in the file. */
  get isChanged(): boolean {
    return this.filling.size > 0 && !this.file.isReadOnly;
  }

  list(): RecordedBlock[] {
    const rows = this.file.read(() => this.file.prepare('select * from block order by number').all()) as BlockRow[];
    return rows.map(row => this.filling.get(row.number)?.block ?? toBlock(row));
  }

  begin(setup: BlockSetup & { channels: RecordedChannel[] }): FillingBlock {
    let number = 0;
    const ids: number[] = [];
    this.commit(() => {
      const text = JSON.stringify(setup);
      number = Number(
        this.file.prepare('insert into block (setup, ticks, finished) values (?, 0, 0)').run(text).lastInsertRowid,
      );
      const insert = this.file.prepare('insert into series (block, place, samples) values (?, ?, 0)');
      for (const place of setup.channels.keys()) ids.push(Number(insert.run(number, place).lastInsertRowid));
    });
    const series = ids.map(id => new FillingSeries(this.file, this.cache, id));
    const filling = { block: { ...setup, number, ticks: 0, isFilling: true }, series };
    this.filling.set(number, filling);
    return filling;
  }

  /** Puts everything that has arrived into the file. What cannot be written now waits for the next time. */
  write(): void {
    if (!this.isChanged) return;
    const blocks = [...this.filling.values()];
    this.commit(() => {
      for (const { block, series } of blocks) {
        for (const one of series) one.store();
        const isFinished = series.every(one => one.isFinished);
        this.file
          .prepare('update block set ticks = ?, finished = ? where number = ?')
          .run(ticksOf(block, series), isFinished ? 1 : 0, block.number);
      }
    });
    for (const { block, series } of blocks) {
      for (const one of series) one.forget();
      if (block.isFilling) continue;
      this.filling.delete(block.number);
      series.forEach((one, place) => {
        this.finished.set(`${block.number}:${place}`, one);
      });
    }
  }

  /** Closes a block with all its samples. */
  end({ block, series }: FillingBlock): void {
    for (const one of series) one.finish();
    block.ticks = ticksOf(block, series);
    block.isFilling = false;
    this.write();
  }

  source(block: number, place: number): SampleSource | undefined {
    const filling = this.filling.get(block);
    if (filling) return filling.series[place];
    const key = `${block}:${place}`;
    let source = this.finished.get(key);
    if (!source) {
      const row = this.file.read(() =>
        this.file.prepare('select id, samples from series where block = ? and place = ?').get(block, place),
      ) as { id: number; samples: number } | undefined;
      if (!row) return undefined;
      source = new StoredSeries(this.file, this.cache, row.id, row.samples);
      this.finished.set(key, source);
    }
    return source;
  }

  seriesId(block: number, place: number): number | undefined {
    const key = `${block}:${place}`;
    const known = this.seriesIds.get(key);
    if (known !== undefined) return known;
    const row = this.file.prepare('select id from series where block = ? and place = ?').get(block, place);
    const id = (row as { id: number } | undefined)?.id;
    if (id !== undefined) this.seriesIds.set(key, id);
    return id;
  }

  comments(): StoredAnnotation[] {
    const rows = this.file.read(() => this.file.prepare('select record from comment order by id').all());
    return (rows as { record: string }[]).map(({ record }) => JSON.parse(record));
  }

  /** Odd, since the page gives the even ones; rows are never deleted, so no number comes twice. */
  nextCommentNumber(): number {
    const row = this.file.prepare('select max(id) as last from comment').get() as { last: number | null };
    return (row.last ?? -1) + 2;
  }

  writeComment(record: StoredAnnotation): void {
    this.commit(() => {
      this.file
        .prepare('insert or replace into comment (id, record) values (?, ?)')
        .run(record.id, JSON.stringify(record));
    });
  }

  /**
   * Gives back the room of samples that nothing needs any more: whole chunks outside the needed stretches. Some of it may
   * wait for the next time, since the recorder cannot write meanwhile.
   */
  free(needed: readonly NeededTicks[], mostChunks = 200): void {
    const last = Math.max(0, ...needed.map(({ block }) => block));
    let freed = 0;
    for (const block of this.list()) {
      if (block.isFilling || block.number > last || freed > mostChunks) continue;
      const pieces = needed.filter(piece => piece.block === block.number).sort((a, b) => a.first - b.first);
      const gaps = gapsBetween(pieces, block.ticks);
      if (gaps.length > 0) freed += this.freeGaps(block, gaps);
    }
  }

  private freeGaps(block: RecordedBlock, gaps: { from: number; to: number }[]): number {
    let freed = 0;
    const remove = 'delete from chunk where series = ? and level = ? and position >= ? and position < ?';
    const removeMoments = 'delete from moments where series = ? and position >= ? and position < ?';
    this.file.transaction(() => {
      block.channels.forEach(({ samplesPerTick }, place) => {
        const id = this.seriesId(block.number, place);
        for (const { from, to } of gaps) {
          for (const level of [1, 10] as const) {
            const samples = kItemsPerChunk[level] * level;
            const first = Math.ceil(samplesBeforeTick(from, samplesPerTick) / samples);
            // What follows the gap begins with the sample in force there, which may stand before it. The last chunk is
            // shorter; it goes when the whole rest goes.
            const position =
              to === block.ticks
                ? Math.ceil(samplesBeforeTick(to, samplesPerTick) / samples)
                : Math.floor((to * samplesPerTick + 1e-9) / samples);
            const rows = kRowsPerChunk[level];
            freed += this.file.prepare(remove).run(id, level, first * rows, position * rows).changes / rows;
            if (level === 1) this.file.prepare(removeMoments).run(id, first, position);
          }
        }
      });
    });
    return freed;
  }

  /** What fails here ends a recording, so the user is told more than that access is denied or the drive has an error. */
  private commit(work: () => void): void {
    try {
      this.file.transaction(work);
    } catch (error) {
      const { code } = error as ZorbelError;
      throw /^(EACCES|SQLITE_IOERR)/.test(code) ? new ZorbelError(notWritable(this.file.path), code) : error;
    }
  }

  private closeLeftBlocks(): void {
    const rows = this.file.read(() => this.file.prepare('select * from block where finished = 0').all()) as BlockRow[];
    for (const row of rows) {
      const block = toBlock(row);
      const series = block.channels.map((_, place) => {
        const one = new FillingSeries(this.file, this.cache, this.seriesId(row.number, place) as number);
        this.file.read(() => one.restore());
        return one;
      });
      const filling = { block, series };
      this.filling.set(row.number, filling);
      try {
        this.end(filling);
      } catch {
        // On a full disk too the data can be seen.
      }
    }
  }
}

function toBlock({ number, setup, ticks }: BlockRow): RecordedBlock {
  return { ...(JSON.parse(setup) as BlockSetup & { channels: RecordedChannel[] }), number, ticks, isFilling: false };
}

function ticksOf(block: RecordedBlock, series: readonly SampleSource[]): number {
  return completeTicks(
    series,
    block.channels.map(({ samplesPerTick }) => samplesPerTick),
  );
}

function gapsBetween(pieces: readonly NeededTicks[], ticks: number): { from: number; to: number }[] {
  const gaps: { from: number; to: number }[] = [];
  let from = 0;
  for (const { first, end } of pieces) {
    if (first > from) gaps.push({ from, to: first });
    from = Math.max(from, end);
  }
  if (from < ticks) gaps.push({ from, to: ticks });
  return gaps;
}
