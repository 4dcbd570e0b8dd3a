/** Which project a recording file belongs to, by the place where it lies. */
import { getPath } from 'libs/file-utility/path';
import { isRecordingFilePath, kCurrentProjectFileExtension } from 'libs/services-interfaces/files-interfaces';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import { getRecordingsFolderPath, kRecordingsFolderName } from 'libs/varn-projects/projects-util';
import { normalizeRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Those directly in the folder. */
export function getProjectFilePaths(folder: Path): Path[] {
  const { extname, join } = getPath();
  return getHost()
    .list(folder)
    .filter(({ name, kind }) => kind !== 'folder' && extname(name) === `.${kCurrentProjectFileExtension}`)
    .map(({ name }) => join(folder, name));
}

/** The project file above the folder of recordings, when there is just one. */
export function getParentProject(recordingFile: Path): Path | undefined {
  const { basename, dirname } = getPath();
  const folder = dirname(recordingFile);
  if (basename(folder) !== kRecordingsFolderName || !getHost().exists(folder)) return undefined;
  const projects = getProjectFilePaths(dirname(folder));
  return projects.length === 1 ? projects[0] : undefined;
}

/** The id that the file has, or would have, in the project. */
export const recordingIdOf = (recordingFile: Path, { path }: FullProject): string =>
  normalizeRecordingId(getPath().relative(getPath().dirname(path), recordingFile));

export const getRecordingHolderInProject = (recordingFile: Path, project: FullProject): RecordingHolder | undefined =>
  project.recordings.getRecordingHolder(recordingIdOf(recordingFile, project));

/**
 * Nothing has to be copied: it becomes one of the project's recordings where it lies. Where several projects share the folder, it may
 * be that of another one, which would lose it when it is deleted here.
 */
export const isUnknownInFolder = (recordingFile: Path, project: FullProject): boolean =>
  isRecordingFilePath(recordingFile) &&
  getParentProject(recordingFile) === project.path &&
  getRecordingHolderInProject(recordingFile, project) === undefined;

/** Those of the files whose names are taken in the project's folder of recordings. */
export function getRecordingsInRecordingsFolder(
  project: FullProject | undefined,
  sourceFiles: readonly Path[],
): readonly Path[] {
  if (!project) return [];
  const folder = getRecordingsFolderPath(project.path);
  return sourceFiles.filter(file => getHost().exists(getPath().join(folder, getPath().basename(file))));
}
