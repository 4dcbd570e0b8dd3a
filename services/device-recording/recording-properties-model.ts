import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Tag } from 'libs/chart-dataset/tags';
import { portableFileName } from 'libs/file-utility/file-naming';
import { invokeAsyncUserAction } from 'libs/undohistory/index';
import { kUndoHistoryCollapsibleActionTimeoutms } from 'libs/undohistory/undo-history-access';
import { requireExists } from 'libs/utility/assert';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import type { Annotation } from 'libs/varn-annotations/annotation';
import type { Groups } from 'libs/varn-groups/groups';
import { isScheduleSourceRecording } from 'libs/varn-project/actions/recording-blocks';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { getRecordingNameTrouble } from 'libs/varn-recordings/recording-name-utils';
import { kRecordingPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { observableRef, runInAction } from 'mobx';
import { getProjectAnnotationsModel } from 'services/annotation/annotation-interfaces';
import type { AnnotationsProjectModel } from 'services/annotation/annotations-project-model';
import type { RecordingHolder } from './recording-holder';
import { recordingsOf } from './recordings-of';

/** What the view needs of the project around the recording. */
export interface RecordingPropertiesOptions {
  readonly anyRecordingIsSampling: boolean;
  readonly recordingTagSuggestions: readonly Tag[];
  readonly subjectTagSuggestions: readonly string[];
  readonly groups: Groups;
  readonly annotationAccess: AnnotationsProjectModel | undefined;
  deleteSession(recordingId: string): void;
  navigateToAnnotation(annotation: Annotation): void;
}

export function makeDefaultRecordingPropertiesOptions(project: FullProject): RecordingPropertiesOptions {
  const recordings = recordingsOf(project);
  return {
    get anyRecordingIsSampling() {
      return recordings.anyAreSampling;
    },
    get recordingTagSuggestions() {
      return recordings.getAllTags(false);
    },
    get subjectTagSuggestions() {
      return recordings.getAllSubjectDisplayNames();
    },
    groups: project.groups,
    get annotationAccess() {
      return getProjectAnnotationsModel(project);
    },
    navigateToAnnotation: annotation => getProjectAnnotationsModel(project)?.navigateToAnnotation(annotation),
    deleteSession: recordingId => void invokeAsyncUserAction(() => project.uaDeleteSession(recordingId)),
  };
}

/** The properties of the recording that an accessor names, which may be another one at any time. */
export class RecordingPropertiesModel {
  /** Holds for one recording, until that gets another name from anywhere. */
  @observableRef private accessor typedName: { holder: RecordingHolder; before: string; name: string } | undefined;
  private pendingRename: { timeout: RequestTimeoutHandle | undefined; run: () => void } | undefined;

  constructor(
    readonly project: FullProject,
    private readonly getActiveRecordingHolder: () => RecordingHolder | undefined,
    readonly options: RecordingPropertiesOptions,
  ) {}

  get activeRecordingHolder(): RecordingHolder | undefined {
    return this.getActiveRecordingHolder();
  }
  get recordingHolder(): RecordingHolder | undefined {
    return this.activeRecordingHolder;
  }
  get requireActiveRecordingHolder(): RecordingHolder {
    return requireExists(this.activeRecordingHolder, 'There is no active recording');
  }
  get activeRecording(): Recording | undefined {
    return this.activeRecordingHolder?.recording;
  }
  get dataset(): Dataset | undefined {
    return this.activeRecording?.dataset;
  }
  get existingRecordingPath(): string {
    return this.activeRecordingHolder?.lastGoodFullPath ?? '';
  }
  get canDeleteRecording(): boolean {
    return !this.options.anyRecordingIsSampling && !isScheduleSourceRecording(this.activeRecordingHolder?.recordingId);
  }

  // The name

  /** Typed, and not given to the recording yet. */
  private get cachedName(): string | undefined {
    const { typedName, activeRecordingHolder: holder } = this;
    return typedName && typedName.holder === holder && typedName.before === holder.name ? typedName.name : undefined;
  }

  get getRecordingName(): string | undefined {
    return this.cachedName ?? this.activeRecordingHolder?.name;
  }

  /** Typing makes one change of the name, when it has come to rest. One that no file can have changes nothing. */
  setRecordingName(name: string, immediate = false): void {
    const holder = this.activeRecordingHolder;
    this.cancelRename();
    if (!holder) return;
    const typed = name.trim() ? { holder, before: holder.name, name } : undefined;
    this.setTypedName(typed);
    if (name === holder.name || getRecordingNameTrouble(name)) return;
    const run = () => {
      this.cancelRename();
      void invokeAsyncUserAction(() => this.project.uaSetRecordingName(holder, name));
      if (this.typedName?.holder === holder) this.setTypedName(undefined); // the recording shows it
    };
    if (immediate) {
      run();
      return;
    }
    // "Rat " and "Con" get other names. Whoever pauses there may be about to type "Rat 1" and "Control".
    const isFinished = portableFileName(name) === name;
    const timeout = isFinished ? requestTimeout(run, kUndoHistoryCollapsibleActionTimeoutms) : undefined;
    this.pendingRename = { timeout, run };
  }

  /** The user has typed all of it. A name that cannot be used is given up. */
  commitRecordingName(): void {
    if (this.pendingRename) this.pendingRename.run();
    else if (this.nameTrouble) this.setTypedName(undefined);
  }

  /** Why the typed name cannot be used. */
  get nameTrouble(): string | undefined {
    return this.cachedName === undefined ? undefined : getRecordingNameTrouble(this.cachedName);
  }

  private cancelRename(): void {
    clearRequestTimeout(this.pendingRename?.timeout);
    this.pendingRename = undefined;
  }
  private setTypedName(typed: typeof this.typedName): void {
    runInAction(() => {
      this.typedName = typed;
    });
  }

  deleteRecording(): void {
    const { activeRecording } = this;
    if (activeRecording) this.options.deleteSession(activeRecording.id);
  }

  // The panel

  /** A name that was typed a moment ago is not lost. */
  onDidHide(): void {
    this.pendingRename?.run();
  }
  dispose(): void {
    this.onDidHide();
  }
}

/** For the sidebar, which shows the recording that the user has chosen last. */
export function makeRecordingPropertiesModel(openProject: unknown): RecordingPropertiesModel {
  const project = requireFullProject(openProject);
  const getHolder = () => {
    const { persistentStore, idOfActiveProperties } = getUIStore() ?? {};
    const recordingId = persistentStore?.activeProperties.activePropertiesRecordingId;
    if (idOfActiveProperties !== kRecordingPropertiesId || !recordingId) return undefined;
    return recordingsOf(project).getRecordingHolder(recordingId);
  };
  return new RecordingPropertiesModel(project, getHolder, makeDefaultRecordingPropertiesOptions(project));
}
