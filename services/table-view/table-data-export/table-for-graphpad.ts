/** The table as the GraphPad statistics package reads it: a column for each group and calculation, a row for each region. */
import { stringify } from 'csv-stringify/browser/esm/sync';
import { shownUnits } from 'libs/range-calc/units-text';
import type { RangeCalcDescriptor } from '../table/range-calc-descriptor';
import type { RegionTypeInfo, TableChannel } from '../table/table-channel';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableDatasetSubject } from '../table/table-dataset-subject';
import type { TableGroup } from '../table/table-definitions';
import type { TableStructure } from '../table/table-structure';
import type { TextTable } from './table-as-displayed';

interface GraphPadColumn {
  readonly group: TableGroup;
  readonly info: RegionTypeInfo;
  readonly channel: TableChannel;
  readonly descriptor: RangeCalcDescriptor;
  readonly unit: string;
}

export function getTableCsvForGraphPad(structure: TableStructure, dataAccess: TableDataAccess): string {
  const columns = getColumns(structure, dataAccess);
  const rows = [getTableHeadersForGraphPad(columns), ...getDataRowsForGraphPad(structure, dataAccess, columns)];
  return stringify(rows.map(cells => [...cells]));
}

function getColumns(structure: TableStructure, dataAccess: TableDataAccess): GraphPadColumn[] {
  return dataAccess.enabledGroups.flatMap(group =>
    dataAccess.enabledRegionTypeInfos.flatMap(info =>
      info.visibleChannelsList.flatMap(channel => {
        const units = structure.getColumnUnits(info.regionType, channel);
        return channel.calculations.map((descriptor, index) => ({
          group,
          info,
          channel,
          descriptor,
          unit: shownUnits(units[index] ?? ''),
        }));
      }),
    ),
  );
}

const getTableHeadersForGraphPad = (columns: readonly GraphPadColumn[]): string[] => [
  '',
  ...columns.map(({ group, info, channel, descriptor, unit }) =>
    [group.name, info.regionType, channel.title, descriptor.displayName, unit].join(' '),
  ),
];

/** Each once, however many groups it is in: in the order of its first group. */
function getVisibleSubjectsFromTable(structure: TableStructure, dataAccess: TableDataAccess): TableDatasetSubject[] {
  const subjects = new Map<string, TableDatasetSubject>();
  for (const group of dataAccess.enabledGroups) {
    for (const subject of dataAccess.getSubjectsInGroup(group)) {
      const key = JSON.stringify([subject.recordingId, subject.name]);
      if (!subjects.has(key)) subjects.set(key, subject);
    }
  }
  return [...subjects.values()].filter(subject =>
    dataAccess.enabledRegionTypeInfos.some(info => structure.getRowsForSubjectBlock(subject, info).length > 0),
  );
}

function getDataRowsForGraphPad(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  columns: readonly GraphPadColumn[],
): TextTable {
  return getVisibleSubjectsFromTable(structure, dataAccess).flatMap(subject =>
    dataAccess.getRegionsForSubject(subject).map(region => {
      const { dataset, type } = region;
      const texts = columns.map(({ group, info, channel, descriptor }) => {
        if (!group.hasSubject(subject.name) || type !== info.regionType) return '';
        if (!dataAccess.cellsAreIncluded(dataset.id, subject.name, channel.title)) return '';
        return descriptor.getCalcForDataset(dataset, subject.name)?.getCellState(region).displayValue ?? '';
      });
      return [subject.displayName, ...texts];
    }),
  );
}
