/** What a column of the table, its cells and its summaries know of each other. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { TickPositionRecord } from 'libs/chart-dataset/types';

export { CellStateFlags } from './cell-state-flags';

export interface RangeRegion {
  readonly id: string;
  readonly dataset: Dataset;
  readonly leftTickPos: TickPositionRecord;
  readonly rightTickPos: TickPositionRecord;
  /** Of which it has some data. */
  readonly blocks: { first: number };
  getSignalForSubject(signalName: string, subjectName: string): Signal | undefined;
}

/** Subjects whose rows stand together. */
export interface RangeGroup {
  hasSubject(subjectName: string): boolean;
}

export interface RangeDataAccess {
  /** With a cell in the column, of one recording and subject. */
  getOwnRegions(
    channel: { readonly regionType: string; readonly title: string; readonly unit: string },
    dataset: Dataset,
    subjectName: string,
  ): readonly RangeRegion[];
  cellsAreIncluded(recordingId: string, subjectName: string, signalName: string): boolean;
}

/** What a column computes. */
export interface RangeAccess {
  readonly dataset: Dataset;
  readonly regionType: string;
  /** As shown. */
  readonly channelName: string;
  readonly channel: Signal;
  /** Without a prefix. */
  readonly channelUnit: string;
  readonly calculationDescriptor: {
    readonly className: string;
    readonly category: string;
    readonly decimalPlaces: number;
    readonly unitsPrefix: UnitPrefix;
  };
  readonly dataAccess: RangeDataAccess;
  readonly valid: boolean;
  /** The same for a copy of the dataset. */
  forDataset(dataset: Dataset): RangeAccess;
}

export enum RangeCalcEvents {
  /** A region is about to move, and its cell was blanked. */
  kClearedColumn = 1,
  /** Results are void: draw again, and ask for the visible ones. */
  kQueueVisibleRows = 2,
  kQueuedCalcDone = 4,
  kMarkerChange = 8,
}

export interface RangeCalcObserver<Column> {
  onNotify(event: RangeCalcEvents, column: Column): void;
}

export enum RangeCalcClientStateFlags {
  kDefault = 0,
  kNotifyObservers = 1,
  kCacheResult = 2,
  kCacheAndNotify = 3,
}

export interface CellState {
  displayValue: string;
  isCalculating: boolean;
  valueIsContinuous: boolean;
  isError: boolean;
}

export type ValuesForRegions =
  | {
      success: true;
      /** Without the delta reference. */
      values: readonly number[];
      /** From the delta reference, of those whose cells show that. */
      differences: readonly number[];
      /** There are others, such as texts or some in another unit, with which these have nothing in common. */
      cannotBeSummarised?: true;
    }
  | { success: false; reason: 'invalid' | 'too early' | 'cancelled' };

export const kCyclicMeasurementsCategory = 'Cyclic Measurements';
export const isCyclicMeasurementsRangeCalculation = (calculation: { calculationCategory: string }): boolean =>
  calculation.calculationCategory === kCyclicMeasurementsCategory;

/** In place of the units where the columns of one calculation have several. */
export const kMixedUnitsString = 'Mixed units!';
/** Also that of a column before its first value. */
export const kUnknownUnits = 'undefined';
