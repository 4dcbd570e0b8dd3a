/** What the lanes need of the annotations of a recording. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import type { TickPosition, TickPositionRecord } from 'libs/chart-dataset/types';
import type { Selection } from 'libs/varn-selection/selection';

export interface LaneAnnotation {
  readonly id: string;
  readonly tickPos: TickPosition;
  readonly signalSet: SignalSet;
  /** It belongs to a dataset. */
  readonly isValid: boolean;
  readonly canBeMoved: boolean;
  /** A complete copy has the same id. */
  clone(completeCopy?: boolean): LaneAnnotation;
  /** Kept within the data, and not told to the engine. */
  setTickPos(position: TickPosition): void;
  /** Can be undone. */
  uaSetTickPos(position: TickPosition): unknown;
}

export interface AnnotationStore {
  readonly items: ReadonlyMap<string, LaneAnnotation>;
  /** The one whose properties are shown. */
  readonly active: LaneAnnotation | undefined;
  setActive(annotation: LaneAnnotation | undefined): void;
  /** In the order of time. The engine answers it, so nobody is told when the answer changes. */
  getAnnotationsInRange(start: TickPositionRecord, end: TickPositionRecord): readonly LaneAnnotation[];
  /** An annotation at the time selection of the lanes, for its signals. */
  uaCreateFromSelection(lanes: { readonly shownSelection: Selection | undefined }): unknown;
}

export const getAnnotationStore = ({ annotations }: Pick<Dataset, 'annotations'>): AnnotationStore | undefined =>
  annotations.unwrapOrUndefined() as unknown as AnnotationStore | undefined;
