/**
 * Files of recordings that have left the project and may come back, while another recording has their name. They wait under
 * names that say whose files they are, so that they are found again after the program was killed too. No user can give such
 * a name.
 */
import { pathRulesOf } from 'libs/file-utility/path';
import { listNames } from 'libs/varn-recordings/recording-name-utils';
import type { Path } from 'shell/host/host';

/** Whether a recording comes back with an undo or with a redo. */
export type Departure = 'deleted' | 'undone';

const { basename, dirname, join } = pathRulesOf('linux');
const pattern = /^\.(deleted|undone) (\d+) /;
/** What stands beside a file while it is in use. Under the name of another file, a journal would be rolled back into that. */
const companion = /(-journal|\.lock|\.tmp)$/;

/** The id that the recording had, and will have again. */
export const idOnReturn = (id: string): string => join(dirname(id), basename(id).replace(pattern, ''));

/** The last one to leave comes back first: it may still have its name, and else has the highest number. */
export const numberOfWaiting = (id: string): number =>
  Number(pattern.exec(basename(id))?.[2] ?? Number.POSITIVE_INFINITY);

/** Where capitals do not count, a recording "rat" is no file of the name "Rat", though one exists under it. */
export const hasFileOfVeryName = (projectFolder: Path, recordingId: string): boolean =>
  listNames(projectFolder, dirname(recordingId)).includes(basename(recordingId));

/** All in a folder of the project, under the ids that they have for now. */
export const listWaiting = (projectFolder: Path, folderId: string): string[] =>
  listNames(projectFolder, folderId)
    .filter(name => pattern.test(name) && !companion.test(name))
    .map(name => join(folderId, name));

/** From the first one that had to wait. */
export const findWaiting = (projectFolder: Path, recordingId: string, departure?: Departure): string[] =>
  listWaiting(projectFolder, dirname(recordingId))
    .filter(id => idOnReturn(id) === recordingId)
    .filter(id => !departure || basename(id).startsWith(`.${departure} `))
    .sort((a, b) => numberOfWaiting(a) - numberOfWaiting(b));

export function makeWaitingId(projectFolder: Path, recordingId: string, departure: Departure): string {
  const last = findWaiting(projectFolder, recordingId).at(-1);
  return join(dirname(recordingId), `.${departure} ${last ? numberOfWaiting(last) + 1 : 1} ${basename(recordingId)}`);
}
