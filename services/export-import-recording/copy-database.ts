/** Copies of recording files, which may be in use, or left by a crash with their last change half done. */
import { localise } from 'libs/localisation/localise';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

const kMostTries = 5;

/** What the next opening of the file takes back from it. */
const journalOf = (file: Path): Path => `${file}-journal`;

/** Some program has it open, or had it when it crashed: it may get more than a copy has. */
export const mayBeInUse = (file: Path): boolean => getHost().exists(`${file}.lock`);

/**
 * Answers the name of the copy, which it gets when it is whole: another file may have got the one that was free at first. A copy
 * during which the file changed is made again: it would have parts of two states.
 */
export async function copyDatabase(from: Path, findFreeName: () => Path): Promise<Path> {
  const host = getHost();
  const unfinished = `${findFreeName()}.tmp`; // which goes when the project opens after a crash
  removeDatabase(unfinished);
  try {
    for (let tries = 1; ; tries++) {
      const before = stateOf(from);
      await host.copyFile(from, unfinished);
      if (host.exists(journalOf(from))) await host.copyFile(journalOf(from), journalOf(unfinished));
      if (stateOf(from) === before) break;
      if (tries === kMostTries) {
        throw new Error(localise('copy-database.changing', 'The file is in use and keeps changing. Try again later.'));
      }
      removeDatabase(unfinished);
    }
    const to = findFreeName();
    // Left from a file that was removed after a crash, a journal would be taken for the copy's.
    if (host.exists(journalOf(to))) host.remove(journalOf(to));
    if (host.exists(journalOf(unfinished))) host.rename(journalOf(unfinished), journalOf(to));
    host.rename(unfinished, to);
    return to;
  } catch (error) {
    removeDatabase(unfinished);
    throw error;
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
