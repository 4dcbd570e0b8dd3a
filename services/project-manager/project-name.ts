/** What is said of a project's new name, before and after it is tried. */
import { kIllegalFileNameChars } from 'libs/file-utility/file-naming';
import { localise } from 'libs/localisation/localise';
import { logToFileAndConsole } from 'libs/varn-log/log';
import { ProjectPathInfo } from 'libs/varn-projects/project-path';
import type { Path } from 'shell/host/host';

export type NameValidation = { valid: true } | { valid: false; reason: string };

const kValidationKey = 'project-properties.project-name.file-name-validation';

/** The reason is that of the first check that fails. */
export function validateNewProjectName(projectPath: Path, name: string): NameValidation {
  if (name.trim() === '') {
    return { valid: false, reason: localise(`${kValidationKey}.not-empty`, 'Project name cannot be empty') };
  }
  const { validationResults, otherFileLengthsOkay } = new ProjectPathInfo(projectPath).isValidRename(name);
  const { basenameMatches, validCharacters, visibleOnMac, valid } = validationResults;
  if (valid && otherFileLengthsOkay) return { valid: true };
  if (!basenameMatches) {
    return { valid: false, reason: localise(`${kValidationKey}.basename-match`, 'Project name cannot be a path') };
  }
  if (!validCharacters) {
    const reason = localise(
      `${kValidationKey}.valid-characters`,
      'Project name cannot contain the following characters: ${0}',
      kIllegalFileNameChars.join(' '),
    );
    return { valid: false, reason };
  }
  if (!visibleOnMac) {
    return { valid: false, reason: localise(`${kValidationKey}.visible-on-mac`, 'Project name cannot start with a .') };
  }
  return { valid: false, reason: localise(`${kValidationKey}.short-enough`, 'Project name is too long') };
}

export interface RenameErrorInfo {
  title: string;
  message: string;
}

const kErrorKey = 'project-properties.project-name.file-name-error';
const kTakenMessages = ['The file already exists.', 'Project File already exists.', 'Project Folder already exists.'];

/** For a project that could not be renamed. */
export function getErrorInfo(failure: unknown): RenameErrorInfo {
  const text = failure instanceof Error ? failure.message.trim() : undefined;
  if (text !== undefined && kTakenMessages.includes(text)) {
    return {
      title: localise(`${kErrorKey}.file-exists-title`, 'New project name cannot be used.'),
      message: localise(
        `${kErrorKey}.file-exists-message`,
        'A project with the same name exists. Please use a different name.',
      ),
    };
  }
  if (text === 'Access is denied.') {
    return {
      title: localise(`${kErrorKey}.access-denied-title`, 'New project name cannot be used.'),
      message: localise(
        `${kErrorKey}.access-denied-message`,
        'Files are open in other applications. Please close them and try again.',
      ),
    };
  }
  logToFileAndConsole('Renaming the project failed:', failure);
  return {
    title: localise(`${kErrorKey}.default-title`, 'Failed to rename project.'),
    message: localise(`${kErrorKey}.default-message`, 'Please try another name.'),
  };
}
