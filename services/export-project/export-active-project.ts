/*
 * Exports the open project in two stages: it is saved first, then its folder is packed while the
 * project is locked. A cancel request is a flag that the packing asks for, and progress goes
 * straight from the packing to the caller. Errors thrown on the way become a result with the
 * status 'fail', so callers have one kind of answer to handle.
 */
import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { getProjectFolderPath } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { haveDiskSpace } from 'libs/zip-unzip/have-disk-space';
import { addFolderToZip, doZip, type ZipEntry, type ZipStatus } from 'libs/zip-unzip/zip-folder';
import { packFiles } from 'libs/zorbel';
import { getFullProjectManager } from 'services/project-access/project-manager';
import type { Path } from 'shell/host/host';
import type { HostError } from 'shell/host/host-error';

const noSpace = () =>
  localise(
    'export-project.no-space',
    'There is not enough disk space available to export this project. Please delete some files or choose a different drive.',
  );

/** Saves the open project and packs its folder into a file. Failures are answered, never raised. */
export async function exportActiveProject(
  toFilePath: Path,
  progressCallback: (progress: number) => void,
  /** Gets what cancels the export. */
  getCancelCallback: (cancel: () => void) => void,
): Promise<ZipStatus> {
  try {
    // Without the await, a rejection would pass by the catch and reach the caller.
    return await saveAndPack(toFilePath, progressCallback, getCancelCallback);
  } catch (error) {
    return { status: 'fail', err: getErrorObject(error) };
  }
}

async function saveAndPack(
  toFilePath: Path,
  progressCallback: (progress: number) => void,
  getCancelCallback: (cancel: () => void) => void,
): Promise<ZipStatus> {
  const manager = getFullProjectManager();
  if (!manager) throw new Error('Project manager not available.');
  const project = manager.activeProject;
  if (!project) {
    throw new Error('No active project to export: either the project no longer exists or is in an invalid state.');
  }
  if (manager.projectSampling) throw new Error('Cannot export project while sampling');
  let isCancelled = false;
  // Handed over before the first await, so the caller can cancel while the save is still running.
  // The flag is first looked at by doZip, so the save and the check for space run to their end.
  getCancelCallback(() => {
    isCancelled = true;
  });
  await manager.saveProject({ inBackground: true });
  // A save that went wrong need not throw, so the store is asked as well. Packing now could put an
  // outdated state into the file.
  if (getUIStore()?.anyAppError) throw new Error('Failed to save project before export');

  // Runs only under the lock taken at the end, after the save.
  const pack = async (): Promise<ZipStatus> => {
    const folder = getProjectFolderPath(project.path);
    if (!(await haveDiskSpace(toFilePath, folder))) throw new Error(noSpace());
    const zip: ZipEntry[] = [];
    addFolderToZip(folder, folder, zip);
    // Their files go when the project is closed. The save has ended the history that could bring them back.
    const deleted = [...project.recordingsToDelete].map(holder => fullPathFromRecordingId(folder, holder.recordingId));
    // Paths are compared as exact strings, so both sides have to start from the same folder value.
    const entries = zip.filter(({ path }) => !deleted.includes(path));
    const result = await doZip(toFilePath, entries, progressCallback, () => isCancelled, packFiles);
    // Others may have filled the drive meanwhile.
    const isFull = result.status === 'fail' && (result.err as HostError).code === 'ENOSPC';
    // Only a full drive gets the wording for users, with the first error kept as its cause.
    // Success, cancelling and other failures pass through unchanged.
    return isFull ? { status: 'fail', err: new Error(noSpace(), { cause: result.err }) } : result;
  };
  return manager.lockProject(pack, 'Project busy while trying to export');
}
