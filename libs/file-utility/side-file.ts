/**
 * The program's own small files beside the projects, written so that a crash, a full disk or a read-only folder costs at
 * most the latest change: a new version is whole on the disk before the old one is touched.
 */
import {
  type HowToHandle,
  handleError,
  handleErrorAsync,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

export const backupOf = (file: Path): Path => `${file}.bak`;

export const kHandleFailedWrite: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: 'Project data not saved',
  errorMessage: message => `Project data unabled to be saved. Error was: ${message}`,
};

/**
 * Replaces the file and keeps its previous version as the backup. Between the two renames there is a backup and no file,
 * so readers look for the backup when the file is missing. A failure is reported, not raised.
 */
export function writeFileSafelySync(file: Path, content: string): void {
  handleError(() => {
    const host = getHost();
    const backup = backupOf(file);
    // As at each start, which notes the same project again: the flushes would hold up the window.
    if ([file, backup].every(version => holds(version, content))) return;
    if (!host.exists(file)) {
      host.writeText(file, content);
      host.flush(file);
      return;
    }
    const temporary = writeTemporary(file, content);
    if (host.exists(backup)) host.remove(backup);
    host.rename(file, backup);
    host.rename(temporary, file);
    host.flush(file);
    host.flush(backup);
  }, kHandleFailedWrite);
}

function holds(file: Path, content: string): boolean {
  try {
    return getHost().readText(file) === content;
  } catch {
    return false;
  }
}

/**
 * What `read` makes of the file; when that fails, of its backup, which then takes the file's place; else the default.
 * Damaged files are moved aside. `read` reads the file anew at each call. Failures are reported, never raised.
 */
export async function tryReadWithBackup<T>(file: Path, read: () => Promise<T>, defaultValue: T): Promise<T> {
  const readBackup = async () => (moveBackupIntoPlace(file) ? read() : undefined);
  const giveUp = () => {
    log(`Couldn't load backup at ${file}, returning default value`);
    handleError(() => moveCorruptFile(file));
  };
  const value = await handleErrorAsync(
    () => {
      // A write was cut short between its two renames.
      if (!getHost().exists(file)) moveBackupIntoPlace(file);
      return read();
    },
    unreadable(
      'Workspace data not readable',
      `Workspace data unable to be read from '${file}', attempting to read from backup. See logs for more details.`,
    ),
    () => {
      log(`Couldn't load ${file}, trying backup`);
      return handleErrorAsync(
        readBackup,
        unreadable(
          'Backup workspace data not readable',
          `Workspace data unable to be read from backup at '${file}'. See logs for more details.`,
        ),
        giveUp,
      );
    },
  );
  return value ?? defaultValue;
}

/** Whether there was a backup. The file that stood in its place is moved aside. */
export function moveBackupIntoPlace(file: Path): boolean {
  const host = getHost();
  moveCorruptFile(file);
  const backup = backupOf(file);
  if (!host.exists(backup)) return false;
  log(`Backup file ${backup} exists, using.`);
  host.rename(backup, file);
  host.flush(file);
  return true;
}

/** Keeps it under a new name beside its old place. */
export function moveCorruptFile(file: Path): void {
  const host = getHost();
  if (host.exists(file)) host.rename(file, getUniquePathNameSync(file, '.corrupt'));
}

const unreadable = (title: string, text: string): HowToHandle => ({
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title,
  errorMessage: () => text,
});

/** Replaces the file in one step and keeps no backup. Raises its failures. */
export function replaceFileSync(file: Path, content: string): void {
  getHost().rename(writeTemporary(file, content), file);
}

/** The first of `path.ext`, `path1.ext`, `path2.ext`, … at which nothing exists; the extension comes with its dot. */
export function getUniquePathNameSync(path: Path, extension: string): Path {
  const host = getHost();
  let candidate = path + extension;
  for (let number = 1; host.exists(candidate); number++) candidate = `${path}${number}${extension}`;
  return candidate;
}

export const flushFile = (file: Path): void => getHost().flush(file);

function writeTemporary(file: Path, content: string): Path {
  const host = getHost();
  const temporary = getUniquePathNameSync(file, '.tmp');
  try {
    host.writeText(temporary, content);
    host.flush(temporary);
  } catch (error) {
    if (host.exists(temporary)) host.remove(temporary); // part of a version, and on a full disk one more at each try
    throw error;
  }
  return temporary;
}
