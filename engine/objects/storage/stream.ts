import { ZorbelError } from 'engine/protocol/error';
import { kSnapshotStream } from 'engine/protocol/file-messages';
import type { StreamSys } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import { Handle } from '../handle';
import type { FileCore } from './file-core';

/** One stream of a storage, with a position of its own. */
export class Stream extends Handle<FileCore> implements StreamSys {
  private position = 0;

  constructor(
    core: FileCore,
    private readonly name: string,
    /** Every write is a commit of its own. */
    private readonly isCommitted: boolean,
  ) {
    super(core, 'Stream', name);
  }

  readSync(buffer: Uint8Array, offset: number, length: number, position: number | null): number {
    const from = position ?? this.position;
    const bytes = this.read(from, length);
    buffer.set(bytes, offset);
    if (position === null) this.position = from + bytes.length;
    return bytes.length;
  }

  readFileSync(options?: 'utf8' | null | { encoding?: 'utf8' | null; flag?: string }): string | Uint8Array {
    const encoding = typeof options === 'string' ? options : options?.encoding;
    const bytes = this.read(0, this.core.size(this.name));
    return encoding ? new TextDecoder().decode(bytes) : bytes;
  }

  write(data: string | Uint8Array, _options: unknown, cb: (error?: ZorbelError | null) => void): void {
    const bytes = toBytes(data);
    const { position } = this;
    this.position += bytes.length;
    this.send(bytes, position, cb);
  }

  writeFile(data: string | Uint8Array, _options: unknown, cb: (error?: ZorbelError | null) => void): void {
    const bytes = toBytes(data);
    this.position = bytes.length;
    this.send(bytes, undefined, cb);
  }

  getStreamSizeBytes(): number {
    return this.core.size(this.name);
  }

  setStreamSizeBytes(size: number): void {
    this.core.resize(this.name, size, this.isCommitted);
  }

  seek(offset: number, origin: 0 | 1 | 2): number {
    const base = origin === 0 ? 0 : origin === 1 ? this.position : this.core.size(this.name);
    this.position = Math.max(0, base + offset);
    return this.position;
  }

  private read(from: number, length: number): Uint8Array {
    return this.core.read(this.name, from, length);
  }

  private send(bytes: Uint8Array, position: number | undefined, cb: (error?: ZorbelError | null) => void): void {
    if (this.isReleased) {
      getConnection().turns.add(() => cb(new ZorbelError('The stream is used after release.', 'RELEASED')));
      return;
    }
    const { core, name, isCommitted } = this;
    const end = (position ?? 0) + bytes.length;
    core.setSize(name, position === undefined ? end : Math.max(end, core.size(name)));
    // The recording's own state belongs to the moment at which this stream was written.
    const recorded = name === kSnapshotStream ? core.content?.takeStructure() : undefined;
    core.write({ stream: name, bytes, position, isCommitted, ...recorded }, error => cb(error));
  }
}

function toBytes(data: string | Uint8Array): Uint8Array {
  return typeof data === 'string' ? new TextEncoder().encode(data) : data;
}
