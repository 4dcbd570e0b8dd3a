/** At start-up, the project folders of earlier versions become projects of today. */
import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { instances, is } from 'libs/factory';
import { fileNameSubstitution } from 'libs/file-utility/file-naming';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { createRootFileStorage, QelStorageSysMode } from 'libs/zorbel';
import { commitPromise } from 'libs/zorbel-sys/qel-stream';
import { action, observable } from 'mobx';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { z } from 'zod';
import {
  deleteLegacyFiles,
  determineFilesForUpgrade,
  getLegacyProjectsFolderPaths,
  needsUpgrade,
  readLegacyData,
  updateRecentProjectsWithChangedPath,
  writeFileDataToProject,
} from './migration-utils';
import { getProjectLoadErrorMessage } from './project-load-error';
import { ProjectPathInfo } from './project-path';
import { kProjectInfoFilename, makeProjectFilePath } from './projects-util';

/** Keeps the program open while it upgrades. */
@is(IBusyActivity)
export class ProjectUpgradeState implements BusyActivity {
  @observable accessor isUpgrading = false;

  constructor() {
    for (const checker of instances(IBusyChecker)) checker.registerActivity(this);
  }

  @action setIsUpgrading(isUpgrading: boolean): void {
    this.isUpgrading = isUpgrading;
  }

  isBusy(): BusyDetails | undefined {
    if (!this.isUpgrading) return undefined;
    return {
      blocks: true,
      message: localise('upgrade-project.dialog.message', 'Configuring data on disk.'),
      detail: localise(
        'upgrade-project.dialog.detail',
        'Varnel Tarvix is configuring your data on disk. Quitting now could leave some of your projects inaccessible.',
      ),
    };
  }
}

const state = new ProjectUpgradeState();

export const isUpgradingProjects = (): boolean => state.isUpgrading;

/** Never fails: projects that could not be upgraded are shown together on the error screen, the others are usable. */
export async function upgradeProjects(): Promise<void> {
  const folders = (await getLegacyProjectsFolderPaths()).filter(needsUpgrade);
  if (folders.length === 0 || state.isUpgrading) return;

  state.setIsUpgrading(true);
  const failures: { lines: string[]; folder: Path }[] = [];
  for (const folder of folders) {
    await new Promise(resolve => setTimeout(resolve, 0)); // lets the window show what goes on
    try {
      await upgradeProject(folder);
    } catch (error) {
      failures.push({ lines: getProjectLoadErrorMessage(folder, getErrorObject(error).message), folder });
    }
  }
  if (failures.length > 0) {
    getUIStore()?.onFatalError?.(
      localise('upgrade-project.appError.title', 'A problem was encountered when upgrading the project.'),
      failures.flatMap(({ lines }) => [...lines, '', '']),
      failures.map(({ folder }) => folder),
    );
  }
  state.setIsUpgrading(false);
}

/**
 * Copies the old files of the project's folder into a new project file. It gets its name when it is whole: one that a crash
 * left unfinished would pass for the project.
 */
export async function upgradeProjectFiles(projectFile: Path): Promise<void> {
  const host = getHost();
  const files = determineFilesForUpgrade(getPath().dirname(projectFile));
  if (host.exists(projectFile)) throw new Error('The file already exists.');
  const unfinished = `${projectFile}.tmp`;
  if (host.exists(unfinished)) host.remove(unfinished);
  const storage = createRootFileStorage(unfinished, QelStorageSysMode.kQelStgReadWrite);
  try {
    for (const { filePath, streamName } of files) {
      await writeFileDataToProject(storage, streamName, await readLegacyData(filePath));
    }
    await commitPromise(storage);
  } catch (error) {
    storage.release();
    removePartialFile(unfinished);
    throw error;
  }
  storage.release();
  host.rename(unfinished, projectFile);
}

async function upgradeProject(legacyFolder: Path): Promise<void> {
  const { dirname, join } = getPath();
  const name = fileNameSubstitution(await readLegacyName(legacyFolder));
  const source = new ProjectPathInfo(makeProjectFilePath(legacyFolder, name));
  const prospective = new ProjectPathInfo(makeProjectFilePath(join(dirname(legacyFolder), name), name));
  const { filePath, folderPath } = source.createValidProjectPath(prospective);
  if (folderPath !== legacyFolder) getHost().rename(legacyFolder, folderPath);
  await updateRecentProjectsWithChangedPath(legacyFolder, folderPath);
  await upgradeProjectFiles(filePath);
  deleteLegacyFiles(filePath);
}

const ProjectInfoSchema = z.object({ userDefinedName: z.unknown().optional(), defaultName: z.unknown().optional() });

async function readLegacyName(legacyFolder: Path): Promise<string> {
  const text = await readLegacyData(getPath().join(legacyFolder, kProjectInfoFilename));
  const { userDefinedName, defaultName } = ProjectInfoSchema.parse(JSON.parse(text));
  const name = [userDefinedName, defaultName].find(one => typeof one === 'string' && one !== '');
  return (name as string | undefined) ?? 'Untitled project 1';
}

function removePartialFile(file: Path): void {
  try {
    getHost().remove(file);
  } catch (error) {
    log(`Could not remove the unfinished project file ${file}: ${getErrorObject(error).message}`);
  }
}
