/*
 * Turns Node's directory entries and file stats into the `Status` records of `Host`, with
 * `toStatus` taking its kind from `kindOf`.
 */
import type { Dirent, Stats } from 'node:fs';
import type { Status } from './host';

export function kindOf(entry: Dirent | Stats): Status['kind'] {
  if (entry.isFile()) return 'file';
  if (entry.isDirectory()) return 'folder';
  return entry.isSymbolicLink() ? 'link' : 'other';
}

export function toStatus(stats: Stats): Status {
  const { size, birthtimeMs, mtimeMs, ctimeMs } = stats;
  return { kind: kindOf(stats), size, created: birthtimeMs, modified: mtimeMs, changed: ctimeMs };
}
