import type { UnitPrefix } from 'engine/protocol/enums';
import { CellStateFlags as Flags } from './cell-state-flags';
import type { ValuesForRegions } from './range-calc-interfaces';
import { formatNumberForTable, isUnitsDelta, scaleUnitsToPrefixedUnits } from './units-text';

/** What the engine answers where a range has no single value. */
export const kDiscontinuous = 'Discontinuous';
export const getValueIsContinuous = (result: number | string): boolean => result !== kDiscontinuous;

interface RegionNumber {
  readonly value: number;
  /** From the delta reference, where the cell shows that. */
  readonly difference: number | undefined;
}

/** Of those regions that have a number. */
export function collectValues(numbers: Iterable<RegionNumber | undefined>): ValuesForRegions & { success: true } {
  const found = [...numbers].filter(number => number !== undefined);
  return {
    success: true,
    values: found.map(({ value }) => value),
    differences: found.flatMap(({ difference }) => difference ?? []),
  };
}

/** What was worked out for one region. */
export class CalcResult {
  /** Numbers are in units without a prefix. */
  value: number | string = '';
  /** The same without the delta reference. */
  plainValue: number | string = '';
  flags: number = Flags.kIsCalculating;
  /** It cannot be worked out yet: the recording has to go on first. Until then nothing waits for it. */
  awaitsData = false;

  get isCalculating(): boolean {
    return (this.flags & Flags.kIsCalculating) !== 0;
  }
  /** There will be a value, or none, without more being recorded. */
  get isWaitedFor(): boolean {
    return this.isCalculating && !this.awaitsData;
  }
  /** That suits this value; the column has one of its own. */
  get unitPrefix(): UnitPrefix {
    return this.flags & Flags.kUnitPrefixMask;
  }
  /** For summaries. Absent unless it can be calculated with. */
  get number(): RegionNumber | undefined {
    const { value, plainValue } = this;
    if (this.flags & Flags.kInvalidValueFlags || typeof value !== 'number' || typeof plainValue !== 'number') {
      return undefined;
    }
    return { value: plainValue, difference: this.isDelta ? value : undefined };
  }
  /** A difference from the marker. */
  get isDelta(): boolean {
    return (this.flags & Flags.kIsDelta) !== 0;
  }

  complete(
    value: number | string,
    units: string,
    prefix: UnitPrefix,
    isError: boolean,
    plainValue: number | string = value,
  ): void {
    this.value = value;
    this.plainValue = plainValue;
    this.awaitsData = false;
    this.flags =
      (prefix & Flags.kUnitPrefixMask) |
      (isUnitsDelta(units) ? Flags.kIsDelta : 0) |
      (getValueIsContinuous(value) ? 0 : Flags.kValueDiscontinuous) |
      (isError ? Flags.kIsError : 0);
  }
  blank(): void {
    this.value = '';
    this.awaitsData = false;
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
