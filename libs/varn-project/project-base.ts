import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { getMetadataKeys } from 'libs/persistence/metadata-key-cache';
import type { ServiceGlobal } from 'libs/service-api/services';
import { getOrCreateRecordingsFolder, getProjectFolderPath } from 'libs/varn-projects/projects-util';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { DriveType, type ZorbelProject } from 'libs/zorbel';
import { action, observable, observableRef, observableShallow } from 'mobx';
import type { Path } from 'shell/host/host';
import { DatasetIdMap } from './dataset-id-map';
import { DepartedRecordings } from './departed-recordings';
import { ExportRecordingSettingsAction } from './exported-recording-settings';
import { kNoRecordings } from './no-recordings';
import type { ActionPhase, ProjectEvent, RecordingAction } from './project-events';
import type { FullProject, ProjectPlugin } from './project-interfaces';
import type { ProjectModel } from './project-model';
import { getProjectParts } from './project-parts';
import { ProjectPersistable } from './project-state';
import type { ProjectUxPlugins } from './project-ux-plugins';
import type { ProjectRecording, ProjectRecordings, RecordingHolder } from './recording-interfaces';

interface DeviceRecording extends ProjectModel {
  readonly recordings?: ProjectRecordings;
  readonly devices?: unknown;
}

/** What the project asks of its chart. */
export interface ChartAccess extends ProjectModel {
  /** The view that is shown. */
  readonly chartView?: ProjectChartView;
  /** What the chart shows, or would show. */
  readonly activeSubjectSet?: SubjectSet;
  navigateToSubjectSet(subjectSet?: SubjectSet): void;
}

export interface ProjectChartView {
  readonly recording?: ProjectRecording;
  readonly main: { autoscaleAll(): void };
}

/** The open project as others see it: its models, and through them its recordings, devices and chart. */
export abstract class ProjectBase extends ProjectPersistable {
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

  /** This project, for those who need all of it. */
  protected abstract readonly self: FullProject;

  constructor(
    path: Path,
    readonly servicesAccess: ServiceGlobal,
    readonly uiStore: AnyUIStore,
  ) {
    super(servicesAccess);
    this.path = path;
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
  getProjectModelById(id: string): ProjectModel | undefined {
    return this.projectModels.get(id);
  }
  addProjectModel(id: string, model: ProjectModel): void {
    this.projectModels.addProjectModel({ id, model });
  }

  /** Reaches the models, then the listeners. Nobody sees a state in which only some have heard of it. */
  @action onEvent(event: ProjectEvent): void {
    this.projectModels.onEvent(event, this.self);
    void this.emit(event);
  }
  onEventAsync(event: ProjectEvent): Promise<void> {
    return this.projectModels.onEventAsync(event, this.self);
  }
  onAction(userAction: RecordingAction, phase: ActionPhase): void {
    this.projectModels.onAction(userAction, phase, this.self);
  }

  getMetadataKeys(entity: string): MetadataKeyEntry[] {
    return getMetadataKeys(
      entity,
      this.recordings.openedRecordings.flatMap(({ metadataKeyCache }) => metadataKeyCache ?? []),
    );
  }

  // Recordings and devices

  get recordings(): ProjectRecordings {
    return this.deviceRecording?.recordings ?? kNoRecordings;
  }
  get devices(): unknown {
    return this.deviceRecording?.devices;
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
  protected get recordingsToDispose(): Set<RecordingHolder> {
    return this.departed.toDispose;
  }
  readonly putAsideRecording: DepartedRecordings['putAside'] = (...args) => this.departed.putAside(...args);
  readonly findDeletedRecording: DepartedRecordings['find'] = (...args) => this.departed.find(...args);
  readonly takeBackRecording: DepartedRecordings['takeBack'] = holder => this.departed.takeBack(holder);
  readonly freeName: DepartedRecordings['freeName'] = recordingId => this.departed.freeName(recordingId);
  readonly giveBackName: DepartedRecordings['giveBackName'] = holder => this.departed.giveBackName(holder);
  readonly giveBackFile: DepartedRecordings['giveBackFile'] = (...args) => this.departed.giveBackFile(...args);
  /** Is in the project, or had been and may come back. What is kept under any other id is of a recording that is gone for good. */
  mayHaveRecording(recordingId: string): boolean {
    return this.recordings.getRecordingHolder(recordingId) !== undefined || this.departed.has(recordingId);
  }
  /** To be called when the project was saved without them: the project in the file must not name recordings that are gone. */
  async commitRecordingDeletions(): Promise<void> {
    if (!this.error) await this.departed.moveToTrash();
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
    return this.getProjectModelById('Chart') as ChartAccess | undefined;
  }
  private get deviceRecording(): DeviceRecording | undefined {
    return this.getProjectModelById('DeviceRecording') as DeviceRecording | undefined;
  }
}
