import { trashFile } from 'libs/file-utility/file-utility';
import { pathRulesOf } from 'libs/file-utility/path';
import { isRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { log } from 'libs/varn-log/log';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { kSnapshotStreamName } from 'libs/varn-project/stream-names';
import { getRecordingsFolderPath, kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getHost } from 'shell/host/current-host';

/**
 * A kill while a recording is being made leaves its file: it has no snapshot yet and no data, and keeps its name from the next
 * recording. To be called before anybody makes new ones. All other files that the project does not know stay.
 */
export async function trashUnfinishedRecordings(project: ProjectImpl): Promise<void> {
  const { recordings, recordingsToDelete } = project;
  const known = new Set([...recordings.recordingHolders, ...recordingsToDelete].map(({ recordingId }) => recordingId));
  const folder = getRecordingsFolderPath(project.path);
  const files = getHost().exists(folder) ? getHost().list(folder) : [];
  for (const { name } of files) {
    const id = pathRulesOf('linux').join(kRecordingsFolderName, name);
    if (!isRecordingFilePath(name) || known.has(id)) continue;
    try {
      if (isUnfinished(project, id)) await trashFile(fullPathFromRecordingId(project.getProjectFolderPath(), id));
    } catch (error) {
      log(`${id} is none of the project's recordings, and could not be looked into`, String(error));
    }
  }
}

function isUnfinished({ datasetPaths }: ProjectImpl, id: string): boolean {
  const { recording, rootStorage } = datasetPaths.openRecordingSync(id);
  try {
    return (
      rootStorage?.existsSync(kSnapshotStreamName) === false && recording?.getDatasetSys()?.numberOfBlocksSys === 0
    );
  } finally {
    recording?.release();
    rootStorage?.release();
  }
}
