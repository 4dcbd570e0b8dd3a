import fs from 'node:fs';
import path from 'node:path';
import { ZorbelError } from 'engine/protocol/error';

/**
 * The file that a recording id names. Ids come from project files that others made: one that leads out of the project
 * folder, by itself or through a link, is refused.
 */
export function resolveRecording(folder: string, id: string): string {
  const refused = () => new ZorbelError(`"${id}" does not lie in the project folder.`, 'EREFUSED');
  if (id === '' || path.isAbsolute(id) || path.win32.isAbsolute(id) || /^[a-z]:/i.test(id)) throw refused();
  if (id.split(/[\\/]/).includes('..')) throw refused();
  const file = path.join(folder, ...id.split('/'));
  const inside = path.relative(realPath(folder), realPath(file));
  if (inside === '' || inside.startsWith('..') || path.isAbsolute(inside)) throw refused();
  return file;
}

/**
 * The folder around it is never made: that of a project that was moved away, or whose drive is gone, must find its place free
 * when it comes back.
 */
export function makeFolderFor(file: string): void {
  const folder = path.dirname(file);
  if (fs.existsSync(folder)) return;
  const around = path.dirname(folder);
  if (!fs.existsSync(around)) throw new ZorbelError(`${around} was moved or removed.`, 'ENOENT');
  fs.mkdirSync(folder);
}

/** "Name.vtxrec", "Name (1).vtxrec", … : the first that no file has. `own` may be taken, as it is the file to rename. */
export function freeFileName(
  file: string,
  own?: string,
  isTaken: (candidate: string) => boolean = fs.existsSync,
): string {
  const { dir, name, ext } = path.parse(file);
  for (let number = 0; ; number++) {
    const candidate = path.join(dir, `${name}${number === 0 ? '' : ` (${number})`}${ext}`);
    if (!isTaken(candidate) || (own !== undefined && isSameFile(candidate, own))) return candidate;
  }
}

/** Where letter case does not count, a file is found under more than one name. */
export function isSameFile(a: string, b: string): boolean {
  const identity = identityOf(a);
  return identity !== undefined && identity === identityOf(b);
}

/** Stays the same when the file is renamed; nothing for a missing one. */
export function identityOf(file: string): string | undefined {
  const status = fs.statSync(file, { throwIfNoEntry: false });
  return status && `${status.dev}:${status.ino}`;
}

/**
 * Begins a file for the database or for a copy, which would choose its rights themselves. Who else may write it is for the user's
 * system to say, as in a folder that a group shares. Answers these rights.
 */
export function makeEmpty(file: string): number {
  const descriptor = fs.openSync(file, 'w');
  try {
    return fs.fstatSync(descriptor).mode;
  } finally {
    fs.closeSync(descriptor);
  }
}

/** False when it stays, as an open one does on Windows. */
export function removeIfPossible(file: string): boolean {
  try {
    fs.rmSync(file, { force: true });
    return true;
  } catch {
    return false;
  }
}

/** Follows links as far as the path exists. */
function realPath(file: string): string {
  try {
    return fs.realpathSync(file);
  } catch {
    // A link that leads nowhere would be followed when the file is made.
    if (fs.lstatSync(file, { throwIfNoEntry: false })?.isSymbolicLink()) return path.resolve('/');
    const parent = path.dirname(file);
    return parent === file ? file : path.join(realPath(parent), path.basename(file));
  }
}
