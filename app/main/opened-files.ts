/** Files that the system asks the program to open. */
import { openInTurn } from 'app/support/outside-files';
import { importRecordings } from 'app/support/recording-import';
import { localise } from 'libs/localisation/localise';
import { tryHandleFileWithService } from 'libs/service-api/service-api';
import { isProjectFilePath, isRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import { markFileArgumentAsProcessed } from 'libs/varn-project/project-ipc-requests';
import { projectExists } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';

interface OpenedFile {
  filePath: Path;
  isTarvixStartingUp: boolean;
}

let firstProject: Path | undefined;

export function handleOpenedFiles(): void {
  getShell().messages.on('open-file', message => {
    const file = message as OpenedFile;
    const { filePath } = file;
    if (isProjectFilePath(filePath)) firstProject ??= filePath;
    return handleErrorAsync(() => openInTurn(filePath, () => openFile(file)), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'The file was not opened',
      actions: [{ type: 'ignore' }],
      errorMessage: reason => (reason.includes(filePath) ? reason : `${filePath}: ${reason}`),
    });
  });
}

/**
 * What comes up in place of the last project: the program was started with it, or it is a project that was opened meanwhile. After a
 * crash the last one comes back in any case, since it may still be recording.
 */
export function getFirstFile(): Path | undefined {
  const { launchFile, restartedAfter } = getHost().facts;
  return launchFile ?? (restartedAfter ? undefined : firstProject);
}

/**
 * The program began with it in place of the last project. The first project that opens asks for the files of the command line:
 * when that is another one, since this could not be opened, it must not give way to it.
 */
async function wasFirstProject(filePath: Path): Promise<boolean> {
  const host = getHost();
  return filePath === host.facts.launchFile && isProjectFilePath(filePath) && !(await host.isZip(filePath));
}

/** Services may take it; a recording is added to the project, and whatever else there is, the open project tries to import. */
async function openFile({ filePath, isTarvixStartingUp }: OpenedFile): Promise<void> {
  if (isProjectFilePath(filePath) && !projectExists(filePath)) {
    throw new Error(localise('opened-files.missing', 'There is no project at ${0}.', filePath));
  }
  if (isTarvixStartingUp && (await wasFirstProject(filePath))) return;
  if (await tryHandleFileWithService(filePath)) markFileArgumentAsProcessed();
  else if (isRecordingFilePath(filePath)) {
    await importRecordings([filePath], { requireConfirmation: true, triggeredInIsolation: true, isTarvixStartingUp });
  } else await getProject()?.importFile(filePath);
}
