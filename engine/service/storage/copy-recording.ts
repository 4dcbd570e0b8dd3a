import type { ChunkRows, FileBlocks } from '../samples/file-blocks';
import type { Calculator } from '../workers/thread-worker';
import { CancelledError } from '../workers/work';
import type { DatabaseFile } from './database-file';
import type { WriteStep } from './database-writer';
import type { NeededTicks } from './open-file';

/** What others get of a recording: without the documents of its project, and without what was deleted. */
export interface Extract {
  structure: string;
  /** Absent: no samples, and nothing of the blocks. */
  needed: readonly NeededTicks[] | undefined;
}

export interface CopyOptions {
  /** Absent: everything that the file holds. */
  extract?: Extract;
  signal?: AbortSignal;
}

/** Half a megabyte: whoever samples waits for no more. */
const kRowsAtOnce = { chunk: 32, moments: 1000 };
const kDocuments = ['stream', 'stream_part', 'structure'];
/** They change or go while somebody records or edits, and are small enough to be read in one moment. */
const kChanging = ['block', 'series', 'tail', 'newest', 'comment'];

/**
 * Writes an open file as it is at this moment into another, whatever is recorded, committed or renamed meanwhile. It is read
 * piece by piece between everything else; the new one grows in the calculator's thread. A failure leaves nothing behind.
 */
export async function copyRecording(
  file: DatabaseFile,
  blocks: FileBlocks,
  target: string,
  calculator: Calculator,
  { extract, signal }: CopyOptions = {},
): Promise<void> {
  const write = async (step: WriteStep) => {
    if (signal?.aborted) throw new CancelledError();
    await calculator.do({ kind: 'write', step });
  };
  const hasSamples = !extract || extract.needed !== undefined;
  const letGo = blocks.holdForCopy();
  try {
    const tables = [...(extract ? [] : kDocuments), ...(hasSamples ? kChanging : [])];
    const steps = tables.filter(table => hasTable(file, table)).map(table => insertInto(table, readAll(file, table)));
    if (extract) steps.push(insertInto('structure', [[1, extract.structure]]));
    const [lastChunk, lastMoments] = [lastRow(file, 'chunk'), lastRow(file, 'moments')];
    const isUnneeded = lookUp(extract?.needed ? blocks.rowsOutside(extract.needed) : []);

    await write({ begin: target });
    for (const step of steps) await write(step);
    if (hasSamples) {
      for (const rows of readRows(file, 'chunk', lastChunk)) {
        const needed = rows.filter(row => !isUnneeded(row as ChunkRow));
        await write(insertInto('chunk', needed));
      }
      for (const rows of readRows(file, 'moments', lastMoments)) await write(insertInto('moments', rows));
    }
    await write('end');
  } catch (error) {
    await calculator.do({ kind: 'write', step: 'give up' }).catch(() => {});
    throw error;
  } finally {
    letGo();
  }
}

type ChunkRow = [series: number, level: number, position: number, items: Uint8Array];

function lookUp(ranges: readonly ChunkRows[]): (row: ChunkRow) => boolean {
  const ofSeries = new Map<string, ChunkRows[]>();
  for (const range of ranges) {
    const key = `${range.series}:${range.level}`;
    ofSeries.set(key, [...(ofSeries.get(key) ?? []), range]);
  }
  return ([series, level, position]) =>
    ofSeries.get(`${series}:${level}`)?.some(({ from, to }) => position >= from && position < to) ?? false;
}

function insertInto(table: string, rows: unknown[][]): WriteStep {
  return { table, rows };
}

const hasTable = (file: DatabaseFile, table: string) =>
  file.prepare('select 1 from sqlite_master where name = ?').get(table) !== undefined;

const readAll = (file: DatabaseFile, table: string) =>
  file.read(() => file.prepare(`select * from ${table}`).raw().all()) as unknown[][];

const lastRow = (file: DatabaseFile, table: string) =>
  (file.read(() => file.prepare(`select max(rowid) as last from ${table}`).get()) as { last: number | null }).last ?? 0;

/** Up to a row that was the last one; new ones come behind it. */
function* readRows(file: DatabaseFile, table: keyof typeof kRowsAtOnce, last: number): Generator<unknown[][]> {
  const sql = `select rowid, * from ${table} where rowid > ? and rowid <= ? order by rowid limit ?`;
  for (let after = 0; ; ) {
    const rows = file.read(() => file.prepare(sql).raw().all(after, last, kRowsAtOnce[table])) as [
      number,
      ...unknown[],
    ][];
    const newest = rows.at(-1);
    if (!newest) return;
    after = newest[0];
    yield rows.map(([, ...row]) => row);
  }
}
