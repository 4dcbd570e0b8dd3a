import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { instances, is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getServicesAccess } from 'libs/service-api/services';
import {
  getErrorObject,
  type HowToHandle,
  handleError,
  handleErrorAsync,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { ProjectLayout } from 'libs/varn-layout/project-layout';
import { log } from 'libs/varn-log/log';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { gCreateProjectSys, getDriveType, type ZorbelProject } from 'libs/zorbel';
import { runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import type { DatasetIdMap } from './dataset-id-map';
import { findShell } from './find-shell';
import type { ShortcutKey } from './project-events';
import { IProjectPlugin } from './project-interfaces';
import { processAnyFileArguments } from './project-ipc-requests';
import { getProjectParts } from './project-parts';
import { readProject, type StoredProject, writeProject } from './project-record';
import { ProjectUxPlugins } from './project-ux-plugins';
import { ProjectWithRecordingOperations } from './recording-operations';
import { runSteps, type Step } from './run-steps';

/**
 * The open document of the main window. It is made new, or read from the record of the project file; then `init` connects it
 * to the engine and opens its recordings. `close` lets go of everything; a closed project is not used again.
 */
@is(IBusyActivity)
export class ProjectImpl extends ProjectWithRecordingOperations implements BusyActivity {
  protected readonly self = this;
  readonly projectWasLoadedNotCreated: boolean;
  /** What was stored for plug-ins that are not here; written back as it was. */
  unknownPlugins: JsonObject = {};
  /** The same for the sidebar. */
  unreadSidebar: unknown;
  private busyDisposers: (() => void)[] = [];
  private readonly stopListening: (() => void) | undefined;

  constructor(path: Path, newlyMade = true) {
    const uiStore = getUIStore();
    if (!uiStore) throw new Error('Create project failed: the UI store must be defined but it is undefined');
    super(path, getServicesAccess(), uiStore);
    this.projectWasLoadedNotCreated = !newlyMade;
    if (newlyMade) {
      try {
        this.onCreate();
      } catch (error) {
        log(`Create project failed: ${getErrorObject(error).message}`);
        throw error;
      }
    }
    this.stopListening = findShell()?.messages.on('ShortcutEvent', key =>
      this.projectModels.onEvent({ type: 'ShortcutKeyEvent', data: key as ShortcutKey }, this),
    );
  }

  static read(path: Path, data: unknown): ProjectImpl {
    const project = new ProjectImpl(path, false);
    try {
      readProject(project, data);
    } catch (error) {
      project.stopListening?.();
      throw error;
    }
    project.initializePlugins();
    return project;
  }

  write(): StoredProject {
    return writeProject(this);
  }

  /** Awaited before `write`. */
  preSerialize(): Promise<void> {
    return this.projectModels.preSerialize();
  }

  onCreate(): void {
    this.fillState(this.servicesAccess, this.uiStore);
    this.uiStore.setPersistent?.(this.uiPersistentStore);
    const layout = new ProjectLayout();
    layout.init();
    this.uiPersistentStore.layout.add(layout);
    this.views.onCreate(this);
    this.projectModels.onCreate(this);
    this.sidebar?.onCreate(this);
    this.plugins = instances(IProjectPlugin);
    this.initializePlugins();
  }

  /**
   * Resolves when the project is ready. Each step runs once, also when one before it failed; what failed is reported, or fails
   * this in the end when the project cannot be used without it.
   */
  async init(
    projectPath: Path,
    onSetupCompleteCallback?: () => unknown,
    onZorbelProjectAvailable?: (zorbelProject: ZorbelProject, datasetPaths: DatasetIdMap) => void,
  ): Promise<void> {
    runInAction(() => {
      this.path = projectPath;
    });
    this.driveType = getDriveType(projectPath);
    this.projectModels.addAnyNewProjectModels(this);
    for (const type of ['ProjectWillInitialize', 'ProjectDidInitialize'] as const) {
      this.onEvent({ type });
      await this.onEventAsync({ type });
    }
    this.statusBarTools = new ProjectUxPlugins(this, service => service.statusBarTools, this.servicesAccess);
    this.statusBarTools.onCreate();
    this.sidebarTools = new ProjectUxPlugins(this, service => service.sidebarPanels, this.servicesAccess);
    this.sidebarTools.onCreate();

    const zorbelProject = gCreateProjectSys(this.getProjectFolderPath());
    this.zorbelProject = zorbelProject;
    this.datasetPaths.setDependencies(this, zorbelProject);
    onZorbelProjectAvailable?.(zorbelProject, this.datasetPaths);

    const isComplete = await runSteps([
      [kInitError, () => getProjectParts().addToolbarLayout?.(this.layout)],
      [kInitError, () => this.recoverData(zorbelProject)],
      [kInitError, () => this.views.setDependencies(this)],
      [kInitError, () => runInAction(() => this.projectModels.onLoad(this))],
    ]);
    if (!isComplete) log('Continuing with project load complete after error');
    try {
      await this.onZorbelLoadComplete(onSetupCompleteCallback);
    } finally {
      this.busyDisposers = instances(IBusyChecker).map(checker => checker.registerActivity(this));
      processAnyFileArguments();
    }
  }

  /** Opens the recordings, and then shows everything. Fails in the end when the callback did. */
  async onZorbelLoadComplete(onSetupCompleteCallback?: () => unknown): Promise<void> {
    await handleErrorAsync(async () => {
      this.recordings.setDependencies(this, this.devices);
      await this.recordings.openAllRecordings();
    }, shown('Recordings collection error'));
    runInAction(() => this.show());
    try {
      await onSetupCompleteCallback?.();
    } finally {
      this.onEvent({ type: this.projectWasLoadedNotCreated ? 'ProjectDidFullyLoad' : 'ProjectDidFullyCreate' });
    }
  }

  isBusy(): BusyDetails | undefined {
    const count = this.getNumSamplingRecordings();
    if (count === 0) return undefined;
    return {
      message: localise(
        'close-warning.recording-sampling-warning',
        'You currently have ${0} recording${1} sampling',
        count,
        count > 1 ? 's' : '',
      ),
      interrupt: () => true, // closing stops them, and waits for that
    };
  }

  /** Never fails: what cannot be closed is reported, and the rest is. */
  async close(): Promise<void> {
    const { sidebarTools, statusBarTools } = this;
    await runSteps([
      closing('the dialog', () => getAppModalAccess().dismissActiveModal()),
      closing('the popup', () => this.uiStore.setActivePopup()),
      closing('the properties', () => this.uiPersistentStore.activeProperties.set()),
      closing('the project models', () => this.projectModels.onEvent({ type: 'ProjectWillClose' }, this)),
      ...this.busyDisposers.map(dispose => closing('the busy check', dispose)),
      closing('the shortcuts', () => this.stopListening?.()),
      closing('the views', () => this.views.dispose()),
      closing('the windows', () => this.windows.dispose()),
      closing('the sidebar', () => this.sidebar?.dispose()),
      closing('the tools', () => sidebarTools?.dispose()),
      closing('the tools', () => statusBarTools?.dispose()),
      closing('the project models', () => this.projectModels.onEvent({ type: 'ProjectDidClose' }, this)),
      closing('the project models', () => this.projectModels.dispose()),
      ...this.plugins.map(plugin => closing('a plug-in', () => plugin.dispose?.(this))),
    ]);
    // The engine's objects go last, when nothing is at work on them any more.
    await runSteps([
      ...this.recordings.openedRecordings.map(recording =>
        closing(`the recording ${recording.id}`, () => recording.completeEffects()),
      ),
      closing('the recordings', () => this.recordings.dispose()),
      ...[...this.recordingsToDispose].map(holder =>
        closing(`the recording ${holder.recordingId}`, () => holder.dispose()),
      ),
      closing('the engine', () => this.zorbelProject?.releaseAsync()),
    ]);
  }

  /** A new project has shown its parts as they were made. */
  private show(): void {
    this.uiStore.setPersistent?.(this.uiPersistentStore);
    this.setupComplete = true;
    if (!this.projectWasLoadedNotCreated) return;
    this.projectModels.onZorbelLoadComplete(this);
    handleError(() => this.statusBarTools?.onLoad(), shown('An item in the status bar was not shown'));
    handleError(() => this.sidebarTools?.onLoad(), shown('Error displaying an item in the sidebar'));
    handleError(() => this.sidebar?.onLoad(this), shown('Error displaying the sidebar'));
    handleError(() => this.views.onLoad(this), shown('One or more views could not be displayed'));
  }

  private async recoverData(zorbelProject: ZorbelProject): Promise<void> {
    const result = await zorbelProject.recoverDataIfNeeded(this.getRecordingsFolderPath(), this.getProjectFolderPath());
    const report = (title: string, message: string) =>
      handleError(() => {
        throw new Error(message);
      }, shown(title));
    if (result?.anyError) report('Project data not loaded', result.anyError);
    for (const { recordingId, reason, filePath } of result?.dataErrors ?? []) {
      const where = filePath ? ` (${filePath})` : '';
      report('Recording missing data', `Recording ${recordingId} is missing data: ${reason} ${where}`);
    }
  }

  private initializePlugins(): void {
    for (const plugin of this.plugins) {
      handleError(() => plugin.initialize?.(this), shown('A part of the project is not working'));
    }
  }
}

const kInitError: HowToHandle = {
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: 'Project data not loaded',
  errorMessage: message => `Project init error: ${message}`,
};

const shown = (title: string): HowToHandle => ({ type: 'notify and log', id: kProjectErrorNotificationId, title });

const closing = (what: string, work: () => unknown): Step => [
  { type: 'warn and log', errorMessage: message => `Closing the project: ${what} failed: ${message}` },
  work,
];
