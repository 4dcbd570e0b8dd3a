/*
 * Holds the state behind the project dialog and carries out what the user does there. The paths
 * come from the manager's recentProjects; the model adds what the disk says about each, sorts them
 * into usable, old and missing ones, and filters them by the search text. The disk cannot be
 * observed, so these findings are renewed by a refresh, while opening a project checks its file
 * again. Loading, creating and moving run inside handleErrorAsync, which reports their failures. A
 * move closes the project if it is open, then moves it, then loads it from its new path.
 */
import { getAppError } from 'app/projects/app-error';
import type { ProjectManager } from 'app/projects/project-manager';
import { localise } from 'libs/localisation/localise';
import { handleErrorAsync, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { isProjectInLegacyLocation } from 'libs/varn-projects/migration-utils';
import { ProjectPathInfo } from 'libs/varn-projects/project-path';
import { getProjectNameFromPath, projectExists } from 'libs/varn-projects/projects-util';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { DriveType, getDriveType } from 'libs/zorbel';
import { action, computed, observable } from 'mobx';
import { chooseProjectFromDialog, handleOpenProjectFileOrPack } from 'services/project-access/open-project';
import { getHost } from 'shell/host/current-host';
import type { Path } from 'shell/host/host';
import { getShell } from 'shell/page/current-shell';
import { moveProjectToDefaultLocation } from './move-project';

export enum TDisplayedPopover {
  kProjectNotFound = 0,
  kUpgradeProject = 1,
  kStorageWarning = 2,
}

export interface ProjectStatus {
  /** It is the open one. */
  isActive: boolean;
  /** It lies where earlier versions kept projects. */
  isLegacy: boolean;
  /**
   * As found when the status was last read; the file may have gone since.
   */
  exists: boolean;
  driveType: DriveType;
}

/**
 * Leaves out isActive, which getProjectStatus compares on each call. Opening another project
 * therefore needs no new look at the disk.
 */
type FileStatus = Omit<ProjectStatus, 'isActive'>;

/**
 * The projects that the user has opened, as they were found on the disk when the dialog opened or was refreshed. Whoever
 * opens one has it looked up again.
 */
export class ProjectDialogModel {
  @observable accessor search = '';
  /** One at a time, at the row of the highlighted project. */
  @observable accessor displayedPopover: TDisplayedPopover | null = null;
  /**
   * Set and cleared together with displayedPopover, so both are null or neither is.
   */
  @observable accessor highlightedProjectPath: Path | null = null;
  /**
   * Only its change matters, not its value: each step up makes fileStatusCache out of date.
   */
  @observable accessor refreshRequested = 0;

  constructor(readonly projectManager: ProjectManager) {}

  get activeProjectPath(): Path | undefined {
    return this.projectManager.workspaceProject?.path;
  }
  /** The one used last at the end. */
  get allProjects(): readonly Path[] {
    return this.projectManager.recentProjects.projectPaths.paths;
  }

  /**
   * MobX keeps the map while something observes it, and then reads the disk again only when the
   * list or refreshRequested changes. Without an observer each access looks up all projects anew.
   * A path that is listed twice has one entry.
   */
  @computed get fileStatusCache(): ReadonlyMap<Path, FileStatus> {
    void this.refreshRequested; // what is on the disk is not observed
    return new Map(this.allProjects.map(path => [path, readFileStatus(path)]));
  }

  getProjectStatus(path: Path): ProjectStatus {
    // A path that is not in the recent list has no entry and counts as missing, not legacy and on
    // an unknown drive.
    const {
      exists = false,
      isLegacy = false,
      driveType = DriveType.kUnknownDrive,
    } = this.fileStatusCache.get(path) ?? {};
    return { isActive: path === this.activeProjectPath, isLegacy, exists, driveType };
  }

  get availableProjects(): Path[] {
    return this.filterByStatus(({ exists, isLegacy }) => exists && !isLegacy);
  }
  get legacyProjects(): Path[] {
    return this.filterByStatus(({ exists, isLegacy }) => exists && isLegacy);
  }
  get missingProjects(): Path[] {
    // A legacy project whose file is gone belongs here and not among the legacy ones, so each path
    // falls into exactly one of the three groups.
    return this.filterByStatus(({ exists }) => !exists);
  }

  /** Of each kind, the one used last comes first. */
  @computed get visibleProjectPaths(): readonly Path[] {
    // An empty search matches every path, since each string includes the empty one. ' RAT' becomes
    // 'rat' and finds the name 'Rat' as well as a folder with 'rat' in its path.
    const wanted = this.search.trim().toLowerCase();
    const matches = (path: Path) =>
      getProjectNameFromPath(path).toLowerCase().includes(wanted) || folderOf(path).toLowerCase().includes(wanted);
    // The order is reversed within each group, not over the whole list: usable A, old B, usable C
    // are shown as C, A, B. filter returns a new array, so reverse leaves the group's own array
    // alone.
    return [this.availableProjects, this.legacyProjects, this.missingProjects].flatMap(paths =>
      paths.filter(matches).reverse(),
    );
  }

  @action setSearch(search: string): void {
    // The new search may hide the row at which the popover is shown.
    this.closePopover();
    this.search = search;
  }

  @action showPopover(path: Path, popover: TDisplayedPopover): void {
    // Both fields change in one action, so no observer sees the new path with the old popover.
    this.highlightedProjectPath = path;
    this.displayedPopover = popover;
  }
  @action closePopover(): void {
    this.highlightedProjectPath = null;
    this.displayedPopover = null;
  }
  isDisplayed(path: Path, popover: TDisplayedPopover): boolean {
    return this.highlightedProjectPath === path && this.displayedPopover === popover;
  }

  @action refreshFileStatusCache(): void {
    this.closePopover();
    this.refreshRequested++;
  }

  async openSelectedProject(path?: Path): Promise<void> {
    if (!path) return;
    // The open project needs no loading, so the dialog just closes. After an application error it
    // goes on to the other branches and is loaded again.
    if (path === this.activeProjectPath && !getAppError()) getAppModalAccess().dismissActiveModal();
    else if (!projectExists(path)) this.showPopover(path, TDisplayedPopover.kProjectNotFound);
    else await handleErrorAsync(() => this.projectManager.loadProject(path));
  }

  openUpgradeProjectDialog(path: Path): void {
    const { kProjectNotFound, kUpgradeProject } = TDisplayedPopover;
    // The file is looked up at this moment, so a project that has gone since the last refresh is
    // reported missing instead of being offered an upgrade.
    this.showPopover(path, projectExists(path) ? kUpgradeProject : kProjectNotFound);
  }

  async moveAndOpenProject(path: Path): Promise<void> {
    this.closePopover();
    const title = 'Project move failed';
    const describe = (message: string) => `Project file location:\n${path}\n${message}`;
    await handleErrorAsync(
      async () => {
        // Leaves quietly when the user keeps the project open: nothing has been moved yet and
        // nothing counts as an error.
        if (!(await this.closeIfOpen(path))) return;
        // The path to load is the one that the move answers, because the name may have changed on
        // the way, as from 'Class' to 'Class (1)'.
        await this.projectManager.loadProject(await moveProjectToDefaultLocation(path, this.projectManager));
      },
      { type: 'notify and log', id: kProjectErrorNotificationId, title, errorMessage: describe },
      async error => {
        // Asked only after the failure, since closeIfOpen may have closed the project in the
        // meantime.
        if (getUIStore()?.appReady) return;
        // Without a project there is no place in the window where the notification would be seen.
        await getShell().dialogs.errorBox(title, describe(error.message));
        getUIStore()?.checkProjectManagement?.();
      },
    );
  }

  async openNewProject(): Promise<void> {
    await handleErrorAsync(() => this.projectManager.createProject());
  }

  async openExistingProject(): Promise<void> {
    // Without a choice the path is undefined and nothing happens. Of several paths only the first
    // would be used.
    const [path] = await chooseProjectFromDialog();
    if (path) await handleErrorAsync(() => handleOpenProjectFileOrPack(path));
  }

  async forgetProject(path: Path): Promise<void> {
    this.closePopover();
    await this.projectManager.recentProjects.forgetProject(path);
  }

  async showProjectLocation(path?: Path): Promise<void> {
    if (!path) return;
    // The folder of a project that is gone is gone as well.
    const place = projectExists(path) ? path : new ProjectPathInfo(path).projectLocationPath;
    await handleErrorAsync(() => getHost().reveal(place));
  }

  /** A folder must not move under the feet of an open project. False when the user keeps it open. */
  private async closeIfOpen(path: Path): Promise<boolean> {
    if (path !== this.activeProjectPath) return true;
    await this.projectManager.closeProject();
    // What closeProject returns is not used; whether the project is still the active one tells if
    // it was closed.
    return path !== this.activeProjectPath;
  }

  /**
   * Goes through getProjectStatus, so a path without an entry gets the defaults there. The order
   * of allProjects is kept, which visibleProjectPaths relies on when it reverses.
   */
  private filterByStatus(isMeant: (status: ProjectStatus) => boolean): Path[] {
    return this.allProjects.filter(path => isMeant(this.getProjectStatus(path)));
  }
}

const readFileStatus = (path: Path): FileStatus => ({
  exists: projectExists(path),
  isLegacy: isProjectInLegacyLocation(path),
  driveType: getDriveType(path),
});

const folderOf = (path: Path): Path => new ProjectPathInfo(path).folderPath;

/** The second line of the project's row. */
export const getProjectPathDisplayText = (path: Path, { isLegacy }: Pick<ProjectStatus, 'isLegacy'>): string =>
  isLegacy ? 'Old project format, upgrade required. Click the info button for options.' : folderOf(path);

export function generateWarningMessages(driveType: DriveType): string[] {
  const key = 'storage-warning-popover.message';
  // Ends the answer in each case, so the result is never empty. The cases above the default put
  // one sentence about the drive in front of it.
  const recommendation = localise(
    `${key}.recommendation`,
    'For data collection or analysis, we strongly recommend keeping projects on an internal drive on this computer.  Sampling will still be possible on external storage, but is not officially supported.',
  );
  switch (driveType) {
    case DriveType.kExternalDrive:
      return [
        localise(
          `${key}.external-drive`,
          'It looks like this project is located on a removable drive or device (e.g. a USB stick).',
        ),
        recommendation,
      ];
    case DriveType.kNetworkDrive:
      return [
        localise(`${key}.network-drive`, 'It looks like this project is located on a network drive.'),
        recommendation,
      ];
    case DriveType.kUnknownDrive:
      return [
        localise(`${key}.unknown-drive`, 'Could not determine the underlying storage type for this project.'),
        recommendation,
      ];
    default:
      return [recommendation];
  }
}
