import { damaged } from 'engine/protocol/error';
import type { DatabaseFile } from './database-file';

/** A stream as its readers see it: the first `kept` bytes of what the file holds, then what was written since. */
interface Content {
  kept: number;
  added: Uint8Array;
  /** Bytes of `added` that count. */
  addedLength: number;
}

/**
 * The named streams of a file. Writes are held back in memory until `store` is called inside a commit: the recorder, which
 * commits every second, must never publish half a save. They do not need the file, which may be out of reach until then.
 */
export class Streams {
  private readonly changed = new Map<string, Content>();
  /** Of all streams in the file, which nobody else writes. */
  private stored: Map<string, number>;

  constructor(private readonly file: DatabaseFile) {
    this.stored = this.readSizes();
  }

  get isChanged(): boolean {
    return this.changed.size > 0;
  }

  exists(name: string): boolean {
    return this.changed.has(name) || this.stored.has(name);
  }

  /** Makes a missing one, which the next commit writes. */
  create(name: string): void {
    if (this.exists(name)) return;
    this.changed.set(name, { kept: 0, added: new Uint8Array(0), addedLength: 0 });
  }

  /** Of all that there are. */
  sizes(): Record<string, number> {
    const names = new Set([...this.stored.keys(), ...this.changed.keys()]);
    return Object.fromEntries([...names].map(name => [name, this.size(name)]));
  }

  size(name: string): number {
    const content = this.changed.get(name);
    return content ? content.kept + content.addedLength : this.storedSize(name);
  }

  read(name: string, from: number, length: number): Uint8Array {
    const end = Math.max(from, Math.min(from + length, this.size(name)));
    const bytes = new Uint8Array(end - from);
    const content = this.changed.get(name);
    const kept = content ? content.kept : end;
    if (from < kept) this.readStored(name, from, bytes.subarray(0, Math.min(end, kept) - from));
    if (content && end > kept) {
      const start = Math.max(from, kept);
      bytes.set(content.added.subarray(start - kept, end - kept), start - from);
    }
    return bytes;
  }

  /** A gap before `position` is filled with zeros. */
  write(name: string, position: number, bytes: Uint8Array): void {
    const content = this.changeFrom(name, position);
    const start = position - content.kept;
    makeRoom(content, start + bytes.length);
    content.added.set(bytes, start);
    content.addedLength = Math.max(content.addedLength, start + bytes.length);
  }

  /** What the file holds already is not written again: many recordings are saved, and few have changed. */
  replace(name: string, bytes: Uint8Array): void {
    if (this.isStored(name, bytes)) {
      this.changed.delete(name);
      return;
    }
    const content = this.content(name);
    content.kept = 0;
    content.added = bytes;
    content.addedLength = bytes.length;
  }

  resize(name: string, size: number): void {
    if (this.exists(name) && size === this.size(name)) return;
    const content = this.content(name);
    if (size <= content.kept) {
      content.kept = size;
      content.addedLength = 0;
      return;
    }
    const length = size - content.kept;
    makeRoom(content, length);
    content.added.fill(0, Math.min(length, content.addedLength), content.added.length);
    content.addedLength = length;
  }

  /** Part of a transaction; `forget` follows when that has succeeded. */
  store(): void {
    for (const [name, content] of this.changed) {
      this.file.prepare('insert or ignore into stream (name) values (?)').run(name);
      const id = this.id(name) as number;
      // What the file has itself: a drive that failed at the end of the last commit may have it all the same.
      if (content.kept < this.sizeInFile(id)) this.cutStored(id, content.kept);
      if (content.addedLength > 0) {
        this.file
          .prepare('insert into stream_part (stream, start, bytes) values (?, ?, ?)')
          .run(id, content.kept, content.added.subarray(0, content.addedLength));
      }
    }
  }

  forget(): void {
    for (const [name, { kept, addedLength }] of this.changed) this.stored.set(name, kept + addedLength);
    this.changed.clear();
  }

  abandon(): void {
    this.changed.clear();
  }

  /** The file is another one by now, which may have less of them: what is missing there counts as zeros. */
  startAnew(): void {
    this.stored = this.readSizes();
    for (const [name, content] of this.changed) {
      const missing = content.kept - this.storedSize(name);
      if (missing <= 0) continue;
      const added = new Uint8Array(missing + content.addedLength);
      added.set(content.added.subarray(0, content.addedLength), missing);
      this.changed.set(name, { kept: content.kept - missing, added, addedLength: added.length });
    }
  }

  /** Each part begins where the one before it ends: a stream would be as long as a wrong number says. */
  private readSizes(): Map<string, number> {
    const sql = `
      select stream from stream_part group by stream
      having sum(length(bytes)) <> max(start + length(bytes)) or min(start) <> 0 or min(typeof(bytes) = 'blob') = 0`;
    return this.file.read(() => {
      const broken = new Set(this.file.prepare(sql).pluck().all());
      const rows = this.file.prepare('select id, name from stream').all() as { id: number; name: string }[];
      return new Map(rows.map(({ id, name }) => [name, broken.has(id) ? this.sizeBeforeGap(id) : this.sizeInFile(id)]));
    });
  }

  /** Two programs that wrote the same file have left one: steps behind it are of no use. */
  private sizeBeforeGap(stream: number): number {
    const sql =
      'select start, length(bytes) as length, typeof(bytes) as type from stream_part where stream = ? order by start';
    const parts = this.file.prepare(sql).all(stream) as {
      start: number;
      length: number;
      type: string;
    }[];
    let size = 0;
    for (const { start, length, type } of parts) {
      if (start > size && size > 0) break;
      if (start !== size || type !== 'blob') throw damaged(this.file.path);
      size += length;
    }
    return size;
  }

  private content(name: string): Content {
    let content = this.changed.get(name);
    if (!content) {
      content = { kept: this.storedSize(name), added: new Uint8Array(0), addedLength: 0 };
      this.changed.set(name, content);
    }
    return content;
  }

  /** Overwriting what the file holds takes the rest of it into memory; appending, the usual case, reads nothing. */
  private changeFrom(name: string, position: number): Content {
    const content = this.content(name);
    if (position >= content.kept) return content;
    const rest = this.read(name, position, Number.POSITIVE_INFINITY);
    content.kept = position;
    content.added = rest;
    content.addedLength = rest.length;
    return content;
  }

  private id(name: string): number | undefined {
    const row = this.file.read(() => this.file.prepare('select id from stream where name = ?').get(name));
    return (row as { id: number } | undefined)?.id;
  }

  private isStored(name: string, bytes: Uint8Array): boolean {
    if (this.stored.get(name) !== bytes.length) return false;
    const stored = new Uint8Array(bytes.length);
    try {
      this.readStored(name, 0, stored);
    } catch {
      return false; // the commit tells
    }
    return Buffer.compare(stored, bytes) === 0;
  }

  private storedSize(name: string): number {
    return this.stored.get(name) ?? 0;
  }

  private sizeInFile(id: number): number {
    const row = this.file
      .prepare('select start + length(bytes) as size from stream_part where stream = ? order by start desc limit 1')
      .get(id) as { size: number } | undefined;
    return row?.size ?? 0;
  }

  private readStored(name: string, from: number, into: Uint8Array): void {
    const rows = this.file.read(() =>
      this.file
        .prepare(
          `select start, bytes from stream_part where stream = @id and start < @end
           and start >= (select coalesce(max(start), 0) from stream_part where stream = @id and start <= @from) order by start`,
        )
        .all({ id: this.id(name), from, end: from + into.length }),
    ) as { start: number; bytes: Uint8Array }[];
    for (const { start, bytes } of rows) {
      const skipped = Math.max(0, from - start);
      into.set(bytes.subarray(skipped, from + into.length - start), Math.max(0, start - from));
    }
  }

  private cutStored(id: number, size: number): void {
    const last = this.file
      .prepare('select start, bytes from stream_part where stream = ? and start < ? order by start desc limit 1')
      .get(id, size) as { start: number; bytes: Uint8Array } | undefined;
    this.file.prepare('delete from stream_part where stream = ? and start >= ?').run(id, size);
    if (last && last.start + last.bytes.length > size) {
      this.file
        .prepare('update stream_part set bytes = ? where stream = ? and start = ?')
        .run(last.bytes.subarray(0, size - last.start), id, last.start);
    }
  }
}

function makeRoom(content: Content, length: number): void {
  if (length <= content.added.length) return;
  const larger = new Uint8Array(Math.max(length, 2 * content.added.length));
  larger.set(content.added.subarray(0, content.addedLength));
  content.added = larger;
}
