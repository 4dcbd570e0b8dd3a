import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/**
 * Has the file written under another name, beside its own, which it gets when it is whole. Whatever ends the writing early
 * leaves nothing behind, and a file that was there before as it was.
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
  } finally {
    if (host.exists(unfinished)) host.remove(unfinished);
  }
}
