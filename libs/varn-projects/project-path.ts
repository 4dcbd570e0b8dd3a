import { AppendParenthesesAndShortenNamePolicy, generateUniqueName } from 'libs/chart-dataset/generate-unique-name';
import {
  type FileNameValidation,
  fileNameSubstitution,
  getLongestPossibleFolderLength,
  getMaximumPathLength,
  validateFileName,
} from 'libs/file-utility/file-naming';
import { FilePathInfo } from 'libs/file-utility/file-path';
import { scanAllFileSystemEntries } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { kCurrentProjectFileExtension } from 'libs/services-interfaces/files-interfaces';
import { findAlike } from 'libs/utility/alike-names';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getProjectNameFromPath, makeProjectFilePath } from './projects-util';

/** The path of a project file. Projects that the program names have the same name as their folder; others keep theirs. */
export class ProjectPathInfo extends FilePathInfo {
  get projectName(): string {
    return getProjectNameFromPath(this.filePath);
  }
  get folderPath(): Path {
    return getPath().dirname(this.filePath);
  }
  get folderName(): string {
    return getPath().basename(this.folderPath);
  }
  /** The folder that holds the project's folder. */
  get projectLocationPath(): Path {
    return getPath().dirname(this.folderPath);
  }

  updateFileName(newFileName: string): ProjectPathInfo {
    return new ProjectPathInfo(getPath().join(this.folderPath, newFileName));
  }

  updateFolderAndFileName(newFolderName: string): ProjectPathInfo {
    return new ProjectPathInfo(
      makeProjectFilePath(getPath().join(this.projectLocationPath, newFolderName), newFolderName),
    );
  }

  /** The folder goes with the project only when it bears the same name. */
  updateProjectName(newProjectName: string): ProjectPathInfo {
    return this.folderName === this.projectName
      ? this.updateFolderAndFileName(newProjectName)
      : new ProjectPathInfo(makeProjectFilePath(this.folderPath, newProjectName));
  }

  updateProjectLocation(newProjectLocationPath: Path): ProjectPathInfo {
    return new ProjectPathInfo(getPath().join(newProjectLocationPath, this.folderName, this.fileName));
  }

  /**
   * Where this project can really go when it is to be moved or renamed: with characters that files may have, every file
   * inside within the length that the system allows, and at a place that no other project has.
   */
  createValidProjectPath(prospective: ProjectPathInfo): ProjectPathInfo {
    const limit = this.longestNameAt(prospective.projectLocationPath);
    if (limit < 1) {
      throw new Error(
        `The project cannot be kept in "${prospective.projectLocationPath}": the paths of its files would be too long. ` +
          'Choose a folder with a shorter path.',
      );
    }
    const name = fileNameSubstitution(prospective.projectName).slice(0, limit);
    const destination = prospective.updateProjectName(name);
    if (!this.isTakenByAnother(destination)) return destination;
    return destination.updateFolderAndFileName(resolveProjectNameCollision(destination, limit));
  }

  isValidRename(newProjectName: string): { validationResults: FileNameValidation; otherFileLengthsOkay: boolean } {
    const { folderName, folderPath } = this.updateProjectName(newProjectName);
    return {
      validationResults: validateFileName(newProjectName, folderPath, `.${kCurrentProjectFileExtension}`),
      otherFileLengthsOkay:
        folderName.length <= this.folderName.length ||
        folderName.length <= getLongestPossibleFolderLength(this.folderPath),
    };
  }

  private longestNameAt(location: Path): number {
    const movedBy = location.length - this.projectLocationPath.length;
    return Math.min(longestNameIn(location), getLongestPossibleFolderLength(this.folderPath) - movedBy);
  }

  /** A disk that ignores capitals finds this project itself under a name that differs in them only. */
  private isTakenByAnother(destination: ProjectPathInfo): boolean {
    const { projectLocationPath: location, folderName, fileName } = destination;
    const folder = nameOnDisk(location, folderName);
    if (folder === undefined) return false;
    const isOwnFolder =
      location === this.projectLocationPath && folder === (nameOnDisk(location, this.folderName) ?? this.folderName);
    if (!isOwnFolder) return true;
    const file = nameOnDisk(this.folderPath, fileName);
    return file !== undefined && file !== (nameOnDisk(this.folderPath, this.fileName) ?? this.fileName);
  }
}

export function getLongestPossibleProjectNameForExistingProject(projectFolderPath: Path): number {
  return Math.min(
    longestNameIn(getPath().dirname(projectFolderPath)),
    getLongestPossibleFolderLength(projectFolderPath),
  );
}

/** A name that nothing in the project's location has, made from the project's own. */
export function resolveProjectNameCollision(projectPath: ProjectPathInfo, maxLength: number): string {
  const { projectName, projectLocationPath } = projectPath;
  const taken = scanAllFileSystemEntries(projectLocationPath).map(path => getPath().basename(path));
  const policy = new AppendParenthesesAndShortenNamePolicy(maxLength);
  const name = generateUniqueName(projectName, taken, policy);
  const isFree = !getHost().exists(getPath().join(projectLocationPath, name));
  // No entry is spelled so, yet the disk finds one: it ignores capitals.
  return isFree ? name : generateUniqueName(projectName, taken, policy, true);
}

/** The name stands in the path twice: as that of the folder and as that of the file. */
const longestNameIn = (location: Path): number =>
  Math.floor((getMaximumPathLength() - location.length - 3 - kCurrentProjectFileExtension.length) / 2);

/** The spelling of the entry that the disk finds under a name. */
function nameOnDisk(folder: Path, name: string): string | undefined {
  const host = getHost();
  if (!host.exists(getPath().join(folder, name))) return undefined;
  const names = host.list(folder).map(entry => entry.name);
  return findAlike(names, name) ?? name;
}
