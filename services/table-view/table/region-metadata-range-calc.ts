import { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { CellStateFlags } from 'libs/range-calc/cell-state-flags';
import type { CellState, ValuesForRegions } from 'libs/range-calc/range-calc-interfaces';
import { scaleUnitsToPrefixedUnits, unprefixedToPrefixedUnitsName } from 'libs/range-calc/units-text';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { action, observable } from 'mobx';
import { z } from 'zod';
import type { SingleRangeAccess } from './single-range-access';
import type { ColumnRangeCalculation } from './table-definitions';

const EntrySchema = z.object({
  /** As shown, in the unit with its prefix. */
  prefixedValue: z.union([z.number(), z.string()]).optional(),
  prefix: z.enum(UnitPrefix).optional(),
  units: z.string().optional(),
});
type Entry = z.infer<typeof EntrySchema>;

/** Absent for a text, also for one that has nothing in it. */
function numberOf({ prefixedValue }: Entry): number | undefined {
  const number = typeof prefixedValue === 'string' && prefixedValue.trim() === '' ? Number.NaN : Number(prefixedValue);
  return Number.isNaN(number) ? undefined : number;
}
const isBlank = ({ prefixedValue = '' }: Entry): boolean => String(prefixedValue).trim() === '';
const scaleToUnits = (prefix: UnitPrefix): number => 1 / scaleUnitsToPrefixedUnits(prefix);

/** A column that shows what was written on the regions, as it was written. */
export class RegionMetadataRangeCalc implements ColumnRangeCalculation {
  readonly isCalculating = false;
  readonly tellsOfChanges = false;
  /** Known once a summary has looked at the values. */
  @observable accessor unitPrefix = UnitPrefix.kUndefinedPrefix;
  @observable accessor units = '';

  constructor(
    readonly rangeAccess: SingleRangeAccess,
    private _subjectId: string,
  ) {}
  dispose(): void {}

  get dataset(): Dataset {
    return this.rangeAccess.dataset;
  }
  get subjectId(): string {
    return this._subjectId;
  }
  setSubjectId(subjectId: string): void {
    this._subjectId = subjectId;
  }
  get calculationClassName(): string {
    return this.rangeAccess.calculationDescriptor.className;
  }
  get calculationCategory(): string {
    return this.rangeAccess.calculationDescriptor.category;
  }
  get decimalPlaces(): number {
    return this.rangeAccess.calculationDescriptor.decimalPlaces;
  }
  getUnits(): string {
    return unprefixedToPrefixedUnitsName(this.units, this.unitPrefix);
  }
  getUnprefixedUnitsName(): string {
    return this.units;
  }
  getUnitPrefixForColumn(): UnitPrefix {
    return this.unitPrefix;
  }
  get unitsForColumn(): { unprefixedUnitsName: string; unitPrefix: UnitPrefix } {
    return { unprefixedUnitsName: this.units, unitPrefix: this.unitPrefix };
  }

  getRegionMetadata(region: Pick<ReadonlyRegion, 'metadata'> | undefined): Entry | undefined {
    const { metadataCategory } = this.rangeAccess;
    const keys = metadataCategory === undefined ? undefined : region?.metadata?.[metadataCategory];
    return EntrySchema.safeParse(keys?.[this.calculationClassName]).data;
  }
  getCellState(region: ReadonlyRegion): CellState {
    const displayValue = String(this.getRegionMetadata(region)?.prefixedValue ?? '');
    return { displayValue, isCalculating: false, valueIsContinuous: true, isError: false };
  }
  /** For exports: numbers are in units without a prefix. */
  getCalcResult(region: ReadonlyRegion): { value: number | string; flags: number } {
    const entry = this.getRegionMetadata(region);
    if (!entry) return { value: '', flags: CellStateFlags.kDefault };
    const { prefix, prefixedValue = '' } = entry;
    const number = numberOf(entry);
    const value = number === undefined ? prefixedValue : number * scaleToUnits(prefix ?? UnitPrefix.kUndefinedPrefix);
    return { value, flags: prefix ?? UnitPrefix.kNoPrefix };
  }

  /** None when some value is a text, or in another unit than the rest. */
  async getValuesForRegions(regions: readonly ReadonlyRegion[]): Promise<ValuesForRegions> {
    let prefix: UnitPrefix = UnitPrefix.kUndefinedPrefix;
    let units = '';
    const values: number[] = [];
    for (const region of regions) {
      const entry = this.getRegionMetadata(region);
      if (!entry || isBlank(entry)) continue;
      const number = numberOf(entry);
      if (number === undefined) return { success: true, values: [], deltas: 0 };
      const { prefix: ownPrefix = UnitPrefix.kUndefinedPrefix, units: ownUnits = '' } = entry;
      if (prefix === UnitPrefix.kUndefinedPrefix && units === '') {
        prefix = ownPrefix;
        units = ownUnits;
      } else if (ownPrefix !== prefix || ownUnits !== units) return { success: true, values: [], deltas: 0 };
      values.push(number * scaleToUnits(prefix));
    }
    this.setUnits(prefix, units);
    return { success: true, values, deltas: 0 };
  }
  @action private setUnits(prefix: UnitPrefix, units: string): void {
    this.unitPrefix = prefix;
    this.units = units;
  }
}
