import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { settleTyping } from 'libs/components/settle-typing';
import { instances, is } from 'libs/factory';
import { portableFolderName } from 'libs/file-utility/file-naming';
import { getPath } from 'libs/file-utility/path';
import { localise } from 'libs/localisation/localise';
import { notifyServices } from 'libs/service-api/service-api';
import { ServiceEvents } from 'libs/service-api/service-api-interfaces';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { log, logToFileAndConsole } from 'libs/varn-log/log';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { processAnyFileArguments } from 'libs/varn-project/project-ipc-requests';
import type { ProjectManagerAccess } from 'libs/varn-projects/project-manager-access';
import { ProjectPathInfo } from 'libs/varn-projects/project-path';
import {
  generateNewDefaultProjectPath,
  getProjectFolderPath,
  getProjectNameFromPath,
  projectExists,
} from 'libs/varn-projects/projects-util';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { readWorkspace, type Workspace, writeWorkspace } from 'libs/varn-workspace/workspace-storage';
import { computed, observable, observableRef, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import { getAppError, swallowErrors, withErrorScreen } from './app-error';
import { confirmClose, confirmLoss } from './confirm-close';
import { suspendMenuUpdates } from './menu-updates';
import { isBeingRecorded } from './other-runs';
import { closeProjectDialog, openProjectDialog } from './project-dialog-part';
import { canBeOpened } from './project-open-failure';
import {
  getDisableAutoloadLastProject,
  getSaveSnapshotOnClose,
  setDisableAutoloadLastProject,
  setSaveSnapshotOnClose,
} from './project-settings';
import { RecentProjects } from './recent-projects';
import { type CreateCustomRecordings, WorkspaceProject } from './workspace-project';

export type ProjectLoadInfo = { type: 'load'; path: Path } | { type: 'none' } | { type: 'create' };

/**
 * The one open project of the main window, and every operation that replaces it or writes it as a whole. These never
 * overlap: one that is asked for while another runs fails with a message. What fails on the disk is shown on the error
 * screen, and the project that was open stays as it was.
 */
@is(IBusyActivity)
export class ProjectManager implements BusyActivity, ProjectManagerAccess {
  @observableRef accessor workspaceProject: WorkspaceProject | undefined;
  @observableRef accessor recentProjects = RecentProjects._initialise();
  @observable private accessor _busy = false;
  private renaming: Promise<void> | undefined;
  private busyCheckInProgress = false;

  constructor() {
    for (const checker of instances(IBusyChecker)) checker.registerActivity(this);
  }

  get hasOpenProject(): boolean {
    return this.workspaceProject !== undefined;
  }
  /** It may still be opening, or be broken. */
  get openProject(): ProjectImpl | undefined {
    return this.workspaceProject?.projectModel;
  }
  /** For work that needs a whole project which is not about to close. */
  @computed get activeProject(): ProjectImpl | undefined {
    return this.workspaceProject?.valid && !this._busy ? this.openProject : undefined;
  }
  get hasActiveProject(): boolean {
    return this.activeProject !== undefined;
  }
  get openProjectInfo(): { fullPath: Path; name: string } | undefined {
    const fullPath = this.workspaceProject?.path;
    return fullPath === undefined ? undefined : { fullPath, name: getProjectNameFromPath(fullPath) };
  }
  /** A project is being opened, saved or closed. */
  get projectBusy(): boolean {
    return this._busy;
  }
  @computed get projectSampling(): boolean {
    return this.openProject?.recordings.anyAreSampling ?? false;
  }

  /** Without it, what was done stays in the files as single actions, and recordings that were deleted keep their files. */
  get saveSnapshotOnClose(): boolean {
    return getSaveSnapshotOnClose();
  }
  setSaveSnapshotOnClose(isOn: boolean): void {
    setSaveSnapshotOnClose(isOn);
  }
  get disableAutoloadLastProject(): boolean {
    return getDisableAutoloadLastProject();
  }
  setDisableAutoloadLastProject(isOn: boolean): void {
    setDisableAutoloadLastProject(isOn);
  }

  isBusy(): BusyDetails | undefined {
    // While the user is asked about closing, it is this manager that asks.
    if (!this._busy || this.busyCheckInProgress) return undefined;
    return {
      blocks: true,
      message: localise('project-manager.isBusy.message', 'Loading/saving a project.'),
      detail: localise(
        'project-manager.isBusy.detail',
        'Varnel Tarvix is accessing your data on disk. Quitting now could affect the saved data for this project.',
      ),
    };
  }

  /** Runs work during which the project neither changes nor closes. Fails at once with the message while other such work runs. */
  async lockProject<T>(work: () => Promise<T>, busyMessage: string): Promise<T> {
    if (this._busy) throw new Error(busyMessage);
    const setBusy = (isBusy: boolean) =>
      runInAction(() => {
        this._busy = isBusy;
      });
    setBusy(true);
    try {
      return await work();
    } finally {
      setBusy(false);
    }
  }

  // Start

  /** Opens the project that was open last, makes the first one, or none. */
  async load(): Promise<void> {
    const workspace = await readWorkspace();
    this.recentProjects = await RecentProjects.load();
    log('Finished reading recent project / workspace state');
    if (getUIStore()?.appStatus === AppStatus.Error) {
      log('Error detected: not loading project');
      return;
    }
    const info = this.getProjectLoadInfo(await this.findActiveProject(workspace), this.recentProjects.numProjects > 0);
    if (this.disableAutoloadLastProject || info.type === 'none') {
      this.setStatus(AppStatus.NoProject);
      log('Showing no project');
      processAnyFileArguments();
    } else if (info.type === 'create') {
      log('Creating new project');
      await this.createProject();
      log('Project created');
    } else {
      log(`Loading project: ${info.path}`);
      await this.loadProject(info.path);
      log('Project loaded');
    }
  }

  getProjectLoadInfo(activeProjectPath: Path | null, existingProjects: boolean): ProjectLoadInfo {
    if (activeProjectPath !== null && projectExists(activeProjectPath))
      return { type: 'load', path: activeProjectPath };
    return existingProjects || this.disableAutoloadLastProject ? { type: 'none' } : { type: 'create' };
  }

  showProjectDialog(): void {
    openProjectDialog(this);
  }

  // Operations

  /** What is still being typed belongs to the open project; its name is a rename, which holds the lock. */
  private async afterTyping<T>(work: () => Promise<T>): Promise<T> {
    settleTyping();
    if (this.renaming) await this.renaming.catch(() => {}); // told where the name is typed
    return work();
  }

  /** In the folder for new projects. Without a function that adds recordings it gets an empty one. */
  async createProject(createCustomRecordings?: CreateCustomRecordings): Promise<void> {
    await this.afterTyping(() =>
      this.lockProject(
        () => this.switchProject(() => this.createWorkspaceProject(createCustomRecordings)),
        'Attempting to create a project while the current one is still busy.',
      ),
    );
  }

  /** Nothing when it did not open, or when the user kept the one that is open. */
  async loadProject(path: Path): Promise<ProjectImpl | undefined> {
    // One that is broken is opened anew: its files have all that was done.
    if (path === this.openProjectInfo?.fullPath && (this.activeProject || this._busy)) return this.activeProject;
    const load = async () => {
      if (this.workspaceProject?.valid && !(await isBeingRecorded(path)) && !(await canBeOpened(path))) return;
      // What could not be saved must not be lost because its own project is opened anew.
      const mustSave = path === this.openProjectInfo?.fullPath;
      await this.switchProject(() => this.loadWorkspaceProject(path), { mustSave });
      if (mustSave) this.showUnsavedAgain();
    };
    await this.afterTyping(() =>
      this.lockProject(load, 'Attempting to load a project while the current one is still busy.'),
    );
    return path === this.openProjectInfo?.fullPath ? this.activeProject : undefined;
  }

  /** The name was checked. Fails with the reason when a file is in the way or cannot be renamed. */
  async renameCurrentProject(name: string): Promise<void> {
    if (!this.hasActiveProject) {
      throw new Error(
        'No active project to save: either the project does not exist, is still busy, or is in an invalid state.',
      );
    }
    this.renaming = this.lockProject(
      () => this.renameWorkspaceProject(name),
      'Attempting to rename the current project while it is still busy.',
    ).finally(() => {
      this.renaming = undefined;
    });
    await this.renaming;
  }

  /** After a save that has failed: what can still be exported, or saved when the trouble is gone, is in the project. */
  goBackToProject(): void {
    const { workspaceProject } = this;
    if (!workspaceProject?.isWholeButUnsaved) return;
    runInAction(() => {
      workspaceProject.isUnsaved = false;
    });
    this.updateWorkspace(workspaceProject.path); // closing has noted that none is to be opened
    this.setStatus(AppStatus.Ready);
  }

  /** In the background, the window goes on showing what it shows. */
  async saveProject({ inBackground = false }: { inBackground?: boolean } = {}): Promise<void> {
    if (this._busy) throw new Error('Attempting to save the current project while it is still busy.');
    if (!this.hasActiveProject) {
      throw new Error('No active project to save: either the project does not exist or is in an invalid state.');
    }
    if (this.projectSampling) throw new Error('Cannot save while sampling.');
    await this.lockProject(async () => {
      if (!inBackground) this.setStatus(AppStatus.SaveAndClose);
      await this.saveWorkspaceProject();
      if (!getAppError() && !inBackground) this.setStatus(AppStatus.Ready);
    }, 'Attempting to save the current project while it is still busy.');
  }

  /** With `closingTarvix` the user was asked before, and the project opens again at the next start. */
  async closeProject({ closingTarvix = false }: { closingTarvix?: boolean } = {}): Promise<void> {
    if (!this.hasOpenProject) throw new Error('No project to close.');
    const close = async () => {
      if (!closingTarvix && !(await this.confirmCloseIfBusy())) return;
      notifyServices(ServiceEvents.kProjectWillChange, this.openProject);
      this.setStatus(AppStatus.SaveAndClose);
      const { workspaceProject } = this;
      await this.closeWorkspaceProject({ writeWorkspace: !closingTarvix, mustSave: closingTarvix });
      notifyServices(ServiceEvents.kProjectHasChanged, this.openProject);
      if (closingTarvix) this.updateWorkspace(getAppError() ? null : (workspaceProject?.path ?? null));
      if (!getAppError()) this.setStatus(AppStatus.NoProject);
    };
    await this.afterTyping(() =>
      this.lockProject(close, 'Attempting to close the current project while it is still busy.'),
    );
  }

  async confirmCloseIfBusy(): Promise<boolean> {
    return !this.hasOpenProject || this.ask(confirmClose);
  }

  private async ask(question: () => Promise<boolean>): Promise<boolean> {
    this.busyCheckInProgress = true;
    try {
      return await question();
    } finally {
      this.busyCheckInProgress = false;
    }
  }

  // Steps, which run with the lock held

  /** It still cannot be saved, and perhaps never will be: what is only in memory can be exported. */
  private showUnsavedAgain(): void {
    const { workspaceProject, openProject } = this;
    const error = getAppError();
    if (!error || !workspaceProject?.isUnsaved || openProject?.error) return;
    workspaceProject.isUnsaved = false; // whoever closes it next is told again
    this.setStatus(AppStatus.Ready);
    getErrorDisplay().showNotification(kProjectErrorNotificationId, {
      title: localise('project-manager.still-unsaved.title', 'The project still cannot be saved'),
      details: localise(
        'project-manager.still-unsaved',
        '${0} Recordings can be exported as HDF5, also what is only in memory. Do not end the program before.',
        error.details.join(' '),
      ),
      actions: [],
      onceOnly: undefined,
    });
  }

  /** Closes what is open, then opens another. Nothing when the user kept the project, or when closing it failed. */
  private async switchProject<T>(
    openWorkspaceProject: () => Promise<T>,
    { mustSave = false } = {},
  ): Promise<T | undefined> {
    if (!(await this.confirmCloseIfBusy())) return undefined;
    notifyServices(ServiceEvents.kProjectWillChange, this.openProject);
    closeProjectDialog();
    if (this.workspaceProject) {
      this.setStatus(AppStatus.SaveAndClose);
      await this.closeWorkspaceProject({ mustSave });
    } else if (getAppError()) {
      this.setStatus(AppStatus.Initialize);
    }
    let result: T | undefined;
    if (getAppError()) {
      log('Error encountered closing project. Abandoning.');
    } else {
      this.setStatus(AppStatus.Initialize);
      result = await openWorkspaceProject();
      if (getAppError()) {
        logToFileAndConsole('Error encountered opening project. Abandoning.');
        await swallowErrors(() => this.closeWorkspaceProject());
      }
    }
    notifyServices(ServiceEvents.kProjectHasChanged, this.openProject);
    if (!getAppError()) this.setStatus(AppStatus.Ready);
    return result;
  }

  private createWorkspaceProject(createCustomRecordings?: CreateCustomRecordings): Promise<Path | undefined> {
    return this.withAppError(
      async () => {
        const path = generateNewDefaultProjectPath();
        getProjectFolderPath(path);
        await this.initialiseWorkspaceProject(new WorkspaceProject(path, true), createCustomRecordings);
        if (!projectExists(path)) await this.recentProjects.forgetProject(path);
        return path;
      },
      undefined,
      localise('project-manager.create-failed', 'Failed to create new project.'),
    );
  }

  private loadWorkspaceProject(path: Path): Promise<void> {
    return this.withAppError(() => this.initialiseWorkspaceProject(new WorkspaceProject(path)), path) as Promise<void>;
  }

  private async initialiseWorkspaceProject(
    workspaceProject: WorkspaceProject,
    createCustomRecordings?: CreateCustomRecordings,
  ): Promise<void> {
    const { path } = workspaceProject;
    await this.recentProjects.logProjectAccess(path);
    runInAction(() => {
      this.workspaceProject = workspaceProject;
    });
    const resumeMenuUpdates = suspendMenuUpdates();
    try {
      if (await workspaceProject.init(createCustomRecordings)) {
        this.setStatus(AppStatus.Ready);
        workspaceProject.projectModel?.onEvent({ type: 'ProjectReadyToSearchForDevices' });
      }
    } finally {
      resumeMenuUpdates();
    }
    this.updateWorkspace(path);
  }

  private async renameWorkspaceProject(name: string): Promise<void> {
    const { workspaceProject } = this;
    if (!workspaceProject) return;
    const { path } = workspaceProject;
    const newPath = new ProjectPathInfo(path).updateProjectName(portableFolderName(name)).filePath;
    // The next start finds the project when the program ends between the renaming and the note of it.
    writeWorkspace({ activeProjectPath: path, version: 2, renamedProjectPath: newPath });
    try {
      workspaceProject.setName(newPath);
      await this.recentProjects.updateProjectPath(path, workspaceProject.path);
    } finally {
      this.updateWorkspace(workspaceProject.path);
    }
  }

  /** Whether the project is in its file as it is now. Where the history is kept, only what no action tells is written. */
  private async saveWorkspaceProject({ closes = false } = {}): Promise<boolean> {
    const { workspaceProject } = this;
    if (!workspaceProject) return false;
    const errorBefore = getAppError();
    const keepsHistory = closes && !this.saveSnapshotOnClose;
    const isSaved = await withErrorScreen<unknown>(
      () => (keepsHistory ? workspaceProject.saveChangesWithoutActions() : workspaceProject.save({ closes })),
      workspaceProject.path,
      localise(
        'project-manager.save-failed',
        'Failed to save the project. Its files have what could still be written. The rest, which may be recorded data, is only in memory: do not end the program. Go back to the project, and close it when the trouble is gone.',
      ),
    );
    // It is whole all the same: the next save writes it.
    runInAction(() => {
      workspaceProject.isUnsaved = getAppError() !== undefined && getAppError() !== errorBefore;
    });
    return isSaved === true;
  }

  /**
   * What cannot be saved stays open, with a message. Who goes on to something else after that is asked whether it may be lost; with
   * `mustSave` it may not.
   */
  private async closeWorkspaceProject({ writeWorkspace: isNoted = true, mustSave = false } = {}): Promise<void> {
    const { workspaceProject } = this;
    if (!workspaceProject) return;
    const { path } = workspaceProject;
    resetNotificationsStore();
    const errorBefore = getAppError();
    const hasFailed = () => getAppError() !== undefined && getAppError() !== errorBefore;
    const closing = localise('project-manager.close-failed', 'Failed to close currently open project.');

    const wasUnsaved = workspaceProject.isUnsaved; // and the user was told
    await withErrorScreen(async () => this.openProject?.recordings.stop?.(), workspaceProject.path, closing);
    if (hasFailed()) runInAction(() => (workspaceProject.isUnsaved = true)); // the last samples may be missing
    const isSaved = !hasFailed() && (await this.saveWorkspaceProject({ closes: true }));
    const name = getProjectNameFromPath(workspaceProject.path);
    const isGivenUp = hasFailed() && wasUnsaved && !mustSave && (await this.ask(() => confirmLoss(name)));
    if (isGivenUp) this.setStatus(AppStatus.SaveAndClose);
    else if (hasFailed()) {
      logToFileAndConsole('Error encountered saving project. Abandoning.');
      return;
    }
    const close = async () => {
      if (isNoted) this.updateWorkspace(null);
      await workspaceProject.close({ isSaved });
    };
    // The user knows already what is wrong with a broken one, and goes on to the next.
    if (this.openProject?.error || isGivenUp) await swallowErrors(close);
    else await this.withAppError(close, workspaceProject.path, closing);
    if (hasFailed()) return;
    if (workspaceProject.path !== path) await this.recentProjects.updateProjectPath(path, workspaceProject.path);
    runInAction(() => {
      this.workspaceProject = undefined;
    });
  }

  /** Shows a failure on the error screen. A project that is open then is broken, and no longer written. */
  private async withAppError<T>(
    doWork: () => Promise<T>,
    projectPath?: Path | readonly Path[],
    description?: string,
  ): Promise<T | undefined> {
    const result = await withErrorScreen(doWork, projectPath, description);
    if (getAppError() && this.openProject) this.openProject.error = true;
    return result;
  }

  /** When the program ended while the project was being renamed, it may lie under its new name, or half of it. */
  private async findActiveProject({ activeProjectPath, renamedProjectPath }: Workspace): Promise<Path | null> {
    if (activeProjectPath === null || renamedProjectPath === undefined) return activeProjectPath;
    const { basename, dirname, join } = getPath();
    const places = [
      activeProjectPath,
      renamedProjectPath,
      join(dirname(activeProjectPath), basename(renamedProjectPath)),
    ];
    const path = places.find(projectExists) ?? activeProjectPath;
    if (path !== activeProjectPath) await this.recentProjects.updateProjectPath(activeProjectPath, path);
    return path;
  }

  private updateWorkspace(activeProjectPath: Path | null): void {
    writeWorkspace({ activeProjectPath, version: 2 });
  }

  private setStatus(status: AppStatus): void {
    getUIStore()?.setAppStatus?.(status);
  }
}
