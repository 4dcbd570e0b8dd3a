/** Opens projects, and imports project packs, that reach the program from outside. */
import { openInTurn } from 'app/support/outside-files';
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import { isProjectFilePath } from 'libs/services-interfaces/files-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { projectExists } from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { writeWorkspace } from 'libs/varn-workspace/workspace-storage';
import { filePathsAreAllSameType, pathsOfDrop } from 'services/files/file-types';
import type { Path } from 'shell/host/host';
import { importProject } from './import-project';
import { handleOpenProjectFileOrPack, isZipFile } from './open-project';
import { getFullProjectManager } from './project-manager';

export class ServiceImpl extends ServiceBase {
  readonly apis = [{ name: 'projectImport', api: { import: importProject } }];
  readonly tryHandleFile = handleOpenProjectFileOrPack;

  /** A project that the program was started with opens in place of the last one. A pack comes to `tryHandleFile` later. */
  async init(launchFile?: Path): Promise<void> {
    document.addEventListener('drop', dropFiles);
    if (!launchFile || !isProjectFilePath(launchFile) || !projectExists(launchFile)) return;
    if (!(await isZipFile(launchFile))) writeWorkspace({ activeProjectPath: launchFile, version: 2 });
  }
}

function dropFiles(event: DragEvent): void {
  event.preventDefault();
  const paths = pathsOfDrop(event);
  // The user is told elsewhere that files of different types cannot be dropped together.
  if (!filePathsAreAllSameType(paths) || !getFullProjectManager() || getAppModalAccess().isBusy) return;
  void handleErrorAsync(() => openOneAfterAnother(paths), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: 'The dropped file was not opened',
  });
}

async function openOneAfterAnother(paths: readonly Path[]): Promise<void> {
  for (const path of paths) {
    await openInTurn(path, async () => void (await handleOpenProjectFileOrPack(path)));
  }
}

defineService(new ServiceImpl('Open project'));
