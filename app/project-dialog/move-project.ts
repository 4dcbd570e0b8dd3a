import type { ProjectManager } from 'app/projects/project-manager';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { logToFileAndConsole } from 'libs/varn-log/log';
import { ProjectPathInfo } from 'libs/varn-projects/project-path';
import { getAppDataProjectsPath, getDefaultProjectsPath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/**
 * Moves the project's folder to where new projects lie, under a name that is free there, and answers where the project
 * file is now. When it cannot be moved, the project is as it was.
 */
export async function moveProjectToDefaultLocation(path: Path, projectManager: ProjectManager): Promise<Path> {
  const host = getHost();
  const source = new ProjectPathInfo(path);
  if (source.folderPath === getAppDataProjectsPath()) {
    // Its folder is that of all others, too.
    throw new Error(
      localise('project-dialog.move.no-folder', 'The project has no folder of its own. Move its files into one first.'),
    );
  }
  const destination = source.createValidProjectPath(source.updateProjectLocation(getDefaultProjectsPath()));
  const renamed = getPath().join(source.folderPath, destination.fileName);
  if (renamed !== path) host.rename(path, renamed);
  try {
    await host.moveFolder(source.folderPath, destination.folderPath);
  } catch (error) {
    if (renamed !== path) renameBack(renamed, path);
    throw error;
  }
  await projectManager.recentProjects.updateProjectPath(path, destination.filePath);
  return destination.filePath;
}

/** The first failure is the one that the user hears of. */
function renameBack(from: Path, to: Path): void {
  try {
    getHost().rename(from, to);
  } catch (error) {
    logToFileAndConsole(`The project file is now called ${from}: ${getErrorObject(error).message}`);
  }
}
