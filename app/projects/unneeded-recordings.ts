import { trashFile } from 'libs/file-utility/file-utility';
import { pathRulesOf } from 'libs/file-utility/path';
import { isRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { requireExists } from 'libs/utility/assert';
import { log } from 'libs/varn-log/log';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { idOnReturn } from 'libs/varn-project/waiting-files';
import { getRecordingsFolderPath, kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { QelStorageSysMode } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import type { RecordingStorageManager } from './recording-storage-manager';

/**
 * Decides which files of its folder belong to a project that was opened, before anybody makes new ones: those of its
 * recordings, and of recordings that a step of its history can bring back. Any other may be the user's own and stays, unless
 * it holds no samples and a kill has left it: while the recording was being made, when it has no snapshot yet, or after it had
 * left the project.
 */
export function findUnneededRecordings(project: ProjectImpl, departedIds: readonly string[]): string[] {
  const { recordings, recordingsToDelete } = project;
  const known = new Set([...recordings.recordingHolders, ...recordingsToDelete].map(({ recordingId }) => recordingId));
  const departed = new Set(departedIds.map(idOnReturn));
  const folder = getRecordingsFolderPath(project.path);
  const files = getHost().exists(folder) ? getHost().list(folder) : [];
  return files.flatMap(({ name }) => {
    const id = pathRulesOf('linux').join(kRecordingsFolderName, name);
    if (!isRecordingFilePath(name) || known.has(id)) return [];
    try {
      return isEmpty(project, id, departed.has(idOnReturn(id))) ? [id] : [];
    } catch (error) {
      log(`${id} is none of the project's recordings, and could not be looked into`, String(error));
      return [];
    }
  });
}

export async function trashRecordings(
  project: ProjectImpl,
  ids: readonly string[],
  storages: RecordingStorageManager,
): Promise<void> {
  for (const id of ids) {
    try {
      storages.close(id); // open when steps of it were read
      await trashFile(fullPathFromRecordingId(project.getProjectFolderPath(), id));
    } catch (error) {
      log(`${id} is none of the project's recordings, and could not be put into the trash`, String(error));
    }
  }
}

function isEmpty({ datasetPaths, zorbelProject }: ProjectImpl, id: string, mayHaveSnapshot: boolean): boolean {
  // By itself at first: what is no recording at all fails here, and nobody has to hear of it.
  const storage = requireExists(zorbelProject).openRootFileStorage(id, QelStorageSysMode.kQelStgWritableDefault);
  try {
    if (!mayHaveSnapshot && storage.existsSync(kSnapshotStreamName)) return false;
    const { recording } = datasetPaths.openRecordingSync(id, storage);
    const dataset = recording?.getDatasetSys();
    try {
      return dataset?.numberOfBlocksSys === 0;
    } finally {
      dataset?.release();
      recording?.release();
    }
  } finally {
    storage.release();
  }
}
