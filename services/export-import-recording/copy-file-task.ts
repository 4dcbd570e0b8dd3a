/** Brings one recording file into a project. Whatever goes wrong leaves nothing of it there, and is said. */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { isVarnelRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { upgradeSnapshot } from 'libs/varn-project/recording-snapshot';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { getRecordingsFolderPath } from 'libs/varn-projects/projects-util';
import { freeRecordingName, nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import type { TaskSource } from 'libs/varn-tasks/varn-task-manager-interfaces';
import { haveDiskSpace } from 'libs/zip-unzip/have-disk-space';
import { openRootFileStorage, QelStorageSysMode } from 'libs/zorbel';
import { whenFilesAreFree } from 'libs/zorbel/settle';
import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { HostError } from 'shell/host/host-error';
import { copyDatabase, removeDatabase } from './copy-database';
import { getRecordingHolderInProject, isUnknownInFolder, recordingIdOf } from './parent-project';

/** Copying is most of the work, as far as anybody sees. */
const kProgressWhenCopied = 0.99;

/** Begins when it is made, and cannot be stopped. */
export class CopyFileTask implements TaskSource {
  isFinished = false;
  progress = 0;
  readonly progressIsIndeterminate = false;
  readonly finishedCancelling = 'unknown';
  readonly isCancelling = false;
  error: string | undefined;

  constructor(
    readonly sourceFile: Path,
    readonly project: FullProject,
  ) {
    void this.run();
  }

  get extraData(): { progress: number; fileName: Path } {
    return { progress: this.progress, fileName: this.sourceFile };
  }
  tryCancel(): boolean {
    return false;
  }

  private async run(): Promise<void> {
    const { sourceFile, project } = this;
    try {
      if (isUnknownInFolder(sourceFile, project)) await connectRecordingToProject(sourceFile, project);
      else if (isVarnelRecordingFilePath(sourceFile)) await doImportVarnelRecordingFile(sourceFile, project);
      else {
        await doCopyFile(sourceFile, project, () => {
          this.progress = kProgressWhenCopied;
        });
      }
    } catch (error) {
      this.error = getErrorObject(error).message;
      log(`${sourceFile} was not added to the project: ${this.error}`);
    }
    this.progress = 1;
    this.isFinished = true;
  }
}

/** Under its own name, or with a number behind it when that is taken. */
export async function doCopyFile(sourceFile: Path, project: FullProject, onCopied: () => void): Promise<void> {
  const host = getHost();
  const { basename, extname, join, normalize } = getPath();
  const folder = getRecordingsFolderPath(project.path);
  const name = basename(sourceFile);
  try {
    if (!host.exists(folder)) host.makeFolder(folder);
  } catch (error) {
    throw because(localise('copy-file-tasks.copy.mkdirfailed', 'Failed to create folder ${0}', folder), error);
  }
  const findFreeName = () => join(folder, `${freeRecordingName(project, nameFromRecordingId(name))}${extname(name)}`);
  let destination: Path;
  try {
    if (!(await haveDiskSpace(folder, sourceFile))) throw new Error(noSpace());
    destination = await copyDatabase(normalize(sourceFile), findFreeName);
  } catch (error) {
    throw because(couldNotCopy(name, folder), error);
  }
  onCopied();
  try {
    await connectRecordingToProject(destination, project, { isCopy: true });
  } catch (error) {
    if (!getRecordingHolderInProject(destination, project)) removeDatabase(destination);
    // The copy that it names is gone.
    const isUnreadable = ['DAMAGED', 'FOREIGN'].includes((error as { code?: string }).code ?? '');
    const reason = isUnreadable ? new Error(damaged(), { cause: error }) : error;
    throw because(localise('copy-file-tasks.copy.callback.failed', 'Could not add ${0} to the project', name), reason);
  }
}

/**
 * Whether the file has what the user made of the data. Fails with the reason for one that cannot be read: the project would tell
 * of it beside the dialog, and in the words of its history. Opened for writing, it loses what a crash has left half done.
 */
async function checkRecording(file: Path, mode: QelStorageSysMode): Promise<boolean> {
  await whenFilesAreFree();
  const text = readSnapshotText(file, mode);
  if (text === undefined) return false;
  await upgradeSnapshot(text, getPath().basename(file));
  return true;
}

/** The file is closed again before others have a turn: their commits would keep the window waiting for that. */
function readSnapshotText(file: Path, mode: QelStorageSysMode): string | undefined {
  const storage = openRootFileStorage(file, mode);
  try {
    if (!storage.existsSync(kSnapshotStreamName)) return undefined;
    return doWithStream(storage, kSnapshotStreamName, stream => stream.readFileSync('utf8'));
  } finally {
    storage.release();
  }
}

/** The engine makes a new recording of it. */
export async function doImportVarnelRecordingFile(sourceFile: Path, project: FullProject): Promise<void> {
  const text = couldNotCopy(getPath().basename(sourceFile), getRecordingsFolderPath(project.path));
  if (getProject() !== project) throw because(text, new Error(noLongerOpen()));
  try {
    if (!(await haveDiskSpace(project.path, sourceFile))) throw new Error(noSpace());
    await checkRecording(sourceFile, QelStorageSysMode.kQelStgReadonlyDefault);
  } catch (error) {
    throw because(text, error);
  }
  const result = await project.importFileAsync(sourceFile);
  if (result.isError) throw because(text, result.error);
}

/** The file lies in the project's folder, and becomes one of its recordings. */
export async function connectRecordingToProject(
  recordingFile: Path,
  project: FullProject,
  { isCopy = false } = {},
): Promise<void> {
  if (getProject() !== project) throw new Error(noLongerOpen());
  if (!(await checkRecording(recordingFile, QelStorageSysMode.kQelStgWritableDefault))) throw new Error(damaged());
  // Fails when it cannot be added. One that has left the project again by now was deleted by the user, and may come back.
  await project.uaAddRecordingToProject(recordingIdOf(recordingFile, project), { isCopy });
}

const couldNotCopy = (name: string, folder: Path): string =>
  localise('copy-file-tasks.copy.failed', 'Could not copy ${0} to ${1}', name, folder);
const noSpace = (): string => localise('copy-file-tasks.no-space', 'There is not enough disk space available.');
const noLongerOpen = (): string => localise('copy-file-tasks.project-closed', 'The project is no longer open.');
const damaged = (): string =>
  localise('copy-file-tasks.damaged', 'The file is damaged, or was not made by this program.');

const denied = (): string =>
  localise(
    'copy-file-tasks.denied',
    'Check that the file is there and can be read, and that the folder is there and not read-only.',
  );

const tooLong = (): string =>
  localise('copy-file-tasks.too-long', 'Its name is too long: give the file a shorter one.');

function because(text: string, cause: unknown): Error {
  return new Error(`${text}. ${reasonOf(getErrorObject(cause))}`, { cause });
}

function reasonOf(error: Error & { code?: string }): string {
  const { code = '', message } = error;
  if (code === 'ENOSPC') return noSpace();
  if (code === 'FOREIGN' || code === 'DAMAGED') return damaged(); // the engine names the file once more, with its path
  if (!(error instanceof HostError)) return message; // the engine's are written for the user
  if (code === 'ENAMETOOLONG') return tooLong();
  return ['EACCES', 'EPERM', 'EROFS', 'ENOENT'].includes(code) ? denied() : message;
}
