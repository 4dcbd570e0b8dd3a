import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Deserialize } from 'libs/persistence/load';
import { deserializeMap, serializeMap } from 'libs/persistence/maps';
import type { Serialize } from 'libs/persistence/save';
import { userAction } from 'libs/undohistory/index';
import { getOrMake } from 'libs/utility/get-or-make';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { action, compareStructural, observable, reaction } from 'mobx';
import { z } from 'zod';
import { RemoveColumnCalculationAction, SetColumnCalculationAction } from './column-calculation-actions';
import { RangeCalcDescriptor, type StoredRangeCalcDescriptor } from './range-calc-descriptor';
import { TableCalcSettingsDescriptor, TableCalcSettingsDescriptors } from './table-calc-settings';
import type { TableContents } from './table-contents';
import { kDefaultCalcTemplate } from './table-definitions';
import { TableChannelDescriptor } from './table-descriptors';
import type { TableRecording } from './table-recording';

/** Stored number: never change it. */
const kVersion = 1;

type ClassMap = Map<string, RangeCalcDescriptor>;
type UnitMap = Map<string, ClassMap>;
type TitleMap = Map<string, UnitMap>;
/** Region type, title of the signal, unit, class of the calculation. Keeps the order in which they came. */
export type DescriptorsMap = Map<string, TitleMap>;

const StoredMapSchema = z.record(
  z.string(),
  z.record(z.string(), z.record(z.string(), z.record(z.string(), z.unknown()))),
);
const TableCalcDescriptorsSchema = z.object({
  userAddedCalculations: StoredMapSchema,
  settingsDescriptors: z.unknown(),
});
type StoredMap = z.infer<typeof StoredMapSchema>;

const makeMap = <Value>(entries?: ReadonlyMap<string, Value>): Map<string, Value> =>
  observable.map<string, Value>([...(entries ?? [])], { deep: false });

/**
 * Which calculations each signal shows. What the user chose is kept, and stored, also while no region has the signal; the table
 * reads the part that there are columns for. A signal without any calculation gets the default one.
 */
export class TableCalcDescriptors {
  /** Of the columns that there are. */
  calculationDescriptors: DescriptorsMap = makeMap();
  /** The same objects, and those that wait for their signal to come back. */
  userAddedCalculations: DescriptorsMap = makeMap();
  settingsDescriptors = new TableCalcSettingsDescriptors();
  /** The regions for which each recording has its calculations: only those that have others by now are looked at. */
  private readonly lookedAt = new Map<Dataset, TableRecording['types']>();
  project: FullProject | undefined;
  dataAccess: TableContents | undefined;
  private stopFollowing: (() => void) | undefined;

  static read(record: unknown, deserialize: Deserialize): TableCalcDescriptors {
    const { userAddedCalculations, settingsDescriptors } = TableCalcDescriptorsSchema.parse(record);
    const descriptors = new TableCalcDescriptors();
    descriptors.userAddedCalculations = readMap(userAddedCalculations);
    if (settingsDescriptors) {
      descriptors.settingsDescriptors = deserialize<TableCalcSettingsDescriptors>(settingsDescriptors);
    }
    descriptors.calculationDescriptors = copyLevels(descriptors.userAddedCalculations);
    return descriptors;
  }
  write(serialize: Serialize): object {
    const writeClasses = (classes: ClassMap) =>
      serializeMap((descriptor: RangeCalcDescriptor): StoredRangeCalcDescriptor => descriptor.write(), classes);
    const writeUnits = (units: UnitMap) => serializeMap(writeClasses, units);
    const writeTitles = (titles: TitleMap) => serializeMap(writeUnits, titles);
    return {
      userAddedCalculations: serializeMap(writeTitles, this.userAddedCalculations),
      settingsDescriptors: serialize(this.settingsDescriptors),
      version: kVersion,
    };
  }

  setDependencies(project: FullProject, dataAccess: TableContents): void {
    this.project = project;
    this.dataAccess = dataAccess;
    this.settingsDescriptors.setDependencies(project, dataAccess);
  }
  init(): void {
    this.stopFollowing?.();
    this.stopFollowing = reaction(
      () =>
        this.access.regionTypeInfos.map(({ regionType, allChannelsList }) => [
          regionType,
          ...allChannelsList.map(({ title, unit }) => [title, unit]),
        ]),
      () => this.update(),
      { equals: compareStructural },
    );
    this.update();
  }
  dispose(): void {
    this.stopFollowing?.();
    this.stopFollowing = undefined;
    this.lookedAt.clear();
    this.settingsDescriptors.dispose();
    for (const descriptor of this.all) descriptor.dispose();
  }
  private get access(): TableContents {
    if (this.dataAccess) return this.dataAccess;
    throw new Error('The calculations are used before they have their table');
  }

  // Questions

  get(regionType: string, title: string, unit: string, className: string): RangeCalcDescriptor | undefined {
    return findClasses(this.calculationDescriptors, regionType, title, unit)?.get(className);
  }
  /** Also of a column that there is not at the moment. */
  find(regionType: string, title: string, unit: string, className: string): RangeCalcDescriptor | undefined {
    return findClasses(this.userAddedCalculations, regionType, title, unit)?.get(className);
  }
  getMap(regionType: string, title: string, unit: string): ClassMap {
    return makeClasses(this.calculationDescriptors, regionType, title, unit);
  }
  /** Those that can be shown, in the order of their columns. */
  getArray(regionType: string, title: string, unit: string): readonly RangeCalcDescriptor[] {
    const classes = findClasses(this.calculationDescriptors, regionType, title, unit);
    return classes ? [...classes.values()].filter(({ isValid }) => isValid) : [];
  }
  get all(): readonly RangeCalcDescriptor[] {
    return [...walk(this.calculationDescriptors)].flatMap(([, , , classes]) => [...classes.values()]);
  }

  // Changes

  @userAction uaAdd(regionType: string, channelName: string, unit: string, className: string) {
    const inputs = { regionType, channelName, unit, className };
    return new SetColumnCalculationAction({ project: this.openProject, inputs });
  }
  @userAction uaRemove(regionType: string, channelName: string, unit: string, className: string) {
    const inputs = { regionType, channelName, unit, className };
    return new RemoveColumnCalculationAction({ project: this.openProject, inputs });
  }
  private get openProject(): FullProject {
    if (this.project) return this.project;
    throw new Error('The calculations are used before they have their project');
  }

  @action add(regionType: string, title: string, unit: string, className: string): void {
    this.doAdd(regionType, title, unit, className);
    this.update();
  }
  @action doAdd(regionType: string, title: string, unit: string, className: string): [string, RangeCalcDescriptor] {
    const descriptor = new RangeCalcDescriptor(className);
    makeClasses(this.userAddedCalculations, regionType, title, unit).set(className, descriptor);
    const channel = new TableChannelDescriptor(regionType, title, unit);
    this.settingsDescriptors.addIfMissing(new TableCalcSettingsDescriptor(channel, descriptor.category));
    return [className, descriptor];
  }
  @action remove(regionType: string, title: string, unit: string, className: string): void {
    makeClasses(this.userAddedCalculations, regionType, title, unit).delete(className);
    this.update();
  }

  /** Also of signals that no region has at the moment. */
  get storedKeys(): readonly (readonly [regionType: string, title: string, unit: string])[] {
    return [...walk(this.userAddedCalculations)].map(([regionType, title, unit]) => [regionType, title, unit]);
  }
  getStored(regionType: string, title: string, unit: string): StoredRangeCalcDescriptor[] {
    const classes = findClasses(this.userAddedCalculations, regionType, title, unit);
    return [...(classes?.values() ?? [])].map(descriptor => descriptor.write());
  }
  /** In place of those that the signal has. The columns follow with the next `update`. */
  @action setStored(
    regionType: string,
    title: string,
    unit: string,
    stored: readonly StoredRangeCalcDescriptor[],
  ): void {
    makeClasses(this.userAddedCalculations, regionType, title, unit).clear();
    for (const { className, decimalPlaces = kDefaultCalcTemplate.decimalPlaces } of stored) {
      const [, descriptor] = this.doAdd(regionType, title, unit, className);
      descriptor.setDecimalPlaces(decimalPlaces);
    }
  }

  /** Where a calculation stands, so that an undo can bring it back there. */
  getPlace(
    regionType: string,
    title: string,
    unit: string,
    className: string,
  ): { place: number; decimalPlaces: number } | undefined {
    const classes = findClasses(this.userAddedCalculations, regionType, title, unit);
    const descriptor = classes?.get(className);
    if (!classes || !descriptor) return undefined;
    return { place: [...classes.keys()].indexOf(className), decimalPlaces: descriptor.decimalPlaces };
  }
  @action restore(
    regionType: string,
    title: string,
    unit: string,
    className: string,
    { place, decimalPlaces }: { place: number; decimalPlaces: number },
  ): void {
    const classes = makeClasses(this.userAddedCalculations, regionType, title, unit);
    const [, descriptor] = this.doAdd(regionType, title, unit, className);
    descriptor.setDecimalPlaces(decimalPlaces);
    const others = [...classes].filter(([name]) => name !== className);
    reorder(classes, others.toSpliced(place, 0, [className, descriptor]));
    this.update();
  }

  /** Brings the columns in line with the signals that regions have. */
  @action update(): void {
    for (const { regionType, allChannelsList } of this.access.regionTypeInfos) {
      for (const { title, unit } of allChannelsList) {
        const shown = makeClasses(this.calculationDescriptors, regionType, title, unit);
        const chosen = makeClasses(this.userAddedCalculations, regionType, title, unit);
        if (shown.size === 0 && chosen.size === 0) this.doAdd(regionType, title, unit, kDefaultCalcTemplate.className);
        for (const [className, descriptor] of chosen) {
          const replaced = shown.get(className);
          if (replaced !== descriptor) {
            replaced?.dispose();
            shown.set(className, descriptor);
          }
        }
        const order = [...chosen.keys()].join('\n');
        if (shown.size === chosen.size && [...shown.keys()].join('\n') !== order) reorder(shown, [...chosen]);
      }
    }
    this.removeUnused();
  }

  @action followSignals(): void {
    for (const [, title, , classes] of walk(this.calculationDescriptors)) {
      for (const descriptor of classes.values()) descriptor.followSignals(title);
    }
  }
  /** What no region needs any more would still have a say in the units of its column. */
  @action releaseUnneeded(): void {
    const { tableRecordings } = this.access;
    for (const dataset of new Set([...this.lookedAt.keys(), ...tableRecordings.keys()])) {
      const types = tableRecordings.get(dataset)?.types;
      if (this.lookedAt.get(dataset) === types) continue;
      if (types) this.lookedAt.set(dataset, types);
      else this.lookedAt.delete(dataset);
      this.releaseUnneededOf(dataset);
    }
  }
  private releaseUnneededOf(dataset: Dataset): void {
    for (const [regionType, title, unit, classes] of walk(this.calculationDescriptors)) {
      for (const { calcForEachDataset } of classes.values()) {
        for (const [subjectName, calculation] of [...(calcForEachDataset.getMap2(dataset) ?? [])]) {
          if (this.access.getOwnRegions({ regionType, title, unit }, dataset, subjectName).length > 0) continue;
          calcForEachDataset.delete(dataset, subjectName);
          calculation.dispose();
        }
      }
    }
  }

  @action private removeUnused(): void {
    const channels = new Map(
      this.access.regionTypeInfos.map(({ regionType, allChannelsList }) => [regionType, allChannelsList]),
    );
    const { calculationDescriptors: shown, userAddedCalculations } = this;
    for (const [regionType, title, unit, classes] of [...walk(shown)]) {
      const exists = channels.get(regionType)?.some(channel => channel.title === title && channel.unit === unit);
      const chosen = findClasses(userAddedCalculations, regionType, title, unit);
      for (const [className, descriptor] of [...classes]) {
        if (exists && chosen?.has(className)) continue;
        descriptor.dispose();
        classes.delete(className);
      }
      if (exists) continue;
      const titles = shown.get(regionType);
      const units = titles?.get(title);
      units?.delete(unit);
      if (units?.size === 0) titles?.delete(title);
      if (titles?.size === 0) shown.delete(regionType);
    }
  }
}

function* walk(map: DescriptorsMap): Generator<[string, string, string, ClassMap]> {
  for (const [regionType, titles] of map) {
    for (const [title, units] of titles) for (const [unit, classes] of units) yield [regionType, title, unit, classes];
  }
}

const findClasses = (map: DescriptorsMap, regionType: string, title: string, unit: string): ClassMap | undefined =>
  map.get(regionType)?.get(title)?.get(unit);

function makeClasses(map: DescriptorsMap, regionType: string, title: string, unit: string): ClassMap {
  const titles = getOrMake(map, regionType, makeMap<UnitMap>);
  const units = getOrMake(titles, title, makeMap<ClassMap>);
  return getOrMake(units, unit, makeMap<RangeCalcDescriptor>);
}

function reorder(classes: ClassMap, entries: readonly (readonly [string, RangeCalcDescriptor])[]): void {
  classes.clear();
  for (const [className, descriptor] of entries) classes.set(className, descriptor);
}

const readMap = (stored: StoredMap): DescriptorsMap =>
  makeMap(
    deserializeMap(
      titles =>
        makeMap(
          deserializeMap(
            units =>
              makeMap(deserializeMap(classes => makeMap(deserializeMap(RangeCalcDescriptor.read, classes)), units)),
            titles,
          ),
        ),
      stored,
    ),
  );

function copyLevels(map: DescriptorsMap): DescriptorsMap {
  const copy: DescriptorsMap = makeMap();
  for (const [regionType, title, unit, classes] of walk(map)) {
    const copied = makeClasses(copy, regionType, title, unit);
    for (const [className, descriptor] of classes) copied.set(className, descriptor);
  }
  return copy;
}
