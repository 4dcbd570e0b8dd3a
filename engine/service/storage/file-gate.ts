import fs from 'node:fs';
import type Database from 'better-sqlite3';
import { damaged, ZorbelError } from 'engine/protocol/error';
import { kApplicationId, kFileVersion, kFormerTables, kSchema } from './schema';

/** Whoever is at the gate may come from a stranger. What it lets through, the database may open for writing. */

/** With which a rollback journal begins, and with which it ends when it names a journal of several databases. */
const kJournalMagic = Buffer.from('d9d505f920a163d7', 'hex');
/** A journal brings back what the last commit took off the end: less than this. */
const kMostBytesBroughtBack = 64e6;
const kNoWriteAheadLog = 1;
/** In the first page: how many commits have changed the file. */
const kChangesPlace = 24;

/** Of the database itself. */
const kOwnTables = ['create table sqlite_sequence(name,seq)'];
const kKnownTables = new Set([...statements(kSchema), ...statements(kFormerTables), ...kOwnTables]);

/**
 * Comes before the database, which would write to some files that are none of ours, and remove what their journals name.
 *
 * After a crash somebody may have put the file back as it was yesterday. Today's journal would be rolled back into it and destroy it,
 * so who has locked the file gives that journal another name. Without the lock it may be that of a commit which is under way.
 */
export function checkFile(file: string, isLocked = false): void {
  const header = Buffer.alloc(100);
  const size = readFile(file, header, 0);
  const isOurs =
    header.toString('latin1', 0, 16) === 'SQLite format 3\0' &&
    header.readUInt32BE(68) === kApplicationId &&
    header[18] === kNoWriteAheadLog &&
    header[19] === kNoWriteAheadLog;
  if (!isOurs) throw foreign(file);
  if (header.readUInt32BE(60) > kFileVersion) {
    throw new ZorbelError(
      `${file} was made by a newer version of this program. Update the program to open it.`,
      'NEWER',
    );
  }
  // The database looks for it beside the file itself, not beside a link to it.
  const journal = `${fs.realpathSync(file)}-journal`;
  if (fs.existsSync(journal)) {
    if (!isLocked || isJournalOf(journal, header.readUInt32BE(kChangesPlace))) {
      checkJournal(file, journal, size);
      return;
    }
    fs.renameSync(journal, `${journal}.old`);
  }
  // Cut short, as by a copy that was not finished. With a journal beside it the last commit is still to be rolled back.
  const pageSize = header.readUInt16BE(16) === 1 ? 65_536 : header.readUInt16BE(16);
  if (size < pageSize * header.readUInt32BE(28)) throw damaged(file);
}

/** How many commits have changed the file since it was made; nothing when it cannot be read. */
export function countChanges(file: string): number | undefined {
  const header = Buffer.alloc(28);
  try {
    readFile(file, header, 0);
    return header.readUInt32BE(kChangesPlace);
  } catch {
    return undefined;
  }
}

/**
 * Whether it belongs to a file that so many commits have changed. Each commit counts itself in the first page and copies that page into
 * the journal before. A journal without it cannot be told from that of another file.
 */
function isJournalOf(journal: string, changes: number): boolean {
  const header = Buffer.alloc(28);
  const size = readFile(journal, header, 0);
  if (!header.subarray(0, 8).equals(kJournalMagic)) return true;
  const copySize = header.readUInt32BE(24) + 8;
  const numCopies = header.readUInt32BE(8);
  const copy = Buffer.alloc(4 + kChangesPlace + 4);
  const descriptor = fs.openSync(journal, 'r');
  try {
    let place = header.readUInt32BE(20);
    for (let i = 0; i < numCopies && place + copySize <= size; i++, place += copySize) {
      fs.readSync(descriptor, copy, 0, copy.length, place);
      if (copy.readUInt32BE(0) !== 1) continue;
      const before = copy.readUInt32BE(4 + kChangesPlace);
      return changes === before || changes === before + 1;
    }
    return true;
  } finally {
    fs.closeSync(descriptor);
  }
}

/** Rolling it back must change this one file, and not fill the disk. */
function checkJournal(file: string, journal: string, fileSize: number): void {
  const [start, end] = [Buffer.alloc(28), Buffer.alloc(8)];
  const size = readFile(journal, start, 0);
  readFile(journal, end, size - end.length);
  if (end.equals(kJournalMagic)) throw foreign(file);
  const formerSize = start.readUInt32BE(16) * start.readUInt32BE(24);
  if (start.subarray(0, 8).equals(kJournalMagic) && formerSize > fileSize + kMostBytesBroughtBack) throw damaged(file);
}

/**
 * Comes before any other query: a view that stands in for a table can keep the engine busy for ever. Files of former
 * versions lack some tables.
 */
export function checkTables(connection: Database.Database, file: string): void {
  const texts = connection.prepare('select sql from sqlite_master where sql is not null').pluck().all();
  if (!texts.every(text => kKnownTables.has(normalise(String(text))))) throw foreign(file);
}

const foreign = (file: string): ZorbelError =>
  new ZorbelError(`${file} was not made by this program or is damaged.`, 'FOREIGN');

function statements(sql: string): string[] {
  const withoutComments = sql.replace(/--.*/g, '');
  return withoutComments.split(';').map(normalise);
}

/** As the database keeps it, but for the writing of its first words. */
function normalise(statement: string): string {
  return statement.trim().replace(/\s+/g, ' ').toLowerCase().replace('if not exists ', '');
}

/** Fills the buffer as far as the file reaches, and answers how long that is. */
function readFile(file: string, into: Buffer, from: number): number {
  // One who opens a pipe waits for its writer, for ever.
  const status = fs.statSync(file);
  if (!status.isFile() && !status.isDirectory()) throw foreign(file);
  const descriptor = fs.openSync(file, 'r');
  try {
    fs.readSync(descriptor, into, 0, into.length, Math.max(0, from));
    return fs.fstatSync(descriptor).size;
  } finally {
    fs.closeSync(descriptor);
  }
}
