/**
 * Whole recordings can lie in the folder of a project that knows nothing of them: another program has taken the name of one, the project's
 * file was put back from a backup, or the program was killed before the file named them. The user is told of each of them once, and can
 * have them in the project.
 */
import { importRecordings } from 'app/support/recording-import';
import { localise } from 'libs/localisation/localise';
import { isProjectFilePath } from 'libs/services-interfaces/files-interfaces';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import type { ProjectStorage } from 'libs/varn-project/project-storage';
import { fullPathFromRecordingId, nameFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { when } from 'mobx';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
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
  if (JSON.stringify(ids) === JSON.stringify(told) || !isOnlyProjectIn(project.getProjectFolderPath())) return;
  storage.writeToldIds(ids).catch(error => history.commits.failed(error));
  history.commits.commit();
  const news = ids.filter(id => !told.includes(id) && !project.mayHaveRecording(id));
  if (news.length > 0) tell(project, news);
}

/** Else a recording that this project does not know may be that of the other one. */
const isOnlyProjectIn = (folder: Path): boolean =>
  getHost()
    .list(folder)
    .filter(({ name }) => isProjectFilePath(name)).length === 1;

function tell(project: ProjectImpl, ids: readonly string[]): void {
  const names = ids.map(id => `“${nameFromRecordingId(id)}”`).join(', ');
  getErrorDisplay().showNotification(kProjectErrorNotificationId, {
    title: kTitle,
    details: localise(
      'unknown-recordings.details',
      '${0}. This happens when another program has taken the name of a recording, when a project file is put back from a backup, or when the program was ended by force. The files stay where they are.',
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

/** Several come in behind a dialog: else the chart would turn to each of them while the user works in it. What stays out is offered again. */
async function add(project: ProjectImpl, ids: readonly string[]): Promise<void> {
  const options = { requireConfirmation: false, triggeredInIsolation: false, isTarvixStartingUp: false };
  const pathOf = (id: string) => fullPathFromRecordingId(project.getProjectFolderPath(), id);
  const isMissing = (id: string) => !project.recordings.getRecordingHolder(id);
  const missing = ids.filter(isMissing); // the user may have imported some of them since he was told
  if (missing.length === 0) return;
  await handleErrorAsync(() => importRecordings(missing.map(pathOf), options), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: kTitle,
  });
  await when(() => !getAppModalAccess().active);
  const others = missing.filter(id => isMissing(id) && getHost().exists(pathOf(id)));
  if (others.length > 0 && getProject() === project) tell(project, others);
}
