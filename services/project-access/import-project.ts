/** Project packs are unpacked into projects of their own, beside those that the program makes. */
import { getPath } from 'libs/file-utility/path';
import {
  getAllFoldersInDefaultProjectsLocation,
  getDefaultProjectsPath,
  getFirstFreeProjectName,
  getProjectPackNameFromPath,
  makeProjectFilePath,
} from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { when } from 'mobx';
import type { Path } from 'shell/host/host';
import { CannotImportProjectModal } from './import-modals/cannot-import-project-modal';
import { ImportProjectModal } from './import-modals/import-project-modal';
import { ImportProjectViewModel } from './import-project-view-model';
import { getFullProjectManager } from './project-manager';

const kModalOptions = { blockMouseEvents: true, isModal: () => true };

let hasStarted = Promise.resolve();

/** From now on packs wait until the program has opened its project, or found that there is none. */
export function holdImportsWhileStarting(): void {
  hasStarted = when(() => {
    const manager = getFullProjectManager();
    const status = getUIStore()?.appStatus;
    return manager !== undefined && !manager.projectBusy && status !== AppStatus.Initialize;
  });
}

/** Asks the user, who starts the import; or says why there can be none now. */
export async function importProject(packPath: Path): Promise<void> {
  await hasStarted;
  const manager = getFullProjectManager();
  if (manager?.projectBusy || manager?.projectSampling) {
    getAppModalAccess().setActiveModal({}, CannotImportProjectModal, kModalOptions);
    return;
  }
  const model = new ImportProjectViewModel(packPath, getTargetProjectPath(packPath));
  getAppModalAccess().setActiveModal(model, ImportProjectModal, kModalOptions);
}

/** The project that the pack becomes: named like the pack, or with a number when there is one of that name. */
export function getTargetProjectPath(packPath: Path): Path {
  const name = getFirstFreeProjectName(getProjectPackNameFromPath(packPath), getAllFoldersInDefaultProjectsLocation());
  return makeProjectFilePath(getPath().join(getDefaultProjectsPath(), name), name);
}
