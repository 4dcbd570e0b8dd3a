/**
 * Whole recordings can lie in the folder of a project that knows nothing of them: its file was put back from a backup, or the program
 * was killed before the file named them. The user is told of each of them once, and can have them in the project.
 */
import { importRecordings } from 'app/support/recording-import';
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { isOnlyProjectIn } from 'libs/varn-project/departed-recordings';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import { idOnReturn } from 'libs/varn-project/waiting-files';
import { fullPathFromRecordingId, nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { when } from 'mobx';
import type { StoredUndoHistory } from './stored-undo-history';

const kTitle = localise('unknown-recordings.title', 'Recordings in the folder are not in the project');

/** `ids`: of all that lie there now. Those that a step of the history can bring back are none of the user's business. */
export function tellOfUnknownRecordings(
  project: ProjectImpl,
  storage: ProjectStorage,
  history: StoredUndoHistory,
  ids: readonly string[],
): void {
  const told = storage.readToldIds();
  const present = ids.map(idOnReturn);
  if (JSON.stringify(present) === JSON.stringify(told) || !isOnlyProjectIn(project.getProjectFolderPath())) return;
  storage.writeToldIds(present).catch(error => history.commits.failed(error));
  history.commits.commit();
  const isWaiting = (id: string) => idOnReturn(id) !== id;
  const news = ids.filter(id => !told.includes(id) && !isWaiting(id) && !project.mayHaveRecording(id));
  if (news.length > 0) tell(project, news);
}

function tell(project: ProjectImpl, ids: readonly string[]): void {
  const names = ids.map(id => `“${nameFromRecordingId(id)}”`).join(', ');
  getErrorDisplay().showNotification(kProjectErrorNotificationId, {
    title: kTitle,
    details: localise(
      'unknown-recordings.details',
      '${0}. This happens when a project file is put back from a backup, or when the program was ended by force. The files stay where they are.',
      names,
    ),
    actions: [
      {
        type: 'fixup',
        text: localise('unknown-recordings.add', 'Add to project'),
        performAction: () => void add(project, ids),
      },
    ],
    onceOnly: undefined,
  });
}

/** What cannot be added now, as while something is being recorded, is offered again. */
async function add(project: ProjectImpl, ids: readonly string[]): Promise<void> {
  const options = { requireConfirmation: false, triggeredInIsolation: false, isTarvixStartingUp: false };
  const folder = project.getProjectFolderPath();
  for (const [index, id] of ids.entries()) {
    const isRefused = await handleErrorAsync(
      async () => {
        await importRecordings([fullPathFromRecordingId(folder, id)], options);
        return !project.mayHaveRecording(id);
      },
      { type: 'notify and log', id: kProjectErrorNotificationId, title: nameFromRecordingId(id) },
    );
    if (!isRefused) continue;
    await when(() => !getAppModalAccess().active); // which says why
    tell(project, ids.slice(index));
    return;
  }
}
