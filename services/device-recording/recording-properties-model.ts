import type { Dataset } from 'libs/chart-dataset/dataset';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import type { Tag } from 'libs/chart-dataset/tags';
import { portableFileName } from 'libs/file-utility/file-naming';
import { invokeAsyncUserAction } from 'libs/undohistory/index';
import { kUndoHistoryCollapsibleActionTimeoutms } from 'libs/undohistory/undo-history-access';
import { requireExists } from 'libs/utility/assert';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import type { Annotation } from 'libs/varn-annotations/annotation';
import type { Groups } from 'libs/varn-groups/groups';
import { isScheduleSourceRecording } from 'libs/varn-project/actions/recording-blocks';
import type { ComingRecording } from 'libs/varn-project/coming-recording';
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

/** One that the user has asked for is the same from then on, also when it is there. */
type Owner = RecordingHolder | ComingRecording;

/**
 * The properties of the recording that an accessor names, which may be another one at any time. From the moment at which the
 * user asks for a new recording they are that one's, and can be changed at once.
 */
export class RecordingPropertiesModel {
  /** Holds for one recording, until that gets another name from anywhere, be it the first one. */
  @observableRef private accessor typedName: { owner: Owner; before: string | undefined; name: string } | undefined;
  /** The last one that was given, until the recording has it. */
  @observableRef private accessor subjectUnderWay: { owner: Owner; subject: SubjectDescriptor } | undefined;
  private pendingRename: { owner: Owner; timeout: RequestTimeoutHandle | undefined; run: () => void } | undefined;

  constructor(
    readonly project: FullProject,
    private readonly getActiveRecordingHolder: () => RecordingHolder | undefined,
    readonly options: RecordingPropertiesOptions,
  ) {}

  private get coming(): ComingRecording | undefined {
    const { newestRecording: newest } = this.project;
    const isShown = newest?.holder ? newest.holder === this.getActiveRecordingHolder() : newest?.isOnItsWay;
    return isShown ? newest : undefined;
  }
  get isOnItsWay(): boolean {
    return this.coming?.isOnItsWay ?? false;
  }
  /** Whose the fields are. */
  get owner(): Owner | undefined {
    return this.coming ?? this.activeRecordingHolder;
  }
  /** For steps on the recording that is shown now, whichever is shown by then. They wait until it is there. */
  get onceThere(): (step: (holder: RecordingHolder) => unknown) => void {
    const { coming, activeRecordingHolder: holder } = this;
    return step => (coming ? coming.onceThere(made => step(made as RecordingHolder)) : holder && step(holder));
  }

  /** Nothing while it is still to be made. */
  get activeRecordingHolder(): RecordingHolder | undefined {
    return this.coming ? (this.coming.holder as RecordingHolder | undefined) : this.getActiveRecordingHolder();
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
  /** To be shown: that of a recording that is still to be made is the one whose settings it gets. Changes go by `onceThere`. */
  get dataset(): Dataset | undefined {
    const { activeRecordingHolder, coming } = this;
    const recording = activeRecordingHolder
      ? activeRecordingHolder.recording
      : (coming?.source as Recording | undefined);
    return recording?.dataset;
  }
  get existingRecordingPath(): string {
    const { activeRecordingHolder, coming } = this;
    return (activeRecordingHolder ? activeRecordingHolder.lastGoodFullPath : coming?.path) ?? '';
  }
  get canDeleteRecording(): boolean {
    return !this.options.anyRecordingIsSampling && !isScheduleSourceRecording(this.activeRecordingHolder?.recordingId);
  }

  // The name

  private get ownName(): string | undefined {
    return (this.activeRecordingHolder ?? this.coming)?.name;
  }
  /** Typed, and not given to the recording yet. */
  private get cachedName(): string | undefined {
    const { owner, before, name } = this.typedName ?? {};
    return owner && owner === this.owner && (before ?? this.ownName) === this.ownName ? name : undefined;
  }

  get getRecordingName(): string | undefined {
    return this.cachedName ?? this.ownName;
  }

  /** Typing makes one change of the name, when it has come to rest. One that no file can have changes nothing. */
  setRecordingName(name: string, immediate = false): void {
    const { owner, ownName, onceThere } = this;
    if (this.pendingRename?.owner === owner) this.cancelRename();
    else this.pendingRename?.run();
    if (!owner) return;
    const typed = name.trim() ? { owner, before: this.isOnItsWay ? undefined : ownName, name } : undefined;
    this.setTypedName(typed);
    if (name === ownName || getRecordingNameTrouble(name)) return;
    const run = () => {
      this.cancelRename();
      onceThere(holder => {
        void invokeAsyncUserAction(() => this.project.uaSetRecordingName(holder, name));
        // The recording shows it. The user may have typed on meanwhile.
        if (this.typedName?.owner === owner && this.typedName.name === name) this.setTypedName(undefined);
      });
    };
    if (immediate) {
      run();
      return;
    }
    // "Rat " and "Con" get other names. Whoever pauses there may be about to type "Rat 1" and "Control".
    const isFinished = portableFileName(name) === name;
    const timeout = isFinished ? requestTimeout(run, kUndoHistoryCollapsibleActionTimeoutms) : undefined;
    this.pendingRename = { owner, timeout, run };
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

  // The subject of all signals

  get subject(): SubjectDescriptor {
    const { subjectUnderWay: given, owner, dataset } = this;
    if (given && given.owner === owner) return given.subject;
    return dataset?.subjects.allChannelsSubject ?? new SubjectDescriptor();
  }
  /** To be asked for when the user begins to type: the name is meant for the recording that he sees then. */
  get setSubject(): (name: string) => void {
    const { owner, onceThere, options } = this;
    const setUnderWay = (given: typeof this.subjectUnderWay) =>
      runInAction(() => {
        this.subjectUnderWay = given;
      });
    return typed => {
      // Earlier projects have names with blanks around them: who chooses one means that subject.
      const name = options.subjectTagSuggestions.includes(typed) ? typed : typed.trim();
      const given = owner && { owner, subject: new SubjectDescriptor(name) };
      setUnderWay(given);
      onceThere(async ({ recording }) => {
        await invokeAsyncUserAction(() => recording?.dataset.subjects.uaSetAllChannelsSubject(name));
        if (this.subjectUnderWay === given) setUnderWay(undefined);
      });
    };
  }

  deleteRecording(): void {
    this.onceThere(({ recording }) => recording && this.options.deleteSession(recording.id));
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
