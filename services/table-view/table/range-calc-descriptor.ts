import { UnitPrefix } from 'engine/protocol/enums';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { DatasetCAFEventIds, type ISignalSubjectChangeInfo } from 'libs/events/dataset-events';
import { ObservableMap2D } from 'libs/observable-extensions/observable-map-2d';
import { type DataCalculation, getDataCalculationsStore } from 'libs/range-calc/data-calculations-store';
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

const kFollowed = [DatasetCAFEventIds.kSignalSubjectPreChange];

/**
 * One calculation of a signal's columns, with what computes it for each recording and subject. These go when nothing needs
 * the column; the choice of decimal places stays.
 */
export class RangeCalcDescriptor {
  @observable accessor className: string;
  @observable accessor decimalPlaces: number = kDefaultCalcTemplate.decimalPlaces;
  /** Most common among the values of the column, found while its header is made. */
  @observable accessor unitsPrefix = UnitPrefix.kUndefinedPrefix;
  readonly calcForEachDataset = new ObservableMap2D<Dataset, string, ColumnRangeCalculation>();

  constructor(className: string = kDefaultCalcTemplate.className) {
    this.className = className;
    this.listen(true);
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

  listen(isOn: boolean): void {
    if (isOn) getCAFEventMap().subscribeToCAFEvents(undefined, this, kFollowed);
    else this.dispose();
  }
  @action dispose(): void {
    getCAFEventMap().unsubscribeCAF(undefined, this);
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
  get metadataCategoryName(): string | undefined {
    return this.entry?.metadataCategoryName;
  }
  get metadataCategory(): string | undefined {
    return this.entry?.metadataCategory;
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
  @action setUnitPrefix(prefix: UnitPrefix): void {
    this.unitsPrefix = prefix;
  }

  /** What a subject has goes on under its new name. */
  onCAFEvent(subject: object, _eventId: string, data: unknown): void {
    const { oldName, newName } = data as ISignalSubjectChangeInfo;
    if (oldName === undefined || oldName === newName) return;
    const dataset = subject as Dataset;
    const calculation = this.getCalcForDataset(dataset, oldName);
    if (!calculation) return;
    this.calcForEachDataset.delete(dataset, oldName);
    calculation.setSubjectId?.(newName);
    const replaced = this.getCalcForDataset(dataset, newName);
    this.calcForEachDataset.set(dataset, newName, calculation);
    replaced?.dispose();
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
