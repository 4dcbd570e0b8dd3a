/** Copies of recording files, which may be in use, or left by a crash with their last change half done. */
import { localise } from 'libs/localisation/localise';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

const kMostTries = 5;

/** What the next opening of the file takes back from it. */
const journalOf = (file: Path): Path => `${file}-journal`;

/** Refuses to overwrite. A copy during which the file changed is made again: it would have parts of two states. */
export async function copyDatabase(from: Path, to: Path): Promise<void> {
  const host = getHost();
  // Left from a file that was removed after a crash, it would be taken for the copy's.
  if (!host.exists(to) && host.exists(journalOf(to))) host.remove(journalOf(to));
  for (let tries = 1; ; tries++) {
    const before = stateOf(from);
    await host.copyFile(from, to);
    try {
      if (host.exists(journalOf(from))) await host.copyFile(journalOf(from), journalOf(to));
      if (stateOf(from) === before) return;
      if (tries === kMostTries) {
        throw new Error(localise('copy-database.changing', 'The file is in use and keeps changing. Try again later.'));
      }
    } catch (error) {
      removeDatabase(to);
      throw error;
    }
    removeDatabase(to);
  }
}

export function removeDatabase(file: Path): void {
  const host = getHost();
  for (const one of [file, journalOf(file)]) if (host.exists(one)) host.remove(one);
}

function stateOf(file: Path): string {
  const states = [file, journalOf(file)].map(one => getHost().status(one));
  return states.map(state => `${state?.size} ${state?.modified}`).join();
}
