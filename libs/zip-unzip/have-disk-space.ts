import { getPath } from 'libs/file-utility/path';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { kFileExtensionBlacklist } from './zip-folder';

/** Whether a copy of the file or folder has room beside the destination, which need not be there yet. */
export async function haveDiskSpace(destinationPath: Path, sourcePath: Path): Promise<boolean> {
  const host = getHost();
  const [needed, { free }] = await Promise.all([
    host.measure(sourcePath, kFileExtensionBlacklist),
    host.freeSpace(getPath().dirname(destinationPath)),
  ]);
  return free >= needed;
}
