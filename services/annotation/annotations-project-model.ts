import type { Dataset } from 'libs/chart-dataset/dataset';
import { kAllSignalsText, type SignalSet } from 'libs/chart-dataset/signal-set';
import { getTagsOfType, type Tag } from 'libs/chart-dataset/tags';
import { makeTickPosition, type TickPosition } from 'libs/chart-dataset/types';
import { kDefaultColorSelectorIndex } from 'libs/color/colors';
import type { ModelEvent } from 'libs/event-listeners/event-listeners';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { getSignalSetFromAnnotationDropdownOption } from 'libs/varn-annotations/annotation-signal-options';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import { followNamesInSignalOptions } from 'libs/varn-annotations/follow-signal-options';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { ProjectModel } from 'libs/varn-project/project-model';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { SamplingState } from 'libs/varn-recordings/sampling';
import { action, computed, observable, observableRef } from 'mobx';
import { getChartViewAccess } from 'services/chart/models/chart-view-access';
import { recordingsOf } from 'services/device-recording/recordings-of';
import { kEditAnnotationControlDataKey } from './annotation-interfaces';
import { AnnotationsListModel, findSidebarRecording } from './annotations-list-model';
import { kSignalHasNoData, tellThatNothingWasMarked, whyNowHasNoPlace } from './nothing-marked';

export const kDefaultAnnotationColorIndex = kDefaultColorSelectorIndex;
/** Milliseconds between two annotations that a key adds. */
export const kMinTimeBetweenAnnotations = 250;

export interface NextAnnotation {
  nextAnnotationName: string;
  /** An option of the choice of signals. */
  nextAnnotationSignal: string;
  nextAnnotationColorIndex: number;
}

export interface LastAddedAnnotation {
  lastAddedAnnotationId: string | undefined;
  lastAddedAnnotationName: string | undefined;
  lastAddedAnnotationSignal: string | undefined;
  lastAddedAnnotationColorIndex: number | undefined;
}

export const kLastAddedAnnotationChanged = 'last added annotation changed';

/** What a mark is meant for, when that is not this moment and the recording in the chart. */
export interface Meant {
  /** The date, in milliseconds since 1970. */
  pressedAt?: number | undefined;
  /** The chart showed it when the name was begun. */
  recordingId?: string | undefined;
}

/**
 * Where that moment stands in the data that are being recorded: never in those of an earlier run, so that there is no place before the
 * first samples. Once nothing is recorded it is the end of what was, before all that is only monitored, which leaves nothing.
 */
export function getLivePlace({ dataset, isRecording }: Recording, pressedAt = Date.now()): TickPosition | undefined {
  const { datasetSys } = dataset;
  const place = isRecording ? datasetSys.placeSampledAt(pressedAt) : undefined;
  if (place) return makeTickPosition(place.blockIndex, place.offsetInBlock);
  const filling = datasetSys.samplingBlockIndex;
  const numEnded = filling < 0 ? datasetSys.numberOfBlocksSys : filling;
  const block = isRecording ? filling : numEnded - 1;
  return block < 0 ? undefined : makeTickPosition(block, datasetSys.getBlockLengthTicks(block));
}

/** What the next quick annotation will be, what the last one was, and the list of all annotations of the project. */
@persistableClass('AnnotationsProjectModel')
export class AnnotationsProjectModel
  extends withNotifyEvents<ModelEvent>()(Persistable)
  implements ProjectModel, LastAddedAnnotation
{
  @varnSerializable() @observable accessor nextAnnotationName = '';
  @varnSerializable() @observable accessor signalOption = kAllSignalsText;
  @varnSerializable() @observable accessor nextAnnotationColorIndex = kDefaultAnnotationColorIndex;
  @observable accessor lastAddedAnnotationId: string | undefined;
  @observable accessor lastAddedAnnotationName: string | undefined;
  @observable accessor lastAddedAnnotationSignal: string | undefined;
  @observable accessor lastAddedAnnotationColorIndex: number | undefined;
  @observableRef private accessor lastAddedTo: Dataset | undefined;
  readonly list = new AnnotationsListModel();
  @observableRef private accessor project: FullProject | undefined;
  private lastAnnotationTime: number | undefined;
  private stopFollowingNames: (() => void) | undefined;

  onCreate(project: FullProject): void {
    this.setDependencies(requireFullProject(project));
  }
  onZorbelLoadComplete(project: FullProject): void {
    this.setDependencies(requireFullProject(project));
  }
  @action setDependencies(project: FullProject): void {
    this.project = project;
    this.list.onLoad(project);
    this.list.onNavigateToAnnotation = annotation => this.navigateToAnnotation(annotation);
    this.stopFollowingNames?.();
    this.stopFollowingNames = followNamesInSignalOptions(project, {
      key: 'signals of the next annotation',
      get: () => ({ next: this.signalOption }),
      set: (_, option) => this.setNextAnnotationSignal(option),
    });
  }
  dispose(): void {
    this.stopFollowingNames?.();
  }

  /** A step that the user can go back from. */
  navigateToAnnotation(annotation: Annotation): void {
    void getChartViewAccess(this.project)?.uaNavigateToAnnotation(annotation);
  }

  // What the chart shows

  private get shownRecording(): Recording | undefined {
    return getShownRecording(this.project);
  }
  get dataset(): Dataset | undefined {
    return this.shownRecording?.dataset;
  }
  get recording(): Recording | undefined {
    const { dataset, project } = this;
    return dataset && project && recordingsOf(project).get(dataset.id);
  }
  /** The one that the list marks. */
  @computed get activeEditAnnotation(): Annotation | undefined {
    const recordings = this.project ? recordingsOf(this.project).allRecordings : [];
    return getAnnotations(findSidebarRecording(recordings)?.dataset ?? this.dataset)?.active;
  }
  @computed get tagSuggestions(): readonly Tag[] {
    return getTagsOfType(this.project ? recordingsOf(this.project).getAllTags(true) : [], 'GENERAL');
  }

  // The next annotation

  get nextAnnotationSignal(): string | undefined {
    return this.signalOption || undefined;
  }
  @action setNextAnnotationName(name: string): void {
    this.nextAnnotationName = name;
  }
  @action setNextAnnotationSignal(option: string): void {
    this.signalOption = option;
  }
  @action setNextAnnotationColorIndex(colorIndex: number): void {
    this.nextAnnotationColorIndex = colorIndex;
  }
  @action updateNextAnnotation(next: NextAnnotation): void {
    this.nextAnnotationName = next.nextAnnotationName;
    this.signalOption = next.nextAnnotationSignal;
    this.nextAnnotationColorIndex = next.nextAnnotationColorIndex;
  }
  createSignalSet(signalName: string): SignalSet | undefined {
    return this.dataset && getSignalSetFromAnnotationDropdownOption(this.dataset, signalName);
  }

  canAddNextAnnotation(): boolean {
    return this.canAdd;
  }
  /** Also while the chosen signal has no data: then another one must be chosen. */
  canChooseSignal(): boolean {
    return this.isRecordingData;
  }
  /** Of the block that fills, as soon as it has data: the rest of what arrives changes nothing here. */
  @computed private get liveBlock(): number | undefined {
    const { blockLengths = [] } = this.dataset ?? {};
    return blockLengths.at(-1) ? blockLengths.length - 1 : undefined;
  }
  /** Marks in what is only monitored would go with it. */
  @computed private get isRecordingData(): boolean {
    const { liveBlock, recording } = this;
    const isRunning = recording?.sessionRecording.samplingState === SamplingState.kRunning;
    return liveBlock !== undefined && isRunning && recording.isRecording;
  }
  /** Watched by the menus, which must not be built again with all that arrives. */
  @computed private get canAdd(): boolean {
    const { dataset, liveBlock } = this;
    if (!dataset || liveBlock === undefined || !this.isRecordingData) return false;
    const { signals } = getSignalSetFromAnnotationDropdownOption(dataset, this.signalOption);
    return signals.some(signal => !signal.isCalculated && signal.hasDataInRange(liveBlock, liveBlock));
  }

  /** And not the one in the chart. What happens now can be marked when the chart shows it. */
  get isAnotherRecorded(): boolean {
    const { project, recording } = this;
    return !!project && !recording?.isRecording && recordingsOf(project).otherThatRecords(recording) !== undefined;
  }

  /** Why what happens now cannot be marked, while anything is sampled. */
  get refusal(): string | undefined {
    if (this.canAdd) return undefined;
    return this.isRecordingData ? kSignalHasNoData : whyNowHasNoPlace(this.recording, this.isAnotherRecorded);
  }

  /** In what is being recorded. Answers its id. */
  addNextAnnotation({ pressedAt, recordingId }: Meant = {}): string | undefined {
    const { signalOption, nextAnnotationName: name, nextAnnotationColorIndex: colorIndex } = this;
    const recording = recordingId === undefined ? this.recording : this.find(recordingId);
    const annotations = getAnnotations(recording?.dataset);
    const place = recording && getLivePlace(recording, pressedAt);
    const refusal = place ? undefined : whyNowHasNoPlace(recording, false);
    if (refusal !== undefined) tellThatNothingWasMarked(refusal);
    if (!annotations || !place) return undefined;
    const signalSet = getSignalSetFromAnnotationDropdownOption(recording.dataset, signalOption);
    annotations.uaCreateAtEnd(place, signalSet, name, colorIndex);
    const id = annotations.mostRecentlyAddedAnnotation?.id;
    if (id !== undefined) {
      const added = {
        lastAddedAnnotationId: id,
        lastAddedAnnotationName: name,
        lastAddedAnnotationSignal: signalOption,
        lastAddedAnnotationColorIndex: colorIndex,
      };
      this.setLastAdded(added, recording.dataset);
    }
    void this.emit({ type: kLastAddedAnnotationChanged });
    return id;
  }

  /** For a key that may be struck twice. */
  addNextTimeLimitedAnnotation(meant: Meant = {}): void {
    const { pressedAt = Date.now() } = meant;
    const moment = performance.now() - (Date.now() - pressedAt);
    const { lastAnnotationTime: last } = this;
    if (last !== undefined && last + kMinTimeBetweenAnnotations >= moment) return;
    this.addNextAnnotation({ ...meant, pressedAt });
    this.lastAnnotationTime = moment;
  }

  /** Also when it was renamed since. */
  private find(recordingId: string): Recording | undefined {
    const recordings = this.project && recordingsOf(this.project);
    return recordings?.get(recordings.getLatestRecordingId(recordingId));
  }

  // The last one

  @action setLastAdded(added: Partial<LastAddedAnnotation>, dataset = this.dataset): void {
    Object.assign(this, added);
    this.lastAddedTo = dataset;
  }
  /** Annotations of several recordings have the same ids. */
  get lastAddedRecordingId(): string | undefined {
    return this.lastAddedTo?.id;
  }
  setLastAddedAnnotationId(lastAddedAnnotationId: string): void {
    this.setLastAdded({ lastAddedAnnotationId });
  }
  setLastAddedAnnotationName(lastAddedAnnotationName: string): void {
    this.setLastAdded({ lastAddedAnnotationName });
  }
  setLastAddedAnnotationSignal(lastAddedAnnotationSignal: string): void {
    this.setLastAdded({ lastAddedAnnotationSignal });
  }
  setLastAddedAnnotationColorIndex(lastAddedAnnotationColorIndex: number): void {
    this.setLastAdded({ lastAddedAnnotationColorIndex });
  }

  getLastAddedAnnotationPayload(): { dataKey: string; data: LastAddedAnnotation } {
    const { lastAddedAnnotationId, lastAddedAnnotationName } = this;
    const { lastAddedAnnotationColorIndex, lastAddedAnnotationSignal } = this;
    return {
      dataKey: kEditAnnotationControlDataKey,
      data: {
        lastAddedAnnotationId,
        lastAddedAnnotationName,
        lastAddedAnnotationColorIndex,
        lastAddedAnnotationSignal,
      },
    };
  }
  resetNextAnnotationInfo(): { dataKey: string; data: LastAddedAnnotation } {
    this.updateNextAnnotation({
      nextAnnotationName: '',
      nextAnnotationColorIndex: kDefaultAnnotationColorIndex,
      nextAnnotationSignal: kAllSignalsText,
    });
    this.setLastAdded({
      lastAddedAnnotationColorIndex: 0,
      lastAddedAnnotationName: '',
      lastAddedAnnotationSignal: kAllSignalsText,
      lastAddedAnnotationId: '',
    });
    return this.getLastAddedAnnotationPayload();
  }
}
