/** Where projects lie and what they are called. A project is a folder that holds the project file and its recordings. */
import { generateUniqueName, kAppendParenthesesPolicy } from 'libs/chart-dataset/generate-unique-name';
import { scanForDirectories } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { isAnyProjectPackPath, kCurrentProjectFileExtension } from 'libs/services-interfaces/files-interfaces';
import { getOsDocumentPath, PRODUCT_NAME } from 'libs/varn-config';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { handleError } from 'libs/varn-errors/handle-error';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { z } from 'zod';

export {
  flushFile,
  getUniquePathNameSync,
  moveBackupIntoPlace,
  moveCorruptFile,
  tryReadWithBackup,
  writeFileSafelySync,
} from 'libs/file-utility/side-file';

export const kRecordingsFolderName = 'Recordings';
/** Where earlier versions kept recordings. */
export const kLegacyDiskBufferFolderName = 'Disk Buffer';
/** What earlier versions knew of a project besides its content. */
export const kProjectInfoFilename = 'project-info.json';

const kProjectsFolderName = 'Projects';

export const makeProjectFilePath = (folder: Path, projectName: string): Path =>
  getPath().join(folder, `${projectName}.${kCurrentProjectFileExtension}`);

export function getProjectNameFromPath(projectFile: Path): string {
  const { basename, extname } = getPath();
  return basename(projectFile, extname(projectFile));
}

export function getProjectPackNameFromPath(packFile: Path): string {
  const { basename, extname } = getPath();
  return basename(packFile, isAnyProjectPackPath(packFile) ? extname(packFile) : '');
}

/** Makes the folder when it is missing, unless told not to. */
export function getProjectFolderPath(projectFile: Path, mkdir = true): Path {
  const folder = getPath().dirname(projectFile);
  return mkdir ? made(folder) : folder;
}

export const getRecordingsFolderPath = (projectFile: Path): Path =>
  getPath().join(getPath().dirname(projectFile), kRecordingsFolderName);

export function getOrCreateRecordingsFolder(projectFile: Path): Path {
  const host = getHost();
  const projectFolder = getProjectFolderPath(projectFile);
  const recordings = getRecordingsFolderPath(projectFile);
  const legacy = getPath().join(projectFolder, kLegacyDiskBufferFolderName);
  if (!host.exists(recordings) && host.exists(legacy)) host.rename(legacy, recordings);
  return made(recordings);
}

export const getDefaultProjectsPath = (): Path =>
  made(getPath().join(made(getPath().join(getOsDocumentPath(), PRODUCT_NAME)), kProjectsFolderName));

/** Holds the program's lists of projects, and the projects of earlier versions. Not made here: who only reads has no need. */
export const appDataProjectsPath = (): Path => getPath().join(appFoldersOf(getHost().facts).data, kProjectsFolderName);

/** The same folder, made with its parents when it is missing. */
export function getAppDataProjectsPath(): Path {
  const folder = appDataProjectsPath();
  if (!getHost().exists(folder)) getHost().makeFolder(folder, 'make');
  return folder;
}

export const getAllFoldersInDefaultProjectsLocation = (): string[] =>
  scanForDirectories(getDefaultProjectsPath()).map(folder => getPath().basename(folder));

/** In a folder that is not there yet. */
export function generateNewDefaultProjectPath(): Path {
  const location = getDefaultProjectsPath();
  for (let number = 1; ; number++) {
    const name = `Untitled project ${number}`;
    const folder = getPath().join(location, name);
    if (!getHost().exists(folder)) return makeProjectFilePath(folder, name);
  }
}

/** Names that differ in their capitals only clash: they are one folder on many disks. */
export const getFirstFreeProjectName = (candidateName: string, existingFolderNames: readonly string[]): string =>
  generateUniqueName(candidateName, existingFolderNames, kAppendParenthesesPolicy, true);

export const projectExists = (projectFile: Path): boolean => getHost().status(projectFile)?.kind === 'file';

const ProjectInfoSchema = z.object({ userDefinedName: z.string().optional(), defaultName: z.string().optional() });

/** The name that an earlier version stored beside the project; nothing for the projects of this one. */
export function getProjectInfoFromPath(projectFile: Path): { name?: string } | undefined {
  const file = getPath().join(getPath().dirname(projectFile), kProjectInfoFilename);
  if (!getHost().exists(file)) return undefined;
  return handleError(() => {
    const { userDefinedName, defaultName } = ProjectInfoSchema.parse(JSON.parse(getHost().readText(file)));
    return { name: userDefinedName || defaultName };
  });
}

function made(folder: Path): Path {
  const host = getHost();
  if (!host.exists(folder)) host.makeFolder(folder);
  return folder;
}
