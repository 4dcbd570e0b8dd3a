/** The table as a text table that looks like the one on screen, whole or narrowed to what is selected. */
import { stringify } from 'csv-stringify/browser/esm/sync';
import { shownUnits } from 'libs/range-calc/units-text';
import { hasDecimalComma, writeDecimalCommas } from 'libs/utility/decimal-comma';
import type { TableCalculatedColumn } from '../table/calculated-column';
import type { RectangularSelectionDescriptor } from '../table/rectangular-selection';
import { type CellModel, getTableCellValue } from '../table/table-cells';
import type { RegionTypeInfo, TableChannel } from '../table/table-channel';
import type { TableDataAccess } from '../table/table-data-access';
import type { TableGroup } from '../table/table-definitions';
import type { TableChannelDescriptor, TableRegionDescriptor } from '../table/table-descriptors';
import type { TableColumn, TableStructure } from '../table/table-structure';
import { getCellText } from './cell-texts';

/** Rows of cells. */
export type TextTable = readonly (readonly string[])[];

interface ColumnHeader {
  regionName: string;
  channelName: string;
  calcName: string;
  unit: string;
}
export interface RowHeader {
  readonly cells: readonly [string, string];
  readonly type: 'summary' | 'subject';
}

/**
 * Names come from whoever made the project. A spreadsheet takes some for formulas, and these can send the other cells away;
 * "-dP/dt" is none.
 */
const withoutFormula = (text: string): string => (/^([=@]|[+-].*[(|!])/s.test(text) ? `'${text}` : text);

/** A text as a cell, for the spreadsheets that people have here. */
export const toSpreadsheetCell = (text: string): string =>
  hasDecimalComma() ? writeDecimalCommas(withoutFormula(text)) : withoutFormula(text);

/** As these write it themselves. */
const getCsvFormat = () =>
  ({
    delimiter: hasDecimalComma() ? ';' : ',',
    record_delimiter: 'windows',
    cast: { string: toSpreadsheetCell },
  }) as const;
const kNoVisibleChannels = 'No visible channels';

export const getTableCsvAsDisplayed = (structure: TableStructure, dataAccess: TableDataAccess): string =>
  stringify(columnHeadersTo2D(structure, dataAccess).map(copy), getCsvFormat()) +
  rowsToCSVString(structure, dataAccess);

export const rowsToCSVString = (structure: TableStructure, dataAccess: TableDataAccess): string =>
  stringify(getDataRows(structure, dataAccess, getRowHeadersColumn(structure, dataAccess)).map(copy), getCsvFormat());

const copy = (cells: readonly string[]): string[] => [...cells];

export function getTableTo2DAsDisplayed(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  region?: TableRegionDescriptor,
  channel?: TableChannelDescriptor,
): TextTable {
  const rowHeaders = getRowHeadersColumn(structure, dataAccess);
  return [
    ...columnHeadersTo2D(structure, dataAccess, region, channel),
    ...getDataRows(structure, dataAccess, rowHeaders, region, channel),
  ];
}

/** Nothing when the table does not have what is selected. */
function findRegionTypes(
  dataAccess: TableDataAccess,
  region: TableRegionDescriptor | undefined,
  channel: TableChannelDescriptor | undefined,
): readonly RegionTypeInfo[] | undefined {
  const selected = region ?? channel;
  if (!selected) return dataAccess.enabledRegionTypeInfos;
  const found = dataAccess.regionTypeInfos.filter(({ regionType }) => regionType === selected.regionType);
  return found.length > 0 ? found : undefined;
}
const channelsOf = (info: RegionTypeInfo, selected: TableChannelDescriptor | undefined): readonly TableChannel[] =>
  selected ? info.visibleChannelsList.filter(channel => channel.equals(selected)) : info.visibleChannelsList;

// Headers

export function columnHeadersTo2D(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  region?: TableRegionDescriptor,
  channel?: TableChannelDescriptor,
): TextTable {
  const infos = findRegionTypes(dataAccess, region, channel);
  if (!infos) return [[]];
  const headers = infos.flatMap(info => getHeaderStringsForAllCalcsInRegion(structure, info, channel));
  if (!region && !channel) {
    for (const { name, description, unit } of dataAccess.calculatedColumns) {
      headers.push({ regionName: name, channelName: description, calcName: '', unit: shownUnits(unit) });
    }
  }
  return writeHeaderStringGridTo2DTable(headers);
}
function getHeaderStringsForAllCalcsInRegion(
  structure: TableStructure,
  info: RegionTypeInfo,
  selected: TableChannelDescriptor | undefined,
): ColumnHeader[] {
  const regionName = info.regionType;
  const channels = channelsOf(info, selected);
  if (channels.length === 0) return [{ regionName, channelName: kNoVisibleChannels, calcName: '', unit: '' }];
  return channels.flatMap(channel => {
    const { title: channelName, calculations } = channel;
    if (calculations.length === 0) return [{ regionName, channelName, calcName: '', unit: '' }];
    const units = structure.getColumnUnits(regionName, channel);
    return calculations.map(({ displayName }, index) => ({
      regionName,
      channelName,
      calcName: displayName,
      unit: shownUnits(units[index] ?? ''),
    }));
  });
}
const writeHeaderStringGridTo2DTable = (headers: readonly ColumnHeader[]): TextTable =>
  (['regionName', 'channelName', 'calcName', 'unit'] as const).map(field => [
    '',
    '',
    ...headers.map(header => header[field]),
  ]);

export function getRowHeadersColumn(structure: TableStructure, dataAccess: TableDataAccess): RowHeader[] {
  return dataAccess.enabledGroups.flatMap(group => [
    ...dataAccess.summaryOptions.enabledSummaries.map(({ name }, index): RowHeader => {
      return { cells: [index === 0 ? `${group.name}:` : '', name], type: 'summary' };
    }),
    ...getSubjectNamesForGroup(structure, dataAccess, group),
  ]);
}
function getSubjectNamesForGroup(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  group: TableGroup,
): RowHeader[] {
  return getShownSubjects(structure, dataAccess, group).flatMap(({ subject, rowCount }) =>
    Array.from({ length: rowCount }, (): RowHeader => ({ cells: ['', subject.displayName], type: 'subject' })),
  );
}
/** None of a collapsed group. The column makes no difference to the subjects. */
function getShownSubjects(structure: TableStructure, dataAccess: TableDataAccess, group: TableGroup) {
  const [column] = dataAccess.regionTypeInfos as readonly (TableColumn | undefined)[];
  if (!column || !dataAccess.groupDisplayOptions.isGroupExpanded(group.name)) return [];
  return structure.getSubjectBlocksForGroup(group, column).map(({ subject }) => ({
    subject,
    rowCount: structure.getMaxSubjectBlockRows(subject),
  }));
}

// Rows

export function getDataRows(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  rowHeaders: readonly RowHeader[],
  region?: TableRegionDescriptor,
  channel?: TableChannelDescriptor,
): TextTable {
  const infos = findRegionTypes(dataAccess, region, channel);
  if (!infos) return [['']];
  let rows: TextTable = rowHeaders.map(({ cells }) => cells);
  for (const info of infos) {
    const groups = dataAccess.enabledGroups.flatMap(group => [
      ...getGroupChannelsSummaryData(structure, group, info, channel),
      ...getGroupChannelsSubjectsData(structure, dataAccess, group, info, channel),
    ]);
    rows = join(rows, groups, 'groupDataGrid & regionGrid');
  }
  if (region || channel || dataAccess.calculatedColumns.length === 0) return rows;
  return join(rows, getCalculatedColumnsDataRows(structure, dataAccess), 'regionTypeGrid & colCalcsGrid');
}

/** A signal without calculations has one column, which is empty. */
const textsOf = (signals: readonly (readonly CellModel[])[]): string[] =>
  signals.flatMap(cells => (cells.length > 0 ? cells.map(getCellText) : ['']));

/** Side by side. */
function join(left: TextTable, right: TextTable, names: string): TextTable {
  if (left.length !== right.length) throw new Error(`${names} arrays are not the same length`);
  return left.map((cells, row) => [...cells, ...(right[row] ?? [])]);
}

function getGroupChannelsSummaryData(
  structure: TableStructure,
  group: TableGroup,
  info: RegionTypeInfo,
  selected: TableChannelDescriptor | undefined,
): TextTable {
  const channels = channelsOf(info, selected);
  return structure.getSummaryRowsForGroupBlock(group, info.regionType, channels).map(({ groupRowData }) => {
    if (channels.length === 0) return [''];
    return textsOf(structure.getSummaryCellModels(group, info.regionType, channels, groupRowData));
  });
}
function getGroupChannelsSubjectsData(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  group: TableGroup,
  info: RegionTypeInfo,
  selected: TableChannelDescriptor | undefined,
): TextTable {
  const channels = channelsOf(info, selected);
  const filler = Array<string>(
    Math.max(
      1,
      channels.reduce((count, { calculations }) => count + Math.max(1, calculations.length), 0),
    ),
  ).fill('');
  return getShownSubjects(structure, dataAccess, group).flatMap(({ subject, rowCount }) => {
    const rows = structure.getRowsForSubjectBlock(subject, info);
    return Array.from({ length: rowCount }, (_, index) => {
      const region = rows[index]?.region;
      return region ? textsOf(structure.getCellsForRegion(group, subject, region, selected)) : filler;
    });
  });
}

function getCalculatedColumnCells(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  column: TableCalculatedColumn,
): string[] {
  return dataAccess.enabledGroups.flatMap(group => [
    ...structure
      .getSummaryRowsForCalculatedGroupBlock(group, column)
      .map(({ groupRowData }) => getCellText(structure.makeCalculatedSummaryCell(group, groupRowData, column))),
    ...getSubjectNamesForGroup(structure, dataAccess, group).map(() => ''),
  ]);
}
function getCalculatedColumnsDataRows(structure: TableStructure, dataAccess: TableDataAccess): TextTable {
  const columns = dataAccess.calculatedColumns.map(column => getCalculatedColumnCells(structure, dataAccess, column));
  return (columns[0] ?? []).map((_, row) => columns.map(cells => cells[row] ?? ''));
}

// Selections

/** Its name, description and unit stand in quotes. */
export function getCalculatedColumn(
  structure: TableStructure,
  dataAccess: TableDataAccess,
  { id }: Pick<TableCalculatedColumn, 'id'>,
): TextTable {
  const column = dataAccess.calculatedColumns.find(other => other.id === id);
  if (!column) return [[]];
  const headers = [`"${column.name}"`, `"${column.description}"`, '', `"${shownUnits(column.unit)}"`];
  return [...headers, ...getCalculatedColumnCells(structure, dataAccess, column)].map(text => [text]);
}

/**
 * Without the summaries that lie between. A row without values stays, so that columns which are copied one after the other
 * still stand beside each other.
 */
export function getRectangularSelectionTableData({
  allCellsInSelection,
  sparseValueCellsInSelection,
}: RectangularSelectionDescriptor): TextTable {
  return sparseValueCellsInSelection
    .filter(
      (_, row) =>
        !allCellsInSelection[row]?.some(cell => (cell.type === 'empty' ? cell.isOfGroup : cell.type === 'summary')),
    )
    .map(cells => cells.map(cell => getTableCellValue(cell)?.displayValue ?? ''));
}
