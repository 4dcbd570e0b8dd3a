import { ZorbelError } from 'engine/protocol/error';
import {
  kCloseFile,
  kCommitFile,
  kFileMoved,
  kOpenFile,
  kResizeStream,
  kWriteStream,
  type OpenedFile,
} from 'engine/protocol/file-messages';
import type { Call } from 'engine/protocol/message';
import type { Cb } from 'engine/protocol/types';
import type { Connection } from '../connection';
import { Core } from '../core';
import { getConnection } from '../current-connection';

/** What must be written together with the snapshot of a recording. */
export interface RecordedStructure {
  structure: string;
  needed: { block: number; first: number; end: number }[];
}

type Write = typeof kWriteStream extends Call<infer Body, unknown> ? Omit<Body, 'file'> : never;

const byConnection = new WeakMap<Connection, Map<number, FileCore>>();

/** One open file, shared by its storages and its recording. The last of them closes it, and waits until it is closed. */
export class FileCore extends Core {
  /** Set by the recording that lies in the file. */
  takeStructure: (() => RecordedStructure) | undefined;
  /** All writes go through the page, so it knows the sizes. */
  private readonly sizes = new Map<string, number>();
  /** What a service that dies would take with it: done again with the next one. */
  private uncommitted: (() => void)[] = [];

  private constructor(
    readonly number: number,
    private path: string,
    private readonly isReadOnly: boolean,
  ) {
    super();
  }

  static at({ file, path }: OpenedFile, isReadOnly = false): FileCore {
    const files = openFiles();
    const core = files.get(file) ?? new FileCore(file, path, isReadOnly);
    files.set(file, core);
    return core;
  }

  static openPath(
    path: string,
    how: 'open' | 'create' | 'either',
    { folder, isReadOnly = false }: { folder?: string; isReadOnly?: boolean } = {},
  ): FileCore {
    return FileCore.at(getConnection().ask(kOpenFile, { folder, path, how, isReadOnly }), isReadOnly);
  }

  size(stream: string): number {
    return this.sizes.get(stream) ?? 0;
  }

  setSize(stream: string, size: number): void {
    this.sizes.set(stream, size);
  }

  write(write: Write, callback: Cb): void {
    const body = { ...write, file: this.number };
    if (!write.isCommitted) {
      // The caller may use its bytes again.
      const kept = { ...body, bytes: write.bytes.slice() };
      this.uncommitted.push(() => getConnection().request(kWriteStream, kept, () => {}));
    }
    getConnection().request(kWriteStream, body, callback);
  }

  resize(stream: string, size: number, isCommitted: boolean): void {
    const send = () => getConnection().post(kResizeStream, { file: this.number, stream, size, isCommitted });
    if (!isCommitted) this.uncommitted.push(send);
    this.setSize(stream, size);
    send();
  }

  commit(callback?: Cb): void {
    const committed = new Set(this.uncommitted);
    const forget = () => {
      this.uncommitted = this.uncommitted.filter(write => !committed.has(write));
    };
    if (!callback) {
      getConnection().ask(kCommitFile, { file: this.number });
      forget();
      return;
    }
    getConnection().request(kCommitFile, { file: this.number }, error => {
      if (!error) forget();
      callback(error);
    });
  }

  moved(path: string): void {
    this.path = path;
  }

  reopen(): void {
    const { number, path, isReadOnly } = this;
    getConnection().ask(kOpenFile, { path, how: 'open', isReadOnly, number });
    for (const write of this.uncommitted) write();
  }

  protected end(): void {
    openFiles().delete(this.number);
    try {
      getConnection().ask(kCloseFile, { file: this.number });
    } catch (error) {
      // Without a service the file is closed already.
      if (!(error instanceof ZorbelError && error.code === 'SERVICE')) throw error;
    }
  }
}

function openFiles(): Map<number, FileCore> {
  const connection = getConnection();
  const known = byConnection.get(connection);
  if (known) return known;
  const files = new Map<number, FileCore>();
  byConnection.set(connection, files);
  connection.on(kFileMoved, ({ file, path }) => files.get(file)?.moved(path));
  connection.onReopened(() => {
    for (const file of files.values()) {
      try {
        file.reopen();
      } catch (error) {
        // It went away with the service. The others are needed all the same.
        console.warn((error as Error).message);
      }
    }
  });
  return files;
}
