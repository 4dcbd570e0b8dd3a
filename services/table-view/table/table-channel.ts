import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import type { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { getAllChannelColorSelectorColors } from 'libs/color/colors';
import type { RGB } from 'libs/color/utility';
import { Map2DBase } from 'libs/utility/map-2d';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { compareShallow, computed, type IComputedValue } from 'mobx';
import type { RangeCalcDescriptor } from './range-calc-descriptor';
import type { CellColumn } from './table-cells';
import type { TableContents } from './table-contents';
import { TableChannelDescriptor } from './table-descriptors';

/** A signal of a region, as far as columns go. */
export interface RegionSignalState {
  readonly displayName: string;
  readonly subjectName: string;
  /** Absent while the engine is still making a calculated signal. */
  readonly unitName: string | undefined;
  readonly colorIndex: number;
  readonly dataset: Dataset;
  /** Generated regions have the columns of all that was generated in their block, and cells where they cover the signal. */
  readonly hasCells: boolean;
}

/** The regions with cells in a column, for one recording and subject. */
export interface RegionsOfCells {
  readonly dataset: Dataset;
  readonly subjectName: string;
  readonly regions: readonly ReadonlyRegion[];
}

/** By recording and the name of the subject. */
class OfRecordings extends Map2DBase<Dataset, string, RegionsOfCells & { regions: ReadonlyRegion[] }> {
  constructor() {
    super(new Map());
  }
}

/** By region, since copies of a recording have regions of the same ids. Most regions share their list. */
export type RegionsState = ReadonlyMap<ReadonlyRegion, readonly RegionSignalState[]>;

/** A signal and unit that regions of one type have: its columns are the calculations chosen for it. */
export class TableChannel extends TableChannelDescriptor {
  constructor(
    title: string,
    regionType: string,
    unit: string,
    readonly regionsState: RegionsState,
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

  /** Channels of different moments are different, those of a plain descriptor are not. */
  override equals(other: TableChannelDescriptor | undefined): boolean {
    if (!super.equals(other)) return false;
    return !(other instanceof TableChannel) || other.regionsState === this.regionsState;
  }

  @computed get calculations(): readonly RangeCalcDescriptor[] {
    return this.dataAccess.calcDescriptors.getArray(this.regionType, this.title, this.unit);
  }

  @computed get colorForDataset(): ReadonlyMap<Dataset, number> {
    const colors = new Map<Dataset, number>();
    for (const states of new Set(this.regionsState.values())) {
      for (const { displayName, unitName, dataset, colorIndex } of states) {
        if (displayName === this.title && unitName === this.unit) colors.set(dataset, colorIndex);
      }
    }
    return colors;
  }
  get colorIndices(): number[] {
    return [...new Set(this.colorForDataset.values())];
  }
  get colors(): RGB[] {
    const colors = getAllChannelColorSelectorColors();
    return this.colorIndices.flatMap(index => colors[index % colors.length] ?? []);
  }
}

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

  @computed get regionsState(): RegionsState {
    const state = new Map<ReadonlyRegion, readonly RegionSignalState[]>();
    for (const region of this.dataAccess.getRegionsOfType(this.regionType)) state.set(region, getSignalStates(region));
    return state;
  }

  /** Nothing for a signal and unit that no region has. */
  getRegionsOfCells(title: string, unit: string): readonly RegionsOfCells[] {
    return [...(this.regionsOfCells.get(makeColumnKey(title, unit))?.values() ?? [])];
  }
  getOwnRegions(title: string, unit: string, dataset: Dataset, subjectName: string): readonly ReadonlyRegion[] {
    return this.regionsOfCells.get(makeColumnKey(title, unit))?.get(dataset, subjectName)?.regions ?? [];
  }
  /** By column. Cells, summaries and their calculations all go by it. */
  @computed private get regionsOfCells(): ReadonlyMap<string, OfRecordings> {
    const found = new Map<string, OfRecordings>();
    // Most regions share their states, and thereby the lists that they belong to.
    const listsOf = new Map<readonly RegionSignalState[], ReadonlyRegion[][]>();
    for (const [region, states] of this.regionsState) {
      let lists = listsOf.get(states);
      if (!lists) {
        lists = states.flatMap(({ displayName, unitName, dataset, subjectName, hasCells }) => {
          if (unitName === undefined || !hasCells) return [];
          const key = makeColumnKey(displayName, unitName);
          const ofColumn = found.get(key) ?? new OfRecordings();
          found.set(key, ofColumn);
          const own = ofColumn.get(dataset, subjectName) ?? { dataset, subjectName, regions: [] };
          ofColumn.set(dataset, subjectName, own);
          return [own.regions];
        });
        listsOf.set(states, lists);
      }
      for (const regions of lists) regions.push(region);
    }
    return found;
  }

  /** The same objects until something in them changes, which the equality of channels relies on. */
  @computed get allChannelsList(): readonly TableChannel[] {
    const { regionsState, regionType, dataAccess } = this;
    const channels = new Map<string, TableChannel>();
    for (const states of new Set(regionsState.values())) {
      for (const { displayName, unitName } of states) {
        if (unitName === undefined) continue;
        const key = makeColumnKey(displayName, unitName);
        if (channels.has(key)) continue;
        channels.set(key, new TableChannel(displayName, regionType, unitName, regionsState, dataAccess));
      }
    }
    return [...channels.values()];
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
    const channels = this.allChannelsList;
    const others = other.allChannelsList;
    return (
      this.regionType === other.regionType &&
      channels.length === others.length &&
      channels.every((channel, index) => channel.equals(others[index]))
    );
  }
}

const makeColumnKey = (title: string, unit: string): string => `${title}\n${unit}`;

const statesOfRegions = new WeakMap<ReadonlyRegion, IComputedValue<readonly RegionSignalState[]>>();

/**
 * The signals that have data there. A region that stays as it is keeps its states while others come and go. Most have all
 * signals, and share theirs.
 */
export function getSignalStates(region: ReadonlyRegion): readonly RegionSignalState[] {
  const { signalSet, dataset, blocks } = region;
  if (signalSet.isAll) return getStatesOfAll(dataset, blocks.first, blocks.last);
  let states = statesOfRegions.get(region);
  if (!states) {
    states = computed(() => statesOf(region.signalsWithData, region.blocks.first, region.signalSet), {
      equals: haveSameStates,
    });
    statesOfRegions.set(region, states);
  }
  return states.get();
}

/** Whether the subject has data there of a signal with one of the titles. */
export const hasSignalOf = (
  region: ReadonlyRegion,
  { name }: SubjectDescriptor,
  titles: ReadonlySet<string>,
): boolean =>
  getSignalStates(region).some(
    ({ subjectName, displayName, hasCells }) => hasCells && subjectName === name && titles.has(displayName),
  );

const statesOfAll = new WeakMap<Dataset, Map<string, IComputedValue<readonly RegionSignalState[]>>>();

function getStatesOfAll(dataset: Dataset, firstBlock: number, lastBlock: number): readonly RegionSignalState[] {
  let ofDataset = statesOfAll.get(dataset);
  if (!ofDataset) {
    ofDataset = new Map();
    statesOfAll.set(dataset, ofDataset);
  }
  const key = `${firstBlock} ${lastBlock}`;
  let states = ofDataset.get(key);
  if (!states) {
    const withData = () => dataset.signals.all.filter(signal => signal.hasDataInRange(firstBlock, lastBlock));
    states = computed(() => statesOf(withData(), firstBlock), { equals: haveSameStates });
    ofDataset.set(key, states);
  }
  return states.get();
}

/** As when a block has only grown, or another one has begun. */
const haveSameStates = (a: readonly RegionSignalState[], b: readonly RegionSignalState[]): boolean =>
  a.length === b.length && a.every((state, index) => compareShallow(state, b[index]));

/** Where units change from block to block, the column is that of the first; the cell says that there are others. */
function statesOf(signals: readonly Signal[], firstBlock: number, covered?: SignalSet): RegionSignalState[] {
  return signals.map(signal => {
    const { id, displayName, colorIndex, subject, dataset } = signal;
    const unitName = signal.getUnit(firstBlock).unwrapOrUndefined()?.unprefixedUnitName;
    const hasCells = covered?.has(id) !== false;
    return { displayName, subjectName: subject.name, unitName, colorIndex, dataset, hasCells };
  });
}
