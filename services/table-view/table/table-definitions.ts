/** What the parts of the table know of each other: its recordings and groups, the identities of cells, and what computes them. */
import type { UnitPrefix } from 'engine/protocol/enums';
import type { Signal } from 'libs/chart-dataset/signal';
import type { CellState, ValuesForRegions } from 'libs/range-calc/range-calc-interfaces';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { z } from 'zod';
import type { TableDatasetSubject } from './table-dataset-subject';

/** The category of the calculations that find cycles in a signal, which have settings. */
export const kCyclicMeasurementsClass = 'Cyclic Measurements';
/** The category of the calculations that only read what is written on a region. */
export const kRegionMetadataCategory = 'Region Metadata';

/** What a signal shows at first. */
export const kDefaultCalcTemplate = { className: 'Mean', decimalPlaces: 3 } as const;

export const EnabledGroupDescriptorSchema = z.object({ groupName: z.string(), enabled: z.boolean() });
export const EnabledGroupsSchema = z.array(EnabledGroupDescriptorSchema);
export type EnabledGroupDescriptor = z.infer<typeof EnabledGroupDescriptorSchema>;

export interface TableGroup {
  readonly id: string;
  readonly name: string;
  hasSubject(subjectName: string): boolean;
}

/** One value of one region. */
export interface StandardCellId {
  readonly type: 'standard';
  readonly regionId: string;
  readonly regionType: string;
  /** Its title. */
  readonly channel: string;
  readonly subject: TableDatasetSubject;
  readonly unit: string;
  readonly calcClassName: string;
  /** Among the calculations of the signal. */
  readonly index: number;
  readonly groupId: string;
}

/** One summary over a group in a column that the user defined. */
export interface CalculatedCellId {
  readonly type: 'calculated';
  readonly groupName: string;
  readonly columnId: string;
  readonly summaryCalcName: string;
}

/** One summary over a group in any other column. */
export interface SummaryCellId {
  readonly type: 'summary';
  readonly groupName: string;
  readonly regionType: string;
  readonly channel: string;
  readonly unit: string;
  /** The class of the calculation that is summarised. */
  readonly calc: string;
  readonly summaryCalcName: string;
}

/** What stands behind the cells of a column. */
interface RangeCalculationBase {
  readonly isCalculating: boolean;
  readonly calculationCategory: string;
  getUnits(): string;
  getUnprefixedUnitsName(): string;
  getUnitPrefixForColumn(): UnitPrefix;
  dispose(): void;
}

/** Knows one value for each region of a recording and subject. */
export interface ColumnRangeCalculation extends RangeCalculationBase {
  readonly rangeAccess: { readonly channel: Signal; readonly calculationDescriptor: object };
  readonly calculationClassName: string;
  /** Absent where no value has a say in them. */
  readonly unitsForColumn: { readonly unprefixedUnitsName: string; readonly unitPrefix: UnitPrefix } | undefined;
  /** Of `unitsForColumn`, as far as values are known. */
  readonly unitPrefix: UnitPrefix;
  readonly isError?: boolean;
  /** The table hears when a value becomes void. */
  readonly tellsOfChanges: boolean;
  getCellState(region: ReadonlyRegion): CellState;
  getCalcResult(region: ReadonlyRegion): {
    readonly value: number | string;
    readonly flags: number;
    /** Without a prefix. Absent when it is that of all values. */
    readonly unit?: string;
  };
  getValuesForRegions(
    regions: readonly ReadonlyRegion[],
    group: TableGroup,
    summary: object,
  ): Promise<ValuesForRegions>;
  setSubjectId(subjectName: string): void;
}

/** Knows one value for a group. */
export interface GroupRangeCalculation extends RangeCalculationBase {
  readonly value: number | string | undefined;
  readonly displayValue: string | undefined;
  readonly isError: boolean;
  readonly valueIsContinuous: boolean;
}

/** A summary, as calculated columns use it. */
export interface ColumnSummary extends GroupRangeCalculation {
  /** That of the data, whatever the delta reference makes the table show. */
  readonly plainValue: number | string | undefined;
}

export type RangeCalculation = ColumnRangeCalculation | GroupRangeCalculation;
