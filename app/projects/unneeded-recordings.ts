import { trashFile } from 'libs/file-utility/file-utility';
import { pathRulesOf } from 'libs/file-utility/path';
import { isRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { requireExists } from 'libs/utility/assert';
import { log } from 'libs/varn-log/log';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { getRecordingsFolderPath, kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { QelStorageSysMode } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { listPlaces } from './left-files';
import type { RecordingStorageManager } from './recording-storage-manager';

interface OtherRecordings {
  /** Hold no samples. A kill has left them: while they were being made, when they have no snapshot yet, or after they had left the project. */
  readonly unneeded: readonly string[];
  /** Hold samples, and all that it takes to be a recording. They may be the user's own. */
  readonly whole: readonly string[];
}

/**
 * Decides which files of its folder belong to a project that was opened, before anybody makes new ones: those of its
 * recordings, and of recordings that a step of its history can bring back. Answers the others. What is neither unneeded nor whole stays
 * as it is. Those in `wholeIds` are known to be whole.
 */
export function findOtherRecordings(
  project: ProjectImpl,
  departedIds: readonly string[],
  wholeIds: readonly string[],
): OtherRecordings {
  const { recordings, recordingsToDelete } = project;
  const known = new Set([
    ...[...recordings.recordingHolders, ...recordingsToDelete].map(({ recordingId }) => recordingId),
    ...Object.values(listPlaces(project)),
  ]);
  const folder = getRecordingsFolderPath(project.path);
  const files = getHost().exists(folder) ? getHost().list(folder) : [];
  const unneeded: string[] = [];
  const whole: string[] = [];
  for (const { name } of files) {
    const id = pathRulesOf('linux').join(kRecordingsFolderName, name);
    if (!isRecordingFilePath(name) || known.has(id)) continue;
    if (wholeIds.includes(id)) {
      whole.push(id);
      continue;
    }
    try {
      const { numBlocks, hasSnapshot } = lookInto(project, id);
      if (numBlocks > 0 && hasSnapshot) whole.push(id);
      if (numBlocks === 0 && (!hasSnapshot || departedIds.includes(id))) unneeded.push(id);
    } catch (error) {
      log(`${id} is none of the project's recordings, and could not be looked into`, String(error));
    }
  }
  return { unneeded, whole };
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

function lookInto({ datasetPaths, zorbelProject }: ProjectImpl, id: string) {
  // By itself at first: what is no recording at all fails here, and nobody has to hear of it.
  const storage = requireExists(zorbelProject).openRootFileStorage(id, QelStorageSysMode.kQelStgWritableDefault);
  try {
    const hasSnapshot = storage.existsSync(kSnapshotStreamName);
    const { recording } = datasetPaths.openRecordingSync(id, storage);
    const dataset = recording?.getDatasetSys();
    try {
      return { hasSnapshot, numBlocks: requireExists(dataset).numberOfBlocksSys };
    } finally {
      dataset?.release();
      recording?.release();
    }
  } finally {
    storage.release();
  }
}
