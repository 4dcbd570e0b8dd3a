/** Folders as archives: one uncompressed entry for each file, named by its path in the folder. */

import { getPath } from 'libs/file-utility/path';
import { writeWholeFile } from 'libs/file-utility/write-whole-file';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { getHost } from 'shell/host/current-host';
import type { Host, Path } from 'shell/host/host';

/** Names of files that belong to the moment, by their ends. */
export const kFileExtensionBlacklist = ['.lock', '.tmp'] as const;

export interface ZipEntry {
  path: Path;
  name: string;
}

export type ZipStatus = { status: 'success' } | { status: 'fail'; err: Error };

/** Links are not followed. Nothing for a folder that is not there. */
export function addFolderToZip(rootFolder: Path, currentFolder: Path, zip: ZipEntry[]): void {
  const host = getHost();
  const { join, relative, sep } = getPath();
  if (!host.exists(currentFolder)) return;
  for (const { name, kind } of host.list(currentFolder)) {
    const path = join(currentFolder, name);
    if (kind === 'folder') addFolderToZip(rootFolder, path, zip);
    else if (!kFileExtensionBlacklist.some(ending => name.endsWith(ending))) {
      zip.push({ path, name: relative(rootFolder, path).replaceAll(sep, '/') });
    }
  }
}

/**
 * The file stands under its name when it is whole; until then a file of that name stays as it was. A failed or cancelled run
 * leaves nothing behind, and a cancelled one is a success.
 */
export async function doZip(
  toFilePath: Path,
  zip: readonly ZipEntry[],
  /** Gets the written share, from time to time. */
  progressCallback?: (progress: number) => void,
  isCancelled: () => boolean = () => false,
  /** Another than the host's, for files that may be open. */
  writeZip: Host['writeZip'] = getHost().writeZip,
): Promise<ZipStatus> {
  // An earlier archive in the same folder is no part of the new one.
  const entries = zip.filter(({ path }) => path !== toFilePath);
  try {
    await writeWholeFile(
      toFilePath,
      unfinished => writeZip(unfinished, entries, { progress: progressCallback, cancelled: isCancelled }),
      isCancelled,
    );
    return { status: 'success' };
  } catch (error) {
    return { status: 'fail', err: getErrorObject(error) };
  }
}

/** The folder, not there yet or empty, gets the files when all are unpacked. A cancelled run leaves none of them. */
export const doUnzip = (
  sourceFile: Path,
  targetPath: Path,
  /** Gets the written share of the present entry, the number of entries, and how many of them were begun. */
  progressCallback?: (entryProgress: number, entries: number, entriesRead: number) => void,
  isCancelled: () => boolean = () => false,
): Promise<void> => getHost().readZip(sourceFile, targetPath, { progress: progressCallback, cancelled: isCancelled });
