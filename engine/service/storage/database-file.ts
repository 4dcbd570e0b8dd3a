import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { ZorbelError } from 'engine/protocol/error';
import type { LeftFile, ToldMark } from 'engine/protocol/file-messages';
import type { Kept, MemoryBudget } from '../memory-budget';
import { checkFile, checkTables } from './file-gate';
import { FileLock } from './file-lock';
import { FileMark } from './file-mark';
import {
  describe,
  inUse,
  isFull,
  isOutOfReach,
  isWritable,
  movedOrRemoved,
  onlyToRead,
  openedToRead,
} from './may-write';
import { freeFileName, makeEmpty, makeFolderFor, removeIfPossible } from './project-paths';
import { kApplicationId, kFileVersion, kPageSize, kSchema } from './schema';

/** A moment's work. */
const kPagesGivenBackAtOnce = 512;
/** The journal of a step needs as much room on the drive as its pages take, which is what a full one lacks. */
const kFewestPagesGivenBack = 8;
/** Room for the upper pages of a day's samples, so that finding a row costs no reading. */
const kCachedBytes = 16e6;
/** Of a connection that has read nothing. */
const kBytesPerConnection = 200e3;
const kInMemory = ':memory:';
/** Milliseconds that a commit takes on a slow drive. */
const kSlowCommit = 1000;
let lastKey = 0;

/**
 * A project or recording file: one database, whole after every commit, with nothing beside it but its lock and, while a
 * commit is under way, the journal from which the next opening restores it. The connection changes when the file is
 * renamed or could not be read or written, so nobody keeps it or its statements: ask `prepare` each time.
 *
 * Nothing here waits for others: what another program holds up fails at once, with the code "BUSY", and can be tried again.
 * So does a file that is out of reach, until the very same one is back.
 *
 * Nobody else may write it. One that others have moved, removed, replaced, changed or opened all the same is left to them with the next
 * commit, which goes into a new one beside it. That one takes the name back in the end, if nobody else has it.
 */
export class DatabaseFile {
  /** Tells it apart from every other file opened in this run, whatever their paths. */
  readonly key = ++lastKey;
  private statements = new Map<string, Database.Statement>();
  private isClosed = false;
  private wasWritten = false;
  private memory: MemoryBudget | undefined;
  private kept: Kept | undefined;
  /** There is none until the file is made. */
  private mark: FileMark | undefined;
  /** Its own name, which it has left to others, and what it was there. */
  private former: { name: string; mark: FileMark | undefined } | undefined;
  /** Each commit takes long: only what has to be written should be. */
  isSlow = false;
  /** A commit is about to begin, or over: it takes as long as the drive wants. */
  onCommit: (isUnderWay: boolean) => void = () => {};
  /** Called before anything is written into the new one, and when the file is made. */
  onLeft: (left: LeftFile) => void = () => {};
  /** Fails when the file must not be made there now. */
  checkPlace: () => void = () => {};

  private constructor(
    private filePath: string,
    private lock: FileLock | undefined,
    private connection: Database.Database | undefined,
    readonly isReadOnly: boolean,
  ) {}

  get path(): string {
    return this.filePath;
  }

  /** By which the project knows it, also while it lies beside. */
  get knownPath(): string {
    return this.former ? path.join(path.dirname(this.filePath), this.former.name) : this.filePath;
  }

  /** It has lain beside since a service that died. */
  standInFor(knownPath: string): void {
    if (knownPath !== this.filePath) this.former = { name: path.basename(knownPath), mark: undefined };
  }

  /** Nothing until it is made. */
  get told(): ToldMark | undefined {
    return this.mark?.told;
  }

  static open(file: string, isReadOnly = false): DatabaseFile {
    if (!fs.existsSync(file)) throw new ZorbelError(`${file} does not exist.`, 'ENOENT');
    if (!isReadOnly && !isWritable(path.dirname(file))) throw onlyToRead(file);
    const lock = isReadOnly ? undefined : FileLock.take(file);
    try {
      const opened = new DatabaseFile(file, lock, connect(file, isReadOnly), isReadOnly);
      opened.mark = FileMark.of(file, isReadOnly);
      return opened;
    } catch (error) {
      lock?.release();
      throw error;
    }
  }

  /** Fails when somebody has the file open. Rolls back what a crash has left half done. */
  static settle(file: string): void {
    if (fs.existsSync(`${file}-journal`)) DatabaseFile.open(file).close();
    else FileLock.take(file).release();
  }

  /** Fails when the file is there. It appears under its name only when it is complete, with what `fill` puts in. */
  static create(file: string, fill: (connection: Database.Database) => void = () => {}): DatabaseFile {
    if (fs.existsSync(file)) throw new ZorbelError('The file already exists.', 'EEXIST');
    const created = DatabaseFile.begin(file, fill);
    created.leaveToOthers();
    created.connect();
    return created;
  }

  /** It is in memory alone until the first commit that gets to the drive, or `leaveToOthers`. */
  static begin(file: string, fill: (connection: Database.Database) => void): DatabaseFile {
    const connection = makeDatabase(kInMemory);
    fill(connection);
    connection.exec('commit');
    return new DatabaseFile(file, undefined, connection, false);
  }

  /** The pages that the connection keeps count there, and are let go when others need their room. */
  countIn(memory: MemoryBudget): void {
    this.memory = memory;
    this.connect();
  }

  /** Its folder or drive is gone, and perhaps another one there. */
  get isAway(): boolean {
    return this.mark?.isAway(this.filePath) ?? false;
  }

  prepare(sql: string): Database.Statement {
    const connection = this.connect();
    let statement = this.statements.get(sql);
    if (!statement) {
      statement = connection.prepare(sql);
      this.statements.set(sql, statement);
    }
    return statement;
  }

  /** All of the work is in the file when this returns, or nothing of it when it throws. */
  transaction(work: () => void): void {
    if (this.isReadOnly) throw openedToRead(this.filePath);
    this.onCommit(true);
    const begun = performance.now();
    try {
      this.leaveToOthers();
      // A deleted file could still be written, into nothing.
      if (!fs.existsSync(this.filePath)) throw movedOrRemoved(this.filePath);
      // It has grown by what was written last, which the connection keeps. After a commit this could fail, and that must not.
      this.kept?.resize(this.mostBytes());
      this.write(work);
      this.wasWritten = true;
    } finally {
      this.isSlow = performance.now() - begun > kSlowCommit;
      this.onCommit(false);
    }
  }

  private write(work: () => void): void {
    this.read(() => {
      const version = this.readVersion();
      const writeIfSame = () => {
        if (this.readVersion() !== version) throw inUse(this.filePath);
        this.mark?.noteBeginning();
        work();
      };
      // From its beginning nobody else reads the file, or the work would be in vain.
      this.connect().transaction(writeIfSame).exclusive();
    });
    this.mark?.noteEnd(this.filePath);
  }

  /** Another one when somebody else has written the file. */
  private readVersion(): unknown {
    return this.prepare('pragma data_version').pluck().get();
  }

  /** When they have it, or there is none yet, it goes on in a new one. Before each commit, and before something is recorded into it. */
  leaveToOthers(): void {
    if (!this.isReadOnly && this.isOthers()) this.goOnBeside();
  }

  private isOthers(): boolean {
    try {
      if (this.isAway) return false;
      if (!this.mark || this.mark.isLost(this.filePath, this.connection !== undefined)) return true;
      this.renewLock();
      return false;
    } catch (error) {
      return error instanceof ZorbelError && error.code === 'LOCKED';
    }
  }

  /**
   * The new file has all that can still be read, which is the whole of one that was only moved, removed or replaced. Its own place stays
   * free for the former one.
   */
  private goOnBeside(): void {
    const { filePath: from, connection, mark, knownPath } = this;
    // Nothing of it is here. It may come back, like a drive.
    if (!connection && !fs.existsSync(from)) throw movedOrRemoved(from);
    const isWhole = !mark || (connection !== undefined && !mark.isInPlace(from)) || mark.isOn(from);
    if (!mark) this.checkPlace();
    const file = freeFileName(from, undefined, one => (mark !== undefined && one === from) || fs.existsSync(one));
    const unfinished = `${file}.tmp`;
    let lock: FileLock | undefined;
    try {
      makeFolderFor(file);
      lock = FileLock.take(file);
      copyDatabase(connection ?? from, unfinished, isWhole);
      giveName(unfinished, file);
    } catch (error) {
      removeIfPossible(unfinished);
      lock?.release();
      throw describe(error, file);
    }
    this.disconnect();
    this.lock?.release();
    this.lock = lock;
    this.filePath = file;
    this.mark = FileMark.of(file, false);
    if (file !== from) this.former ??= { name: path.basename(from), mark };
    this.onLeft({ from: knownPath, isWhole });
  }

  /** Only the file that it was itself gives way to it, unless somebody has that open. */
  readonly isTaken = (file: string): boolean => {
    if (!fs.existsSync(file)) return false;
    if (file !== this.knownPath || !this.former?.mark?.isOn(file)) return true;
    try {
      DatabaseFile.settle(file);
      return false;
    } catch {
      return true;
    }
  };

  /** Once it is closed. When somebody else's file is there, it stays beside. */
  takeNameBack(): void {
    const { former, filePath, knownPath } = this;
    if (!former || this.isTaken(knownPath)) return;
    try {
      giveName(filePath, knownPath);
    } catch {
      // The drive has gone.
    }
  }

  /**
   * Runs queries whose failure means that the file is damaged or out of reach. A connection to a drive that was away fails for ever,
   * also when the drive is back: they are run once more with a new one.
   */
  read<T>(work: () => T): T {
    const { connection } = this;
    // A part of it alone must not be done again: the failure has taken back the rest.
    if (connection?.inTransaction) return work();
    try {
      return work();
    } catch (error) {
      if (isOutOfReach(error)) this.disconnect();
      if (!connection || this.connection) throw this.toFailure(error);
    }
    return this.read(work);
  }

  private toFailure(error: unknown): ZorbelError {
    const failure = describe(error, this.filePath);
    return failure.code === 'DAMAGED' ? (whyUnreadable(this.filePath) ?? failure) : failure;
  }

  /**
   * For many queries in a row: they share the look whether others have changed the file, which takes longer than most of them.
   * The work writes nothing.
   */
  readTogether<T>(work: () => T): T {
    return this.read(() => this.connect().transaction(work).deferred());
  }

  /** Gives some free pages back to the disk; false when there are none. Files of former versions keep theirs. */
  shorten(): boolean {
    if (!this.wasWritten) return false;
    const free = () => (this.prepare('pragma freelist_count').get() as { freelist_count: number }).freelist_count;
    const before = free();
    if (before === 0) return false;
    for (let pages = kPagesGivenBackAtOnce; ; pages /= 4) {
      try {
        // A prepared statement would give back one page.
        this.transaction(() => this.connect().exec(`pragma incremental_vacuum(${pages})`));
        return free() < before;
      } catch (error) {
        if (!isFull(error) || pages <= kFewestPagesGivenBack) throw this.toFailure(error);
      }
    }
  }

  /** Lets go of the file while `move` runs, since a database does not survive a rename under its feet. */
  moveTo(file: string, move: () => void): void {
    if (!this.mark) {
      move();
      this.filePath = file; // where it will be made
      return;
    }
    // A commit that has failed may have left its journal, which would not find the file any more: reading rolls it back.
    const hasJournal = fs.statSync(`${this.filePath}-journal`, { throwIfNoEntry: false }) !== undefined;
    if (!this.isReadOnly && hasJournal) this.read(() => this.readVersion());
    const isOthers = this.mark.isLost(this.filePath, this.connection !== undefined);
    this.letGo();
    try {
      move();
      if (path.dirname(file) === path.dirname(this.filePath)) this.former = undefined; // this is its name now
      this.filePath = file;
      if (!isOthers) this.mark.noteChanges(file); // else the next commit leaves it to them
    } finally {
      if (!this.isReadOnly) this.lock = FileLock.take(this.filePath);
    }
  }

  close(): void {
    this.isClosed = true;
    this.letGo();
  }

  private letGo(): void {
    this.disconnect();
    this.lock?.release();
    this.lock = undefined;
  }

  private connect(): Database.Database {
    if (this.isClosed) throw new ZorbelError('The file is not open.', 'CLOSED');
    this.connection ??= this.reconnect();
    if (this.kept) this.kept.touch();
    else this.kept = this.memory?.keep(this.mostBytes(), () => this.rest());
    return this.connection;
  }

  /** The drive may have been away since: the system forgets its locks, and perhaps a copy from last week is there. */
  private reconnect(): Database.Database {
    if (!this.mark?.isOn(this.filePath)) throw movedOrRemoved(this.filePath);
    if (!this.isReadOnly) this.renewLock();
    const connection = connect(this.filePath, this.isReadOnly);
    this.mark.noteChanges(this.filePath);
    return connection;
  }

  /** Fails when somebody else has the file by now. */
  private renewLock(): void {
    this.lock = this.lock?.renew() ?? FileLock.take(this.filePath);
  }

  private mostBytes(): number {
    const size = fs.statSync(this.filePath, { throwIfNoEntry: false })?.size ?? 0;
    return kBytesPerConnection + Math.min(kCachedBytes, size);
  }

  /**
   * Somebody else needs the memory. The next use counts again. The connection stays: it still has the file when another program takes
   * that away.
   */
  private rest(): void {
    this.kept = undefined;
    this.statements = new Map();
    this.connection?.pragma('shrink_memory');
  }

  private disconnect(): void {
    this.kept?.free();
    this.kept = undefined;
    this.statements = new Map();
    this.connection?.close();
    this.connection = undefined;
  }
}

/**
 * Renames a file that nobody has open. A journal under the new name is left from a file that was removed after a crash: it
 * would be rolled back into this one.
 */
export function giveName(file: string, name: string): void {
  fs.rmSync(`${name}-journal`, { force: true });
  fs.renameSync(file, name);
}

/**
 * Begins a file of ours. Nobody sees it before it is finished and gets its name, so nothing needs to be brought back, and its drive
 * has to be waited for only once.
 */
export function makeDatabase(file: string): Database.Database {
  if (file !== kInMemory) makeEmpty(file);
  const connection = new Database(file);
  connection.pragma('synchronous = off');
  connection.pragma('journal_mode = memory');
  connection.pragma(`page_size = ${kPageSize}`);
  connection.pragma('auto_vacuum = incremental');
  connection.pragma(`application_id = ${kApplicationId}`);
  connection.pragma(`user_version = ${kFileVersion}`);
  connection.exec(`begin; ${kSchema}`);
  return connection;
}

/** The drive has all of it when this returns. */
export function finishDatabase(connection: Database.Database, file: string): void {
  connection.exec('commit');
  connection.close();
  flush(file);
}

function flush(file: string): void {
  const descriptor = fs.openSync(file, 'r+');
  try {
    fs.fsyncSync(descriptor);
  } finally {
    fs.closeSync(descriptor);
  }
}

/** With what the connection still reads. Where that is another file by now, which may be anything, an empty one has to do. */
function copyDatabase(from: Database.Database | string, target: string, mustBeWhole: boolean): void {
  try {
    makeEmpty(target);
    const connection = typeof from === 'string' ? connect(from, true) : from;
    try {
      connection.prepare('vacuum into ?').run(target);
    } finally {
      if (typeof from === 'string') connection.close();
    }
    flush(target);
    const copy = connect(target, true);
    copy.prepare('select 1 from structure, stream, stream_part, block, series, chunk'); // fails when one is missing
    copy.close();
  } catch (error) {
    if (mustBeWhole) throw error;
    finishDatabase(makeDatabase(target), target);
  }
}

function connect(file: string, isReadOnly: boolean): Database.Database {
  let connection: Database.Database | undefined;
  try {
    checkFile(file, !isReadOnly);
    connection = new Database(file, { readonly: isReadOnly, fileMustExist: true, timeout: 0 });
    // Reads the first pages, after an unfinished commit was rolled back.
    checkTables(connection, file);
    if (!isReadOnly) {
      connection.pragma('journal_mode = delete');
      // A drive that goes away just after a commit must not come back without it: others build on it by then.
      connection.pragma('synchronous = extra');
    }
    connection.pragma(`cache_size = -${kCachedBytes / 1000}`);
    return connection;
  } catch (error) {
    connection?.close();
    throw describe(error, file);
  }
}

/** To the database, a drive that fails looks like a damaged file. */
function whyUnreadable(file: string): ZorbelError | undefined {
  try {
    checkFile(file);
    return undefined;
  } catch (error) {
    return describe(error, file);
  }
}
