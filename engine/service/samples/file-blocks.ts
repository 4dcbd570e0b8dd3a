import { damaged } from 'engine/protocol/error';
import type { BlockSetup, RecordedBlock, RecordedChannel, StoredAnnotation } from 'engine/protocol/records';
import { kItemsPerChunk, type Level, samplesBeforeTick } from 'engine/samples/levels';
import { completeTicks } from 'engine/samples/memory-series';
import type { SampleSource } from 'engine/samples/sample-source';
import type { DatabaseFile } from '../storage/database-file';
import type { CommitPart, NeededTicks } from '../storage/open-file';
import { kNewestTable } from '../storage/schema';
import { type ChunkCache, kRowsPerChunk } from './chunk-cache';
import { NewestSamples } from './newest-samples';
import { hasRoomFor, readBlocks, readComments } from './stored-blocks';
import { FillingSeries, StoredSeries } from './stored-series';

/** 10 MB, a moment's work. */
const kChunksRemovedAtOnce = 40;

/** The rows `from … to)` of a level. */
export interface ChunkRows {
  series: number;
  level: Level;
  from: number;
  to: number;
}

/** A block that fills, or whose end is still to be written: its channels, and what of it is safely in the file. */
export interface FillingBlock {
  readonly block: RecordedBlock;
  readonly series: FillingSeries[];
  /** For each rate, since series of one rate fill their chunks together. */
  readonly newest: NewestSamples[];
  /** How it was set up, until that is in the file. */
  unwrittenSetup: string | undefined;
}

/**
 * The recorded blocks of one file. While they fill they are written every second, and with what the page saves; they are never changed
 * once they are finished. While the file cannot be written, blocks begin, grow and end in memory.
 */
export class FileBlocks implements CommitPart {
  private readonly blocks: RecordedBlock[] = [];
  private readonly filling = new Map<number, FillingBlock>();
  private readonly finished = new Map<string, SampleSource>();
  private readonly seriesIds = new Map<string, number>();
  private unwrittenComments = new Map<number, StoredAnnotation>();
  private lastNumbers: { block: number; series: number; comment: number } | undefined;
  private unneeded: ChunkRows[] = [];
  private copies = 0;

  constructor(
    private readonly file: DatabaseFile,
    private readonly cache: ChunkCache,
  ) {
    const { finished, left } = readBlocks(file);
    this.blocks = [...finished, ...left].sort((a, b) => a.number - b.number);
    this.close(left);
  }

  /** Samples may be here that are not in the file. */
  get isChanged(): boolean {
    return (this.filling.size > 0 || this.unwrittenComments.size > 0) && !this.file.isReadOnly;
  }

  /** Of samples that are nowhere else. */
  get unwrittenBytes(): number {
    const series = [...this.filling.values()].flatMap(filling => filling.series);
    return series.reduce((sum, { unwrittenSamples }) => sum + 4 * unwrittenSamples, 0);
  }

  list(): readonly RecordedBlock[] {
    return this.blocks;
  }

  /** The file has it with the next `write`. */
  begin(setup: BlockSetup & { channels: RecordedChannel[] }, number = this.last.block + 1): FillingBlock {
    const { last } = this;
    if (number !== last.block + 1) throw new Error(`Block ${number} of ${this.file.path} comes behind ${last.block}.`);
    last.block = number;
    const series = setup.channels.map((_, place) => {
      const id = ++last.series;
      this.seriesIds.set(`${number}:${place}`, id);
      return new FillingSeries(this.file, this.cache, id);
    });
    const block = { ...setup, number, ticks: 0, isFilling: true };
    const filling = this.fill(block, series);
    filling.unwrittenSetup = JSON.stringify(setup);
    this.blocks.push(block);
    return filling;
  }

  /** Puts everything that has arrived into the file. What cannot be written now waits for the next time. */
  write(): void {
    if (!this.isChanged) return;
    this.file.transaction(() => this.store());
    this.forget();
  }

  store(): void {
    for (const { block, series, newest, unwrittenSetup } of this.filling.values()) {
      if (unwrittenSetup !== undefined) this.storeBeginning(block, unwrittenSetup);
      for (const one of [...series, ...newest]) one.store();
      if (!block.isFilling) this.storeEnd(block);
    }
    const insert = this.file.prepare('insert or replace into comment (id, record) values (?, ?)');
    for (const [id, comment] of this.unwrittenComments) insert.run(id, JSON.stringify(comment));
  }

  forget(): void {
    for (const filling of [...this.filling.values()]) {
      filling.unwrittenSetup = undefined;
      for (const one of [...filling.series, ...filling.newest]) one.forget();
      if (!filling.block.isFilling) this.filling.delete(filling.block.number);
    }
    this.unwrittenComments = new Map();
  }

  private storeBeginning({ number, channels }: RecordedBlock, setup: string): void {
    this.file.prepare(kNewestTable).run();
    this.file
      .prepare('insert or replace into block (number, setup, ticks, finished) values (?, ?, 0, 0)')
      .run(number, setup);
    const insert = this.file.prepare('insert or replace into series (id, block, place, samples) values (?, ?, ?, 0)');
    for (const place of channels.keys()) insert.run(this.seriesId(number, place), number, place);
  }

  /** These and lower numbers have been given to others, of which the file need not know. */
  leaveOut({ block, comment }: { block: number; comment: number }): void {
    const { last } = this;
    last.block = Math.max(last.block, block);
    last.comment = Math.max(last.comment, comment);
  }

  /** The highest numbers that rows of these tables have had, or that the page has heard of. */
  get last(): { block: number; series: number; comment: number } {
    this.lastNumbers ??= this.readLast();
    return this.lastNumbers;
  }

  private readLast(): { block: number; series: number; comment: number } {
    // What the page has stored may name a block that a kill has kept from the file: the next one would count as deleted.
    const sql = `select
      max((select coalesce(max(seq), 0) from sqlite_sequence where name = 'block'), ${known('lastBlock', 0)}) as block,
      (select coalesce(max(id), 0) from series) as series,
      max((select coalesce(max(id), -1) from comment), ${known('lastComment', -1)}) as comment`;
    return this.file.read(() => this.file.prepare(sql).get()) as { block: number; series: number; comment: number };
  }

  /** Before, the length of a block follows from its samples. */
  private storeEnd({ number, ticks }: RecordedBlock): void {
    this.file.prepare('update block set ticks = ?, finished = 1 where number = ?').run(ticks, number);
    // What a recorder has left that died, perhaps one of a former version, which had no such table.
    this.file.prepare(kNewestTable).run();
    this.file.prepare('delete from newest where block = ?').run(number);
  }

  /**
   * The file is another one by now, such as an older copy. Blocks of others go from it, and those that fill are written again, as far as
   * they are still here.
   */
  startAnew(): void {
    for (const filling of this.filling.values()) {
      const { number: _, ticks: __, isFilling: ___, ...setup } = filling.block;
      filling.unwrittenSetup = JSON.stringify(setup);
      for (const one of [...filling.series, ...filling.newest]) one.startAnew();
    }
    const { finished, left } = readBlocks(this.file);
    const isOurs = (other: RecordedBlock) =>
      this.blocks.some(({ number, startUtc }) => number === other.number && startUtc === other.startUtc);
    const others = [...finished, ...left].filter(block => !isOurs(block));
    if (others.length > 0) this.file.transaction(() => this.remove(others));
  }

  private remove(blocks: readonly RecordedBlock[]): void {
    for (const { number } of blocks) {
      for (const table of ['chunk', 'moments', 'tail', 'shifted_chunk']) {
        const sql = `delete from ${table} where series in (select id from series where block = ?)`;
        this.file.prepare(sql).run(number);
      }
      this.file.prepare(kNewestTable).run();
      this.file.prepare('delete from newest where block = ?').run(number);
      this.file.prepare('delete from series where block = ?').run(number);
      this.file.prepare('delete from block where number = ?').run(number);
    }
  }

  /** The file has its end with the next `write`. */
  end({ block, series }: FillingBlock): void {
    for (const one of series) one.finish();
    block.ticks = ticksOf(block, series);
    block.isFilling = false;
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
    const written = readComments(this.file).map(comment => [comment.id, comment] as const);
    return [...new Map([...written, ...this.unwrittenComments]).values()];
  }

  /** It goes into the file with the samples around it. */
  takeComment(record: StoredAnnotation): void {
    this.unwrittenComments.set(record.id, record);
  }

  /** Nothing needs samples outside these stretches any more; `tidy` gives their room back. */
  need(needed: readonly NeededTicks[]): void {
    this.unneeded = this.rowsOutside(needed);
  }

  /**
   * Removes what nothing needs and shortens the file, for about so many milliseconds, since nothing can be written
   * meanwhile. The rest waits for the next time.
   */
  tidy(milliseconds: number): void {
    if (this.file.isReadOnly || this.copies > 0) return;
    // Unless somebody needs the room: on a full drive samples wait for it.
    if (this.file.isSlow && !this.isChanged) return;
    const end = performance.now() + milliseconds;
    let isDone = false;
    while (!isDone && performance.now() < end) {
      const range = this.unneeded.at(-1);
      const hasRemoved = range !== undefined && this.removeSome(range);
      if (!hasRemoved) this.unneeded.pop();
      const hasShortened = this.file.shorten();
      isDone = range === undefined && !hasShortened;
    }
  }

  /** No chunk that is in the file goes until the function that is returned is called. */
  holdForCopy(): () => void {
    this.copies++;
    return () => {
      this.copies--;
    };
  }

  /** Whole chunks of which nothing lies in these stretches. */
  rowsOutside(needed: readonly NeededTicks[]): ChunkRows[] {
    const last = Math.max(0, ...needed.map(({ block }) => block));
    return this.list().flatMap(block => {
      if (block.isFilling || block.number > last) return [];
      const pieces = needed.filter(piece => piece.block === block.number).sort((a, b) => a.first - b.first);
      const gaps = gapsBetween(pieces, block.ticks);
      return gaps.length > 0 ? this.rowsInGaps(block, gaps) : [];
    });
  }

  private rowsInGaps(block: RecordedBlock, gaps: { from: number; to: number }[]): ChunkRows[] {
    return block.channels.flatMap(({ samplesPerTick }, place) => {
      const series = this.seriesId(block.number, place);
      if (series === undefined) return [];
      return gaps.flatMap(({ from, to }) =>
        ([1, 10] as const).map(level => {
          const samples = kItemsPerChunk[level] * level;
          const first = Math.ceil(samplesBeforeTick(from, samplesPerTick) / samples);
          // What follows the gap begins with the sample in force there, which may stand before it. The last chunk is
          // shorter; it goes when the whole rest goes.
          const end =
            to === block.ticks
              ? Math.ceil(samplesBeforeTick(to, samplesPerTick) / samples)
              : Math.floor((to * samplesPerTick + 1e-9) / samples);
          return { series, level, from: first * kRowsPerChunk[level], to: end * kRowsPerChunk[level] };
        }),
      );
    });
  }

  /** False when none was left. */
  private removeSome({ series, level, from, to }: ChunkRows): boolean {
    const among = 'from chunk where series = ? and level = ? and position >= ? and position < ?';
    const first = this.file
      .prepare(`select position ${among} order by position limit 1`)
      .get(series, level, from, to) as { position: number } | undefined;
    if (!first) return false;
    const rows = kRowsPerChunk[level];
    const position = Math.floor(first.position / rows);
    const end = Math.min(position + kChunksRemovedAtOnce, to / rows);
    this.file.transaction(() => {
      this.file.prepare(`delete ${among}`).run(series, level, position * rows, end * rows);
      if (level !== 1) return;
      this.file
        .prepare('delete from moments where series = ? and position >= ? and position < ?')
        .run(series, position, end);
    });
    return true;
  }

  private fill(block: RecordedBlock, series: FillingSeries[]): FillingBlock {
    const rates = new Set(block.channels.map(({ samplesPerTick }) => samplesPerTick));
    const newest = [...rates].map(rate => {
      const alike = series.filter((_, place) => block.channels[place]?.samplesPerTick === rate);
      return new NewestSamples(this.file, block.number, alike);
    });
    const filling: FillingBlock = { block, series, newest, unwrittenSetup: undefined };
    this.filling.set(block.number, filling);
    return filling;
  }

  /** Blocks whose recorder died. */
  private close(left: readonly RecordedBlock[]): void {
    const restored = left.map(block => {
      const series = block.channels.map((_, place) => {
        const id = this.seriesId(block.number, place);
        if (id === undefined) throw damaged(this.file.path);
        const one = new FillingSeries(this.file, this.cache, id);
        this.file.read(() => one.restore(block.number));
        if (!hasRoomFor(this.file, one.samples)) throw damaged(this.file.path);
        return one;
      });
      return this.fill(block, series);
    });
    for (const filling of restored) this.end(filling);
    try {
      this.write();
    } catch {
      // On a full disk too the data can be seen.
    }
  }
}

const known = (number: string, atLeast: number): string =>
  `coalesce((select json_extract(text, '$.${number}') from structure), ${atLeast})`;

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
