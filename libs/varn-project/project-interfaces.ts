/**
 * What others may ask of the open project, and how they tell a full one from a part of one, such as what a child window or an
 * old document has.
 */
import type { SysTimeMode } from 'engine/protocol/enums/time';
import type { SubjectSet } from 'libs/chart-dataset/subject-set';
import type { NotifiesEvents } from 'libs/event-listeners/with-events';
import { type InterfaceToken, register } from 'libs/factory';
import type { MetadataKeyEntry } from 'libs/persistence/metadata-key-cache';
import type { PluginStatics } from 'libs/persistence/plugin-state';
import type { ServiceGlobal } from 'libs/service-api/services';
import type { IdOf } from 'libs/utility/id-of';
import type { Maybe } from 'libs/utility/maybe';
import type { Result } from 'libs/utility/result';
import type { Groups } from 'libs/varn-groups/groups';
import { queryInterface, requireInterface } from 'libs/varn-interfaces/query-interface';
import type { ProjectLayout } from 'libs/varn-layout/project-layout';
import type { AnyUIStore } from 'libs/varn-state/ui-store-access';
import type { DriveType, ZorbelProject } from 'libs/zorbel';
import type { Path } from 'shell/host/host';
import type { ComingRecording } from './coming-recording';
import type { DatasetIdMap } from './dataset-id-map';
import type { ProjectChartView } from './known-models';
import type { ActionPhase, ProjectEvent, RecordingAction } from './project-events';
import type { ProjectModel } from './project-model';
import type { ProjectChildWindows, ProjectSidebar } from './project-parts';
import type { ProjectUxPlugins } from './project-ux-plugins';
import type { ProjectRecording, ProjectRecordings, RecordingHolder } from './recording-interfaces';
import type { SearchesModel } from './searches-model';
import type { Views } from './views';

export interface NewRecordingOptions {
  settingsFile?: Path;
  /** The engine chooses one when absent. */
  name?: string;
  /** The program makes it by itself: what the user has undone can still be redone. */
  leavesUndone?: boolean;
}

/** `ProjectImpl` says more on each member. */
export interface FullProject extends NotifiesEvents<ProjectEvent> {
  /** Of the project file. */
  readonly path: Path;
  /** Loading has ended. */
  readonly setupComplete: boolean;
  readonly driveType: DriveType;
  storageWarningAcknowledged: boolean;
  /** While one is being made or imported. */
  readonly recordingIsLoading: boolean;
  /** The last one that the user has asked for, from that moment on. */
  readonly newestRecording?: ComingRecording | undefined;
  /** The same, until it is there. */
  readonly recordingInTheMaking?: Promise<Result<ProjectRecording>> | undefined;
  readonly servicesAccess: ServiceGlobal;
  readonly uiStore: AnyUIStore;
  getProjectFolderPath(): Path;

  // What is stored of it
  readonly groups: Groups;
  readonly searches: SearchesModel;
  readonly views: Views;
  readonly layout: ProjectLayout;
  readonly sidebar: ProjectSidebar | undefined;
  readonly statusBarTools: ProjectUxPlugins | undefined;
  readonly windows: ProjectChildWindows;
  readonly timeDisplayMode: SysTimeMode;
  continuousAutoscale: boolean;
  readonly selectionCalculationClassNames: readonly string[];
  setTimeDisplayMode(mode: SysTimeMode): void;
  uaSetTimeMode(timeMode: SysTimeMode): unknown;
  setSelectionPropertiesCalc(calculationClassName: string): void;

  // Models of services
  readonly models: readonly ProjectModel[];
  getProjectModelById<Model = ProjectModel>(id: IdOf<Model>): Model | undefined;
  addProjectModel(id: string, model: ProjectModel): void;
  onEvent(event: ProjectEvent): void;
  onAction(userAction: RecordingAction, phase: ActionPhase): void;

  // The chart
  readonly activeSubjectSet: SubjectSet | undefined;
  readonly anyActiveChartView: ProjectChartView | undefined;
  readonly activeChartView: ProjectChartView | undefined;
  readonly shownRecording: ShownRecording;
  showInstead(index: number, shownBefore?: ShownRecording): void;

  // Recordings
  readonly recordings: ProjectRecordings;
  readonly devices: unknown;
  readonly datasetPaths: DatasetIdMap;
  /** Once it is open. */
  readonly zorbelProject: ZorbelProject | undefined;
  getActiveRecording(): ProjectRecording | undefined;
  getCurrentRecordingId(recordingId: string): string;
  getMetadataKeys(entity: string): MetadataKeyEntry[];
  exportRecording(recording: ProjectRecording, filePath: Path): Promise<void>;
  createSession(): Promise<void>;
  createSessionFromActiveRecording(): Promise<void>;
  createSessionFromRecordingAsync(
    source: ProjectRecording,
    options?: NewRecordingOptions,
  ): Promise<Result<ProjectRecording>>;
  importFile(filePath: Path): void;
  importFileAsync(filePath: Path): Promise<Result<ProjectRecording>>;
  resolveImportHandlerForFile(filePath: Path): Maybe<() => Promise<Result<ProjectRecording>>>;
  uaAddRecordingToProject(recordingId: string, options?: { isCopy?: boolean }): unknown;
  uaSetRecordingName(recordingHolder: RecordingHolder, name: string): unknown;
  uaDeleteSession(recordingId: string): Promise<void> | undefined;
  deleteSessionForDataset(datasetId: string): void;

  // Those that have left it, and may come back
  readonly recordingsToDelete: Set<RecordingHolder>;
  putAsideRecording(holder: RecordingHolder, options?: { keepsFile?: boolean }): void;
  findDeletedRecording(recordingId: string): RecordingHolder | undefined;
  takeBackRecording(holder: RecordingHolder): void;
  mayHaveRecording(recordingId: string): boolean;
  getKnownRecordingIds(): readonly string[];
  getTakenRecordingIds(): readonly string[];
}

/** What the chart shows, or would show while it is hidden. */
export interface ShownRecording {
  readonly subjectSet: SubjectSet | undefined;
  readonly isVisible: boolean;
}

/** One instance of each class that declares `IProjectPlugin` lives with the project. */
export interface ProjectPlugin {
  initialize?(project: FullProject): void;
  dispose?(project: FullProject): void;
}

export const IProjectPlugin: InterfaceToken<ProjectPlugin, PluginStatics<ProjectPlugin>> = register('IProjectPlugin');

export const isProject = (object: unknown): object is FullProject =>
  typeof (object as Partial<FullProject>).createSession === 'function';

export const hasActiveRecordingAccess = (
  object: unknown,
): object is { getActiveRecording(): ProjectRecording | undefined } =>
  typeof (object as Partial<FullProject> | null | undefined)?.getActiveRecording === 'function';

export const requireFullProject = (project: unknown): FullProject => requireInterface(project, isProject);
export const requireZorbelProjectAccess = requireFullProject;
export const queryFullProject = (project: unknown): FullProject | undefined => queryInterface(project, isProject);
