/** Chores on files and folders. Listings are in the order of the file system. */
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getPath } from './path';

/** Gives the name to try next, from a name without its extension and a counter. */
export type NamingRule = (name: string, count: number) => string;

export const modifyNameParentheses: NamingRule = (name, count) => `${name} (${count})`;
export const modifyNameNumberOnly: NamingRule = (name, count) => `${name}${count}`;

/** A path beside the given one at which nothing exists now. To be sure not to overwrite, create it as a new file. */
export function generateUniqueFileName(path: Path, rule: NamingRule = modifyNameParentheses): Path {
  const host = getHost();
  const { basename, dirname, extname, join } = getPath();
  const extension = extname(path);
  const name = basename(path, extension);
  let candidate = path;
  for (let count = 1; host.exists(candidate); count++) {
    candidate = join(dirname(path), rule(name, count) + extension);
  }
  return candidate;
}

/** Removes what it can and names the rest on the console. Links are removed, never what they point to. */
export function deleteFolderRecursive(folder: Path): void {
  const host = getHost();
  if (!host.exists(folder)) return;
  for (const { name, kind } of host.list(folder)) {
    const path = getPath().join(folder, name);
    if (kind === 'folder') deleteFolderRecursive(path);
    else removeOrWarn(path, 'file');
  }
  removeOrWarn(folder, 'folder');
}

function removeOrWarn(path: Path, kind: 'file' | 'folder'): void {
  try {
    getHost().remove(path);
  } catch (error) {
    console.warn(`Could not delete a ${kind} under projects: ${path}. Error: ${error}`);
  }
}

/** The files of the tree, relative to the folder; links are not followed. */
export function readFolderRecursive(folder: Path): string[] {
  const host = getHost();
  if (!host.exists(folder)) return [];
  const { join, sep } = getPath();
  return host
    .list(folder)
    .flatMap(({ name, kind }) =>
      kind === 'folder' ? readFolderRecursive(join(folder, name)).map(inside => name + sep + inside) : name,
    );
}

/** The files and folders directly inside. */
export function scanAllFileSystemEntries(folder: Path): Path[] {
  const host = getHost();
  if (!host.exists(folder)) throw new Error(`Non existing directory supplied: ${folder}`);
  return host.list(folder).map(({ name }) => getPath().join(folder, name));
}

/** The folders directly inside, and links to folders. */
export const scanForDirectories = (folder: Path): Path[] =>
  scanAllFileSystemEntries(folder).filter(path => getHost().status(path)?.kind === 'folder');

export const ensurePosixPath = (path: Path): string => path.replaceAll(getPath().sep, '/');

/** Whether the name is that of a data file of the older desktop program. */
export const isVarnelFile = (name: string): boolean => /.\.(qelcht|qeldat)$/is.test(name);

/** A recording whose identifier is such a name was imported. */
export const isImported = isVarnelFile;

/** Moves a file or folder to the trash of the system. */
export const trashFile = (path: Path): Promise<void> => getHost().trash(path);
