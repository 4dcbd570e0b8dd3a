/** The calls of `Host` that answer at once, with Node's own calls that do. */
import fs from 'node:fs';
import path from 'node:path';
import { driveTypeNow } from './drive-type';
import { kindOf, toStatus } from './entry-kind';
import type { Entry, Host, Path, Status } from './host';
import { isAbsence, toHostError } from './node-error';
import { checkPath, removableNow } from './refusals';

export type NowCalls = Pick<
  Host,
  | 'exists'
  | 'status'
  | 'list'
  | 'readText'
  | 'writeText'
  | 'addToLog'
  | 'flush'
  | 'makeFolder'
  | 'rename'
  | 'remove'
  | 'copyFolder'
  | 'driveType'
>;

/**
 * 'w' empties an existing file, 'a' writes at its end, and both create a missing one. 'wx' fails
 * when the file exists, in the same step that creates it, so no check beforehand is needed.
 */
export const writeFlags = { replace: 'w', append: 'a', new: 'wx' } as const;

/** Windows flushes only what is open for writing. */
export const flushFlag = process.platform === 'win32' ? 'r+' : 'r';

export function filesNow(kept: readonly Path[]): NowCalls {
  // `work` must be finished when it returns: the rejection of a promise would come too late for
  // this `catch`. What `checkPath` throws is passed on unchanged.
  const attempt = <T>(file: Path, work: () => T): T => {
    checkPath(file);
    try {
      return work();
    } catch (error) {
      throw toHostError(error, file);
    }
  };
  return {
    // `existsSync` does not throw; a path that cannot be reached for lack of rights also gives
    // `false`.
    exists: file => attempt(file, () => fs.existsSync(file)),
    status: (file, links = 'follow') =>
      attempt(file, (): Status | undefined => {
        try {
          return toStatus(links === 'keep' ? fs.lstatSync(file) : fs.statSync(file));
        } catch (error) {
          // Absence is an answer here, not a failure; the rest is thrown on to `attempt`, which
          // words it as a `HostError`.
          if (isAbsence(error)) return undefined;
          throw error;
        }
      }),
    list: folder =>
      attempt(folder, () =>
        fs
          .readdirSync(folder, { withFileTypes: true })
          .map((entry): Entry => ({ name: entry.name, kind: kindOf(entry) })),
      ),
    readText: file => attempt(file, () => fs.readFileSync(file, 'utf8')),
    writeText: (file, text, how = 'replace') =>
      attempt(file, () => fs.writeFileSync(file, text, { flag: writeFlags[how] })),
    addToLog: (file, text) =>
      attempt(file, () => {
        try {
          fs.appendFileSync(file, text);
        } catch (error) {
          if (!isAbsence(error)) throw error;
          // Reached only after a failed append, so the usual case costs one call. If the second
          // append fails too, its error goes to the caller.
          fs.mkdirSync(path.dirname(file), { recursive: true });
          fs.appendFileSync(file, text);
        }
      }),
    flush: file =>
      attempt(file, () => {
        flushOne(file, flushFlag);
        // The name stands in the folder, which only systems other than Windows flush.
        if (process.platform !== 'win32') flushOne(path.dirname(file), 'r');
      }),
    makeFolder: (folder, parents = 'needed') =>
      attempt(folder, () => void fs.mkdirSync(folder, { recursive: parents === 'make' })),
    rename: (from, to) => {
      // Checked ahead of `attempt`, so a refused target stops the call before `from` is looked at.
      checkPath(to);
      attempt(from, () => fs.renameSync(removableNow(from, kept), to));
    },
    remove: file =>
      attempt(file, () => {
        const target = removableNow(file, kept);
        // `lstatSync` sees a link as a link: one that points to a folder is unlinked, not
        // followed. A folder with content makes `rmdirSync` fail.
        if (fs.lstatSync(target).isDirectory()) fs.rmdirSync(target);
        else fs.unlinkSync(target);
      }),
    copyFolder: (from, to) => {
      checkPath(to);
      attempt(from, () => fs.cpSync(from, to, { recursive: true }));
    },
    driveType: file => attempt(file, () => driveTypeNow(file)),
  };
}

function flushOne(file: Path, flag: string): void {
  const opened = fs.openSync(file, flag);
  try {
    fs.fsyncSync(opened);
  } finally {
    // The descriptor is a bare number that nothing else closes, so it must be given back even when
    // the sync throws.
    fs.closeSync(opened);
  }
}
