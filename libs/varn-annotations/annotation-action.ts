/*
 * Binds an undoable action to one annotation by its id as text. The annotation is looked up in the
 * recording's dataset at each use, so the action holds no annotation object of its own. The place
 * found this way also tells whether the action concerns data that is only monitored.
 */
import type { RecordingOfDataset } from 'libs/chart-dataset/dataset-types';
import { kBehindAllData } from 'libs/chart-dataset/deleted-range';
import type { TickPositionRecord } from 'libs/chart-dataset/types';
import { ActionType, RecordingUserActionV2 } from 'libs/undohistory/index';
import { tickPosInMonitoringBlock } from 'libs/varn-channels/recorded-data';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import type { Annotation } from './annotation';
import { getAnnotations } from './annotations-access';
import type { StandardAnnotations } from './standard-annotations';

/** What the actions on one annotation of a recording have in common. */
export abstract class AnnotationAction<Inputs extends object> extends RecordingUserActionV2<
  RecordingOfDataset,
  Inputs
> {
  annotationId = '';

  getActionType(): ActionType {
    return ActionType.Annotation;
  }

  /** Where the annotation stands, or will when it is made. */
  protected get place(): TickPositionRecord {
    return this.annotation.tickPos;
  }
  override get isOnMonitoredData(): boolean {
    return tickPosInMonitoringBlock(this.place, this.dataset);
  }

  override get changedPlace(): TickPositionRecord {
    // After a deletion the id finds nothing, and this must still give an answer: a place behind
    // all data stands in for the lost one.
    return this.annotationIfAny?.tickPos ?? kBehindAllData;
  }

  protected get dataset() {
    return this.getRecording().dataset;
  }
  protected get annotations(): StandardAnnotations {
    // The cast is needed because the dataset declares its annotations under a type of its own,
    // without what this library adds.
    return this.dataset.annotations.unwrap('The recording has no annotations') as StandardAnnotations;
  }
  protected get annotation(): Annotation {
    return this.annotations.get(this.annotationId);
  }
  protected get annotationIfAny(): Annotation | undefined {
    const annotations = getAnnotations(this.dataset);
    // Undefined both when the dataset has no annotations and when the id is not among them.
    return annotations?.getNoThrow(this.annotationId);
  }
}

/** The user is told of a failure, and the action counts as done. */
export function handleAnnotationError(work: () => void): void {
  handleError(work, { type: 'notify and log', id: kProjectErrorNotificationId });
}
