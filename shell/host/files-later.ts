/** The file calls of `Host` that answer later. */
import fs from 'node:fs/promises';
import path from 'node:path';
import { kindOf } from './entry-kind';
import type { Entry, Facts, Host, Path } from './host';
import { toHostError } from './node-error';
import { checkPath, removable } from './refusals';

/**
 * Picked by name from `Host`, so the signatures follow that interface and `filesLater` must supply
 * each call listed here.
 */
export type LaterCalls = Pick<
  Host,
  | 'loadText'
  | 'saveText'
  | 'copyFile'
  | 'moveFolder'
  | 'removeFolder'
  | 'measure'
  | 'freeSpace'
  | 'isZip'
  | 'writeZip'
  | 'readZip'
  | 'browse'
  | 'places'
>;

export function filesLater(facts: Facts, kept: readonly Path[]): LaterCalls {
  // Wraps the calls that take a path. `checkPath` stands outside the `try`, so what it throws
  // rejects the promise unchanged, while failures of `work` pass through `toHostError` with
  // `file`.
  const attempt = async <T>(file: Path, work: () => Promise<T>): Promise<T> => {
    checkPath(file);
    try {
      // The `await` is needed: a promise returned bare would reject after the `try` was left, and
      // the error would miss `toHostError`.
      return await work();
    } catch (error) {
      throw toHostError(error, file);
    }
  };
  return {
    loadText: file => attempt(file, () => fs.readFile(file, 'utf8')),
    saveText: (file, text) => attempt(file, () => fs.writeFile(file, text)),
    copyFile: (from, to) =>
      attempt(from, async () => {
        // `attempt` has checked `from` alone; the second path needs its own check before anything
        // is written.
        checkPath(to);
        // EXCL makes an existing target an error instead of overwriting it. FICLONE shares the
        // blocks where the file system can and falls back to a plain copy elsewhere.
        await fs.copyFile(from, to, fs.constants.COPYFILE_EXCL | fs.constants.COPYFILE_FICLONE);
        // A copy from a read-only place can be changed all the same.
        await fs.chmod(to, (await fs.stat(to)).mode | 0o200);
      }),
    moveFolder: (from, to) =>
      attempt(from, async () => {
        checkPath(to);
        await moveFolder(await removable(from, kept), to);
      }),
    removeFolder: folder =>
      attempt(folder, async () => {
        const target = await removable(folder, kept);
        if (!(await fs.lstat(target)).isDirectory()) await fs.rmdir(target); // fails as the system words it
        await fs.rm(target, { recursive: true, maxRetries: 3 });
      }),
    measure: (file, ignoredEndings = []) => attempt(file, () => measure(file, ignoredEndings)),
    freeSpace: folder =>
      attempt(folder, async () => {
        const { bavail, blocks, bsize } = await fs.statfs(folder);
        // `bavail` counts the blocks open to ordinary users, not those reserved for the system.
        // With blocks of 4096 bytes, 1000 available ones give 4096000 bytes free.
        return { free: bavail * bsize, size: blocks * bsize };
      }),
    isZip: file => attempt(file, () => isZip(file)),
    writeZip: (file, entries, run) =>
      attempt(file, async () => {
        // All entries are checked before the archive is begun, so a refused path leaves no
        // half-written file.
        for (const entry of entries) checkPath(entry.path);
        const { writeZip } = await import('./zip');
        await writeZip(file, entries, run);
      }),
    readZip: (file, into, run) =>
      attempt(file, async () => {
        const { readZip } = await import('./zip');
        await readZip(file, await removable(into, kept), run); // a failure removes it
      }),
    browse: folder => attempt(folder, () => browse(folder)),
    // Takes no path and so needs no `attempt`: the probes below turn their own failures into
    // `false` or an empty list.
    places: () => places(facts),
  };
}

async function moveFolder(from: Path, to: Path): Promise<void> {
  try {
    await fs.rename(from, to);
  } catch (error) {
    // EXDEV means that the two paths lie on different file systems, where a rename cannot work.
    // Every other failure goes to the caller with nothing copied.
    if ((error as NodeJS.ErrnoException).code !== 'EXDEV') throw error;
    // A copy that fails half-way must not stand where the whole folder is expected.
    const unfinished = `${to}.${process.pid}.moving`;
    try {
      // Where capitals do not count, two files may become one, and the folder they come from goes.
      const neverOverwrites = { force: false, errorOnExist: true };
      const asItIs = { recursive: true, preserveTimestamps: true, verbatimSymlinks: true };
      await fs.cp(from, unfinished, { ...asItIs, ...neverOverwrites });
      // The copy was made beside `to`, so this rename stays on one drive and the folder appears
      // there whole, in one step.
      await fs.rename(unfinished, to);
    } catch (failure) {
      // `force` keeps a folder that was never begun from raising an error of its own, which would
      // hide `failure`.
      await fs.rm(unfinished, { recursive: true, force: true });
      throw failure;
    }
    // The source goes last, when the copy already bears its final name. If removing fails, the
    // call rejects, but the copy at `to` is complete.
    await fs.rm(from, { recursive: true, maxRetries: 3 });
  }
}

async function measure(file: Path, ignoredEndings: readonly string[]): Promise<number> {
  // Tested before the disk is touched, for folders as well as files: with ".bak" ignored, a folder
  // "old.bak" counts 0 with all its content. A folder with a.txt of 10 bytes and b.bak of 5 gives
  // 10.
  if (ignoredEndings.some(ending => file.endsWith(ending))) return 0;
  const stats = await fs.lstat(file);
  if (!stats.isDirectory()) return stats.size;
  let bytes = 0;
  // One after the other on purpose of the sum: `bytes` is read before the `await`, so parallel
  // additions would overwrite each other.
  for (const name of await fs.readdir(file)) bytes += await measure(path.join(file, name), ignoredEndings);
  return bytes;
}

/** Archives begin with "PK" and the mark of an entry, or of the end when they are empty. */
async function isZip(file: Path): Promise<boolean> {
  const opened = await fs.open(file);
  try {
    const { bytesRead, buffer } = await opened.read(Buffer.alloc(4), 0, 4, 0);
    // A file shorter than four bytes gives a smaller `bytesRead` and is simply no archive, not a
    // failure.
    return bytesRead === 4 && ['504b0304', '504b0506'].includes(buffer.toString('hex'));
  } finally {
    await opened.close();
  }
}

async function browse(folder: Path): Promise<Entry[]> {
  const entries = await fs.readdir(folder, { withFileTypes: true });
  // Each entry catches its own failure, so one broken link cannot reject the whole list, and the
  // folder's order is kept.
  return Promise.all(
    entries.map(async entry => {
      try {
        const stats = await fs.stat(path.join(folder, entry.name));
        return { name: entry.name, kind: kindOf(stats), size: stats.size, modified: stats.mtimeMs };
      } catch {
        return { name: entry.name, kind: kindOf(entry) }; // a link that leads nowhere, or no right to look
      }
    }),
  );
}

async function places(facts: Facts): Promise<Awaited<ReturnType<Host['places']>>> {
  // Without HOME the parent of the documents folder serves: "/home/me/Documents" gives "/home/me".
  const home = facts.environment.HOME ?? path.dirname(facts.documents);
  const folders = [
    { name: 'Documents', path: facts.documents },
    { name: 'Desktop', path: facts.desktop },
    { name: 'Downloads', path: facts.downloads },
    { name: 'Home', path: home },
  ];
  const found = [];
  for (const place of folders) if (await isFolder(place.path)) found.push({ ...place, kind: 'folder' as const });
  for (const drive of await drives(facts)) found.push({ ...drive, kind: 'drive' as const });
  return found;
}

async function drives(facts: Facts): Promise<{ name: string; path: Path }[]> {
  if (facts.system === 'win32') {
    // The backslash matters: "C:" alone would mean the current folder on that drive, not its root.
    const letters = [...'ABCDEFGHIJKLMNOPQRSTUVWXYZ'].map(letter => ({ name: `${letter}:`, path: `${letter}:\\` }));
    const present = await Promise.all(letters.map(drive => isFolder(drive.path)));
    // `Promise.all` keeps the order of `letters`, so the same index belongs to the same drive.
    return letters.filter((_, index) => present[index]);
  }
  const user = facts.environment.USER ?? '';
  const holders = facts.system === 'darwin' ? ['/Volumes'] : [`/media/${user}`, `/run/media/${user}`, '/mnt'];
  const mounted = await Promise.all(
    holders.map(async holder => {
      // A holder that is missing or cannot be read counts as empty, so the others are still
      // listed.
      const names = await fs.readdir(holder).catch(() => []);
      return names.map(name => ({ name, path: path.join(holder, name) }));
    }),
  );
  return [{ name: 'Computer', path: '/' }, ...mounted.flat()];
}

const isFolder = (file: Path) =>
  fs.stat(file).then(
    stats => stats.isDirectory(),
    () => false,
  );
