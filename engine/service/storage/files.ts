import fs from 'node:fs';
import path from 'node:path';
import type Database from 'better-sqlite3';
import { ZorbelError } from 'engine/protocol/error';
import {
  type FirstContent,
  kFileMoved,
  kSnapshotStream,
  type LeftFile,
  type LoadedRecording,
  type OpenedFile,
  type OpenedRecording,
  type ToldMark,
} from 'engine/protocol/file-messages';
import type { StoredAnnotation } from 'engine/protocol/records';
import type { DataError, RecoveryResult } from 'engine/protocol/types';
import { findAlike } from 'libs/utility/alike-names';
import type { FromFiles } from '../files-thread/messages';
import type { MemoryBudget } from '../memory-budget';
import { ChunkCache } from '../samples/chunk-cache';
import { FileBlocks } from '../samples/file-blocks';
import type { StoredFile } from '../samples/live-store';
import { Store } from '../samples/sampling-store';
import { ShiftedLevelsMaker } from '../samples/shifted-levels';
import type { Stores } from '../samples/stores';
import type { Service } from '../service';
import type { Calculator } from '../workers/thread-worker';
import { type CopyOptions, copyRecording } from './copy-recording';
import { DatabaseFile, giveName } from './database-file';
import type { FileMark } from './file-mark';
import { importRecording } from './import-recording';
import { describe, isBusy, mayChange, movedOrRemoved, openedToRead, whyNotToRecord } from './may-write';
import { OpenFile } from './open-file';
import {
  freeFileName,
  identityOf,
  isSameFile,
  makeEmpty,
  makeFolderFor,
  removeIfPossible,
  resolveRecording,
} from './project-paths';
import { SampleCommits } from './sample-commits';

/** A file that was being made, and what stood beside it. */
const kUnfinished = /\.(vtxproj|vtxrec)\.tmp(\.lock|-journal)?$/;

/** Milliseconds for which the page may have to wait. */
const kTidyWhileSaving = 50;
const kTidyWhileClosing = 5000;

/** Milliseconds at the end of the program for what another one holds up. */
const kPatienceAtTheEnd = 10_000;

/** What a page knows of a file since a service that died. */
interface Known {
  number?: number | undefined;
  last?: { block: number; comment: number } | undefined;
  knownPath?: string | undefined;
}

interface NewRecording extends Known {
  number: number;
  folder: string;
  id: string;
  structure: string;
}

interface Entry {
  file: OpenFile;
  /** Of the file on the disk, under whatever name. */
  identity: string | undefined;
  blocks: FileBlocks;
  store: Store;
  commits: SampleCommits;
  /** The page has it open; otherwise only a run that outlived its page does, or samples that wait. */
  isWanted: boolean;
}

/**
 * The files in use. Each is open once, whoever uses it; it closes when neither the page nor a sampling run needs it, and
 * everything that was recorded is in it. What cannot be written waits in memory, and goes there as soon as that can be.
 *
 * Everything here waits for the drives, however long they take: it belongs into a thread that has nothing else to do.
 */
export class Files {
  private readonly entries = new Map<number, Entry>();
  private readonly cache: ChunkCache;
  /** Paths that were asked for in vain: a project has a recording there, whose file may come back. */
  private readonly missing = new Set<string>();
  private lastNumber = 0;

  constructor(
    private readonly service: Service,
    private readonly stores: Stores,
    private readonly memory: MemoryBudget,
    private readonly tell: (message: FromFiles) => void,
  ) {
    this.cache = new ChunkCache(memory);
  }

  get(number: number): OpenFile {
    return this.entry(number).file;
  }

  open(file: string, how: 'open' | 'create' | 'either', isReadOnly: boolean, known: Known = {}): OpenedFile {
    const entry = this.find(file);
    if (entry) {
      if (how === 'create') throw new ZorbelError('The file already exists.', 'EEXIST');
      entry.isWanted = true;
      return opened(entry.file);
    }
    const isMissing = !fs.existsSync(file);
    if (how === 'open' && isMissing) this.missing.add(file);
    const isNew = how === 'create' || (how === 'either' && isMissing);
    return this.add(isNew ? DatabaseFile.create(file) : DatabaseFile.open(file, isReadOnly), known);
  }

  /** One whose file may not be changed opens all the same, to be looked at. */
  openRecording(
    file: string,
    how: 'open' | 'create' | 'either' = 'open',
    isReadOnly = false,
    knownPath?: string,
  ): OpenedFile {
    return this.open(file, how, isReadOnly || (fs.existsSync(file) && !mayChange(file)), { knownPath });
  }

  /** The page knows a file by it since a service that died. No other file gets it, also while that one cannot be opened. */
  keepNumber(number: number): void {
    this.lastNumber = Math.max(this.lastNumber, number);
  }

  /** Why nothing can be recorded into this file, if so. */
  whyNotToBegin(number: number): string | undefined {
    const database = this.entries.get(number)?.file.database;
    try {
      database?.leaveToOthers();
    } catch (error) {
      return (error as Error).message;
    }
    return database && whyNotToRecord(database.path);
  }

  /** What the page has changed, and what samples wait. Only those of a run that goes on may wait further. */
  commit(number: number): ToldMark | undefined {
    const { file, store, blocks, commits } = this.entry(number);
    try {
      commits.writeAtOnce(() => file.commit([blocks])); // a slow drive takes as long for one as for both
    } catch {
      // Where both have no room, one may have.
    }
    file.commit();
    if (!store.fillingBlock) commits.writeAtOnce();
    return file.database.told;
  }

  /** The first failure is raised when all are closed. */
  close(numbers: readonly number[]): void {
    const failures: unknown[] = [];
    const tidyUntil = performance.now() + kTidyWhileClosing;
    for (const number of numbers) {
      try {
        const entry = this.entry(number);
        entry.isWanted = false;
        this.closeUnneeded(entry, tidyUntil - performance.now());
      } catch (error) {
        failures.push(error);
      }
    }
    if (failures.length > 0) throw failures[0];
  }

  /** What the page had not committed is gone with it: half a save must not become the file's state. */
  leaveAll(): void {
    for (const entry of [...this.entries.values()]) {
      entry.file.abandon();
      entry.isWanted = false;
      this.tryToClose(entry);
    }
  }

  /** Leaves everything as a crash would: nothing more is written. */
  drop(): void {
    for (const { file } of this.entries.values()) file.database.close();
    this.entries.clear();
  }

  /** At the end of the program, when nothing samples any more. */
  closeAll(): void {
    this.leaveAll();
    const end = performance.now() + kPatienceAtTheEnd;
    while ([...this.entries.values()].some(entry => isBusy(this.tryToClose(entry))) && performance.now() < end) {
      Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 100);
    }
    this.drop();
  }

  /** The recorders' own commits, called every second. One that is late or fails holds up nobody else. */
  writeSamples(): void {
    for (const entry of this.entries.values()) {
      if (entry.commits.writeIfDue(!(entry.isWanted || entry.store.isHeld))) this.tryToClose(entry);
    }
  }

  /**
   * It is in the file at once, with the samples up to it, unless some file is late: then it goes with the next ones. Marks of two
   * recordings, each with a commit of its own, would leave a slow drive no time for samples.
   */
  takeComment(number: number, comment: StoredAnnotation): void {
    const entry = this.entries.get(number);
    entry?.blocks.takeComment(comment);
    if ([...this.entries.values()].every(({ commits }) => commits.keepUp)) entry?.commits.write();
  }

  /** Of a block. When that fails it waits, as everything else does. */
  writeEnd(number: number): void {
    try {
      this.entries.get(number)?.commits.writeAtOnce();
    } catch {
      // The next try tells.
    }
  }

  lastingWarning(number: number): string | undefined {
    return this.entries.get(number)?.commits.lastingWarning;
  }

  /** Nothing when the file is damaged: whoever reads the damaged part is told. */
  firstContent(number: number): FirstContent | undefined {
    try {
      const { streams } = this.get(number);
      const sizes = streams.sizes();
      const recording = this.load(number);
      return {
        sizes,
        snapshot: sizes[kSnapshotStream] ? streams.read(kSnapshotStream, 0, sizes[kSnapshotStream]) : undefined,
        recording: recording.structure !== undefined && !recording.filling ? recording : undefined,
      };
    } catch {
      return undefined;
    }
  }

  private withContent(opened: OpenedFile, id: string): OpenedRecording {
    return { ...opened, id, content: this.firstContent(opened.file) };
  }

  load(number: number): LoadedRecording {
    const { file, blocks, store } = this.entry(number);
    return {
      structure: file.readStructure(),
      blocks: blocks.list().filter(({ isFilling }) => !isFilling),
      filling: store.fillingBlock,
      comments: blocks.comments(),
    };
  }

  createRecording(folder: string, structure: string): OpenedRecording {
    for (let number = 1; ; number++) {
      const id = `Recordings/Recording ${number}.vtxrec`;
      const file = this.resolveNew(folder, id);
      if (this.isTaken(file)) continue;
      return this.withContent(this.createWith(file, structure), id);
    }
  }

  /** What is recorded into it, or changed, waits for its file as for any other. */
  makeRecording({ folder, id, structure, ...known }: NewRecording): OpenedFile {
    this.keepNumber(known.number);
    const file = resolveRecording(folder, id);
    const database = openUnused(file) ?? DatabaseFile.begin(file, fillWith(structure));
    database.checkPlace = () => this.checkFolder(folder);
    this.add(database, known);
    try {
      database.leaveToOthers();
    } catch (error) {
      this.service.log((error as Error).message); // the next try tells the user
    }
    return opened(this.get(known.number));
  }

  cloneRecording(
    number: number,
    { folder, name, copiesData, structure }: { folder: string; name: string; copiesData: boolean; structure: string },
  ): OpenedRecording {
    const safeName = name.replace(/[\\/:*?"<>|]/g, '-');
    const target = freeFileName(this.resolveNew(folder, `Recordings/${safeName}.vtxrec`), undefined, this.isTaken);
    const id = `Recordings/${path.basename(target)}`;
    if (!copiesData) return this.withContent(this.createWith(target, structure), id);

    const { file, commits } = this.entry(number);
    commits.writeAtOnce();
    const unfinished = `${target}.tmp`;
    try {
      makeFolderFor(target);
      const rights = makeEmpty(unfinished);
      // Between two commits the file is whole.
      this.copyAtOnce(file.database.path, unfinished);
      fs.chmodSync(unfinished, rights); // the file may be read-only
      const copy = DatabaseFile.open(unfinished);
      copy.transaction(() => {
        copy.prepare('delete from stream').run();
        copy.prepare('delete from stream_part').run();
        copy.prepare('insert or replace into structure (id, text) values (1, ?)').run(structure);
      });
      copy.close();
      giveName(unfinished, target);
    } catch (error) {
      fs.rmSync(unfinished, { force: true });
      throw describe(error, target);
    }
    return this.withContent(this.addNew(target), id);
  }

  /** The copy stands under its name when it is whole. The file stays open until then. */
  async copy(number: number, target: string, calculator: Calculator, options: CopyOptions = {}): Promise<void> {
    const { file, blocks, store, commits } = this.entry(number);
    store.hold();
    try {
      commits.writeAtOnce();
      const unfinished = `${target}.tmp`;
      await copyRecording(file.database, blocks, unfinished, calculator, options);
      giveName(unfinished, target);
    } finally {
      store.letGo();
    }
  }

  /** Answers whether the file is open. */
  async copyIfOpen(file: string, target: string, calculator: Calculator, signal: AbortSignal): Promise<boolean> {
    const entry = this.find(file);
    if (entry) await this.copy(entry.file.number, target, calculator, { signal });
    return entry !== undefined;
  }

  async importRecording(folder: string, source: string, name = path.parse(source).name): Promise<OpenedRecording> {
    this.checkFolder(folder);
    const { file, id } = await importRecording(folder, source, name, this.isTaken);
    return this.withContent(this.addNew(file), id);
  }

  renameRecording(folder: string, from: string, to: string, number?: number): string {
    const database = number === undefined ? undefined : this.entries.get(number)?.file.database;
    database?.leaveToOthers(); // what they have put there keeps its name
    const source = database?.path ?? resolveRecording(folder, from);
    const target = freeFileName(resolveRecording(folder, to), source, database?.isTaken);
    // Nobody has it open, another program included, and a crash has left nothing beside it that belongs to its name.
    if (!this.find(source)) DatabaseFile.settle(source);
    this.move(source, target);
    return path.relative(folder, target).split(path.sep).join('/');
  }

  /** A service that dies while it renames a file tells nobody the new name: the file goes on under the one that is known. */
  giveNameBack(file: string, mark: FileMark): void {
    const folder = path.dirname(file);
    if (fs.existsSync(file) || !fs.existsSync(folder)) return;
    const names = fs.readdirSync(folder).filter(name => path.extname(name) === path.extname(file));
    const renamed = names.map(name => path.join(folder, name)).find(one => mark.isOnRenamed(one));
    if (renamed === undefined) return;
    if (!this.find(renamed)) DatabaseFile.settle(renamed);
    this.move(renamed, file);
  }

  renameProject(number: number, target: string): string {
    const { database } = this.get(number);
    database.leaveToOthers();
    const source = database.path;
    if (target === source) return target;
    const [sourceFolder, targetFolder] = [path.dirname(source), path.dirname(target)];
    const isTaken = (to: string, from: string) => fs.existsSync(to) && !isSameFile(to, from);
    const inSourceFolder = path.join(sourceFolder, path.basename(target));
    if (isTaken(inSourceFolder, source) || (targetFolder !== sourceFolder && isTaken(targetFolder, sourceFolder))) {
      throw new ZorbelError('The file already exists.', 'EEXIST');
    }
    if (inSourceFolder !== source) this.move(source, inSourceFolder);
    if (targetFolder === sourceFolder) return target;
    try {
      this.move(sourceFolder, targetFolder);
    } catch (error) {
      if (inSourceFolder !== source) this.move(inSourceFolder, source);
      throw error;
    }
    return target;
  }

  /**
   * Opens what a dead process left open, which brings it to its last commit and closes its unfinished block. A recording that
   * was only being made goes, or the next one could not have its name.
   */
  recover(recordings: string, project: string): RecoveryResult {
    const dataErrors: DataError[] = [];
    for (const [folder, ending] of [
      [project, '.vtxproj'],
      [recordings, '.vtxrec'],
    ] as const) {
      let names: string[];
      try {
        names = fs.existsSync(folder) ? fs.readdirSync(folder) : [];
      } catch {
        return { anyError: `${folder} cannot be read.`, dataErrors };
      }
      for (const name of names) {
        const file = path.join(folder, name);
        if (kUnfinished.test(name)) removeIfPossible(file);
        if (!name.endsWith(ending) || this.find(file)) continue;
        if (!names.includes(`${name}.lock`) && !names.includes(`${name}-journal`)) continue;
        try {
          const database = DatabaseFile.open(file);
          let isUnused = false;
          try {
            new FileBlocks(database, this.cache);
            isUnused = ending === '.vtxrec' && isEmpty(database);
          } finally {
            database.close();
          }
          if (isUnused) removeIfPossible(file);
        } catch (error) {
          if (error instanceof ZorbelError && error.code === 'LOCKED') continue;
          const recordingId = path.relative(project, file).split(path.sep).join('/');
          dataErrors.push({ recordingId, reason: (error as Error).message, filePath: file });
        }
      }
    }
    return { dataErrors };
  }

  private resolveNew(folder: string, id: string): string {
    this.checkFolder(folder);
    return resolveRecording(folder, id);
  }

  /** Where the open project was, there may be somebody else's by now, who must not get its recordings. */
  private checkFolder(folder: string): void {
    for (const { file } of this.entries.values()) {
      const { path: project, isAway } = file.database;
      if (path.dirname(project) === folder && isAway) throw movedOrRemoved(project);
    }
  }

  private createWith(file: string, structure: string): OpenedFile {
    return this.add(DatabaseFile.create(file, fillWith(structure)));
  }

  /** A copy that was made for the project, and goes when it cannot be opened. */
  private addNew(file: string): OpenedFile {
    try {
      return this.add(DatabaseFile.open(file));
    } catch (error) {
      fs.rmSync(file, { force: true });
      throw error;
    }
  }

  private add(database: DatabaseFile, { number = ++this.lastNumber, last, knownPath }: Known = {}): OpenedFile {
    try {
      if (knownPath !== undefined) database.standInFor(knownPath);
      const file = new OpenFile(number, database);
      const blocks = new FileBlocks(database, this.cache);
      if (last) blocks.leaveOut(last);
      const shifted = new ShiftedLevelsMaker(database, this.memory);
      database.countIn(this.memory);
      file.parts.push(shifted);
      file.onStructureStored = needed => {
        blocks.need(needed);
        this.tidy(blocks, kTidyWhileSaving);
      };
      const store: Store = new Store(number, this.stores.scratch, blocks, shifted, () => {
        const entry = this.entries.get(number);
        if (entry) this.tryToClose(entry);
      });
      const identity = identityOf(database.path);
      const commits = new SampleCommits(number, database, blocks, this.tell);
      const entry: Entry = { file, identity, blocks, store, commits, isWanted: true };
      database.onLeft = left => this.follow(entry, left);
      database.onCommit = isUnderWay => this.tell({ kind: 'at', file: isUnderWay ? database.path : undefined });
      this.entries.set(number, entry);
      this.stores.add(store);
      this.tell({ kind: 'opened', store: number, ...storedFile(database, blocks) });
      return opened(file);
    } catch (error) {
      database.close();
      throw error;
    }
  }

  private get isSampling(): boolean {
    return [...this.entries.values()].some(({ store }) => store.fillingBlock);
  }

  /** Where the file system can, the copy takes no room and no time. Elsewhere nothing else could be done meanwhile. */
  private copyAtOnce(file: string, target: string): void {
    const { COPYFILE_FICLONE, COPYFILE_FICLONE_FORCE } = fs.constants;
    if (!this.isSampling) {
      fs.copyFileSync(file, target, COPYFILE_FICLONE);
      return;
    }
    try {
      fs.copyFileSync(file, target, COPYFILE_FICLONE_FORCE);
    } catch {
      throw new ZorbelError('A recording cannot be copied with its data while something is being recorded.', 'BUSY');
    }
  }

  /** Recording goes first. What cannot be given back, as on a full disk, waits: all that was to be written is in the file. */
  private tidy(blocks: FileBlocks, milliseconds: number): void {
    if (this.isSampling) return;
    try {
      blocks.tidy(milliseconds);
    } catch (error) {
      this.service.log((error as Error).message);
    }
  }

  /** Answers why it stays open, if it should not. */
  private tryToClose(entry: Entry): unknown {
    try {
      this.closeUnneeded(entry);
      return undefined;
    } catch (error) {
      return error;
    }
  }

  /** Fails, and leaves the file open, while something that was recorded is not in it. */
  private closeUnneeded({ file, blocks, store, commits, isWanted }: Entry, tidyFor = kTidyWhileSaving): void {
    if (isWanted || store.isHeld) return;
    let failure: unknown;
    try {
      file.commit();
    } catch (error) {
      if (isBusy(error)) throw error;
      failure = error;
    }
    this.tidy(blocks, tidyFor); // on a full drive it makes room for the last samples
    commits.writeAtOnce();
    this.entries.delete(file.number);
    this.stores.remove(file.number);
    this.tell({ kind: 'closed', store: file.number });
    file.database.close();
    file.database.takeNameBack();
    if (failure) throw failure;
  }

  /** Renames a file or a folder with all open files in it; on failure everything is as before. */
  private move(from: string, to: string): void {
    let failure: ZorbelError | undefined;
    const rename = () => {
      try {
        if (fs.statSync(from).isDirectory()) fs.renameSync(from, to);
        else giveName(from, to);
      } catch (error) {
        const code = (error as NodeJS.ErrnoException).code ?? '';
        if (/EEXIST|ENOTEMPTY/.test(code)) failure = new ZorbelError('The file already exists.', 'EEXIST');
        else if (/EACCES|EPERM|EBUSY/.test(code)) failure = new ZorbelError('Access is denied.', 'EACCES');
        else failure = describe(error, from);
        throw failure;
      }
    };
    const databases = [...this.entries.values()].map(({ file }) => file.database);
    const moved = databases.filter(({ path: file }) => file === from || file.startsWith(from + path.sep));
    try {
      moved.reduce<() => void>(
        (move, database) => () => database.moveTo(to + database.path.slice(from.length), move),
        rename,
      )();
    } catch (error) {
      throw failure ?? error; // a folder that cannot be changed refuses the locks too
    }
    for (const { file } of this.entries.values()) {
      if (!moved.includes(file.database)) continue;
      this.tellOfMove(file);
    }
  }

  private tellOfMove(file: OpenFile, left?: LeftFile): void {
    this.tell({ kind: 'moved', store: file.number, path: file.database.path });
    this.service.send(kFileMoved, { ...opened(file), left });
  }

  /** It has been made, or others have it. That is told first: whatever fails here, the next commit goes into the new one. */
  private follow(entry: Entry, left: LeftFile): void {
    const { file, blocks } = entry;
    entry.identity = identityOf(file.database.path);
    this.tellOfMove(file, left.from === file.database.path ? undefined : left);
    if (left.isWhole) return;
    blocks.startAnew();
    file.streams.startAnew();
  }

  /**
   * Whether a new recording cannot have the name, since another has it or one that is alike: the project may travel to where these
   * are one file. A recording keeps its name, also when somebody has moved its file away.
   */
  private readonly isTaken = (file: string): boolean => {
    const folder = path.dirname(file);
    const names = fs.existsSync(folder) ? fs.readdirSync(folder) : [];
    const known = [...this.missing, ...[...this.entries.values()].map(entry => entry.file.database.knownPath)];
    return findAlike([...names.map(name => path.join(folder, name)), ...known], file) !== undefined;
  };

  private entry(number: number): Entry {
    const entry = this.entries.get(number);
    if (!entry) throw new ZorbelError('The file is not open.', 'CLOSED');
    return entry;
  }

  private find(file: string): Entry | undefined {
    const entries = [...this.entries.values()];
    const known = entries.find(entry => entry.file.database.knownPath === file);
    if (known) return known;
    const identity = identityOf(file);
    // Drives may number their files anew each time they are connected, so another one may have this number by now.
    return entries.find(entry => entry.identity === identity && isSameFile(entry.file.database.path, file));
  }
}

function storedFile({ isReadOnly, path: file }: DatabaseFile, blocks: FileBlocks): StoredFile {
  if (isReadOnly) return { path: file, refusal: openedToRead(file).message };
  try {
    const { block, comment } = blocks.last;
    return { path: file, last: { block, comment } };
  } catch (error) {
    return { path: file, refusal: (error as Error).message };
  }
}

function opened({ number, database }: OpenFile): OpenedFile {
  const { path: file, knownPath, isReadOnly, told: mark } = database;
  return { file: number, path: file, knownPath, mark, isReadOnly };
}

const fillWith = (structure: string) => (connection: Database.Database) =>
  void connection.prepare('insert into structure (id, text) values (1, ?)').run(structure);

/** A service that died has made it for the page, and could not tell any more. Any other is somebody else's. */
function openUnused(file: string): DatabaseFile | undefined {
  try {
    const database = DatabaseFile.open(file);
    if (isEmpty(database)) return database;
    database.close();
  } catch {
    // There is none, as a rule.
  }
  return undefined;
}

/** Neither the page nor a device has written anything. Projects know a recording only when the page has. */
function isEmpty(database: DatabaseFile): boolean {
  const sql = 'select exists (select 1 from stream) or exists (select 1 from block) as isUsed';
  return (database.prepare(sql).get() as { isUsed: number }).isUsed === 0;
}
