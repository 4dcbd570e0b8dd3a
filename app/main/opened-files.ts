/** Files that the system asks the program to open. */
import { importRecordings } from 'app/support/recording-import';
import { tryHandleFileWithService } from 'libs/service-api/service-api';
import { isRecordingFilePath } from 'libs/services-interfaces/files-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import { markFileArgumentAsProcessed } from 'libs/varn-project/project-ipc-requests';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';

interface OpenedFile {
  filePath: Path;
  isTarvixStartingUp: boolean;
}

export function handleOpenedFiles(): void {
  getShell().messages.on('open-file', file =>
    handleErrorAsync(() => openFile(file as OpenedFile), {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: 'The file was not opened',
      actions: [{ type: 'ignore' }],
      errorMessage: message => {
        const { filePath } = file as OpenedFile;
        return message.includes(filePath) ? message : `${filePath}: ${message}`;
      },
    }),
  );
}

/** Services may take it; a recording is added to the project, and whatever else there is, the open project tries to import. */
async function openFile({ filePath, isTarvixStartingUp }: OpenedFile): Promise<void> {
  if (await tryHandleFileWithService(filePath)) markFileArgumentAsProcessed();
  else if (isRecordingFilePath(filePath)) {
    await importRecordings([filePath], { requireConfirmation: true, triggeredInIsolation: true, isTarvixStartingUp });
  } else await getProject()?.importFile(filePath);
}
