import { UnitPrefix } from 'engine/protocol/enums';
import { kMixedUnitsString, kUnknownUnits } from 'libs/range-calc/range-calc-interfaces';
import { mostFrequentPrefix, unprefixedToPrefixedUnitsName } from 'libs/range-calc/units-text';
import { requireExists } from 'libs/utility/assert';
import { kNoGroup } from 'libs/varn-groups/groups';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { _isComputingDerivation } from 'mobx';
import type { TableCalculatedColumn } from './calculated-column';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import { type CellModel, type CellRow, type RegionPreview, SummaryCell, ValueCell } from './table-cells';
import type { ChannelColumns, RegionTypeInfo, TableChannel } from './table-channel';
import type { TableDataAccess } from './table-data-access';
import type { TableDatasetSubject } from './table-dataset-subject';
import type { ColumnRangeCalculation, TableGroup } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';
import {
  getChannelWidth,
  getGroupBlockHeight,
  getSubjectBlockHeight,
  kChannelsListHeight,
  kTableColumnPad,
} from './table-layout';
import { hasSignalOf, type RegionSignalState } from './table-recording';
import type { TableSelection } from './table-selection';
import type { TableSummaryDataRowImpl } from './table-summary-data';

export type TableColumn = RegionTypeInfo | TableCalculatedColumn;

interface Block {
  readonly structure: TableStructure;
  readonly dataAccess: TableDataAccess;
}
export interface RegionTypeColumn extends Block {
  readonly regionTypeInfo: RegionTypeInfo;
  readonly index: number;
}
export interface GroupBlock extends Block {
  readonly group: TableGroup;
  readonly column: TableColumn;
  readonly selection: TableSelection | undefined;
}
export interface SummaryRow extends Block {
  readonly group: TableGroup;
  readonly regionType: string;
  readonly channelsList: readonly TableChannel[];
  readonly groupRowData: TableSummaryDataRowImpl;
}
export interface CalculatedSummaryRow extends Block {
  readonly group: TableGroup;
  readonly column: TableCalculatedColumn;
  readonly groupRowData: TableSummaryDataRowImpl;
}
export interface SubjectBlock extends Block {
  readonly column: TableColumn;
  readonly subject: TableDatasetSubject;
}
/** What stands beside the rows of a group: its name with those of its summaries, then its subjects, unless it is collapsed. */
export interface GroupNames {
  readonly group: TableGroup;
  readonly isExpanded: boolean;
  readonly summaries: readonly string[];
  readonly subjects: readonly { readonly subject: TableDatasetSubject; readonly rowCount: number }[];
}
export interface RegionRow extends Block {
  readonly subject: TableDatasetSubject;
  readonly region: ReadonlyRegion;
}

/**
 * Where everything stands in the table. Side by side: a block for each region type, in it a band for each signal with a column
 * for each of its calculations, then the calculated columns. From top to bottom, in all of them alike: for each group its
 * summaries, then for each subject as many rows as it has regions of one type at most.
 */
export class TableStructure {
  constructor(
    readonly dataAccess: TableDataAccess,
    readonly channelProperties?: RegionPreview,
  ) {}

  // Widths

  private widthOf({ regionType, title, unit }: TableChannelDescriptor): number {
    const { length } = this.dataAccess.calcDescriptors.getArray(regionType, title, unit);
    return getChannelWidth(countColumns(length)) + kTableColumnPad;
  }
  getColumnWidth(channel: TableChannelDescriptor): number {
    return this.widthOf(channel);
  }
  getColumnLeft({ visibleChannelsList }: RegionTypeInfo, channel: TableChannelDescriptor): number {
    let left = 0;
    for (const other of visibleChannelsList) {
      if (other.equals(channel)) break;
      left += this.widthOf(other);
    }
    return left;
  }
  getRegionTypeColumnWidthPixels(regionType: string): number {
    const info = this.dataAccess.enabledRegionTypeInfos.find(other => other.regionType === regionType);
    if (!info) throw new Error();
    const { visibleChannelsList: channels } = info;
    if (channels.length === 0) return getChannelWidth(1);
    return channels.reduce((width, channel) => width + this.widthOf(channel), 0) - kTableColumnPad;
  }
  getRegionTypeNumColumns(regionType: string): number {
    const info = this.dataAccess.enabledRegionTypeInfos.find(other => other.regionType === regionType);
    if (!info) return 0;
    const { visibleChannelsList: channels } = info;
    return channels.length === 0
      ? 1
      : channels.reduce((count, { calculations }) => count + countColumns(calculations.length), 0);
  }
  getCalculatedColumnWidthPixels(): number {
    return getChannelWidth(1);
  }

  // Heights

  getMaxSubjectBlockRows(subject: TableDatasetSubject): number {
    return this.dataAccess.getMaximumRegionsOfSameTypeInSubject(subject);
  }
  getSubjectBlockHeightPixels(subject: TableDatasetSubject): number {
    return getSubjectBlockHeight(this.getMaxSubjectBlockRows(subject));
  }
  getGroupBlockHeightPixels(group: TableGroup, info: RegionTypeInfo): number {
    const summaryRows = this.getSummaryRowsForGroupBlock(group, info.regionType, info.visibleChannelsList);
    const isExpanded = this.dataAccess.groupDisplayOptions.isGroupExpanded(group.name);
    const subjects = isExpanded ? this.getSubjectBlocksForGroup(group, info) : [];
    const height = subjects.reduce((sum, { subject }) => sum + this.getSubjectBlockHeightPixels(subject), 0);
    return getGroupBlockHeight(summaryRows.length, height);
  }
  get columnHeightPixels(): number {
    const [first] = this.dataAccess.regionTypeInfos;
    if (!this.dataAccess.data.initCalled || !first) return 0;
    const blocks = this.getGroupBlocks(first);
    return blocks.reduce((sum, { group }) => sum + this.getGroupBlockHeightPixels(group, first), kChannelsListHeight);
  }

  // Blocks and rows

  get regionTypeColumns(): RegionTypeColumn[] {
    const { dataAccess } = this;
    return dataAccess.regionTypeInfos.map((regionTypeInfo, index) => ({
      structure: this,
      dataAccess,
      regionTypeInfo,
      index,
    }));
  }
  getGroupBlocks(column: TableColumn, selection?: TableSelection): GroupBlock[] {
    const { dataAccess } = this;
    return dataAccess.enabledGroups.map(group => ({ structure: this, dataAccess, group, column, selection }));
  }
  getSummaryRowsForGroupBlock(
    group: TableGroup,
    regionType: string,
    channelsList: readonly TableChannel[],
  ): SummaryRow[] {
    return this.summaryRows.map(groupRowData => ({
      structure: this,
      dataAccess: this.dataAccess,
      group,
      regionType,
      channelsList,
      groupRowData,
    }));
  }
  getSummaryRowsForCalculatedGroupBlock(group: TableGroup, column: TableCalculatedColumn): CalculatedSummaryRow[] {
    const { dataAccess } = this;
    return this.summaryRows.map(groupRowData => ({ structure: this, dataAccess, group, column, groupRowData }));
  }
  private get summaryRows(): TableSummaryDataRowImpl[] {
    const { summaryOptions, data } = this.dataAccess;
    return summaryOptions.enabledSummaries.map(summary => data.summaryData.getRow(summary));
  }
  getSubjectBlocksForGroup(group: TableGroup, column: TableColumn): SubjectBlock[] {
    const { dataAccess } = this;
    const isUngrouped = group.id === kNoGroup;
    const subjects = isUngrouped ? dataAccess.ungroupedSubjectsWithRegions : dataAccess.getSubjectsInGroup(group);
    return subjects.map(subject => ({ structure: this, dataAccess, column, subject }));
  }
  /** The others have only regions of types that are switched off, or of hidden signals. */
  getSubjectsWithRows(group: TableGroup): readonly TableDatasetSubject[] {
    return this.dataAccess.getSubjectsInGroup(group).filter(subject => this.getMaxSubjectBlockRows(subject) > 0);
  }
  getNamesOfRows(): GroupNames[] {
    const { enabledGroups, groupDisplayOptions, summaryOptions } = this.dataAccess;
    const summaries = summaryOptions.enabledSummaries.map(({ name }) => name);
    return enabledGroups.map(group => {
      const isExpanded = groupDisplayOptions.isGroupExpanded(group.name);
      const shown = isExpanded ? this.getSubjectsWithRows(group) : [];
      const subjects = shown.map(subject => ({ subject, rowCount: this.getMaxSubjectBlockRows(subject) }));
      return { group, isExpanded, summaries, subjects };
    });
  }
  /** Regions of the type with some signal of the subject that is shown. */
  getRowsForSubjectBlock(subject: TableDatasetSubject, { regionType, visibleTitles }: RegionTypeInfo): RegionRow[] {
    const { dataAccess } = this;
    const states = dataAccess.getStatesOfRegions(subject, regionType);
    return dataAccess
      .getRegionsForSubject(subject)
      .filter(region => hasSignalOf(states.get(region), subject.name, visibleTitles))
      .map(region => ({ structure: this, dataAccess, subject, region }));
  }
  /** Such a column has summaries only. */
  getRowsForCalculatedSubjectBlock(): never[] {
    return [];
  }

  // Cells

  /** For each signal that is shown, or for the selected one alone, its cells. */
  getCellsForRegion(
    group: TableGroup,
    subject: TableDatasetSubject,
    region: ReadonlyRegion,
    selectedChannel?: TableChannelDescriptor,
  ): CellModel[][] {
    const info = requireExists(this.dataAccess.regionTypeInfos.find(other => other.regionType === region.type));
    return this.getCellMaker(group, subject, info, selectedChannel)(region);
  }
  /**
   * The same for all regions of a type that a subject has. There are as many cells as regions times columns: what they follow
   * from is read once, and looked through once for regions that have the same signals.
   */
  getCellMaker(
    group: TableGroup,
    subject: TableDatasetSubject,
    { regionType, visibleColumns }: RegionTypeInfo,
    selectedChannel?: TableChannelDescriptor,
  ): (region: ReadonlyRegion) => CellModel[][] {
    const channels = selectedChannel
      ? visibleColumns.filter(({ title, unit }) =>
          selectedChannel.equals(new TableChannelDescriptor(regionType, title, unit)),
        )
      : visibleColumns;
    if (channels.length === 0) return () => [['empty']];
    const { dataAccess, channelProperties: preview } = this;
    const { name, recordingId } = subject;
    const states = dataAccess.getStatesOfRegions(subject, regionType);
    const included = channels.filter(({ title }) => dataAccess.cellsAreIncluded(recordingId, name, title));
    const known = new Map<readonly RegionSignalState[] | undefined, ReadonlySet<ChannelColumns>>();
    const findShown = (signals: readonly RegionSignalState[] = []) => {
      const own = signals.filter(({ hasCells, subjectName }) => hasCells && subjectName === name);
      return new Set(
        included.filter(({ title, unit }) =>
          own.some(signal => signal.displayName === title && signal.unitName === unit),
        ),
      );
    };
    return region => {
      const signals = states.get(region);
      const shown = known.get(signals) ?? findShown(signals);
      known.set(signals, shown);
      const row: CellRow = { region, regionType, subject, group, dataAccess, preview };
      return channels.map((channel): CellModel[] => {
        if (channel.columns.length === 0) return ['empty'];
        const isShown = shown.has(channel);
        return channel.columns.map(column => (isShown ? new ValueCell(row, column) : 'empty'));
      });
    };
  }

  getSummaryCellModels(
    group: TableGroup,
    regionType: string,
    channelsList: readonly TableChannel[],
    groupRowData: TableSummaryDataRowImpl,
    selectedChannel?: TableChannelDescriptor,
  ): CellModel[][] {
    return channelsList.map(channel => {
      if (selectedChannel && !channel.equals(selectedChannel)) return [];
      if (channel.calculations.length === 0) return ['empty'];
      return channel.calculations.map(({ className }) =>
        this.makeSummaryCell(group, regionType, channel, className, groupRowData),
      );
    });
  }
  makeSummaryCell(
    group: TableGroup,
    regionType: string,
    channel: TableChannel,
    className: string,
    groupRowData: TableSummaryDataRowImpl,
  ): SummaryCell {
    return new SummaryCell(
      {
        type: 'summary',
        groupName: group.name,
        regionType: channel.regionType,
        channel: channel.title,
        unit: channel.unit,
        calc: className,
        summaryCalcName: groupRowData.summaryCalculation.name,
      },
      () => groupRowData.getGroupCalculation(regionType, group.name, channel, className),
      () => groupRowData.summaryCalculation.note,
    );
  }
  makeCalculatedSummaryCell(
    group: TableGroup,
    groupRowData: TableSummaryDataRowImpl,
    column: TableCalculatedColumn,
  ): SummaryCell {
    const { summaryCalculation } = groupRowData;
    const { name: summaryCalcName } = summaryCalculation;
    return new SummaryCell(
      { type: 'calculated', groupName: group.name, columnId: column.id, summaryCalcName },
      () =>
        column.calculationCellIsValid(group.name, summaryCalcName)
          ? column.rangeCalculations.get(group.name)?.get(summaryCalcName)
          : column.errorCalculation,
      () => column.getNote(summaryCalculation),
    );
  }

  // Units

  /** For each calculation of the signal, what its values are shown in; settles the prefix that they are shown with. */
  getColumnUnits(regionType: string, { title, unit }: TableChannelDescriptor): string[] {
    const texts: string[] = [];
    for (const descriptor of this.dataAccess.calcDescriptors.getArray(regionType, title, unit)) {
      const { calcForEachDataset } = descriptor;
      if (calcForEachDataset.isEmpty) return [...texts, ''];
      texts.push(findColumnUnits(descriptor, calcForEachDataset.values()));
    }
    return texts;
  }
}

/** A signal whose calculations are gone, with what was written on regions, keeps a place where others can be chosen. */
const countColumns = (numberOfCalculations: number): number => Math.max(1, numberOfCalculations);

function findColumnUnits(descriptor: RangeCalcDescriptor, calculations: Iterable<ColumnRangeCalculation>): string {
  const prefixes: UnitPrefix[] = [];
  let units: string | undefined;
  for (const calculation of calculations) {
    const own = calculation.unitsForColumn;
    // One that is left out is never worked out, and has no units.
    if (!own) continue;
    if (units === undefined && own.unprefixedUnitsName === kUnknownUnits) return kUnknownUnits;
    prefixes.push(own.unitPrefix);
    units ??= own.unprefixedUnitsName;
    if (own.unprefixedUnitsName !== units && own.unprefixedUnitsName !== kUnknownUnits) units = kMixedUnitsString;
  }
  if (units === undefined) return '';
  const isMixed = units === kMixedUnitsString;
  const found = mostFrequentPrefix(prefixes);
  // Until one is found, values are shown in that which the column has.
  const prefix = found === UnitPrefix.kUndefinedPrefix ? descriptor.headerPrefix : found;
  setUnits(descriptor, prefix, isMixed);
  return isMixed ? units : unprefixedToPrefixedUnitsName(units, prefix);
}

/** Headers ask while they are drawn, when what others have read must not change. */
function setUnits(descriptor: RangeCalcDescriptor, prefix: UnitPrefix, areMixed: boolean): void {
  if (descriptor.headerPrefix === prefix && descriptor.hasMixedUnits === areMixed) return;
  const set = () => descriptor.setUnits(prefix, areMixed);
  if (_isComputingDerivation()) queueMicrotask(set);
  else set();
}
