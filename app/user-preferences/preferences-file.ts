/** The user's preferences on the disk: one JSON object, with its previous version beside it. */
import { getPath } from 'libs/file-utility/path';
import { backupOf, kHandleFailedWrite, writeFileSafelySync } from 'libs/file-utility/side-file';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { getAppDataPath } from 'libs/varn-config/app-paths';
import { handleError } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

export type PreferencesRecord = Record<string, unknown>;

/** Nothing when no preference was ever set, or when neither the file nor its backup can be read. */
export function readPreferences(): PreferencesRecord | undefined {
  const file = preferencesPath();
  const backup = backupOf(file);
  const host = getHost();
  try {
    if (host.exists(file)) return readRecord(file);
    if (!host.exists(backup)) return undefined;
    log(`User preferences file is missing, using its backup ${backup}`);
  } catch (error) {
    console.warn('Error reading user preferences file', error);
    log(`Error reading user preferences file ${file}, trying its backup: ${error}`);
  }
  try {
    return host.exists(backup) ? readRecord(backup) : undefined;
  } catch (error) {
    log(`Error reading backup of user preferences ${backup}: ${error}`);
    return undefined;
  }
}

/** Complete when it returns; a failure is shown to the user. */
export function writePreferences(preferences: ReadonlyMap<string, unknown>): void {
  handleError(() => {
    getAppDataPath(); // makes the folder
    writeFileSafelySync(preferencesPath(), JSON.stringify(Object.fromEntries(preferences), undefined, 2));
  }, kHandleFailedWrite);
}

const preferencesPath = (): Path => getPath().join(appFoldersOf(getHost().facts).data, 'user-preferences.json');

function readRecord(file: Path): PreferencesRecord {
  const content: unknown = JSON.parse(getHost().readText(file));
  if (typeof content !== 'object' || !content || Array.isArray(content)) throw new Error('It holds no preferences.');
  return content as PreferencesRecord;
}
