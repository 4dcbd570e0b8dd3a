/** Tells the user why a project did not open, and what can be done. */
import { ZorbelError } from 'engine/protocol/error';
import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { logToFileAndConsole } from 'libs/varn-log/log';
import { ProjectStorage } from 'libs/varn-project/project-storage';
import { getProjectLoadErrorMessage } from 'libs/varn-projects/project-load-error';
import { projectExists } from 'libs/varn-projects/projects-util';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { findIncompatibility } from './project-versions';

const kTitle = localise('workspace-project.load-error.title', 'The project could not be opened');

/** Tells about a file that another project would have had to close for, in vain. */
export async function canBeOpened(path: Path): Promise<boolean> {
  try {
    if (!projectExists(path)) throw new MissingProjectError();
    const reason = findIncompatibility(readRecord(path));
    if (!reason) return true;
    await getShell().dialogs.errorBox(kTitle, [path, reason.message, '', reason.title].join('\n'));
  } catch (thrown) {
    const error = getErrorObject(thrown);
    const wayOn = (await describeWayOn(path, (error as { code?: string }).code)) ?? '';
    const message = error.message.includes(path) ? error.message : `${path}\n${error.message}`;
    await getShell().dialogs.errorBox(kTitle, [message, '', wayOn].join('\n').trim());
  }
  return false;
}

function readRecord(path: Path): unknown {
  const storage = new ProjectStorage(path);
  try {
    return readable(() => storage.readSnapshot());
  } finally {
    storage.release();
  }
}

/** The project is shown with its place, since that is often the reason. */
export async function reportOpenFailure(path: Path, thrown: unknown): Promise<void> {
  const error = getErrorObject(thrown);
  logToFileAndConsole(error.stack ?? error.message, ...(error.cause ? [error.cause] : []));
  const description = await describeWayOn(path, (error as { code?: string }).code);
  getUIStore()?.onFatalError?.(kTitle, getProjectLoadErrorMessage(path, error.message), path, description);
}

export class MissingProjectError extends Error {
  readonly code = 'ENOENT';

  constructor() {
    super(localise('workspace-project.missing.message', 'The project file does not exist.'));
  }
}

/** What the file holds is no project that this program knows. */
export class UnreadableProjectError extends Error {
  readonly code = 'DAMAGED';

  constructor(cause: unknown) {
    super(localise('workspace-project.unreadable.message', 'The content of the project file cannot be read.'), {
      cause,
    });
  }
}

export function notReadable(error: unknown): never {
  throw error instanceof ZorbelError ? error : new UnreadableProjectError(error);
}

export function readable<T>(read: () => T): T {
  try {
    return read();
  } catch (error) {
    return notReadable(error);
  }
}

/** Nothing when the error's own message says it all. */
async function describeWayOn(path: Path, code: string | undefined): Promise<string | undefined> {
  if (await isArchive(path)) {
    return localise(
      'workspace-project.archive.way-on',
      'This file is an archive of a project, not a project. Choose "Open Project" in the File menu and open it there: it is unpacked into a project of its own.',
    );
  }
  switch (code) {
    case 'ENOENT':
      return localise(
        'workspace-project.missing.way-on',
        'It may have been moved, renamed or deleted, or its drive may not be connected. Connect the drive and try again, or find the project with "Open Project" in the File menu.',
      );
    case 'LOCKED':
      return localise(
        'workspace-project.locked.way-on',
        'Close the project in the other program, or on the other computer, and open it again.',
      );
    case 'NEWER':
      return localise(
        'workspace-project.newer.way-on',
        'This project was saved with a later version of the application. Please update to the latest version of Tarvix.',
      );
    case 'FOREIGN':
    case 'DAMAGED':
      return localise(
        'workspace-project.damaged.way-on',
        'The file was left as it is. Open a copy of the project if you have one. The recordings lie in files of their own in the folder "Recordings" beside it: they can be added to a new project.',
      );
    case 'ENOSPC':
      return localise('workspace-project.full.way-on', 'Free some space on the disk and open the project again.');
    case 'SERVICE':
      return localise(
        'workspace-project.engine-ended.way-on',
        'The part of the program that reads and writes files has ended. The files of the project are still there: open it again, or start the program anew.',
      );
    case undefined:
      return undefined;
    default:
      return localise(
        'workspace-project.not-opened.way-on',
        'Could not open the project. This can happen if the project is readonly or on remote storage, but there could also be an issue with the project itself.',
      );
  }
}

async function isArchive(path: Path): Promise<boolean> {
  try {
    return await getHost().isZip(path);
  } catch {
    return false;
  }
}
