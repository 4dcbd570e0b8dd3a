/*
 * Derives the rows of the annotation list from the project's recordings. For each recording a
 * group reads the annotations of its dataset through the shared search; groups left empty are
 * dropped, and the rest are joined into one flat order. The offset functions translate between
 * that order and the rows on screen, where each group has a header as well. The active annotation
 * is not stored here: it comes from the UI store and the recording's own collection, and stepping
 * writes it back there. Until a project is loaded, the lists are empty.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { kAnnotationPropertiesId } from 'libs/varn-state/ui-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { action, computed, observable, observableRef } from 'mobx';
import type { Recordings } from 'services/device-recording/recordings';
import { recordingsOf } from 'services/device-recording/recordings-of';

export type NavigateToAnnotation = (annotation: Annotation) => void;

/** Each recording has an active annotation: that of the one to which the sidebar was set last is meant. */
export function findSidebarRecording(recordings: readonly Recording[]): Recording | undefined {
  // Without a UI store the id is undefined and no recording matches, so callers must cope with
  // undefined.
  const recordingId = getUIStore()?.persistentStore?.activeProperties.activePropertiesRecordingId;
  return recordings.find(({ id }) => id === recordingId);
}

/** Finds annotations by a part of their name, or of a tag's. Capitals do not count. */
export class AnnotationsSearchModel {
  @observable accessor search = '';

  @action setSearch(text: string): void {
    this.search = text;
  }
  /**
   * Searches displayName, the text the list shows, so an annotation without a name can be found
   * too. An empty search returns the very array it was given, not a copy. Spaces are not trimmed.
   */
  filter(annotations: readonly Annotation[]): readonly Annotation[] {
    const wanted = this.search.toLowerCase();
    if (!wanted) return annotations;
    return annotations.filter(
      ({ displayName, tags }) =>
        displayName.toLowerCase().includes(wanted) || tags.some(({ name }) => name.toLowerCase().includes(wanted)),
    );
  }
}

/** The annotations of one recording that the search leaves, in the order in which they came. */
export class RecordingAnnotationsModel {
  constructor(
    readonly recording: Recording,
    readonly search?: AnnotationsSearchModel,
    readonly onNavigateToAnnotation?: NavigateToAnnotation,
    readonly timeDisplayMode = SysTimeMode.kFromStartOfBlock,
  ) {}

  /**
   * Looked up at each call, and undefined when the dataset has no annotations. The copy made below
   * shields the collection's own map from callers.
   */
  get collection(): StandardAnnotations | undefined {
    return getAnnotations(this.recording.dataset);
  }
  @computed get annotations(): readonly Annotation[] {
    const all = [...(this.collection?.items.values() ?? [])];
    return this.search?.filter(all) ?? all;
  }
}

/** Each group has a header row, and a row for each of its annotations. */
export function getRecordingOffsets(groups: readonly { readonly annotations: readonly unknown[] }[]): number[] {
  let next = 0;
  return groups.map(({ annotations }) => {
    const offset = next;
    next += annotations.length + 1;
    return offset;
  });
}

/** What a row shows. A header has no annotation; without groups there is neither. */
export function getAnnotationAndRecordingIndex(
  row: number,
  offsets: readonly number[],
): { recordingIndex: number | undefined; annotationIndex: number | undefined } {
  // With offsets 0 and 4, row 4 is the header of group 1, as 4 - 4 - 1 is -1, and row 6 is its
  // annotation 1. A row past the end is not caught: it gives an annotationIndex beyond the last
  // group's annotations.
  const recordingIndex = offsets.findLastIndex(offset => offset <= row);
  if (recordingIndex < 0) return { recordingIndex: undefined, annotationIndex: undefined };
  const place = row - offsets[recordingIndex] - 1;
  return { recordingIndex, annotationIndex: place < 0 ? undefined : place };
}

/** All annotations of the project, by recording. */
export class AnnotationsListModel {
  readonly search = new AnnotationsSearchModel();
  onNavigateToAnnotation: NavigateToAnnotation | undefined;
  /**
   * Observed by reference: replacing the project recomputes the groups, but its contents are not
   * made observable here.
   */
  @observableRef private accessor project: FullProject | undefined;

  constructor(project?: FullProject) {
    if (project) this.onLoad(project);
  }
  @action onLoad(project: FullProject): void {
    this.project = requireFullProject(project);
  }
  onDidShow(): void {}
  dispose(): void {}

  get timeDisplayMode(): SysTimeMode {
    return this.project?.timeDisplayMode ?? SysTimeMode.kTimeOfDay;
  }
  get recordings(): Recordings | undefined {
    return this.project && recordingsOf(this.project);
  }
  /**
   * Hands over the search object without reading its text, so typing filters inside the groups and
   * does not build them again.
   */
  @computed private get groups(): readonly RecordingAnnotationsModel[] {
    // Looks the callback up when it is called. The field is not observable, so passing its value
    // would leave groups with an old callback if it were set after they were built.
    const navigate: NavigateToAnnotation = annotation => this.onNavigateToAnnotation?.(annotation);
    const recordings = this.recordings?.allRecordings ?? [];
    return recordings.map(
      recording => new RecordingAnnotationsModel(recording, this.search, navigate, this.timeDisplayMode),
    );
  }
  @computed get recordingsAnnotations(): readonly RecordingAnnotationsModel[] {
    return this.groups.filter(({ annotations }) => annotations.length > 0);
  }
  /**
   * Must keep the order of `recordingsAnnotations`: the active index counts in this list, and the
   * view turns it into a row with offsets taken from those groups.
   */
  @computed get orderedAnnotations(): readonly Annotation[] {
    return this.recordingsAnnotations.flatMap(({ annotations }) => annotations);
  }

  /** -1 while the sidebar shows the properties of none that is listed. */
  @computed get activeAnnotationListIndex(): number {
    if (getUIStore()?.idOfActiveProperties !== kAnnotationPropertiesId) return -1;
    // Looks through all groups, including those the search has emptied. An active annotation that
    // the search hides is then missing from the ordered list, and indexOf answers -1.
    const recording = findSidebarRecording(this.groups.map(group => group.recording));
    const active = this.groups.find(group => group.recording === recording)?.collection?.active;
    return active ? this.orderedAnnotations.indexOf(active) : -1;
  }
  gotoNextAnnotation(): void {
    this.step(1);
  }
  gotoPreviousAnnotation(): void {
    this.step(-1);
  }
  /**
   * Does nothing when no listed annotation is active, and stops at both ends: from index 0 a step
   * back reads index -1, which is undefined. It makes the neighbour active but does not call
   * onNavigateToAnnotation.
   */
  private step(by: 1 | -1): void {
    const { activeAnnotationListIndex: index, orderedAnnotations } = this;
    const next = index < 0 ? undefined : orderedAnnotations[index + by];
    // The neighbour may belong to another recording, so the collection is taken from its own
    // dataset and not from the group just left.
    if (next) (next.dataset.annotations.unwrap() as StandardAnnotations).setActive(next);
  }
}
