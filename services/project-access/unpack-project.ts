import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { isProjectFilePath } from 'libs/services-interfaces/files-interfaces';
import { deleteLegacyFiles, needsUpgrade } from 'libs/varn-projects/migration-utils';
import { getProjectPackNameFromPath, makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { upgradeProjectFiles } from 'libs/varn-projects/upgrade-projects';
import { doUnzip } from 'libs/zip-unzip/zip-folder';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import type { HostError } from 'shell/host/host-error';

const noSpace = () =>
  localise('unpack-project.no-space', 'There is not enough disk space available to import this project.');

const haveSameName = (name: string) =>
  localise(
    'unpack-project.same-name',
    'Two files of this project would become one: on this computer both are called "${0}", since capitals and accents are not told apart. Give one of them another name where the project comes from, and export it again.',
    name,
  );

/**
 * Makes a project of a pack, in a folder that is not there yet. When that is cancelled, or the pack cannot be unpacked,
 * the folder is gone again. Fails or calls back, not both.
 */
export async function unpackProject(
  packPath: Path,
  targetPath: Path,
  onComplete: (result: 'success' | 'fail', error?: Error) => void,
  /** As the unpacking of archives reports. */
  onProgress: (entryProgress: number, entries: number, entriesRead: number) => void,
  /** Gets what cancels the work. */
  registerCancel: (cancel: () => void) => void,
): Promise<void> {
  const host = getHost();
  const { dirname } = getPath();
  const targetFolder = dirname(targetPath);
  const { free } = await host.freeSpace(dirname(targetFolder));
  if (free < (await host.measure(packPath))) throw new Error(noSpace());

  let isCancelled = false;
  registerCancel(() => {
    isCancelled = true;
  });
  if (!isCancelled) {
    await unpack(packPath, targetFolder, onProgress, () => isCancelled);
    let isThere = false;
    try {
      if (!isCancelled) await ensureProjectFileInImportedProjectIsValid(packPath, targetPath);
      isThere = !isCancelled;
    } finally {
      if (!isThere && host.exists(targetFolder)) await host.removeFolder(targetFolder);
    }
  }
  onComplete('success');
}

async function unpack(...[packPath, folder, ...run]: Parameters<typeof doUnzip>): Promise<void> {
  if (!(await getHost().isZip(packPath))) {
    throw new Error(
      localise('unpack-project.no-archive', 'This file is not a project pack, or it is damaged from the start.'),
    );
  }
  try {
    await doUnzip(packPath, folder, ...run);
  } catch (error) {
    const { code, path = '' } = error as HostError;
    if (code === 'ENOSPC') throw new Error(noSpace(), { cause: error });
    if (code === 'EEXIST') throw new Error(haveSameName(getPath().basename(path)), { cause: error });
    // Any other code comes from the file system, whose words name the file that is in trouble.
    if (code !== 'EIO') throw error;
    const text = 'The file is damaged, or was not made by this program. Get a new copy of it.';
    throw new Error(localise('unpack-project.damaged', text), { cause: error });
  }
}

/** The project file gets the name of its folder. Packs of the first versions have none: it is made of what they have. */
export async function ensureProjectFileInImportedProjectIsValid(packPath: Path, targetPath: Path): Promise<void> {
  const host = getHost();
  const { basename, dirname, join } = getPath();
  const folder = dirname(targetPath);
  const projectFiles = host
    .list(folder)
    .filter(({ name, kind }) => kind === 'file' && isProjectFilePath(name))
    .map(({ name }) => name)
    .sort();
  if (projectFiles.length === 0) {
    if (!needsUpgrade(folder)) {
      throw new Error(localise('unpack-project.no-project', 'There is no project in this file.'));
    }
    await upgradeProjectFiles(targetPath);
    deleteLegacyFiles(targetPath);
    return;
  }
  const nameOfPack = basename(makeProjectFilePath(folder, getProjectPackNameFromPath(packPath)));
  const name = projectFiles.includes(nameOfPack) ? nameOfPack : projectFiles[0];
  if (name !== basename(targetPath)) host.rename(join(folder, name), targetPath);
}
