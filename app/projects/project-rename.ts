import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Fails when another project has the name. Callers tell the two failures by their texts. */
export function checkRename(path: Path, desiredPath: Path): void {
  if (path.toLowerCase() === desiredPath.toLowerCase()) return; // the project itself, on a disk that ignores capitals
  const { basename, dirname, join } = getPath();
  const folder = dirname(path);
  const desiredFolder = dirname(desiredPath);
  if (desiredFolder !== folder && getHost().exists(desiredFolder)) throw new Error('Project Folder already exists.');
  const isSameName = basename(desiredPath) === basename(path);
  if (!isSameName && getHost().exists(join(folder, basename(desiredPath)))) {
    throw new Error('Project File already exists.');
  }
}
