import { UnitPrefix } from 'engine/protocol/enums';
import type { UnitSys, UnitValues } from 'engine/protocol/types';
import { kPrefixNames, kPrefixValues } from 'engine/protocol/unit-prefixes';

/** shown = stored × factor + offset */
export interface UnitLine {
  factor: number;
  offset: number;
}

/**
 * A unit and its two-point conversion: the straight line through two pairs of values, from the prefixed base unit to the
 * prefixed user unit. A value of its own; it takes invalid settings too, and converts nothing while they are.
 */
export class UnitSysImpl implements UnitSys {
  private values: UnitValues = {
    baseValue1: '0',
    unitValue1: '0',
    baseValue2: '1',
    unitValue2: '1',
    unprefixedBaseUnitName: 'V',
    baseUnitPrefix: UnitPrefix.kNoPrefix,
    isOn: false,
    unprefixedUserUnitName: '',
    userUnitPrefix: UnitPrefix.kNoPrefix,
    decimalPlaces: 3,
  };

  static from(values: UnitValues): UnitSysImpl {
    const unit = new UnitSysImpl();
    unit.values = { ...values };
    return unit;
  }

  /** The unit in which the hardware or a calculation delivers. */
  static ofBase(name: string, prefix: UnitPrefix): UnitSysImpl {
    const unit = new UnitSysImpl();
    unit.values.unprefixedBaseUnitName = name;
    unit.values.baseUnitPrefix = prefix;
    return unit;
  }

  setTwoPointConversionValues(
    baseValue1: string | number,
    unitValue1: string | number,
    baseValue2: string | number,
    unitValue2: string | number,
    unprefixedBaseUnitName: string,
    baseUnitPrefix: UnitPrefix,
    isOn: boolean,
    unprefixedUserUnitName: string,
    userUnitPrefix: UnitPrefix,
    decimalPlaces: number,
  ): void {
    this.values = {
      baseValue1,
      unitValue1,
      baseValue2,
      unitValue2,
      unprefixedBaseUnitName,
      baseUnitPrefix,
      isOn,
      unprefixedUserUnitName,
      userUnitPrefix,
      decimalPlaces,
    };
  }

  getTwoPointConversionValues(): UnitValues {
    return { ...this.values };
  }

  getErrorMessage(): string | undefined {
    const [base1, unit1, base2, unit2] = this.points();
    if (![base1, unit1, base2, unit2].every(Number.isFinite)) return 'Enter a number for each value.';
    if (base1 === base2) return 'Both base values are the same.';
    return undefined;
  }

  /** Compares what the user sees. */
  isEqual(other: UnitSys): boolean {
    const unit = other instanceof UnitSysImpl ? other : UnitSysImpl.from(other.getTwoPointConversionValues());
    if (this.isConverting !== unit.isConverting || this.shownName !== unit.shownName) return false;
    if (!this.isConverting) return true;
    const [a, b] = [this.line(), unit.line()];
    return isClose(a.factor, b.factor) && isClose(a.offset, b.offset);
  }

  /** The points keep their meaning. */
  setUnitsName(name: string, prefix: UnitPrefix, isUserUnits: boolean): void {
    const { userUnitPrefix, unitValue1, unitValue2 } = this.values;
    if (isUserUnits) {
      const values = {
        unitValue1: rescale(unitValue1, userUnitPrefix, prefix),
        unitValue2: rescale(unitValue2, userUnitPrefix, prefix),
      };
      this.values = { ...this.values, ...values, unprefixedUserUnitName: name, userUnitPrefix: prefix };
    } else {
      this.values = { ...this.withBasePrefix(prefix).values, unprefixedBaseUnitName: name };
    }
  }

  setIsOn(on: boolean): void {
    this.values.isOn = on;
  }

  baseToUnit(value: number): number {
    const { factor, offset } = this.prefixedLine();
    return value * factor + offset;
  }

  unitToBase(value: number): number {
    const { factor, offset } = this.prefixedLine();
    return (value - offset) / factor;
  }

  /** Of the unit that is converted, without prefix. */
  get baseName(): string {
    return this.values.unprefixedBaseUnitName;
  }

  /** Switched on and valid. */
  get isConverting(): boolean {
    return this.values.isOn && this.getErrorMessage() === undefined;
  }

  /** Prefix of the unit shown. */
  get shownPrefix(): UnitPrefix {
    return this.isConverting ? this.values.userUnitPrefix : this.values.baseUnitPrefix;
  }

  get shownName(): string {
    return (kPrefixNames.get(this.shownPrefix) ?? '') + this.unprefixedName;
  }

  /** Of the unit shown. */
  get unprefixedName(): string {
    return this.isConverting ? this.values.unprefixedUserUnitName : this.values.unprefixedBaseUnitName;
  }

  /** From samples, which have no prefix, to the unit shown with its prefix. */
  line(): UnitLine {
    const { factor, offset } = this.prefixedLine();
    return { factor: factor / prefixValue(this.values.baseUnitPrefix), offset };
  }

  /** From samples to the unit shown without its prefix. */
  unprefixedLine(): UnitLine {
    if (!this.isConverting) return { factor: 1, offset: 0 };
    const { factor, offset } = this.line();
    const scale = prefixValue(this.shownPrefix);
    return { factor: factor * scale, offset: offset * scale };
  }

  /** The hardware's range has changed the prefix: the points keep their meaning. */
  withBasePrefix(prefix: UnitPrefix): UnitSysImpl {
    const { baseUnitPrefix, baseValue1, baseValue2 } = this.values;
    return UnitSysImpl.from({
      ...this.values,
      baseUnitPrefix: prefix,
      baseValue1: rescale(baseValue1, baseUnitPrefix, prefix),
      baseValue2: rescale(baseValue2, baseUnitPrefix, prefix),
    });
  }

  private prefixedLine(): UnitLine {
    if (!this.isConverting) return { factor: 1, offset: 0 };
    const [base1, unit1, base2, unit2] = this.points();
    const factor = (unit2 - unit1) / (base2 - base1);
    return { factor, offset: unit1 - base1 * factor };
  }

  private points(): [number, number, number, number] {
    const { baseValue1, unitValue1, baseValue2, unitValue2 } = this.values;
    return [toNumber(baseValue1), toNumber(unitValue1), toNumber(baseValue2), toNumber(unitValue2)];
  }
}

export function prefixValue(prefix: UnitPrefix): number {
  return kPrefixValues.get(prefix) ?? 1;
}

/** The same quantity with another prefix. */
function rescale(value: string | number, from: UnitPrefix, to: UnitPrefix): string | number {
  const number = toNumber(value);
  if (!Number.isFinite(number)) return value;
  // 1 mV must not become 0.0010000000000000002 V.
  const scaled = Number((number * (prefixValue(from) / prefixValue(to))).toPrecision(15));
  return typeof value === 'string' ? String(scaled) : scaled;
}

/** Also of what a damaged file holds. */
function toNumber(value: unknown): number {
  if (typeof value === 'number') return value;
  if (typeof value !== 'string') return Number.NaN;
  return value.trim() === '' ? Number.NaN : Number(value);
}

function isClose(a: number, b: number): boolean {
  return Math.abs(a - b) <= 1e-12 * Math.max(Math.abs(a), Math.abs(b));
}
