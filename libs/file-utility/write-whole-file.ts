import { localise } from 'libs/localisation/localise';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { HostError } from 'shell/host/host-error';

/**
 * Has the file written under another name, beside its own, which it gets when it is whole. Whatever ends the writing early
 * leaves nothing behind, and a file that was there before as it was. When the drive is full or the folder cannot be changed, the error
 * says so of the file itself, and keeps its code.
 */
export async function writeWholeFile(
  file: Path,
  write: (unfinished: Path) => Promise<unknown>,
  /** Asked after the writing. */
  isCancelled: () => boolean = () => false,
): Promise<void> {
  const host = getHost();
  const unfinished = `${file}.tmp`;
  try {
    await write(unfinished);
    if (!isCancelled()) host.rename(unfinished, file);
  } catch (error) {
    throw ofFile(file, unfinished, error);
  } finally {
    if (host.exists(unfinished)) host.remove(unfinished);
  }
}

function ofFile(file: Path, unfinished: Path, error: unknown): unknown {
  const { code = '', path = unfinished } = error as { code?: string; path?: Path };
  if (path !== unfinished) return error; // of a file that was read for it
  if (code === 'ENOSPC') {
    const text = 'There is not enough room for ${0}. Free some space, or choose another drive.';
    return new HostError(localise('write-whole-file.full', text, file), code, file);
  }
  if (!['EACCES', 'EPERM', 'EROFS', 'ENOENT'].includes(code)) return error;
  const text = '${0} cannot be written. Check that its folder is there and can be changed.';
  return new HostError(localise('write-whole-file.not-writable', text, file), code, file);
}
