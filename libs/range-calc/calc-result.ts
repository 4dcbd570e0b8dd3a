import type { UnitPrefix } from 'engine/protocol/enums';
import { CellStateFlags as Flags } from './cell-state-flags';
import { formatNumberForTable, isUnitsDelta, scaleUnitsToPrefixedUnits } from './units-text';

/** What the engine answers where a range has no single value. */
export const kDiscontinuous = 'Discontinuous';
export const getValueIsContinuous = (result: number | string): boolean => result !== kDiscontinuous;

/** What was worked out for one region. */
export class CalcResult {
  /** Numbers are in units without a prefix. */
  value: number | string = '';
  flags: number = Flags.kIsCalculating;

  get isCalculating(): boolean {
    return (this.flags & Flags.kIsCalculating) !== 0;
  }
  /** That suits this value; the column has one of its own. */
  get unitPrefix(): UnitPrefix {
    return this.flags & Flags.kUnitPrefixMask;
  }
  /** Absent unless it can be calculated with. */
  get number(): number | undefined {
    return typeof this.value === 'number' && (this.flags & Flags.kInvalidValueFlags) === 0 ? this.value : undefined;
  }

  /** A difference from the marker. */
  get isDelta(): boolean {
    return (this.flags & Flags.kIsDelta) !== 0;
  }

  complete(value: number | string, units: string, prefix: UnitPrefix, isError: boolean): void {
    this.value = value;
    this.flags =
      (prefix & Flags.kUnitPrefixMask) |
      (isUnitsDelta(units) ? Flags.kIsDelta : 0) |
      (getValueIsContinuous(value) ? 0 : Flags.kValueDiscontinuous) |
      (isError ? Flags.kIsError : 0);
  }
  blank(): void {
    this.value = '';
    this.flags = Flags.kIsCalculating;
  }

  getDisplayValue(decimalPlaces: number, columnPrefix: UnitPrefix): string {
    const { value, flags } = this;
    if (flags & Flags.kValueDiscontinuous) return '';
    const text =
      typeof value === 'number'
        ? formatNumberForTable(value * scaleUnitsToPrefixedUnits(columnPrefix), decimalPlaces)
        : value;
    return this.isDelta ? `Δ\u00a0${text}` : text;
  }
}

/** By region id. */
export const createResultsMap = (): Map<string, CalcResult> => new Map();
