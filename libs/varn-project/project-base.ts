import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import { getMetadataKeys } from 'libs/persistence/metadata-key-cache';
import type { ServiceGlobal } from 'libs/service-api/services';
import { isProjectFilePath } from 'libs/services-interfaces/files-interfaces';
import { isCreateRecordingAction } from 'libs/undohistory/persistent-action-queries';
import { getProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { getOrCreateRecordingsFolder, getProjectFolderPath } from 'libs/varn-projects/projects-util';
import { freeRecordingId, fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import { DriveType, type ZorbelProject } from 'libs/zorbel';
import { action, observable, observableRef, observableShallow } from 'mobx';
import { getHost } from 'shell/host/current-host';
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
import {
  type Departure,
  findWaiting,
  hasFileOfVeryName,
  idOnReturn,
  makeWaitingId,
  numberOfWaiting,
} from './waiting-files';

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

/** Else a recording that this project does not know may be that of the other one. */
const isOnlyProjectIn = (folder: Path): boolean =>
  getHost()
    .list(folder)
    .filter(({ name }) => isProjectFilePath(name)).length === 1;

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
  /** Of those, the ones that come back with a redo. */
  private readonly undoneRecordings = new WeakSet<RecordingHolder>();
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
  /** Or had it, and may get it back. What is kept under any other id is of a recording that is gone for good. */
  mayHaveRecording(recordingId: string): boolean {
    const { recordings, recordingsToDispose, undoneIds } = this;
    if (recordings.getRecordingHolder(recordingId) || undoneIds.includes(recordingId)) return true;
    return [...recordingsToDispose].some(({ recordingId: id }) => id === recordingId || idOnReturn(id) === recordingId);
  }
  getNumSamplingRecordings(): number {
    return this.recordings.openedRecordings.filter(({ isSampling }) => isSampling).length;
  }
  @action setIsRecordingSessionLoading(isLoading = true): void {
    this.recordingIsLoading = isLoading;
  }

  /** The recording has left the project. With `keepsFile` only the project forgets it. */
  putAsideRecording(holder: RecordingHolder, { keepsFile = false, isUndone = false } = {}): void {
    if (!keepsFile) this.recordingsToDelete.add(holder);
    this.recordingsToDispose.add(holder);
    if (isUndone) this.undoneRecordings.add(holder);
    else this.undoneRecordings.delete(holder);
  }
  /** One that left the project and may come back. */
  findDeletedRecording(recordingId: string, departure: Departure = 'deleted'): RecordingHolder | undefined {
    return [...this.recordingsToDelete]
      .filter(holder => idOnReturn(holder.recordingId) === recordingId && this.departureOf(holder) === departure)
      .sort((a, b) => numberOfWaiting(b.recordingId) - numberOfWaiting(a.recordingId))[0];
  }
  takeBackRecording(holder: RecordingHolder): void {
    this.giveBackName(holder);
    this.recordingsToDelete.delete(holder);
    this.recordingsToDispose.delete(holder);
  }
  private departureOf(holder: RecordingHolder): Departure {
    return this.undoneRecordings.has(holder) ? 'undone' : 'deleted';
  }

  /**
   * Before a recording gets back a name that it had: one that was made since, and has left the project, may have its file
   * there. Whatever brings that one back comes after the recording has given the name up again.
   */
  freeName(recordingId: string): void {
    const folder = this.getProjectFolderPath();
    // Where capitals do not count, one name stands in the way of the other.
    const isInTheWay = (id: string) => id.toLowerCase() === recordingId.toLowerCase();
    for (const holder of this.recordingsToDispose) {
      if (!isInTheWay(holder.recordingId)) continue;
      holder.renameRecording(makeWaitingId(folder, holder.recordingId, this.departureOf(holder)), false);
    }
    // Those that were undone in an earlier session are known to the history alone.
    for (const id of this.undoneIds.filter(isInTheWay)) {
      if (!hasFileOfVeryName(folder, id) || this.recordings.getRecordingHolder(id)) continue;
      this.datasetPaths.renameRecording(id, makeWaitingId(folder, id, 'undone'));
    }
    // Any other file is left from a recording that was undone and forgotten before a kill, or was put there by hand.
    if (!this.hasFile(recordingId) || !isOnlyProjectIn(folder)) return;
    if (this.recordings.recordingHolders.some(holder => isInTheWay(holder.recordingId))) return;
    this.datasetPaths.renameRecording(recordingId, freeRecordingId(folder, recordingId, ''));
  }
  giveBackName(holder: RecordingHolder): void {
    const id = idOnReturn(holder.recordingId);
    if (id !== holder.recordingId) holder.renameRecording(id, false);
  }
  /** For a recording that has no holder yet. */
  giveBackFile(recordingId: string, departure?: Departure): void {
    if (this.hasFile(recordingId)) return;
    const waiting = findWaiting(this.getProjectFolderPath(), recordingId, departure).at(-1);
    if (waiting) this.datasetPaths.renameRecording(waiting, recordingId);
  }

  private hasFile(recordingId: string): boolean {
    return getHost().exists(fullPathFromRecordingId(this.getProjectFolderPath(), recordingId));
  }

  /** Of recordings that a redo would bring. */
  private get undoneIds(): string[] {
    const { actions = [], currentPositionIndex = -1 } = getProjectUndoHistory() ?? {};
    return actions
      .slice(currentPositionIndex + 1)
      .flatMap(action => (isCreateRecordingAction(action) && (action as { recordingId?: string }).recordingId) || []);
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
