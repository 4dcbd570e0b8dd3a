/*
 * Holds the state behind the properties of the active annotation and passes changes on to it.
 * ViewState looks up the annotation, its dataset and its collection through the access object at
 * each read, so it follows a change of the active one without being told. What it keeps itself is
 * the time last typed, together with the annotation it was typed for: setTime applies it when it
 * lies in the block and then clears it, while timeInputValidity turns it into a message.
 * ViewStateWithPreview adds a small chart, which must be disposed before another is created.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Tag } from 'libs/chart-dataset/tags';
import { makeTickPosition, type TickPosition } from 'libs/chart-dataset/types';
import { localise } from 'libs/localisation/localise';
import { assert } from 'libs/utility/assert';
import { formatDuration } from 'libs/utility/time';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { getAnnotations } from 'libs/varn-annotations/annotations-access';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { lookupRecordingFromDataset } from 'libs/varn-recordings/dataset-recording-migration';
import { Duration } from 'luxon';
import { computedStruct, observableRef, runInAction } from 'mobx';
import { AnnotationDataPreviewModel } from './annotation-data-preview';

/** What was typed is also handed over when the annotation has gone, or its recording. */
export const canStillChange = ({ id, dataset }: Annotation): boolean =>
  getAnnotations(dataset)?.contains(id) === true && lookupRecordingFromDataset(dataset) !== undefined;

export interface AnnotationAccess {
  readonly activeEditAnnotation: Annotation | undefined;
  readonly tagSuggestions: readonly Tag[];
  navigateToAnnotation(annotation: Annotation): void;
}

/**
 * The message can be empty although valid is false: without data there is nothing to tell the
 * user.
 */
interface TimeValidity {
  valid: boolean;
  message: string;
}

/** What the properties of the active annotation show and change. Without one nothing does anything. */
export class ViewState {
  /** Not the annotation's time, or not yet. */
  @observableRef private accessor typedTime: { annotation: Annotation; seconds: number } | undefined;

  constructor(readonly access: AnnotationAccess) {}

  get annotation(): Annotation | undefined {
    return this.access.activeEditAnnotation;
  }
  get dataset(): Dataset | undefined {
    return this.annotation?.dataset;
  }
  get annotations(): StandardAnnotations | undefined {
    return getAnnotations(this.dataset);
  }

  // The annotation may be one that was left for another while the tag was typed.
  onAddTag({ name }: Pick<Tag, 'name'>, annotation = this.annotation): void {
    if (annotation && canStillChange(annotation)) annotation.uaAddTag(name);
  }
  /**
   * The index counts in the annotation's tags, which TagsRow draws in the same order.
   */
  onDeleteTag(index: number, annotation = this.annotation): void {
    annotation?.uaDeleteTag(index);
  }
  onColorChanged(colorIndex: number): void {
    this.annotation?.uaSetColorIndex(colorIndex);
  }
  onDeleteAnnotation(): void {
    const { annotations } = this;
    if (annotations?.active) annotations.uaDelete(annotations.active);
  }

  // Its time

  /** From the start of the annotation's block. */
  get userTypedSecs(): number | undefined {
    // A time typed for an annotation that is no longer the active one is ignored, so it never
    // shows up under another.
    return this.typedTime?.annotation === this.annotation ? this.typedTime?.seconds : undefined;
  }
  /**
   * A time outside the block changes nothing but the message. The annotation may be one that was left for another while its
   * time was typed.
   */
  setTime(seconds: number, annotation = this.annotation): void {
    if (!annotation) return;
    const { blockIndex } = annotation.tickPos;
    // For an annotation that was left, the typed time is cleared at once, so that no message about
    // it appears beside the one now shown. The change itself still goes on below.
    this.setTypedTime(annotation === this.annotation ? { annotation, seconds } : undefined);
    // The time is tried on a copy. If the copy ends up at the same seconds as the annotation,
    // typing made no difference and the annotation is not touched.
    const copy = annotation.clone(true);
    copy.setSeconds(blockIndex, seconds, false);
    const changesNothing = copy.secondsFromStartOfBlock === annotation.secondsFromStartOfBlock;
    // On this return the typed time stays, and that is how timeInputValidity can still explain a
    // time outside the block. Once a time is applied, commit drops it.
    if (changesNothing || !this.checkTime(annotation, seconds).valid) return;
    annotation.uaSetSeconds(blockIndex, seconds);
    this.commit();
  }
  commit(): void {
    this.setTypedTime(undefined);
  }
  private setTypedTime(typed: ViewState['typedTime']): void {
    runInAction(() => {
      this.typedTime = typed;
    });
  }

  /**
   * Seconds are taken in the annotation's present block. checkTime looks at the offset of the
   * result to see whether they fall inside it.
   */
  getTickPosition(seconds: number, annotation = this.annotation): TickPosition {
    if (!annotation) return makeTickPosition();
    return annotation.dataset.blockSecondsToQelPosition(annotation.tickPos.blockIndex, seconds);
  }

  /**
   * checkTime makes a new object at each run. Comparing by structure keeps an equal result from
   * counting as a change and drawing the field again.
   */
  @computedStruct get timeInputValidity(): TimeValidity {
    return this.checkTime(this.annotation, this.userTypedSecs);
  }
  private checkTime(annotation: Annotation | undefined, seconds: number | undefined): TimeValidity {
    const dataset = annotation?.dataset;
    if (!dataset || dataset.blockLengths.length === 0) return { valid: false, message: '' };
    if (!seconds) return { valid: true, message: '' };
    const { blockIndex, offsetInBlock } = this.getTickPosition(seconds, annotation);
    const length = dataset.blockLengths[blockIndex];
    // Both ends count as inside: in a block of 50000 ticks the offsets 0 and 50000 pass, while -1
    // and 50001 do not.
    if (offsetInBlock >= 0 && offsetInBlock <= length) return { valid: true, message: '' };
    // Rounded to three decimals for the message: 12.34567 becomes 12.346. A block start of 0.0004
    // becomes 0 and so gets the shorter message without a lower limit.
    const secondsAt = (tick: number) =>
      Number(dataset.datasetSys.QelPositionToSeconds(blockIndex, tick, SysTimeMode.kFromStartOfBlock).toFixed(3));
    const textOf = (seconds: number) => formatDuration(Duration.fromObject({ seconds }));
    const [start, end] = [secondsAt(0), secondsAt(length)];
    const message =
      start === 0
        ? localise('annotation-properties-vm.start.less.message', 'Start time must be less than ${0}', textOf(end))
        : localise(
            'annotation-properties-vm.start.range.message',
            'Start time must be between ${0} and ${1}',
            textOf(start),
            textOf(end),
          );
    return { valid: false, message };
  }
}

/** With a small chart around the annotation, for a panel that has the room. */
export class ViewStateWithPreview extends ViewState {
  @observableRef accessor preview: AnnotationDataPreviewModel | undefined;

  createPreview(annotation: Annotation | undefined = this.annotation): void {
    assert(!this.preview, 'Calling createPreview() when preview already exists. This will cause a leak.');
    if (!annotation) return;
    const { dataset, signalSet } = annotation;
    const descriptors = new DatasetChannelDescriptors(dataset, signalSet.signals);
    // The descriptors go through onCreate before the preview is created with them, and the preview
    // is published last, so observers don't meet one that is half made.
    descriptors.onCreate();
    const preview = new AnnotationDataPreviewModel(dataset, annotation);
    preview.create(descriptors);
    this.setPreview(preview);
  }
  refreshPreview(): void {
    // Disposing comes first because createPreview asserts that there is no preview.
    this.dispose();
    this.createPreview();
  }
  /**
   * May be called without a preview, or twice: clearing the field leaves the second call nothing
   * to dispose.
   */
  dispose(): void {
    this.preview?.dispose();
    this.setPreview(undefined);
  }
  private setPreview(preview: AnnotationDataPreviewModel | undefined): void {
    runInAction(() => {
      this.preview = preview;
    });
  }
}

export const makeAnnotationPropertiesViewModelWithPreview = (access: AnnotationAccess) => ({
  state: new ViewStateWithPreview(access),
});
