/** The table as a list of its values, each with everything that tells where it belongs. */
import { stringify } from 'csv-stringify/browser/esm/sync';
import { unitOfDifference } from 'engine/functions/units';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { CellStateFlags } from 'libs/range-calc/cell-state-flags';
import { kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import type { ValueCell } from '../table/table-cells';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableDatasetSubject } from '../table/table-dataset-subject';
import type { TableGroup } from '../table/table-definitions';
import type { TableStructure } from '../table/table-structure';

const kMultipleUnits = 'Multiple Units';

interface TableValue {
  group: string;
  subject: string;
  recording: string;
  regionType: string;
  regionStartBlock: number;
  regionStartTime_s: string;
  regionEndBlock: number;
  regionEndTime_s: string;
  signal: string;
  /** Without a prefix, as the value. It says when that is a difference from the delta reference. */
  unit: string;
  calculation: string;
  /** NaN where the region has no single value. */
  value: number | string;
}

const kFields = [
  'group',
  'subject',
  'recording',
  'regionType',
  'regionStartBlock',
  'regionStartTime_s',
  'regionEndBlock',
  'regionEndTime_s',
  'signal',
  'unit',
  'calculation',
  'value',
] as const satisfies readonly (keyof TableValue)[];

/** Line by line, since there may be a great many. */
export function* streamTableToFlattenedCsv(structure: TableStructure, dataAccess: TableDataAccess): Generator<string> {
  yield stringify([[...kFields]]);
  for (const value of getValues(structure, dataAccess)) yield stringify([kFields.map(field => String(value[field]))]);
}

function* getValues(structure: TableStructure, dataAccess: TableDataAccess): Generator<TableValue> {
  for (const info of dataAccess.enabledRegionTypeInfos) {
    for (const group of dataAccess.enabledGroups) {
      for (const { subject } of structure.getSubjectBlocksForGroup(group, info)) {
        for (const { region } of structure.getRowsForSubjectBlock(subject, info)) {
          for (const cell of structure.getCellsForRegion(group, subject, region).flat()) {
            if (cell === 'empty' || cell.type !== 'value') continue;
            const value = describeValue(group, subject, region, cell);
            if (value) yield value;
          }
        }
      }
    }
  }
}

function describeValue(
  group: TableGroup,
  subject: TableDatasetSubject,
  region: ReadonlyRegion,
  cell: ValueCell,
): TableValue | undefined {
  const calculation = cell.getRangeCalc();
  if (!calculation || calculation.isError) return undefined;
  const { value, flags, unit = calculation.getUnprefixedUnitsName() } = calculation.getCalcResult(region);
  if (flags & CellStateFlags.kIsError || value === undefined || value === null) return undefined;
  const hasNoSingleValue = value === kMultipleUnits || (flags & CellStateFlags.kValueDiscontinuous) !== 0;
  return {
    group: group.name,
    subject: new SubjectDescriptor(subject.name).displayName,
    recording: region.dataset.id,
    regionType: region.type,
    regionStartBlock: region.leftTickPos.blockIndex,
    regionStartTime_s: region.leftSecondsFromStartOfBlockStr,
    regionEndBlock: region.rightTickPos.blockIndex,
    regionEndTime_s: region.rightSecondsFromStartOfBlockStr,
    signal: cell.id.channel,
    unit: flags & CellStateFlags.kIsDelta ? unitOfDifference(unit) : unit === kUnknownUnits ? '' : unit,
    calculation: calculation.calculationClassName,
    value: hasNoSingleValue ? Number.NaN : value,
  };
}
