import type { RootStorageSys, StreamSys } from 'engine/protocol/types';
import { kHandleFailedWrite } from 'libs/file-utility/side-file';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { readActionLines, type StoredAction } from 'libs/undohistory/stored-actions';
import { doHandleError } from 'libs/varn-errors/handle-error';
import { kIncrementalStreamName, kUnreadActionsStreamName } from './stream-names';

const kBytesPerRead = 1 << 16;

/**
 * The stream of a project or recording file to which every action is added as a line of its own. All lines share one
 * context, so that later ones can refer to objects in earlier ones; emptying the stream starts a new one.
 */
export class QelStreamIncrementalStorage {
  private openStream: StreamSys | undefined;
  private context = new PersistenceContextImpl();
  private readonly unreadLines = new Set<string>();

  constructor(private readonly rootStorage: RootStorageSys) {}

  get exists(): boolean {
    return this.rootStorage.existsSync(kIncrementalStreamName);
  }

  getOrCreateWriteContext(): PersistenceContextImpl {
    return this.context;
  }
  setWriteContext(context: PersistenceContextImpl): void {
    this.context = context;
  }

  /** Each is read when it is asked for; lines that are added meanwhile come too. */
  *readLinesFromIncrementalStream(): Generator<string> {
    const { stream } = this;
    const decoder = new TextDecoder();
    const buffer = new Uint8Array(kBytesPerRead);
    let rest = '';
    for (let position = 0; ; ) {
      const length = stream.readSync(buffer, 0, kBytesPerRead, position);
      if (length === 0) break;
      position += length;
      const lines = (rest + decoder.decode(buffer.subarray(0, length), { stream: true })).split('\n');
      rest = lines.pop() ?? '';
      yield* lines;
    }
    if (rest) yield rest;
  }

  /** Each is read when it is asked for. Lines that cannot be read are reported, and kept when the stream is emptied. */
  *readActions(): Generator<StoredAction> {
    for (const line of this.readLinesFromIncrementalStream()) {
      if (!line.startsWith('{')) continue;
      const [action] = readActionLines([line], this.context);
      if (action) yield action;
      else this.unreadLines.add(line);
    }
  }

  /** Ready for `writeAction` and costing nothing when it is already. */
  openIncrementalStreamForWrite(): void {
    this.stream.seek(0, 2);
  }

  /** Adds a line. The caller sees to it that the file is committed, unless `commit` is set. */
  writeAction(record: object, commit: boolean): void {
    this.openIncrementalStreamForWrite();
    this.stream.write(`${JSON.stringify(record)}\n`, null, error => {
      if (error) doHandleError(error, kHandleFailedWrite);
    });
    if (commit) this.rootStorage.commit();
  }

  clearIncrementalStream(_name = ''): void {
    this.keepUnreadLines();
    this.stream.setStreamSizeBytes(0);
    this.__resetToStartOfStream();
  }

  /** The lines are about to be read anew. */
  __resetToStartOfStream(): void {
    this.stream.seek(0, 0);
    this.context = new PersistenceContextImpl();
  }

  getStreamSizeBytes(): number {
    return this.stream.getStreamSizeBytes();
  }

  release(): void {
    this.openStream?.release();
    this.openStream = undefined;
  }

  private keepUnreadLines(): void {
    if (this.unreadLines.size === 0) return;
    const kept = this.rootStorage.openStream(kUnreadActionsStreamName);
    kept.seek(0, 2);
    kept.write(`${[...this.unreadLines].join('\n')}\n`, null, error => {
      if (error) doHandleError(error, kHandleFailedWrite);
    });
    kept.release();
    this.unreadLines.clear();
  }

  private get stream(): StreamSys {
    this.openStream ??= this.rootStorage.openStream(kIncrementalStreamName);
    return this.openStream;
  }
}
