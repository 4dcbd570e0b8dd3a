/**
 * Another program, such as one that keeps folders the same on several computers, may remove, replace or change a file of the open project.
 * The engine goes on in a new one then; the project follows it there, and the user is told.
 */
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { normalizeRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { type FileLeft, onFileLeft } from 'libs/zorbel';
import type { Path } from 'shell/host/host';
import type { ProjectManager } from './project-manager';

export function followLeftFiles(): void {
  onFileLeft(left => {
    tell(left);
    void handleErrorAsync(() => follow(left));
  });
}

function tell({ from, path, isWhole }: FileLeft): void {
  const { basename } = getPath();
  const whatHappened =
    path === from
      ? localise('left-file.removed', '“${0}” was removed by another program, and is written anew.', basename(from))
      : localise(
          'left-file.taken',
          '“${0}” was changed, replaced or opened by another program, and is left as it is. What you had open goes on in “${1}”.',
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
    onceOnly: from,
  });
}

async function follow({ from, path, isWhole }: FileLeft): Promise<void> {
  const manager = getProjectManager() as ProjectManager | undefined;
  const project = manager?.openProject;
  if (!manager || !project) return;
  const idOf = (file: Path) => normalizeRecordingId(getPath().relative(project.getProjectFolderPath(), file));
  const holder = project.recordings.getRecordingHolder(idOf(from as Path));
  if (!isWhole && holder?.hasOpenedStorage) holder.storage?.noteChange();
  if (path !== from && from === manager.openProjectInfo?.fullPath) await manager.followProjectFile(path as Path);
  else if (path !== from && holder) await project.uaFollowRecordingFile(holder, idOf(path as Path));
  if (!isWhole) await getStoredHistory().saveSnapshots?.();
}
