/**
 * What a page is answered at once, done with Node's asynchronous functions: a drive that does not answer stops that page
 * and nothing else in this process. Each call behaves as its twin in `files-now`.
 */
import fs from 'node:fs/promises';
import path from 'node:path';
import { driveTypeLater } from './drive-type';
import { kindOf, toStatus } from './entry-kind';
import { flushFlag, type NowCalls, writeFlags } from './files-now';
import type { Entry, Path, Status } from './host';
import { isAbsence, toHostError } from './node-error';
import { checkPath, removable } from './refusals';

/**
 * Derived from `NowCalls`: `exists` becomes a function that returns `Promise<boolean>`. A call
 * added there must be added below before this compiles.
 */
export type AwaitedNowCalls = {
  [Name in keyof NowCalls]: (...args: Parameters<NowCalls[Name]>) => Promise<ReturnType<NowCalls[Name]>>;
};

export function filesNowForPages(kept: readonly Path[]): AwaitedNowCalls {
  const attempt = async <T>(file: Path, work: () => Promise<T>): Promise<T> => {
    checkPath(file);
    try {
      // Awaited inside the `try`, or a rejection would pass by `toHostError`.
      return await work();
    } catch (error) {
      throw toHostError(error, file);
    }
  };
  const status = async (file: Path, links?: 'follow' | 'keep'): Promise<Status | undefined> => {
    try {
      // The `await` sits within `toStatus(…)`, so a rejected `stat` is caught here and an absence
      // can become `undefined`.
      return toStatus(await (links === 'keep' ? fs.lstat(file) : fs.stat(file)));
    } catch (error) {
      if (isAbsence(error)) return undefined;
      throw error;
    }
  };
  return {
    // Every failure of `access` gives `false`, not absence alone; only `checkPath` can make this
    // call reject.
    exists: file =>
      attempt(file, () =>
        fs.access(file).then(
          () => true,
          () => false,
        ),
      ),
    status: (file, links) => attempt(file, () => status(file, links)),
    list: folder =>
      attempt(folder, async () => {
        const entries = await fs.readdir(folder, { withFileTypes: true });
        return entries.map((entry): Entry => ({ name: entry.name, kind: kindOf(entry) }));
      }),
    readText: file => attempt(file, () => fs.readFile(file, 'utf8')),
    writeText: (file, text, how = 'replace') =>
      attempt(file, () => fs.writeFile(file, text, { flag: writeFlags[how] })),
    addToLog: (file, text) =>
      attempt(file, async () => {
        try {
          await fs.appendFile(file, text);
        } catch (error) {
          // Only an absence is worth a second try, with the folder made. Other errors, such as a
          // full disk, are passed on at once.
          if (!isAbsence(error)) throw error;
          // With `recursive` it is no failure when another call has made the folder in the
          // meantime.
          await fs.mkdir(path.dirname(file), { recursive: true });
          await fs.appendFile(file, text);
        }
      }),
    flush: file =>
      attempt(file, async () => {
        await flushOne(file, flushFlag);
        // The content is synced first, then the folder that holds the name; a new file needs both
        // to be found after a power cut.
        if (process.platform !== 'win32') await flushOne(path.dirname(file), 'r');
      }),
    makeFolder: (folder, parents = 'needed') =>
      attempt(folder, async () => void (await fs.mkdir(folder, { recursive: parents === 'make' }))),
    rename: (from, to) =>
      attempt(from, async () => {
        checkPath(to);
        await fs.rename(await removable(from, kept), to);
      }),
    remove: file =>
      attempt(file, async () => {
        const target = await removable(file, kept);
        // `lstat` does not follow links, so a link to a folder is unlinked and its target stays.
        // `rmdir` refuses a folder that still has content.
        await ((await fs.lstat(target)).isDirectory() ? fs.rmdir(target) : fs.unlink(target));
      }),
    copyFolder: (from, to) =>
      attempt(from, async () => {
        checkPath(to);
        await fs.cp(from, to, { recursive: true });
      }),
    driveType: file => attempt(file, () => driveTypeLater(file)),
  };
}

async function flushOne(file: Path, flag: string): Promise<void> {
  const opened = await fs.open(file, flag);
  try {
    await opened.sync();
  } finally {
    // Runs also when `sync` fails, so that no handle stays open.
    await opened.close();
  }
}
