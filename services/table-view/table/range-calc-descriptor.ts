import { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { ObservableMap2D } from 'libs/observable-extensions/observable-map-2d';
import { type DataCalculation, getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
import { mostFrequentPrefix } from 'libs/range-calc/units-text';
import { userAction } from 'libs/undohistory/index';
import { getProjectOrThrow } from 'libs/varn-project/project-access';
import { action, computed, observable } from 'mobx';
import { z } from 'zod';
import { SetDecimalPlacesAction } from './set-decimal-places-action';
import { type ColumnRangeCalculation, kDefaultCalcTemplate } from './table-definitions';

/** Stored number: never change it. */
const kVersion = 1;

export const RangeCalcDescriptorSchema = z.object({
  className: z.string(),
  decimalPlaces: z.number().optional(),
  version: z.number().optional(),
});
export type StoredRangeCalcDescriptor = z.infer<typeof RangeCalcDescriptorSchema>;

/**
 * One calculation of a signal's columns, with what computes it for each recording and subject. These go when nothing needs
 * the column; the choice of decimal places stays.
 */
export class RangeCalcDescriptor {
  @observable accessor className: string;
  @observable accessor decimalPlaces: number = kDefaultCalcTemplate.decimalPlaces;
  /** Most common among the values of the column when its header was last made. */
  @observable accessor headerPrefix = UnitPrefix.kUndefinedPrefix;
  /** Found with it. The header names no unit then, and each value has to. */
  @observable accessor hasMixedUnits = false;
  readonly calcForEachDataset = new ObservableMap2D<Dataset, string, ColumnRangeCalculation>();

  constructor(className: string = kDefaultCalcTemplate.className) {
    this.className = className;
  }

  static read(record: unknown): RangeCalcDescriptor {
    const { className, decimalPlaces } = RangeCalcDescriptorSchema.parse(record);
    const descriptor = new RangeCalcDescriptor(className);
    if (decimalPlaces !== undefined) descriptor.decimalPlaces = decimalPlaces;
    return descriptor;
  }
  write(): StoredRangeCalcDescriptor {
    return { className: this.className, decimalPlaces: this.decimalPlaces, version: kVersion };
  }

  @action dispose(): void {
    for (const calculation of this.calcForEachDataset.values()) calculation.dispose();
    this.calcForEachDataset.clear();
  }

  @computed private get entry(): DataCalculation | undefined {
    return getDataCalculationsStore().getCalculationClass(this.className);
  }
  /** Calculations of what was written on regions go with the last region that has it. */
  get isValid(): boolean {
    return this.entry !== undefined;
  }
  get displayName(): string {
    return this.entry?.name ?? '';
  }
  get category(): string {
    return this.entry?.groupName ?? '';
  }
  /** Empty where only the values know it. */
  unitFor(signalUnit: string): string {
    return this.entry?.unit?.(signalUnit) ?? '';
  }
  get metadataCategoryName(): string | undefined {
    return this.entry?.metadataCategoryName;
  }
  get metadataCategory(): string | undefined {
    return this.entry?.metadataCategory;
  }

  /** What values are shown in. The first ones may be there before a header names it. */
  @computed get unitsPrefix(): UnitPrefix {
    if (this.headerPrefix !== UnitPrefix.kUndefinedPrefix) return this.headerPrefix;
    return mostFrequentPrefix(Array.from(this.calcForEachDataset.values(), ({ unitPrefix }) => unitPrefix));
  }

  hasDataset(dataset: Dataset, subjectName: string): boolean {
    return this.calcForEachDataset.has(dataset, subjectName);
  }
  getCalcForDataset(dataset: Dataset, subjectName: string): ColumnRangeCalculation | undefined {
    return this.calcForEachDataset.get(dataset, subjectName);
  }
  @action setRangeCalcIfNew(dataset: Dataset, subjectName: string, calculation: ColumnRangeCalculation): void {
    if (!this.hasDataset(dataset, subjectName)) this.calcForEachDataset.set(dataset, subjectName, calculation);
  }

  @action update(className: string): void {
    this.className = className;
  }
  @action setDecimalPlaces(decimalPlaces: number): void {
    this.decimalPlaces = decimalPlaces;
  }
  @action setUnits(prefix: UnitPrefix, areMixed = false): void {
    this.headerPrefix = prefix;
    this.hasMixedUnits = areMixed;
  }

  /** What was worked out belongs to a signal: it goes along to another subject, and is of no use in a column of another name. */
  @action followSignals(title: string): void {
    const { calcForEachDataset } = this;
    const isOf = (calculation: ColumnRangeCalculation, dataset: Dataset, subjectName: string) =>
      dataset.signals.findSignal(title, subjectName) === calculation.rangeAccess.channel;
    const moved = [...calcForEachDataset].filter(
      ([dataset, subject, calculation]) => !isOf(calculation, dataset, subject),
    );
    for (const [dataset, subjectName] of moved) calcForEachDataset.delete(dataset, subjectName);
    for (const [dataset, , calculation] of moved) {
      const { name } = calculation.rangeAccess.channel.subject;
      if (isOf(calculation, dataset, name) && !this.hasDataset(dataset, name)) {
        calculation.setSubjectId(name);
        calcForEachDataset.set(dataset, name, calculation);
      } else calculation.dispose();
    }
  }

  @userAction uaSetDecimalPlaces(
    title: string,
    regionType: string,
    unit: string,
    name: string,
    newDecimalPlaces: number,
  ) {
    const { className, category: group, decimalPlaces: oldDecimalPlaces } = this;
    const inputs = { regionType, title, unit, name, className, group, newDecimalPlaces, oldDecimalPlaces };
    return new SetDecimalPlacesAction(getProjectOrThrow(), inputs);
  }
}
