import type { SysTimeMode } from 'engine/protocol/enums/time';
import { type BusyActivity, type BusyDetails, IBusyActivity, IBusyChecker } from 'libs/busy';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { instances, is } from 'libs/factory';
import { localise } from 'libs/localisation/localise';
import { getMetadataKeys, type MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import type { JsonObject } from 'libs/serialiser/model-schema';
import { getServicesAccess, type ServiceGlobal } from 'libs/service-api/services';
import { runUserAction, userAction } from 'libs/undohistory';
import type { IdOf } from 'libs/utility/id-of';
import { isPromise } from 'libs/utility/promise-util';
import {
  getErrorObject,
  type HowToHandle,
  handleError,
  handleErrorAsync,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { ProjectLayout } from 'libs/varn-layout/project-layout';
import { log } from 'libs/varn-log/log';
import { getOrCreateRecordingsFolder, getProjectFolderPath } from 'libs/varn-projects/projects-util';
import { desiredRecordingIdFromName } from 'libs/varn-recordings/recording-name-utils';
import { wishedNames } from 'libs/varn-recordings/wished-names';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { type AnyUIStore, getUIStore } from 'libs/varn-state/ui-store-access';
import { DriveType, gCreateProjectSys, getDriveType, type ZorbelProject } from 'libs/zorbel';
import { action, observable, observableRef, observableShallow, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import {
  AddRecordingToProjectAction,
  CreateRecordingAction,
  ImportRecordingSettingsAction,
} from './actions/copied-recording-actions';
import { CreateRecordingDefaultSettingsAction } from './actions/create-recording-default-settings-action';
import { DeleteRecordingAction } from './actions/delete-recording-action';
import { ImportFileAction } from './actions/import-file-action';
import { SetRecordingIdAction } from './actions/set-recording-id-action';
import { SetTimeDisplayModeAction } from './actions/set-time-display-mode-action';
import { getStoredHistory } from './actions/stored-history';
import { DatasetIdMap } from './dataset-id-map';
import { DepartedRecordings } from './departed-recordings';
import { ExportRecordingSettingsAction } from './exported-recording-settings';
import { findShell } from './find-shell';
import { type ChartAccess, kChartViewId, kDeviceRecordingId, type ProjectChartView } from './known-models';
import { kNoRecordings } from './no-recordings';
import { findOpenRecording } from './open-recording';
import type { ActionPhase, ProjectEvent, RecordingAction, ShortcutKey } from './project-events';
import {
  type FullProject,
  IProjectPlugin,
  type NewRecordingOptions,
  type ProjectPlugin,
  type ShownRecording,
} from './project-interfaces';
import { processAnyFileArguments } from './project-ipc-requests';
import type { ProjectModel } from './project-model';
import { getProjectParts } from './project-parts';
import { readProject, type StoredProject, writeProject } from './project-record';
import { ProjectPersistable } from './project-state';
import { ProjectUxPlugins } from './project-ux-plugins';
import type { ProjectRecording, ProjectRecordings, RecordingHolder } from './recording-interfaces';
import { NewRecordings } from './recording-operations';
import { runSteps, type Step } from './run-steps';

/**
 * The open document of the main window. It is made new, or read from the record of the project file; then `init` connects it
 * to the engine and opens its recordings. `close` lets go of everything; a closed project is not used again.
 */
@is(IBusyActivity)
export class ProjectImpl extends ProjectPersistable implements FullProject, BusyActivity {
  /** Of the project file. */
  @observable accessor path: Path;
  /** Loading has ended. */
  @observable accessor setupComplete = false;
  /** Something has gone wrong that must not be saved. */
  @observable accessor error = false;
  @observable accessor driveType = DriveType.kUnknownDrive;
  @observable accessor storageWarningAcknowledged = false;
  /** While one is being made or imported. */
  @observable accessor recordingIsLoading = false;
  @observableRef accessor statusBarTools: ProjectUxPlugins | undefined;
  @observableRef accessor sidebarTools: ProjectUxPlugins | undefined;
  @observableShallow accessor plugins: ProjectPlugin[] = [];

  readonly datasetPaths = new DatasetIdMap();
  readonly windows = getProjectParts().makeWindows();
  private readonly departed = new DepartedRecordings(this);
  zorbelProject: ZorbelProject | undefined;
  private readonly newRecordings = new NewRecordings(this);
  readonly servicesAccess: ServiceGlobal;
  readonly uiStore: AnyUIStore;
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
    const servicesAccess = getServicesAccess();
    super(servicesAccess);
    this.path = path;
    this.servicesAccess = servicesAccess;
    this.uiStore = uiStore;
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
    onZorbelProjectAvailable?: (zorbelProject: ZorbelProject, datasetPaths: DatasetIdMap) => unknown,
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
    await onZorbelProjectAvailable?.(zorbelProject, this.datasetPaths);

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
      void handleErrorAsync(() => this.windows.openAgain());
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
      closing('the dialogs', () => getAppModalAccess().dismissAll()),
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

  /** Asked for each recording, so it does not look at the disk: the project file is there, and its folder with it. */
  getProjectFolderPath(): Path {
    return getProjectFolderPath(this.path, false);
  }
  getRecordingsFolderPath(): Path {
    return getOrCreateRecordingsFolder(this.path);
  }

  // Project models

  get models(): ProjectModel[] {
    return this.projectModels.items.flatMap(({ model }) => model ?? []);
  }
  getProjectModelById<Model = ProjectModel>(id: IdOf<Model>): Model | undefined {
    return this.projectModels.get(id) as Model | undefined;
  }
  addProjectModel(id: string, model: ProjectModel): void {
    this.projectModels.addProjectModel({ id, model });
  }

  /** Reaches the models, then the listeners. Nobody sees a state in which only some have heard of it. */
  @action onEvent(event: ProjectEvent): void {
    this.projectModels.onEvent(event, this);
    void this.emit(event);
  }
  onEventAsync(event: ProjectEvent): Promise<void> {
    return this.projectModels.onEventAsync(event, this);
  }
  onAction(userAction: RecordingAction, phase: ActionPhase): void {
    this.projectModels.onAction(userAction, phase, this);
  }

  getMetadataKeys(entity: string): MetadataKeyEntry[] {
    return getMetadataKeys(
      entity,
      this.recordings.openedRecordings.flatMap(({ metadataKeyCache }) => metadataKeyCache ?? []),
    );
  }

  // Recordings and devices

  get recordings(): ProjectRecordings {
    return this.getProjectModelById(kDeviceRecordingId)?.recordings ?? kNoRecordings;
  }
  get devices(): unknown {
    return this.getProjectModelById(kDeviceRecordingId)?.devices;
  }

  getActiveRecording(): ProjectRecording | undefined {
    const { activeSubjectSet } = this;
    return activeSubjectSet && this.recordings.get(activeSubjectSet.recordingId);
  }
  /** After all renames. */
  getCurrentRecordingId(recordingId: string): string {
    return this.datasetPaths.getLatestRecordingId(recordingId) ?? recordingId;
  }
  getNumSamplingRecordings(): number {
    return this.recordings.openedRecordings.filter(({ isSampling }) => isSampling).length;
  }
  @action setIsRecordingSessionLoading(isLoading = true): void {
    this.recordingIsLoading = isLoading;
  }

  // Recordings that have left

  /** Their files go to the trash when the project was saved and closes. */
  get recordingsToDelete(): Set<RecordingHolder> {
    return this.departed.toDelete;
  }
  /** These and others that left the project: they are in use until it closes, since they may come back. */
  get recordingsToDispose(): Set<RecordingHolder> {
    return this.departed.toDispose;
  }
  readonly putAsideRecording: DepartedRecordings['putAside'] = (...args) => this.departed.putAside(...args);
  readonly findDeletedRecording: DepartedRecordings['find'] = (...args) => this.departed.find(...args);
  readonly takeBackRecording: DepartedRecordings['takeBack'] = holder => this.departed.takeBack(holder);
  /** Of recordings that are in the project, or had been and may come back. */
  getKnownRecordingIds(): string[] {
    return [...this.presentIds, ...this.departed.ids];
  }
  /** What is kept under any other id is of a recording that is gone for good. */
  mayHaveRecording(recordingId: string): boolean {
    return this.recordings.getRecordingHolder(recordingId) !== undefined || this.departed.ids.includes(recordingId);
  }
  /**
   * No new recording can have them: the name may be that of a file which is away for now, still to be made or about to get it, or one
   * that a step of the history or a crash brings back. So nobody who gets his name back finds a new recording there.
   */
  getTakenRecordingIds(): string[] {
    const wishedIds = wishedNames.all.map(({ recording, name }) =>
      desiredRecordingIdFromName(name, recording.recordingId),
    );
    const { recordingIds = [] } = getStoredHistory();
    return [...this.getKnownRecordingIds(), ...this.datasetPaths.formerIds, ...recordingIds, ...wishedIds];
  }
  private get presentIds(): string[] {
    return this.recordings.recordingHolders.map(({ recordingId }) => recordingId);
  }
  /** To be called when the project was saved without them: the project in the file must not name recordings that are gone. */
  async commitRecordingDeletions(): Promise<string[] | undefined> {
    return this.error ? undefined : this.departed.moveToTrash();
  }

  /** Writes a settings file, from which others can be made. */
  exportRecording(recording: ProjectRecording, filePath: Path): Promise<void> {
    return new ExportRecordingSettingsAction(recording, filePath).doAsync();
  }

  // The chart

  get activeSubjectSet(): SubjectSet | undefined {
    return this.chart?.activeSubjectSet;
  }
  get anyActiveChartView(): ProjectChartView | undefined {
    return this.chart?.chartView;
  }
  get activeChartView(): ProjectChartView | undefined {
    return this.anyActiveChartView;
  }
  get anyActiveTableView(): unknown {
    return this.views.get('Table View');
  }

  protected get chart(): ChartAccess | undefined {
    return this.getProjectModelById(kChartViewId);
  }

  // Undoable changes

  @userAction uaCreateSession() {
    return new CreateRecordingDefaultSettingsAction({ project: this, inputs: {} });
  }
  @userAction uaCreateRecordingFromSettings(filePath: Path, _options?: NewRecordingOptions) {
    return new ImportRecordingSettingsAction({ project: this, inputs: { filePath } });
  }
  @userAction uaCreateSessionFromRecording(recording: ProjectRecording, { name }: NewRecordingOptions = {}) {
    return new CreateRecordingAction({ project: this, inputs: { sourceId: recording.id, name } });
  }
  /** The file lies in the project's folder already: as the user's own, or as a copy that was made for this. */
  @userAction uaAddRecordingToProject(recordingId: string, { isCopy = false } = {}) {
    return new AddRecordingToProjectAction(this, { recordingId, isCopy });
  }
  @userAction uaImportFile(filePath: Path) {
    return new ImportFileAction({ project: this, inputs: { filePath } });
  }
  /** May be handed out as a function. */
  readonly uaDeleteSession = (recordingId: string): Promise<void> | undefined =>
    runUserAction(() =>
      this.onceMade(this.recordings.getRecordingHolder(recordingId), () => {
        if (!this.recordings.getRecordingHolder(recordingId))
          throw new Error(`Cannot find session with id: ${recordingId}`);
        return new DeleteRecordingAction({ project: this, inputs: { recordingId } });
      }),
    );
  @userAction uaSetRecordingName(recordingHolder: RecordingHolder, name: string) {
    const makeAction = () => {
      const { recordingId: originalId } = recordingHolder;
      const recordingId = desiredRecordingIdFromName(name, originalId);
      return new SetRecordingIdAction({ project: this, inputs: { originalId, recordingId } });
    };
    const made = this.onceMade(recordingHolder, makeAction);
    if (isPromise(made)) {
      const end = wishedNames.add(recordingHolder, makeAction());
      made.then(end, end);
    }
    return made;
  }
  /** What is done with a recording as a whole follows its making: a program that ends before would know of no recording. */
  private onceMade<Action>(holder: RecordingHolder | undefined, makeAction: () => Action): Action | Promise<Action> {
    const made = holder && getStoredHistory().whenMade?.(holder);
    return made ? made.then(makeAction) : makeAction();
  }
  @userAction uaSetTimeMode(timeMode: SysTimeMode) {
    return new SetTimeDisplayModeAction(this, { timeMode });
  }

  // New recordings

  get newestRecording(): NewRecordings['newest'] {
    return this.newRecordings.newest;
  }
  get recordingInTheMaking(): NewRecordings['inTheMaking'] {
    return this.newRecordings.inTheMaking;
  }
  readonly createSession: NewRecordings['createSession'] = (...args) => this.newRecordings.createSession(...args);
  readonly createSessionFromActiveRecording: NewRecordings['createSessionFromActiveRecording'] = (...args) =>
    this.newRecordings.createSessionFromActiveRecording(...args);
  readonly createSessionAsync: NewRecordings['createSessionAsync'] = (...args) =>
    this.newRecordings.createSessionAsync(...args);
  readonly _createSessionAsync: NewRecordings['_createSessionAsync'] = (...args) =>
    this.newRecordings._createSessionAsync(...args);
  readonly createRecordingFromSettingsAsync: NewRecordings['createRecordingFromSettingsAsync'] = (...args) =>
    this.newRecordings.createRecordingFromSettingsAsync(...args);
  readonly createSessionFromRecordingAsync: NewRecordings['createSessionFromRecordingAsync'] = (...args) =>
    this.newRecordings.createSessionFromRecordingAsync(...args);
  readonly importFile: NewRecordings['importFile'] = (...args) => this.newRecordings.importFile(...args);
  readonly resolveImportHandlerForFile: NewRecordings['resolveImportHandlerForFile'] = (...args) =>
    this.newRecordings.resolveImportHandlerForFile(...args);
  readonly importFileAsync: NewRecordings['importFileAsync'] = (...args) => this.newRecordings.importFileAsync(...args);
  readonly _importFileAsync: NewRecordings['_importFileAsync'] = (...args) =>
    this.newRecordings._importFileAsync(...args);

  // Recordings that leave

  /** The chart goes on to the recording before it. */
  @action deleteSessionForDataset(datasetId: string): void {
    const { recordings } = this;
    const index = recordings.getIndexOfRecording(datasetId);
    if (!recordings.get(datasetId)) return;
    recordings.remove(datasetId);
    if (this.activeSubjectSet) this.showInstead(index);
  }
  get shownRecording(): ShownRecording {
    return { subjectSet: this.activeSubjectSet, isVisible: this.anyActiveChartView !== undefined };
  }
  /** In place of a recording that has left the project: what was shown before that came, or another one. */
  showInstead(index: number, shownBefore?: ShownRecording): void {
    const { chart, recordings } = this;
    const { subjectSet, isVisible } = shownBefore ?? {};
    if (subjectSet && recordings.get(subjectSet.recordingId)) {
      chart?.navigateToSubjectSet(subjectSet);
      if (!isVisible) chart?.setViewVisible(false);
      return;
    }
    const next = findOpenRecording(recordings.recordingHolders, index);
    chart?.navigateToSubjectSet(next && new SubjectSet({ recordingId: next.recordingId }));
  }

  // Steps of opening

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
