import { UnitPrefix } from 'engine/protocol/enums';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { CellStateFlags } from 'libs/range-calc/cell-state-flags';
import { type CellState, kMixedUnitsString, type ValuesForRegions } from 'libs/range-calc/range-calc-interfaces';
import {
  mostFrequentPrefix,
  scaleUnitsToPrefixedUnits,
  unprefixedToPrefixedUnitsName,
} from 'libs/range-calc/units-text';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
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
/** 6.5 mA are 0.0065 A: without the digits that only come of the conversion. */
const withoutRounding = (value: number): number => Number(value.toPrecision(15));

/** The values of a column for one recording and subject, and what they have in common. */
interface Contents {
  /** In units without a prefix. */
  values: number[];
  /** Absent when no value is a number, `kMixedUnitsString` when they have several. */
  units: string | undefined;
  /** That of most. */
  unitPrefix: UnitPrefix;
  /** None is a text, or has another unit or prefix than the rest. */
  areAlike: boolean;
}

function look(entries: readonly (Entry | undefined)[]): Contents {
  const values: number[] = [];
  const prefixes: UnitPrefix[] = [];
  let common: { units: string; prefix: UnitPrefix } | undefined;
  let areAlike = true;
  let isMixed = false;
  for (const entry of entries) {
    if (!entry || isBlank(entry)) continue;
    const number = numberOf(entry);
    if (number === undefined) {
      areAlike = false;
      continue;
    }
    const { prefix = UnitPrefix.kUndefinedPrefix, units = '' } = entry;
    values.push(number * scaleToUnits(prefix));
    prefixes.push(prefix);
    // One that names neither takes those of the next.
    if (!common || (common.units === '' && common.prefix === UnitPrefix.kUndefinedPrefix)) common = { units, prefix };
    isMixed ||= units !== common.units;
    areAlike &&= !isMixed && prefix === common.prefix;
  }
  return {
    values,
    units: isMixed ? kMixedUnitsString : common?.units,
    unitPrefix: isMixed ? UnitPrefix.kUndefinedPrefix : mostFrequentPrefix(prefixes),
    areAlike,
  };
}

/**
 * A column that shows what was written on the regions. Each value has its own unit: it is shown in the prefix of the column, and
 * with its unit where the column has several.
 */
export class RegionMetadataRangeCalc implements ColumnRangeCalculation {
  readonly isCalculating = false;
  readonly tellsOfChanges = false;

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
    return unprefixedToPrefixedUnitsName(this.getUnprefixedUnitsName(), this.getUnitPrefixForColumn());
  }
  /** Empty when the values have none in common. */
  getUnprefixedUnitsName(): string {
    const units = this.unitsForColumn?.unprefixedUnitsName ?? '';
    return units === kMixedUnitsString ? '' : units;
  }
  getUnitPrefixForColumn(): UnitPrefix {
    return this.unitPrefix;
  }
  get unitPrefix(): UnitPrefix {
    return this.unitsForColumn?.unitPrefix ?? UnitPrefix.kUndefinedPrefix;
  }
  get unitsForColumn(): { unprefixedUnitsName: string; unitPrefix: UnitPrefix } | undefined {
    const { dataset, subjectId } = this;
    const { regionType, channelName: title, channelUnit: unit, dataAccess } = this.rangeAccess;
    if (!dataset || !dataAccess.cellsAreIncluded(dataset.id, subjectId, title)) return undefined;
    const { units, unitPrefix } = this.lookAt(
      dataAccess.getOwnRegions({ regionType, title, unit }, dataset, subjectId),
    );
    return units === undefined ? undefined : { unprefixedUnitsName: units, unitPrefix };
  }

  getRegionMetadata(region: Pick<ReadonlyRegion, 'metadata'> | undefined): Entry | undefined {
    const { metadataCategory } = this.rangeAccess;
    const keys = metadataCategory === undefined ? undefined : region?.metadata?.[metadataCategory];
    return EntrySchema.safeParse(keys?.[this.calculationClassName]).data;
  }
  private lookAt(regions: readonly ReadonlyRegion[]): Contents {
    return look(regions.map(region => this.getRegionMetadata(region)));
  }

  getCellState(region: ReadonlyRegion): CellState {
    const entry = this.getRegionMetadata(region);
    const displayValue = entry ? this.getText(entry) : '';
    return { displayValue, isCalculating: false, valueIsContinuous: true, isError: false };
  }
  /** As it was written, unless the column's header would make another value of it. */
  private getText(entry: Entry): string {
    const { prefixedValue = '', prefix = UnitPrefix.kUndefinedPrefix, units = '' } = entry;
    const text = String(prefixedValue);
    const number = numberOf(entry);
    if (number === undefined) return text;
    const { hasMixedUnits, unitsPrefix } = this.rangeAccess.calculationDescriptor;
    if (hasMixedUnits) return `${text} ${unprefixedToPrefixedUnitsName(units, prefix)}`.trim();
    if (prefix === UnitPrefix.kUndefinedPrefix || unitsPrefix === UnitPrefix.kUndefinedPrefix) return text;
    const scale = scaleToUnits(prefix) * scaleUnitsToPrefixedUnits(unitsPrefix);
    return scale === 1 ? text : String(withoutRounding(number * scale));
  }
  /** For exports: numbers are in units without a prefix. */
  getCalcResult(region: ReadonlyRegion): { value: number | string; flags: number; unit: string } {
    const entry = this.getRegionMetadata(region);
    if (!entry) return { value: '', flags: CellStateFlags.kDefault, unit: '' };
    const { prefix, prefixedValue = '', units: unit = '' } = entry;
    const number = numberOf(entry);
    const scale = scaleToUnits(prefix ?? UnitPrefix.kUndefinedPrefix);
    const value = number === undefined ? prefixedValue : withoutRounding(number * scale);
    return { value, flags: prefix ?? UnitPrefix.kNoPrefix, unit };
  }

  async getValuesForRegions(regions: readonly ReadonlyRegion[]): Promise<ValuesForRegions> {
    const { values, areAlike } = this.lookAt(regions);
    return areAlike
      ? { success: true, values, differences: [] }
      : { success: true, values: [], differences: [], cannotBeSummarised: true };
  }
}
