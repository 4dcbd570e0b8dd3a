/** The summaries of the table: a row for each that is shown, with a cell for each group and column. */
import { getOrMake } from 'libs/utility/get-or-make';
import { compareStructural, createAtom, reaction } from 'mobx';
import type { ColumnReference } from './calculated-column-expression';
import type { SummaryCalculation } from './summary-calculations';
import { SummaryCellCalculationImpl } from './summary-cell-calculation';
import { TableChannel } from './table-channel';
import type { TableContents } from './table-contents';

type Cells = Map<string, SummaryCellCalculationImpl>;
type CellsByChannel = Map<string, Cells>;

/** Cells are costly to fill, so they come and go one by one. */
export class TableSummaryDataRowImpl {
  /** By region type, group, signal and class. Cells are made while the table is drawn, so observers have the atom. */
  private readonly calculations = new Map<string, Map<string, CellsByChannel>>();
  private readonly atom = createAtom('Summary row');
  private stopFollowing: (() => void) | undefined;

  constructor(
    readonly dataAccess: TableContents,
    readonly summaryCalculation: SummaryCalculation,
  ) {}

  init(): void {
    this.stopFollowing?.();
    const { dataAccess } = this;
    this.stopFollowing = reaction(
      () => [
        dataAccess.nonEmptyGroups.map(({ name }) => name),
        dataAccess.calcDescriptors.all.map(({ displayName }) => displayName),
        dataAccess.regionTypeInfos.map(({ regionType }) => regionType),
      ],
      () => this.updateGroupCalculationsList(),
      { equals: compareStructural },
    );
    this.updateGroupCalculationsList(false);
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    for (const cell of this.cells()) cell.dispose();
    this.calculations.clear();
  }
  pause(): void {
    for (const cell of this.cells()) cell.pause();
  }

  updateGroupCalculationsList(isTold = true): void {
    const { regionTypeInfos, nonEmptyGroups } = this.dataAccess;
    for (const { regionType, allChannelsList } of regionTypeInfos) {
      const groups = getOrMake(this.calculations, regionType, () => new Map<string, CellsByChannel>());
      const keys = new Set(allChannelsList.map(({ key }) => key));
      for (const { name } of nonEmptyGroups) {
        const channels = getOrMake(groups, name, (): CellsByChannel => new Map());
        for (const [key, cells] of [...channels]) {
          if (keys.has(key)) continue;
          for (const cell of cells.values()) cell.dispose();
          channels.delete(key);
        }
        for (const channel of allChannelsList) {
          this.getOrCreateCalculationsForChannel(channels, regionType, name, channel);
        }
      }
    }
    if (isTold) this.atom.reportChanged();
  }
  getOrCreateCalculationsForChannel(
    channels: CellsByChannel,
    regionType: string,
    groupName: string,
    channel: TableChannel,
  ): Cells {
    const { dataAccess, summaryCalculation } = this;
    const classes = dataAccess.calcDescriptors
      .getArray(regionType, channel.title, channel.unit)
      .map(({ className }) => className);
    const cells = getOrMake(channels, channel.key, (): Cells => new Map());
    for (const className of classes) {
      getOrMake(
        cells,
        className,
        () => new SummaryCellCalculationImpl(regionType, groupName, channel, className, dataAccess, summaryCalculation),
      );
    }
    for (const [className, cell] of [...cells]) {
      if (classes.includes(className)) continue;
      cell.dispose();
      cells.delete(className);
    }
    return cells;
  }

  getGroupCalculation(
    regionType: string,
    groupName: string,
    channel: TableChannel,
    className: string | undefined,
  ): SummaryCellCalculationImpl | undefined {
    this.atom.reportObserved();
    const channels = this.calculations.get(regionType)?.get(groupName);
    if (!className || !channels) return undefined;
    const cells = channels.get(TableChannel.makeKey(channel));
    if (cells) return cells.get(className);
    // The column has only just appeared.
    if (!this.dataAccess.enabledGroups.some(({ name }) => name === groupName)) return undefined;
    return this.getOrCreateCalculationsForChannel(channels, regionType, groupName, channel).get(className);
  }
  getSummaryCalcs(groupName: string, regionType: string): SummaryCellCalculationImpl[] {
    const channels = this.calculations.get(regionType)?.get(groupName);
    return channels ? [...channels.values()].flatMap(cells => [...cells.values()]) : [];
  }

  private *cells(): Generator<SummaryCellCalculationImpl> {
    for (const groups of this.calculations.values()) {
      for (const channels of groups.values()) for (const cells of channels.values()) yield* cells.values();
    }
  }
}

export class TableSummaryDataImpl {
  /** By the name of the summary. */
  readonly rows = new Map<string, TableSummaryDataRowImpl>();
  private readonly atom = createAtom('Summary rows');
  private stopFollowing: (() => void) | undefined;
  disposed = false;

  constructor(readonly dataAccess: TableContents) {}

  /** After the calculations of the columns are known. */
  init(): void {
    this.disposed = false;
    this.stopFollowing?.();
    const { summaryOptions } = this.dataAccess;
    this.stopFollowing = reaction(
      () => summaryOptions.enabledSummaries.map(({ name }) => name),
      names => this.updateRows(names),
      { equals: compareStructural },
    );
    this.updateRows(summaryOptions.enabledSummaries.map(({ name }) => name));
  }
  updateRows(names: readonly string[]): void {
    for (const [name, row] of [...this.rows]) {
      if (names.includes(name)) continue;
      row.dispose();
      this.rows.delete(name);
    }
    for (const summary of this.dataAccess.summaryOptions.enabledSummaries) this.getRow(summary);
    this.atom.reportChanged();
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    for (const row of this.rows.values()) row.dispose();
    this.rows.clear();
    this.disposed = true;
  }
  pause(): void {
    for (const row of this.rows.values()) row.pause();
  }

  /** Makes those that are missing, as after a signal got another subject. */
  updateCells(): void {
    for (const row of this.rows.values()) row.updateGroupCalculationsList();
  }

  /** One that is not there yet is made, unless the table is closed: then it has no cells. */
  getRow(summaryCalculation: SummaryCalculation): TableSummaryDataRowImpl {
    this.atom.reportObserved();
    const known = this.rows.get(summaryCalculation.name);
    if (known) return known;
    const row = new TableSummaryDataRowImpl(this.dataAccess, summaryCalculation);
    if (this.disposed) return row;
    this.rows.set(summaryCalculation.name, row);
    row.init();
    return row;
  }
  /**
   * Nothing when the table does not have the column. A signal that got another unit is still meant, unless there are columns in
   * the unit that is named.
   */
  findCell(
    { regionType, channelName, unit }: ColumnReference,
    className: string | undefined,
    groupName: string,
    summary: SummaryCalculation,
  ): SummaryCellCalculationImpl | undefined {
    const info = this.dataAccess.regionTypeInfos.find(other => other.regionType === regionType);
    const named = info?.allChannelsList.filter(({ title }) => title === channelName) ?? [];
    const channel = named.find(other => other.unit === unit) ?? named[0];
    return channel && this.getRow(summary).getGroupCalculation(regionType, groupName, channel, className);
  }
  getSummaryCalcs(groupName: string, regionType: string): SummaryCellCalculationImpl[] {
    return [...this.rows.values()].flatMap(row => row.getSummaryCalcs(groupName, regionType));
  }
}
