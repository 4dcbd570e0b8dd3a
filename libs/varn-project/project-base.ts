import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { getMetadataKeys } from 'libs/persistence/metadata-key-cache';
import type { ServiceGlobal } from 'libs/service-api/services';
import { getOrCreateRecordingsFolder, getProjectFolderPath } from 'libs/varn-projects/projects-util';
import { freeRecordingId } from 'libs/varn-recordings/recording-name-utils';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { DriveType, type ZorbelProject } from 'libs/zorbel';
import { action, observable, observableRef, observableShallow } from 'mobx';
import type { Path } from 'shell/host/host';
import { DatasetIdMap } from './dataset-id-map';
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
  /** Recordings that left the project, whose files go to the trash when it was saved and closes. */
  readonly recordingsToDelete = new Set<RecordingHolder>();
  /** These and others that left it: they are in use until the project closes, since they may come back. */
  protected readonly recordingsToDispose = new Set<RecordingHolder>();
  /** Of recordings that left the project, the ids that others have got meanwhile. */
  private readonly idsOnReturn = new Map<RecordingHolder, string>();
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

  /** Reaches the models, then the listeners. */
  onEvent(event: ProjectEvent): void {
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

  /** The recording has left the project. With `keepsFile` only the project forgets it. */
  putAsideRecording(holder: RecordingHolder, { keepsFile = false }: { keepsFile?: boolean } = {}): void {
    if (!keepsFile) this.recordingsToDelete.add(holder);
    this.recordingsToDispose.add(holder);
  }
  /** One that left the project and may come back. */
  findDeletedRecording(recordingId: string): RecordingHolder | undefined {
    const idOf = (holder: RecordingHolder) => this.idsOnReturn.get(holder) ?? holder.recordingId;
    return [...this.recordingsToDelete].find(holder => idOf(holder) === recordingId);
  }
  takeBackRecording(holder: RecordingHolder): void {
    this.giveBackName(holder);
    this.recordingsToDelete.delete(holder);
    this.recordingsToDispose.delete(holder);
  }

  /**
   * Before a recording gets back a name that it had: one that was made since, and has left the project, may have its file
   * there. Whatever brings that one back comes after the recording has given the name up again.
   */
  freeName(recordingId: string): void {
    for (const holder of this.recordingsToDispose) {
      if (holder.recordingId !== recordingId) continue;
      if (!this.idsOnReturn.has(holder)) this.idsOnReturn.set(holder, recordingId);
      holder.renameRecording(freeRecordingId(this.getProjectFolderPath(), recordingId, ''), false);
    }
  }
  giveBackName(holder: RecordingHolder): void {
    const recordingId = this.idsOnReturn.get(holder);
    this.idsOnReturn.delete(holder);
    if (recordingId !== undefined) holder.renameRecording(recordingId, false);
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
