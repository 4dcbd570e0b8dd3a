/** All log files of the program in one archive, for support. */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getLoggingPath, getZorbelLoggingPath } from 'libs/varn-config/app-paths';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Those of every run that still has one, and the engine's newest. */
export function getAllLogPaths(): Path[] {
  const folder = getLoggingPath();
  const ofProgram = getHost()
    .list(folder)
    .map(({ name }) => getPath().join(folder, name));
  return [...ofProgram, getZorbelLogPath()].filter(Boolean);
}

/** The engine's newest log file, or nothing. */
export function getZorbelLogPath(): Path {
  const folder = getZorbelLoggingPath();
  const host = getHost();
  if (!folder || !host.exists(folder)) return '';
  let newest = { path: '', changed: Number.NEGATIVE_INFINITY };
  for (const { name } of host.list(folder)) {
    const path = getPath().join(folder, name);
    const changed = host.status(path, 'keep')?.changed ?? Number.NEGATIVE_INFINITY;
    if (changed >= newest.changed) newest = { path, changed };
  }
  return newest.path;
}

/** Writes the archive and shows it in its folder. Fails when there is a file already, or no room for one. */
export async function zipAllLogs(toFilePath: Path): Promise<void> {
  const host = getHost();
  if (host.exists(toFilePath)) {
    throw new Error(localise('log-archive.exists', 'There is already a file at ${0}.', toFilePath));
  }
  const paths = getAllLogPaths().filter(path => host.status(path)?.kind === 'file');
  const sizes = paths.map(path => host.status(path)?.size ?? 0);
  const needed = sizes.reduce((sum, size) => sum + size, 0);
  const { free } = await host.freeSpace(getPath().dirname(toFilePath));
  if (free < needed) {
    throw new Error(localise('log-archive.no-space', 'There is not enough disk space available for the logs.'));
  }
  await host.writeZip(toFilePath, nameEntries(paths));
  await host.reveal(toFilePath);
}

/** The archive has no folders, so files of the same name in different ones get numbers. */
function nameEntries(paths: readonly Path[]): { path: Path; name: string }[] {
  const { basename, extname } = getPath();
  const taken = new Set<string>();
  return paths.map(path => {
    const extension = extname(path);
    const stem = basename(path, extension);
    let name = stem + extension;
    for (let count = 2; taken.has(name.toLowerCase()); count++) name = `${stem} (${count})${extension}`;
    taken.add(name.toLowerCase());
    return { path, name };
  });
}
