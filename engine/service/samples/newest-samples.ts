import { joinItems } from 'engine/samples/join-items';
import type { DatabaseFile } from '../storage/database-file';
import { toBytes, toFloats } from './chunk-cache';
import type { FillingSeries } from './stored-series';

/** A row in the file, and for each series the sample behind its last one there. */
interface Row {
  id: number;
  ends: number[];
}

/**
 * Keeps in the file what stands in no chunk yet of some series that fill theirs at the same time: one row for each `store`,
 * which goes when everything in it stands in chunks.
 */
export class NewestSamples {
  private rows: Row[] = [];
  private written: Row[] = [];

  constructor(
    private readonly file: DatabaseFile,
    private readonly block: number,
    private readonly series: readonly FillingSeries[],
  ) {}

  /** Part of a transaction, behind the chunks of the series; `forget` follows when that has succeeded. */
  store(): void {
    const isSettled = ({ ends }: Row) => this.series.every((one, i) => (ends[i] as number) <= one.samplesInRows);
    const kept = this.rows.findIndex(row => !isSettled(row));
    const settled = kept < 0 ? this.rows.length : kept;
    for (const { id } of this.rows.slice(0, settled)) this.file.prepare('delete from newest where id = ?').run(id);
    this.written = this.rows.slice(settled);

    const parts = this.series.map(one => one.loosePart());
    const samples = joinItems(parts.map(part => part.samples));
    if (samples.length === 0) return;
    const places = Float64Array.from(parts.flatMap(part => [part.series, part.first, part.samples.length]));
    const { lastInsertRowid } = this.file
      .prepare('insert into newest (block, parts, samples) values (?, ?, ?)')
      .run(this.block, new Uint8Array(places.buffer), toBytes(samples));
    this.written.push({ id: Number(lastInsertRowid), ends: parts.map(part => part.first + part.samples.length) });
  }

  forget(): void {
    this.rows = this.written;
  }

  /** The file is another one by now. */
  startAnew(): void {
    this.rows = [];
  }
}

/** What a series got last before its recorder died, from the first sample on that stands in no row of a chunk. */
export function readNewest(file: DatabaseFile, block: number, series: number, from: number): Float32Array {
  const found: Float32Array[] = [];
  const collect = (rows: { samples: Uint8Array }[]) => found.push(...rows.map(({ samples }) => toFloats(samples)));
  // Of a recorder of a former version.
  collect(
    file.prepare('select samples from tail where series = ? and sample >= ? order by sample').all(series, from) as {
      samples: Uint8Array;
    }[],
  );
  if (!file.prepare("select 1 from sqlite_master where name = 'newest'").get()) return joinItems(found);
  let end = from + found.reduce((length, samples) => length + samples.length, 0);
  const rows = file.prepare('select parts, samples from newest where block = ? order by id').all(block) as {
    parts: Uint8Array;
    samples: Uint8Array;
  }[];
  for (const row of rows) {
    const places = new Float64Array(row.parts.slice().buffer);
    const samples = toFloats(row.samples);
    for (let i = 0, at = 0; i < places.length; i += 3) {
      const [id, first, count] = places.subarray(i, i + 3) as unknown as [number, number, number];
      // What a failing drive had taken all the same stands there twice.
      if (id === series && first + count > end) {
        found.push(samples.subarray(at + Math.max(0, end - first), at + count));
        end = first + count;
      }
      at += count;
    }
  }
  return joinItems(found);
}
