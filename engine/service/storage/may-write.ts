/** Whether a file may be written, and why not, in words for the user. Nobody else asks the system, or words what it says. */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { damaged, ZorbelError } from 'engine/protocol/error';
import { removeIfPossible } from './project-paths';

/** Bytes without which nothing begins to be recorded. */
const kNeededSpace = 100e6;

/** FAT, as `statfs` names it. */
const kFat = 0x4d44;
const kMostBytesOnFat = 2 ** 32 - 1;
/** A file that could not grow is no further from that. */
const kNearLimit = 64e6;

export function isWritable(place: string): boolean {
  try {
    fs.accessSync(place, fs.constants.W_OK);
    return true;
  } catch {
    return false;
  }
}

/** The database needs its folder, too, and opens what may not be written without a word. */
export const mayChange = (file: string): boolean => isWritable(file) && isWritable(path.dirname(file));

/** Why nothing can be recorded into this file, if so. */
export function whyNotToRecord(file: string): string | undefined {
  if (!fs.existsSync(file)) return movedOrRemoved(file).message;
  if (!mayChange(file)) return accessDenied(file).message;
  if (bytesToGrow(file) < kNeededSpace) return goOnInNew(file);
  try {
    if (freeBytes(path.dirname(file)) >= kNeededSpace) return undefined;
    return `There is less than 100 MB left on the drive of ${file}. Free some space and start again.`;
  } catch {
    return movedOrRemoved(file).message;
  }
}

/** Some drives tell no size at all: nothing is known to be full there. */
export function freeBytes(folder: string): number {
  const { bavail, blocks, bsize } = fs.statfsSync(folder);
  return blocks === 0 ? Number.POSITIVE_INFINITY : bavail * bsize;
}

/** By how much a file may still grow, however much room its drive has; as far as is known, when that has just gone. */
export function bytesToGrow(file: string): number {
  try {
    const left = kMostBytesOnFat - fs.statSync(file).size;
    const isNear = left < 2 * kNeededSpace;
    if (isNear && fs.statfsSync(path.dirname(file)).type === kFat) return left;
  } catch {
    // Whoever writes next is told.
  }
  return Number.POSITIVE_INFINITY;
}

const tooLong = (file: string): ZorbelError =>
  new ZorbelError(`${file} has reached 4 GB, the most that a file on its drive can have.`, 'EFBIG');

export const goOnInNew = (file: string): string => `${tooLong(file).message} Go on in a new recording.`;

/** As teachers hand out projects. */
export const onlyToRead = (file: string): ZorbelError =>
  new ZorbelError(
    `${file} lies in a folder that may only be read. Copy the project to a folder of your own, or ask for it as a package (.vtxpak).`,
    'EACCES',
  );

const accessDenied = (file: string): ZorbelError =>
  new ZorbelError(
    `Access to ${file} is denied. Check that its drive is connected, and that neither the file nor its folder is read-only.`,
    'EACCES',
  );

/** A recording that may not be changed is opened to be looked at, and stays so. */
export const openedToRead = (file: string): ZorbelError =>
  new ZorbelError(
    `${file} could only be read when it was opened. See that neither the file nor its folder is read-only, then open the project again.`,
    'EACCES',
  );

export const movedOrRemoved = (file: string): ZorbelError =>
  new ZorbelError(`${file} was moved or removed, or its drive is gone.`, 'ENOENT');

export const inUse = (file: string): ZorbelError => new ZorbelError(`${file} is in use by another program.`, 'BUSY');

/** Somebody else has the file for a while. */
export const isBusy = (error: unknown): boolean => codeOf(error) === 'BUSY';

export const isFull = (error: unknown): boolean => /SQLITE_FULL|ENOSPC/.test(codeOf(error));

/** As far as this connection is concerned. The file may be there again, or be writable again, for the next one. */
export const isOutOfReach = (error: unknown): boolean =>
  /SQLITE_(IOERR|CANTOPEN|READONLY|CORRUPT|NOTADB)/.test(codeOf(error));

/** As a sentence for the user. */
export function describe(error: unknown, file: string): ZorbelError {
  if (error instanceof ZorbelError) return error;
  const code = codeOf(error);
  if (/SQLITE_BUSY/.test(code)) return inUse(file);
  if (/CORRUPT|NOTADB/.test(code) || /no such table/.test(String(error))) return damaged(file);
  // Where a little can be written and more cannot, there is too little room.
  if (code === 'SQLITE_IOERR_WRITE') return whyNotWritten(file, noRoom(file));
  if (/SQLITE_IOERR_(FSYNC|TRUNCATE)/.test(code)) return whyNotWritten(file, outOfReach(file));
  if (/SQLITE_CANTOPEN/.test(code)) return whyNotWritten(file, accessDenied(file));
  if (/SQLITE_IOERR|EIO|EISDIR/.test(code)) return outOfReach(file);
  if (isFull(error)) return new ZorbelError(`The disk with ${file} is full. Free some space and try again.`, 'ENOSPC');
  if (code === 'EDQUOT') return noRoom(file);
  if (code === 'EFBIG') return tooLong(file);
  if (/ENOENT|SQLITE_READONLY_DBMOVED/.test(code)) return movedOrRemoved(file);
  if (/SQLITE_(READONLY|PERM|AUTH)|EACCES|EPERM|EBUSY|EROFS/.test(code)) return accessDenied(file);
  return new ZorbelError(`${file}: ${error instanceof Error ? error.message : String(error)}`, code || 'FILE');
}

const outOfReach = (file: string): ZorbelError =>
  new ZorbelError(`${file} cannot be reached. Check that its drive is connected.`, 'EIO');

const noRoom = (file: string): ZorbelError =>
  new ZorbelError(
    `There is no room left for ${file}: your account may take no more on its drive. Free some space and try again.`,
    'ENOSPC',
  );

/** The database does not say it. The system does, to whoever writes something beside the file. */
function whyNotWritten(file: string, otherwise: ZorbelError): ZorbelError {
  const beside = `${file}.tmp`;
  try {
    tryToWrite(beside);
    const isAtLimit = Math.abs(kMostBytesOnFat - fs.statSync(file).size) < kNearLimit;
    return isAtLimit ? tooLong(file) : otherwise;
  } catch (error) {
    return describe(error, file);
  } finally {
    removeIfPossible(beside);
  }
}

function tryToWrite(file: string): void {
  const descriptor = fs.openSync(file, 'w');
  try {
    fs.writeSync(descriptor, new Uint8Array(4096)); // more would take the last room from others
    fs.fsyncSync(descriptor);
  } finally {
    fs.closeSync(descriptor);
  }
}

/** Node.js knows no name for a quota that is used up. */
function codeOf(error: unknown): string {
  const { code = '', errno } = (error ?? {}) as { code?: unknown; errno?: number };
  return errno === -os.constants.errno.EDQUOT ? 'EDQUOT' : String(code);
}
