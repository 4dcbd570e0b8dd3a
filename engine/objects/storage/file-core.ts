import { ZorbelError } from 'engine/protocol/error';
import {
  type FirstContent,
  kCloseFiles,
  kCommitFiles,
  kFileMoved,
  kLoadRecording,
  kMakeRecording,
  kOpenFile,
  kOpenRecordings,
  kOpenStream,
  kReadStream,
  kResizeStream,
  kSnapshotStream,
  kStreamExists,
  kWriteStream,
  type LeftFile,
  type LoadedRecording,
  type OpenedFile,
  type ToldMark,
} from 'engine/protocol/file-messages';
import type { Call } from 'engine/protocol/message';
import type { Cb } from 'engine/protocol/types';
import type { Connection } from '../connection';
import { Core } from '../core';
import { getConnection } from '../current-connection';

/** The recording that lies in a file. */
export interface RecordingInFile {
  takeStructure(): RecordedStructure;
  /** The highest of blocks and comments that it has heard of. */
  readonly lastNumbers: { block: number; comment: number };
}

/** What must be written together with the snapshot of a recording. */
export interface RecordedStructure {
  structure: string;
  needed: { block: number; first: number; end: number }[];
}

/** Milliseconds for which a save tries again, and those between two tries. */
const kPatience = 5000;
const kPause = 200;

/** A recording whose file nobody waits for. */
interface NewRecording {
  folder: string;
  /** That of no other recording. */
  id: string;
  structure: string;
}

/** Far above the numbers that the service gives, and above those of former pages, whose recordings may go on. */
let lastNumber = 0;
function nextNumber(): number {
  lastNumber = Math.max(lastNumber + 1, Date.now());
  return lastNumber;
}

type Write = typeof kWriteStream extends Call<infer Body, unknown> ? Omit<Body, 'file'> : never;

const byConnection = new WeakMap<Connection, Map<number, FileCore>>();

/** A file has left its place to others. `path` is where it goes on, which may be the same. */
export type FileLeft = LeftFile & { path: string };

let tellOfLeft: (left: FileLeft) => void = () => {};

/** There is one who tells the user and has the project follow. */
export function onFileLeft(tell: (left: FileLeft) => void): void {
  tellOfLeft = tell;
}

/** Recordings that are open before anybody has asked for them, by folder and id. */
const openedAhead = new Map<string, FileCore>();
const keyOf = (folder: string, id: string): string => `${folder}\0${id}`;
/** For each opening ahead that is under way, the files that were closed since it was asked for. */
const closedMeanwhile = new Set<Set<number>>();

/** One open file, shared by its storages and its recording. The last of them closes it, and waits until it is closed. */
export class FileCore extends Core {
  /** It enters and leaves by itself. */
  content: RecordingInFile | undefined;
  /** All writes go through the page, so it knows the sizes. */
  private readonly sizes: Map<string, number>;
  private readonly knowsStreams: boolean;
  /** What came with the opening, until it is read or written over. */
  private snapshot: Uint8Array | undefined;
  private recording: LoadedRecording | undefined;
  /** What a service that dies would take with it: done again with the next one. */
  private uncommitted: (() => void)[] = [];
  /** The service has taken the place of a lost one and could not open the file: its folder or drive is away. */
  private isAway = false;
  /** Until the service has made it. */
  private toMake: NewRecording | undefined;

  private constructor(
    readonly number: number,
    public path: string,
    private knownPath: string,
    private mark: ToldMark | undefined,
    readonly isReadOnly: boolean,
    content: FirstContent | undefined,
  ) {
    super();
    this.knowsStreams = content !== undefined;
    this.sizes = new Map(Object.entries(content?.sizes ?? {}));
    this.snapshot = content?.snapshot;
    this.recording = content?.recording;
  }

  static at({ file, path, knownPath, mark, isReadOnly, content }: OpenedFile & { content?: FirstContent }): FileCore {
    const files = openFiles();
    const core = files.get(file) ?? new FileCore(file, path, knownPath, mark, isReadOnly, content);
    files.set(file, core);
    return core;
  }

  /** It can be used at once. The file is made when its drive has time for it; until then everything waits for it. */
  static make(toMake: NewRecording): FileCore {
    const recording = { structure: toMake.structure, blocks: [], filling: undefined, comments: [] };
    const content = { sizes: {}, snapshot: undefined, recording };
    const core = new FileCore(nextNumber(), toMake.id, toMake.id, undefined, false, content);
    openFiles().set(core.number, core);
    core.make(toMake);
    return core;
  }

  static openPath(
    path: string,
    how: 'open' | 'create' | 'either',
    { folder, isReadOnly = false, knownPath }: { folder?: string; isReadOnly?: boolean; knownPath?: string } = {},
  ): FileCore {
    const isOpen = how === 'open' && !isReadOnly && folder !== undefined;
    const core = isOpen ? openedAhead.get(keyOf(folder, path)) : undefined;
    if (core) return core;
    return FileCore.at(getConnection().ask(kOpenFile, { folder, path, how, isReadOnly, knownPath }));
  }

  /**
   * Opens recordings that are about to be read, all in one call and while the page does something else. The answer lets go
   * of them: those that somebody has opened meanwhile stay open.
   */
  static openAhead(folder: string, ids: readonly string[]): Promise<() => void> {
    const closed = new Set<number>();
    closedMeanwhile.add(closed);
    return new Promise(resolve =>
      getConnection().request(kOpenRecordings, { folder, ids: [...ids] }, (_error, opened = []) => {
        closedMeanwhile.delete(closed);
        const cores = opened
          .filter(({ file }) => !closed.has(file))
          .map(({ id, ...file }) => [keyOf(folder, id), FileCore.at(file).retain()] as const);
        for (const [key, core] of cores) openedAhead.set(key, core);
        resolve(() =>
          closeTogether(() => {
            for (const [key, core] of cores) {
              openedAhead.delete(key);
              core.letGo();
            }
          }),
        );
      }),
    );
  }

  /** For whoever needs the file itself. Fails while its folder or drive is away. */
  static comeBack(file: number): void {
    openFiles().get(file)?.comeBack();
  }

  get hasUncommitted(): boolean {
    return this.uncommitted.length > 0;
  }

  /** Others have taken its place. */
  get isBeside(): boolean {
    return this.path !== this.knownPath;
  }

  get isWithoutFile(): boolean {
    return this.toMake !== undefined;
  }

  exists(stream: string): boolean {
    if (this.knowsStreams || this.sizes.has(stream)) return this.sizes.has(stream);
    return getConnection().ask(kStreamExists, { file: this.number, stream });
  }

  /** Makes a missing stream. Asks nothing, as a rule: a save while the service is gone must be whole. */
  openStream(stream: string, isEmptied: boolean, isCommitted: boolean): void {
    const isKnown = this.sizes.has(stream);
    if (isKnown && !isEmptied) return;
    if (isKnown || this.knowsStreams) this.resize(stream, 0, isCommitted);
    else this.setSize(stream, getConnection().ask(kOpenStream, { file: this.number, stream, isEmptied }));
  }

  read(stream: string, from: number, length: number): Uint8Array {
    const { snapshot } = this;
    if (from >= this.size(stream)) return new Uint8Array(0);
    if (stream === kSnapshotStream && snapshot && from === 0 && length >= snapshot.length) {
      this.snapshot = undefined;
      return snapshot;
    }
    return getConnection().ask(kReadStream, { file: this.number, stream, from, length });
  }

  loadRecording(): LoadedRecording {
    const { recording } = this;
    this.recording = undefined;
    return recording ?? getConnection().ask(kLoadRecording, { file: this.number });
  }

  size(stream: string): number {
    return this.sizes.get(stream) ?? 0;
  }

  /** Whoever changes the stream tells so. */
  setSize(stream: string, size: number): void {
    this.sizes.set(stream, size);
    if (stream === kSnapshotStream) this.snapshot = undefined;
  }

  write(write: Write, callback: Cb): void {
    const body = { ...write, file: this.number };
    if (write.isCommitted) {
      getConnection().request(kWriteStream, body, callback);
      return;
    }
    // The caller may use its bytes again.
    const kept = { ...body, bytes: write.bytes.slice() };
    this.uncommitted.push(() => getConnection().request(kWriteStream, kept, () => {}));
    // What does not reach the service is no failure yet: the commit tells whether it is in the file.
    const { isAway } = this;
    getConnection().request(kWriteStream, body, error => callback(isAway || isLost(error) ? null : error));
  }

  resize(stream: string, size: number, isCommitted: boolean): void {
    if (this.sizes.get(stream) === size) return;
    const send = () => getConnection().post(kResizeStream, { file: this.number, stream, size, isCommitted });
    if (!isCommitted) this.uncommitted.push(send);
    this.setSize(stream, size);
    send();
  }

  /**
   * In this order, as far as none fails. With a callback nobody waits for the drive; it is tried for some seconds when another
   * program has a file, as a backup does.
   */
  static commit(cores: readonly FileCore[], callback?: Cb): void {
    const files = cores.map(({ number }) => number);
    const committed = new Set(cores.flatMap(({ uncommitted }) => uncommitted));
    const committedAs = (marks: readonly (ToldMark | undefined)[]) => {
      for (const [i, core] of cores.entries()) {
        core.mark = marks[i];
        core.uncommitted = core.uncommitted.filter(write => !committed.has(write));
      }
    };
    try {
      for (const core of cores) core.comeBack();
      if (!callback) {
        committedAs(getConnection().ask(kCommitFiles, { files }));
        return;
      }
    } catch (error) {
      // Only this page knows what was to be written.
      if (isLost(error)) getConnection().hurry();
      if (!callback) throw error;
      getConnection().turns.add(() => callback(error as ZorbelError));
      return;
    }
    const giveUpAt = performance.now() + kPatience;
    const request = () =>
      getConnection().request(kCommitFiles, { files }, (error, marks) => {
        if (error?.code === 'BUSY' && performance.now() < giveUpAt) {
          setTimeout(request, kPause);
          return;
        }
        if (marks) committedAs(marks);
        else if (isLost(error)) getConnection().hurry();
        callback(error);
      });
    request();
  }

  private comeBack(): void {
    if (!this.isAway) return;
    this.reopen();
    reopenAll([...openFiles().values()].filter(({ isAway }) => isAway)); // on the same drive, as a rule
  }

  moved({ path, knownPath, mark }: OpenedFile): void {
    this.path = path;
    this.knownPath = knownPath;
    this.mark = mark;
    if (mark) this.toMake = undefined;
  }

  private make(toMake: NewRecording): void {
    const { number, content } = this;
    this.toMake = toMake;
    getConnection().request(kMakeRecording, { ...toMake, number, last: content?.lastNumbers }, (_error, made) => {
      this.isAway = !made; // its drive does not even say what is there: asked again with the next commit
      if (made) this.moved(made);
    });
  }

  reopen(): void {
    const { number, path, knownPath, mark, isReadOnly } = this;
    this.isAway = true;
    const last = this.content?.lastNumbers;
    if (this.toMake) this.make(this.toMake);
    else getConnection().ask(kOpenFile, { path, how: 'open', isReadOnly, number, mark, knownPath, last });
    this.isAway = false;
    if (this.uncommitted.length === 0) return;
    for (const write of this.uncommitted) write();
    // Whoever wanted it committed may have tried in vain, and all that belongs together is written in one turn.
    FileCore.commit([this], () => {});
  }

  protected end(): void {
    openFiles().delete(this.number);
    for (const closed of closedMeanwhile) closed.add(this.number);
    if (this.isAway) return;
    if (closing) closing.push(this.number);
    else closeFiles([this.number]);
  }
}

/** Files that are closed together, in one call to the service. */
let closing: number[] | undefined;

/** Files that `release` lets go of are closed when this returns, which waits for all of them at once. */
export function closeTogether(release: () => void): void {
  if (closing) {
    release();
    return;
  }
  closing = [];
  try {
    release();
  } finally {
    const files = closing;
    closing = undefined;
    if (files.length > 0) closeFiles(files);
  }
}

function closeFiles(files: number[]): void {
  try {
    getConnection().ask(kCloseFiles, { files });
  } catch (error) {
    // Without a service the files are closed already.
    if (!isLost(error)) throw error;
  }
}

/** The service was gone before it could answer. */
const isLost = (error: unknown): boolean => error instanceof ZorbelError && error.code === 'SERVICE';

function openFiles(): Map<number, FileCore> {
  const connection = getConnection();
  const known = byConnection.get(connection);
  if (known) return known;
  const files = new Map<number, FileCore>();
  byConnection.set(connection, files);
  connection.on(kFileMoved, moved => {
    files.get(moved.file)?.moved(moved);
    if (moved.left) tellOfLeft({ ...moved.left, path: moved.path });
  });
  connection.onReopened(() => reopenAll(files.values()));
  return files;
}

function reopenAll(files: Iterable<FileCore>): void {
  for (const file of files) {
    try {
      file.reopen();
    } catch (error) {
      // The others are needed all the same.
      console.warn((error as Error).message);
    }
  }
}
