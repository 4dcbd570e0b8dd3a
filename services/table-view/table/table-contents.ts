import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RangeDataAccess } from 'libs/range-calc/range-calc-interfaces';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { TableCalcDescriptors } from './table-calc-descriptors';
import type { RegionTypeInfo } from './table-channel';
import type { TableGroup } from './table-definitions';
import type { TableChannelDescriptor } from './table-descriptors';
import type { RegionsOfCells, TableRecording } from './table-recording';
import type { TableSummaryOptions } from './table-summary-options';

/** What the parts that work out columns and summaries ask of the table. */
export interface TableContents extends RangeDataAccess {
  /** In their order. */
  readonly tableRecordings: ReadonlyMap<Dataset, TableRecording>;
  readonly regionTypeInfos: readonly RegionTypeInfo[];
  readonly calcDescriptors: TableCalcDescriptors;
  readonly summaryOptions: TableSummaryOptions;
  readonly regionTypeOptions: { isChannelHidden(regionType: string, title: string): boolean };
  readonly nonEmptyGroups: readonly TableGroup[];
  readonly enabledGroups: readonly TableGroup[];
  getRegionsOfCells(channel: TableChannelDescriptor): readonly RegionsOfCells[];
  getOwnRegions(...args: Parameters<RangeDataAccess['getOwnRegions']>): readonly ReadonlyRegion[];
}
