/** Project packs are unpacked into projects of their own, beside those that the program makes. */
import { portableFolderName } from 'libs/file-utility/file-naming';
import { getPath } from 'libs/file-utility/path';
import {
  getAllFoldersInDefaultProjectsLocation,
  getDefaultProjectsPath,
  getFirstFreeProjectName,
  getProjectPackNameFromPath,
  makeProjectFilePath,
} from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import type { Path } from 'shell/host/host';
import { CannotImportProjectModal } from './import-modals/cannot-import-project-modal';
import { ImportProjectModal } from './import-modals/import-project-modal';
import { ImportProjectViewModel } from './import-project-view-model';
import { getFullProjectManager } from './project-manager';

const kModalOptions = { blockMouseEvents: true, isModal: () => true };

/** Asks the user, who starts the import; or says why there can be none now. */
export async function importProject(packPath: Path): Promise<void> {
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
  const nameOfPack = portableFolderName(getProjectPackNameFromPath(packPath));
  const name = getFirstFreeProjectName(nameOfPack, getAllFoldersInDefaultProjectsLocation());
  return makeProjectFilePath(getPath().join(getDefaultProjectsPath(), name), name);
}
