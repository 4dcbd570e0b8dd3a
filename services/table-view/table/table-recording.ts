import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import type { SignalSet } from 'libs/chart-dataset/signal-set';
import { arraysContainSameObjects } from 'libs/observable-extensions/custom-comparers';
import { sortRegions } from 'libs/varn-regions/dataset-regions';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { compareShallow, compareStructural, computed, type IComputedValue } from 'mobx';
import { TableDatasetSubject } from './table-dataset-subject';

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
  /** Its calculation cannot be carried out, so nobody knows its unit. */
  readonly hasFailed: boolean;
}

/** The regions with cells in a column, for one recording and subject. */
export interface RegionsOfCells {
  readonly dataset: Dataset;
  readonly subjectName: string;
  readonly regions: readonly ReadonlyRegion[];
}

/** The regions of one type in one recording. */
export interface RegionsOfType {
  readonly dataset: Dataset;
  /** By region, since copies of a recording have regions of the same ids. Those that are alike share their list. */
  readonly states: ReadonlyMap<ReadonlyRegion, readonly RegionSignalState[]>;
  /** For each list that some share, one of them. */
  readonly examples: ReadonlyMap<readonly RegionSignalState[], ReadonlyRegion>;
  /** By column: the last one, whose colour counts. */
  readonly signals: ReadonlyMap<string, RegionSignalState>;
  /** By column, with an entry for each subject. */
  readonly cells: ReadonlyMap<string, readonly RegionsOfCells[]>;
}

export const makeColumnKey = (title: string, unit: string): string => `${title}\n${unit}`;

/**
 * What one recording brings into the table. All that the table shows is put together from these, so a change in one recording
 * has nothing worked out anew for the others.
 */
export class TableRecording {
  constructor(
    readonly dataset: Dataset,
    private readonly table: {
      readonly enabledTypes: ReadonlySet<string>;
      readonly visibleTitles: ReadonlySet<string>;
    },
  ) {}

  /** In the order of time, which is no news as long as a region that moves passes no other. */
  @computed({ equals: arraysContainSameObjects }) private get regionsByTime(): readonly ReadonlyRegion[] {
    return sortRegions(getDatasetRegions(this.dataset).allRegions);
  }
  @computed private get states(): ReadonlyMap<ReadonlyRegion, readonly RegionSignalState[]> {
    /** By each list that some region has, the first one that is like it. */
    const lists = new Map<readonly RegionSignalState[], readonly RegionSignalState[]>();
    return new Map(
      getDatasetRegions(this.dataset).allRegions.map(region => {
        const own = getSignalStates(region);
        const known = lists.get(own) ?? [...lists.values()].find(list => haveSameStates(list, own)) ?? own;
        lists.set(own, known);
        return [region, known];
      }),
    );
  }
  getStates(region: ReadonlyRegion): readonly RegionSignalState[] {
    return this.states.get(region) ?? [];
  }

  @computed get types(): ReadonlyMap<string, RegionsOfType> {
    const byType = new Map<string, Map<ReadonlyRegion, readonly RegionSignalState[]>>();
    for (const [region, states] of this.states) {
      const ofType = byType.get(region.type) ?? new Map<ReadonlyRegion, readonly RegionSignalState[]>();
      byType.set(region.type, ofType.set(region, states));
    }
    return new Map([...byType].map(([type, states]) => [type, describeType(this.dataset, states)]));
  }

  /** The columns that have cells, with each subject that has some: for each there is a calculation. */
  @computed({ equals: compareStructural }) get columnsOfSubjects(): readonly string[] {
    return [...this.types].flatMap(([type, { cells }]) =>
      [...cells].flatMap(([key, ofColumn]) => ofColumn.map(({ subjectName }) => `${type}\n${key}\n${subjectName}`)),
    );
  }

  /** A region belongs to those who have data in it: an input that is switched off makes no subject. */
  @computed private get regionsOfSubjects(): ReadonlyMap<string, readonly ReadonlyRegion[]> {
    const found = new Map<string, ReadonlyRegion[]>();
    const namesIn = new Map<readonly RegionSignalState[], ReadonlySet<string>>();
    for (const region of this.regionsByTime) {
      const states = this.getStates(region);
      const names =
        namesIn.get(states) ?? new Set(states.flatMap(({ subjectName, hasCells }) => (hasCells ? subjectName : [])));
      namesIn.set(states, names);
      for (const name of names) {
        const regions = found.get(name);
        if (regions) regions.push(region);
        else found.set(name, [region]);
      }
    }
    return found;
  }
  @computed({ equals: compareStructural }) private get subjectNames(): readonly string[] {
    return [...this.regionsOfSubjects.keys()];
  }
  @computed get subjects(): readonly TableDatasetSubject[] {
    return this.subjectNames.map(name => new TableDatasetSubject(name, this.dataset.id));
  }
  getRegionsOfSubject(name: string): readonly ReadonlyRegion[] {
    return this.regionsOfSubjects.get(name) ?? [];
  }
  /** The rows that each subject takes: as many as it has regions of one type that is shown, with a signal that is shown. */
  @computed({ equals: compareStructural }) get rows(): ReadonlyMap<string, number> {
    const { enabledTypes, visibleTitles } = this.table;
    const countRows = (name: string, regions: readonly ReadonlyRegion[]) => {
      const counts = new Map<string, number>();
      for (const region of regions) {
        const { type } = region;
        if (enabledTypes.has(type) && hasSignalOf(this.getStates(region), name, visibleTitles)) {
          counts.set(type, (counts.get(type) ?? 0) + 1);
        }
      }
      return Math.max(0, ...counts.values());
    };
    return new Map([...this.regionsOfSubjects].map(([name, regions]) => [name, countRows(name, regions)]));
  }
}

function describeType(
  dataset: Dataset,
  states: ReadonlyMap<ReadonlyRegion, readonly RegionSignalState[]>,
): RegionsOfType {
  const signals = new Map<string, RegionSignalState>();
  const cells = new Map<string, (RegionsOfCells & { regions: ReadonlyRegion[] })[]>();
  const examples = new Map<readonly RegionSignalState[], ReadonlyRegion>();
  const listsOf = new Map<readonly RegionSignalState[], ReadonlyRegion[][]>();
  const getList = ({
    displayName,
    unitName,
    subjectName,
    hasCells,
  }: RegionSignalState): ReadonlyRegion[] | undefined => {
    if (unitName === undefined || !hasCells) return undefined;
    const key = makeColumnKey(displayName, unitName);
    const ofColumn = cells.get(key) ?? [];
    cells.set(key, ofColumn);
    const known = ofColumn.find(other => other.subjectName === subjectName);
    if (known) return known.regions;
    const regions: ReadonlyRegion[] = [];
    ofColumn.push({ dataset, subjectName, regions });
    return regions;
  };
  for (const [region, ofRegion] of states) {
    let lists = listsOf.get(ofRegion);
    if (!lists) {
      for (const state of ofRegion) {
        if (state.unitName !== undefined) signals.set(makeColumnKey(state.displayName, state.unitName), state);
      }
      lists = ofRegion.map(getList).filter(list => list !== undefined);
      listsOf.set(ofRegion, lists);
      examples.set(ofRegion, region);
    }
    for (const regions of lists) regions.push(region);
  }
  return { dataset, states, examples, signals, cells };
}

const statesOfRegions = new WeakMap<ReadonlyRegion, IComputedValue<readonly RegionSignalState[]>>();

/**
 * The signals that have data there. A region that stays as it is keeps its states while others come and go. Most have all
 * signals, and share theirs.
 */
function getSignalStates(region: ReadonlyRegion): readonly RegionSignalState[] {
  const { signalSet, dataset, blocks } = region;
  const { specificIds, subject } = signalSet;
  // Generated ones also have columns of signals that they do not cover.
  if (!subject && (!specificIds || region.editable)) return getSharedStates(dataset, blocks, specificIds);
  let states = statesOfRegions.get(region);
  if (!states) {
    const find = () => {
      const { signalsWithData } = region;
      const failed = dataset.signals.all.filter(signal => lacksData(signal) && signalSet.has(signal.id));
      if (failed.length === 0) return signalsWithData;
      return dataset.signals.all.filter(signal => signalsWithData.includes(signal) || failed.includes(signal));
    };
    states = computed(() => statesOf(find(), region.blocks.first, region.signalSet), { equals: haveSameStates });
    statesOfRegions.set(region, states);
  }
  return states.get();
}

/** Whether the subject has data of a signal with one of the titles in a region with these signals. */
export const hasSignalOf = (
  states: readonly RegionSignalState[] = [],
  name: string,
  titles: ReadonlySet<string>,
): boolean =>
  states.some(({ subjectName, displayName, hasCells }) => hasCells && subjectName === name && titles.has(displayName));

const sharedStates = new WeakMap<Dataset, Map<string, IComputedValue<readonly RegionSignalState[]>>>();

const descriptionsOfIds = new WeakMap<readonly SignalId[], string>();
/** Asked for each region again and again. */
function describeIds(ids: readonly SignalId[]): string {
  const known = descriptionsOfIds.get(ids);
  if (known !== undefined) return known;
  const description = ids.map(({ localId }) => localId).join('\n');
  descriptionsOfIds.set(ids, description);
  return description;
}

/** Of all signals, unless some are named. */
function getSharedStates(
  dataset: Dataset,
  { first, last }: ReadonlyRegion['blocks'],
  ids: readonly SignalId[] | undefined,
): readonly RegionSignalState[] {
  let ofDataset = sharedStates.get(dataset);
  if (!ofDataset) {
    ofDataset = new Map();
    sharedStates.set(dataset, ofDataset);
  }
  const key = `${first} ${last} ${ids ? describeIds(ids) : 'all'}`;
  let states = ofDataset.get(key);
  if (!states) {
    const find = () => (ids ? ids.flatMap(id => dataset.signals.get(id) ?? []) : dataset.signals.all);
    const withData = () => find().filter(signal => lacksData(signal) || signal.hasDataInRange(first, last));
    states = computed(() => statesOf(withData(), first), { equals: haveSameStates });
    ofDataset.set(key, states);
  }
  return states.get();
}

/** As when a block has only grown, or another one has begun. */
const haveSameStates = (a: readonly RegionSignalState[], b: readonly RegionSignalState[]): boolean =>
  a.length === b.length && a.every((state, index) => compareShallow(state, b[index]));

/** Its columns stay, empty, while its calculation cannot be carried out: others may count the columns of what is exported. */
const lacksData = ({ calculation }: Signal): boolean => calculation?.hasFailed === true;

/** Where units change from block to block, the column is that of the first; the cell says that there are others. */
function statesOf(signals: readonly Signal[], firstBlock: number, covered?: SignalSet): RegionSignalState[] {
  return signals.map(signal => {
    const { id, displayName, colorIndex, subject, dataset } = signal;
    const hasFailed = lacksData(signal);
    const unitName = signal.getUnit(firstBlock).unwrapOrUndefined()?.unprefixedUnitName ?? (hasFailed ? '' : undefined);
    const hasCells = !hasFailed && covered?.has(id) !== false;
    return { displayName, subjectName: subject.name, unitName, colorIndex, dataset, hasCells, hasFailed };
  });
}
