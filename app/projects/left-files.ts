/**
 * Another program, such as one that keeps folders the same on several computers, may move, remove, replace or change a file of the open
 * project. The engine goes on in a new one beside it, which takes the name back when it closes. The project knows it by that name all
 * the time; the user is told.
 */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { handleError, handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { getProject } from 'libs/varn-project/project-access';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { fullPathFromRecordingId, normalizeRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { writeWorkspace } from 'libs/varn-workspace/workspace-storage';
import { type FileLeft, onFileLeft, QelStorageSysMode } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { RecordingStorageManager } from './recording-storage-manager';

export function tellOfLeftFiles(): void {
  onFileLeft(left => {
    tell(left);
    void handleErrorAsync(() => saveAnew(left));
  });
}

function tell({ from, path, isWhole }: FileLeft): void {
  const { basename } = getPath();
  const whatHappened = localise(
    'left-file.taken',
    '“${0}” was moved, removed, replaced, changed or opened by another program. What you have open goes on in “${1}”, and gets its name back when the project closes, unless another file has it then.',
    basename(from),
    basename(path),
  );
  const whatIsThere = isWhole
    ? localise('left-file.whole', 'Nothing is missing there.')
    : localise(
        'left-file.not-whole',
        'What was still in memory is there. What only the former file had is lost, unless you have a copy of it: compare before you go on.',
      );
  getErrorDisplay().showNotification(kProjectErrorNotificationId, {
    title: localise('left-file.title', 'Another program has changed a file of this project'),
    details: `${whatHappened} ${whatIsThere}`,
    actions: [],
    onceOnly: path,
  });
}

/** By the ids of recordings that go on beside their own places, the ids of their files. */
export function listPlaces(project: ProjectImpl): Record<string, string> {
  const idOf = (file: Path) => normalizeRecordingId(getPath().relative(project.getProjectFolderPath(), file));
  const all = [...project.recordings.recordingHolders, ...project.recordingsToDelete]; // an undo may bring these back
  const holders = all.filter(one => one.hasOpenedStorage && one.storage?.rootStorage.isBeside);
  return Object.fromEntries(
    holders.map(({ recordingId, storage }) => [recordingId, idOf(storage?.rootStorage.path ?? '')]),
  );
}

/**
 * After a kill the recordings go on where they did, so that nothing reaches the files which have their names. Before anybody else opens
 * a recording.
 */
export function openLeftFiles(
  project: ProjectImpl,
  places: Readonly<Record<string, string>>,
  storages: RecordingStorageManager,
): void {
  const { zorbelProject } = project;
  for (const [id, place] of Object.entries(places)) {
    handleError(() => {
      // Else it has its name back.
      if (!zorbelProject || !getHost().exists(fullPathFromRecordingId(project.getProjectFolderPath(), place))) return;
      storages.addRecordingStorage(
        id,
        zorbelProject.openRootFileStorage(id, QelStorageSysMode.kQelStgWritableDefault, undefined, place),
      );
    });
  }
}

/** The new file may lack what is not written each time, and the project has to know where it is. */
async function saveAnew({ from, path }: FileLeft): Promise<void> {
  const project = getProject();
  if (!project) return;
  // Where the next start finds it when the program ends before it has its name back.
  if (from === project.path) writeWorkspace({ activeProjectPath: path as Path, version: 2, renamedProjectPath: from });
  const id = normalizeRecordingId(getPath().relative(project.getProjectFolderPath(), from as Path));
  const holder = project.recordings.getRecordingHolder(id);
  if (holder?.hasOpenedStorage) holder.storage?.noteChange();
  await getStoredHistory().saveSnapshots?.();
}
