/** Takes files that are dropped on the window, but for projects and recordings, which have services of their own. */
import { defineService, ServiceBase } from 'libs/service-api/service-api';
import {
  isAnyProjectPackPath,
  isRecordingFilePath,
  isVarnelRecordingFilePath,
} from 'libs/services-interfaces/files-interfaces';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { showFilesOfDifferentTypes } from './cannot-drop-multiple-filetypes-modal';
import { filePathsAreAllSameType, pathsOfDrop } from './file-types';

const isForOthers = (path: Path): boolean =>
  isAnyProjectPackPath(path) || isRecordingFilePath(path) || isVarnelRecordingFilePath(path);

/** Whether nobody else needs to see the drop. */
function handleDroppedFiles(paths: readonly Path[]): boolean {
  if (paths.length === 0) return false;
  const project = getProjectManager()?.workspaceProject?.projectModel as FullProject | undefined;
  if (!filePathsAreAllSameType(paths)) {
    const folder = paths.find(path => getHost().status(path)?.kind === 'folder');
    if (project && folder)
      project.importFile(folder); // which says that folders cannot be imported
    else if (!getAppModalAccess().isBusy) showFilesOfDifferentTypes();
    return true;
  }
  const imported = project ? paths.filter(path => !isForOthers(path)) : [];
  for (const path of imported) project?.importFile(path);
  return imported.length > 0;
}

export class ServiceImpl extends ServiceBase {
  init(): void {
    document.addEventListener('drop', event => {
      if (!handleDroppedFiles(pathsOfDrop(event))) return;
      event.preventDefault();
      event.stopImmediatePropagation();
    });
  }
}

defineService(new ServiceImpl('Files'));
