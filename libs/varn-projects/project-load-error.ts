/*
 * Builds the text shown when a project fails to open, as separate lines. The error message comes
 * first, then a blank line, then what the host reports about the path: whether the file exists and
 * on what kind of drive. The second part is optional, so a failure while gathering it never hides
 * the first.
 */
import { kCommonTxtFalse, kCommonTxtTrue } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { DriveType, getDriveType } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';

/** Lines: why a project could not be opened, then what can be said of the place where it lies. */
export function getProjectLoadErrorMessage(path: Path, message: string): string[] {
  const lines = [
    localise('workspace-project.getProjectLoadErrorMessage.error-message', "Error message: '${0}'", message),
  ];
  // Asking about a path that is already in trouble may itself throw. The message line is made
  // before the try, so that it survives.
  try {
    return [...lines, '', ...getProjectFileStatus(path)];
  } catch {
    return lines; // what went wrong first matters more
  }
}

export function getProjectFileStatus(path: Path): string[] {
  const exists = getHost().exists(path) ? kCommonTxtTrue : kCommonTxtFalse;
  const driveType = getDriveType(path);
  const lines = [
    localise('workspace-project.getProjectFileStatus.path', "Project path: '${0}'", path),
    localise('workspace-project.getProjectFileStatus.file-exists', 'Project file exists: ${0}', exists),
    localise('workspace-project.getProjectFileStatus.storage', 'Project storage: ${0}', describeDrive(driveType)),
  ];
  // An unknown drive gets the advice too, as it may be external.
  if (driveType === DriveType.kInternalDrive) return lines;
  const advice = localise(
    'workspace-project.getProjectFileStatus.storage-recommendation',
    'Some types of external storage are incompatible with Tarvix.\nMoving the project to an internal drive on this computer may help.',
  );
  return [...lines, advice];
}

function describeDrive(driveType: DriveType): string {
  switch (driveType) {
    case DriveType.kInternalDrive:
      return localise('workspace-project.getProjectFileStatus.internal-drive', 'Internal drive');
    case DriveType.kExternalDrive:
      return localise('workspace-project.getProjectFileStatus.external-drive', 'External drive');
    case DriveType.kNetworkDrive:
      return localise('workspace-project.getProjectFileStatus.network-drive', 'Network drive');
    // Also takes in drive types that have no case of their own.
    default:
      return localise('workspace-project.getProjectFileStatus.unknown-drive', 'Unknown drive');
  }
}
