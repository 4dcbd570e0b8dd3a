/** Where a project or a project pack goes that reaches the program, whichever way it came. */
import { localise } from 'libs/localisation/localise';
import { isCurrentProjectPackPath, isProjectFilePath, kProjectFilter } from 'libs/services-interfaces/files-interfaces';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { importProject } from './import-project';
import { getFullProjectManager } from './project-manager';

/** False for a file that is neither. A pack is asked about first; a project is open when this answers. */
export async function handleOpenProjectFileOrPack(filePath: Path): Promise<boolean> {
  if (isCurrentProjectPackPath(filePath)) await importProject(filePath);
  else if (isProjectFilePath(filePath)) await handleOpenVtxProjFile(filePath);
  else return false;
  return true;
}

/** Packs of earlier versions have the extension of projects. */
export async function handleOpenVtxProjFile(filePath: Path): Promise<void> {
  if (await isZipFile(filePath)) await importProject(filePath);
  else await getFullProjectManager()?.loadProject(filePath);
}

/** False for what cannot be read, too. */
export async function isZipFile(filePath: Path): Promise<boolean> {
  try {
    return await getHost().isZip(filePath);
  } catch {
    return false;
  }
}

/** No path when the user cancels. */
export async function chooseProjectFromDialog(): Promise<Path[]> {
  const { filePaths } = await getShell().dialogs.openFile({
    title: localise('open-project.dialog.title', 'Open Project'),
    filters: kProjectFilter,
  });
  return filePaths;
}

export async function openProjectFromDialog(): Promise<void> {
  const [filePath] = await chooseProjectFromDialog();
  if (filePath === undefined) return;
  await handleErrorAsync(() => handleOpenProjectFileOrPack(filePath), {
    type: 'notify and log',
    id: kProjectErrorNotificationId,
    title: localise('open-project.failed', 'The project was not opened'),
    errorMessage: message => `${filePath}: ${message}`,
  });
}
