import type { Dataset } from 'libs/chart-dataset/dataset';
import { getAllChannelColorSelectorColors } from 'libs/color/colors';
import type { RGB } from 'libs/color/utility';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { compareStructural, computed } from 'mobx';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import type { CellColumn } from './table-cells';
import type { TableContents } from './table-contents';
import { TableChannelDescriptor } from './table-descriptors';
import { makeColumnKey, type RegionsOfCells, type RegionsOfType } from './table-recording';

/** A signal and unit that regions of one type have: its columns are the calculations chosen for it. */
export class TableChannel extends TableChannelDescriptor {
  constructor(
    title: string,
    regionType: string,
    unit: string,
    private readonly info: RegionTypeInfo,
    readonly dataAccess: TableContents,
  ) {
    super(regionType, title, unit);
  }

  static makeKey({ title, regionType, unit }: Pick<TableChannelDescriptor, 'title' | 'regionType' | 'unit'>): string {
    return title + regionType + unit;
  }
  get key(): string {
    return TableChannel.makeKey(this);
  }

  /** Channels of a type that was gone meanwhile are different, those of a plain descriptor are not. */
  override equals(other: TableChannelDescriptor | undefined): boolean {
    if (!super.equals(other)) return false;
    return !(other instanceof TableChannel) || other.info === this.info;
  }

  @computed get calculations(): readonly RangeCalcDescriptor[] {
    return this.dataAccess.calcDescriptors.getArray(this.regionType, this.title, this.unit);
  }

  @computed get colorForDataset(): ReadonlyMap<Dataset, number> {
    const key = makeColumnKey(this.title, this.unit);
    const colors = new Map<Dataset, number>();
    for (const { dataset, signals } of this.info.recordings) {
      const signal = signals.get(key);
      if (signal) colors.set(dataset, signal.colorIndex);
    }
    return colors;
  }
  /** Most regions that come or go leave them as they are. */
  @computed({ equals: compareStructural }) get colorIndices(): number[] {
    return [...new Set(this.colorForDataset.values())];
  }
  get colors(): RGB[] {
    const colors = getAllChannelColorSelectorColors();
    return this.colorIndices.flatMap(index => colors[index % colors.length] ?? []);
  }
}

const haveEqualChannels = (a: readonly TableChannel[], b: readonly TableChannel[]): boolean =>
  a.length === b.length && a.every((channel, index) => channel.equals(b[index]));

export interface ChannelColumns {
  readonly title: string;
  readonly unit: string;
  readonly columns: readonly CellColumn[];
}

/** A region type with the signals that its regions have. */
export class RegionTypeInfo {
  constructor(
    readonly dataAccess: TableContents,
    readonly regionType: string,
  ) {}

  /** Those that have such regions. */
  @computed({ equals: arraysContainSameObjects }) get recordings(): readonly RegionsOfType[] {
    return [...this.dataAccess.tableRecordings.values()].flatMap(({ types }) => types.get(this.regionType) ?? []);
  }

  @computed({ equals: compareStructural }) get color(): RGB | undefined {
    const [region] = this.recordings[0]?.states.keys() ?? [];
    return region?.displayColor;
  }

  /** Nothing for a signal and unit that no region has. */
  getRegionsOfCells(title: string, unit: string): readonly RegionsOfCells[] {
    const key = makeColumnKey(title, unit);
    return this.recordings.flatMap(({ cells }) => cells.get(key) ?? []);
  }
  getOwnRegions(title: string, unit: string, dataset: Dataset, subjectName: string): readonly ReadonlyRegion[] {
    const ofType = this.dataAccess.tableRecordings.get(dataset)?.types.get(this.regionType);
    const ofColumn = ofType?.cells.get(makeColumnKey(title, unit));
    return ofColumn?.find(own => own.subjectName === subjectName)?.regions ?? [];
  }

  /** The same objects for as long as there are the same columns, whatever regions come and go. */
  @computed({ equals: haveEqualChannels }) get allChannelsList(): readonly TableChannel[] {
    const signals = new Map(this.recordings.flatMap(recording => [...recording.signals]));
    const withData = new Set([...signals.values()].flatMap(one => (one.hasFailed ? [] : one.displayName)));
    return [...signals.values()]
      .filter(({ hasFailed, displayName }) => !hasFailed || !withData.has(displayName))
      .map(
        ({ displayName, unitName = '' }) =>
          new TableChannel(displayName, this.regionType, unitName, this, this.dataAccess),
      );
  }
  @computed get visibleChannelsList(): readonly TableChannel[] {
    const { regionTypeOptions } = this.dataAccess;
    return this.allChannelsList.filter(({ title }) => !regionTypeOptions.isChannelHidden(this.regionType, title));
  }
  /** The same as plain values, which are read for every cell of the grid. */
  @computed get visibleColumns(): readonly ChannelColumns[] {
    return this.visibleChannelsList.map(({ title, unit, calculations }) => ({
      title,
      unit,
      columns: calculations.map(({ className }, index) => ({ title, unit, className, index })),
    }));
  }
  @computed get visibleTitles(): ReadonlySet<string> {
    return new Set(this.visibleChannelsList.map(({ title }) => title));
  }

  equals(other: RegionTypeInfo): boolean {
    return this.regionType === other.regionType && haveEqualChannels(this.allChannelsList, other.allChannelsList);
  }
}
