/** The project folders of earlier versions, which held a project as loose files, and how these go into a project file. */

import type { RootStorageSys } from 'engine/protocol/types';
import { trashFile } from 'libs/file-utility/file-utility';
import { getPath } from 'libs/file-utility/path';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import {
  kAuditHistoryStreamName,
  kIncrementalStreamName,
  kLegacyHistoryStreamName,
  kSnapshotStreamName,
} from 'libs/varn-project/stream-names';
import { doWithStreamAsync } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { appDataProjectsPath, kProjectInfoFilename, makeProjectFilePath } from './projects-util';
import { readRecentProjectsFile, writeRecentProjectsFile } from './recent-projects-storage';

/**
 * This one lies in the project folder itself; the model and both histories are looked up in the
 * Snapshots folder.
 */
export const kIncrementalFilename = 'incremental.json';
export const kModelFilename = 'model.json';
export const kLegacyHistoryFilename = 'history.json';
export const kAuditHistoryFilename = 'audit-history.json';

const kSnapshotsFolderName = 'Snapshots';
/**
 * Any one of these marks a folder as legacy, and all of them go to the trash after the upgrade,
 * Snapshots with everything inside. A name added here changes both needsUpgrade and
 * deleteLegacyFiles.
 */
const kLegacyEntries = [kIncrementalFilename, kSnapshotsFolderName, 'project.lock', kProjectInfoFilename];

export interface FileForUpgrade {
  filePath: Path;
  streamName: string;
}

export const isProjectInLegacyLocation = (projectFile: Path): boolean => projectFile.includes(appDataProjectsPath());

/** Of the projects that the user has opened. */
export async function getLegacyProjectsFolderPaths(): Promise<Path[]> {
  const { paths } = await readRecentProjectsFile();
  // Two project files in one folder give that folder once.
  return [...new Set(paths.filter(isProjectInLegacyLocation).map(path => getPath().dirname(path)))];
}

/** False for a folder that was upgraded, emptied or removed. */
export function needsUpgrade(folder: Path): boolean {
  const { basename, join } = getPath();
  const host = getHost();
  // The project file has to bear the folder's name: for a folder Rat, that is Rat.vtxproj inside
  // it. One with another name does not count as upgraded.
  const isUpgraded = host.exists(makeProjectFilePath(folder, basename(folder)));
  return !isUpgraded && kLegacyEntries.some(name => host.exists(join(folder, name)));
}

/** Fails for a folder that holds no history: it is no complete project. */
export function determineFilesForUpgrade(projectFolder: Path): FileForUpgrade[] {
  const { join } = getPath();
  const inSnapshots = (name: string) => join(projectFolder, kSnapshotsFolderName, name);
  const legacyHistory = inSnapshots(kLegacyHistoryFilename);
  const auditHistory = inSnapshots(kAuditHistoryFilename);
  // Both are listed without a look at the disk, unlike the history, which decides whether there is
  // a result at all. A result therefore has three entries.
  const files = [
    { filePath: join(projectFolder, kIncrementalFilename), streamName: kIncrementalStreamName },
    { filePath: inSnapshots(kModelFilename), streamName: kSnapshotStreamName },
  ];
  // Where there is an audit history, it holds what the older one did.
  if (getHost().exists(auditHistory)) {
    return [...files, { filePath: auditHistory, streamName: kAuditHistoryStreamName }];
  }
  if (getHost().exists(legacyHistory)) {
    return [...files, { filePath: legacyHistory, streamName: kLegacyHistoryStreamName }];
  }
  throw new Error(
    `Unable to upgrade project with path ${projectFolder}. Expect at least one of\n` +
      `  either ${kLegacyHistoryFilename} or ${kAuditHistoryFilename} to exist`,
  );
}

export async function readLegacyData(file: Path): Promise<string> {
  try {
    // The await keeps a failed load inside this try; a promise returned bare would reject past the
    // catch.
    return await getHost().loadText(file);
  } catch (cause) {
    const { message } = getErrorObject(cause);
    // An empty message adds no line. The first error stays reachable as the cause.
    const reason = message && `\n${message}`;
    throw new Error(`Project upgrade error. Failed to read serialized data from ${file}${reason}`, { cause });
  }
}

export const writeFileDataToProject = (
  rootStorage: RootStorageSys,
  streamName: string,
  serialisedJSON: string,
): Promise<void> => doWithStreamAsync(rootStorage, streamName, stream => stream.writeFile(serialisedJSON));

export async function updateRecentProjectsWithChangedPath(oldFolder: Path, newFolder: Path): Promise<void> {
  const { basename, dirname } = getPath();
  const state = await readRecentProjectsFile();
  // With oldFolder /a/x and newFolder /b/Rat, an entry /a/x/old.vtxproj becomes
  // /b/Rat/Rat.vtxproj: the old file name is dropped. Entries in other folders keep their value
  // and their place in the list.
  const newFile = makeProjectFilePath(newFolder, basename(newFolder));
  writeRecentProjectsFile({
    ...state,
    paths: state.paths.map(path => (dirname(path) === oldFolder ? newFile : path)),
  });
}

/** To be called when their content is safe in the project file. Recorded data stays. */
export function deleteLegacyFiles(projectFile: Path): void {
  for (const name of kLegacyEntries) {
    const path = getPath().join(getPath().dirname(projectFile), name);
    if (!getHost().exists(path)) continue;
    // Nothing waits for the trash: the function returns while entries may still be moving, and a
    // failure is logged without stopping the others. An entry left behind does not bring the
    // upgrade back, since needsUpgrade looks for the project file first.
    trashFile(path).catch(error => log(`Could not move ${path} to the trash: ${getErrorObject(error).message}`));
  }
}
