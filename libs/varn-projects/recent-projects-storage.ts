/** The file that lists the projects which the user has opened. Both operations report their failures and never fail. */

import { getPath } from 'libs/file-utility/path';
import {
  backupOf,
  kHandleFailedWrite,
  moveBackupIntoPlace,
  tryReadWithBackup,
  writeFileSafelySync,
} from 'libs/file-utility/side-file';
import { getErrorObject, handleError } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { appDataProjectsPath, getAppDataProjectsPath } from './projects-util';
import {
  getDefaultRecentProjectPaths,
  type RecentProjectPaths,
  upgradeRecentProjectsPaths,
} from './recent-projects-data';

export const getRecentProjectsPath = (): Path => getPath().join(appDataProjectsPath(), 'recent-projects.json');

export const readRecentProjectsFile = (): Promise<RecentProjectPaths> =>
  tryReadWithBackup(getRecentProjectsPath(), read, getDefaultRecentProjectPaths());

export function writeRecentProjectsFile(state: RecentProjectPaths): void {
  const file = getRecentProjectsPath();
  log(`Writing recent projects file to ${file}.`);
  handleError(() => {
    getAppDataProjectsPath(); // makes the folder
    writeFileSafelySync(file, toText(state));
  }, kHandleFailedWrite);
  log('Finished writing recent projects file.');
}

const toText = (state: RecentProjectPaths): string => JSON.stringify(state, undefined, 2);

async function read(): Promise<RecentProjectPaths> {
  const file = getRecentProjectsPath();
  log(`Reading recent projects file from ${file}.`);
  let text = await readText(file);
  // An empty file is what a full disk or a crash leaves; writing it anew would take the place of the backup.
  if (!text && getHost().exists(backupOf(file)) && moveBackupIntoPlace(file)) text = await readText(file);
  if (!text) {
    log('No recent projects file detected. Continuing.');
    const state = getDefaultRecentProjectPaths();
    try {
      getAppDataProjectsPath();
      getHost().writeText(file, toText(state));
    } catch (error) {
      // Nothing is lost yet. The user hears of it when there is a project to note.
      log('Failed to write empty recent projects file.', error);
    }
    return state;
  }
  log('Parsing recent projects file contents.');
  try {
    const state = upgradeRecentProjectsPaths(JSON.parse(text));
    log('Recent projects file loaded.');
    return state;
  } catch (cause) {
    const message = `Failed to parse recent projects contents. Got: ${text}, error was: ${cause}`;
    log(message);
    throw new Error(message, { cause });
  }
}

async function readText(file: Path): Promise<string> {
  try {
    return getHost().status(file) ? await getHost().loadText(file) : '';
  } catch (error) {
    log(`Unknown error reading recent projects file. Abandoning. Message: ${getErrorObject(error).message}`);
    throw error;
  }
}
