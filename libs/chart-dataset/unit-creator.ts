import type { UnitPrefix } from 'engine/protocol/enums';
import type { UnitSys } from 'engine/protocol/types';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { action } from 'mobx';
import { Unit } from './unit';
import { applyToUnitSys, setFromUnitSys, type UnitSettings } from './unit-interfaces';
import { withUnitSettings } from './with-unit-settings';

/** In the unit that the data have where it was taken. */
export interface MeasuredValue {
  readonly value: number;
  readonly prefix: UnitPrefix;
  readonly unprefixedUnitName: string;
}

/** Edits an engine unit one setting at a time and shows what the engine makes of it. The unit stays its maker's. */
export class UnitCreator extends withUnitSettings(Object) {
  constructor(
    readonly unitSys: UnitSys,
    /** Called after every change, valid or not, when the engine has it. */
    private readonly onValidChange?: () => void,
  ) {
    super();
    this.refreshFromSys();
  }

  get isValid(): boolean {
    return !this.errorMessage;
  }

  setUnprefixedUnitName(name: string): void {
    this.change({ unprefixedUserUnitName: name });
  }
  setBaseValue1(value: string | number): void {
    this.change({ baseValue1: value });
  }
  setUnitValue1(value: string | number): void {
    this.change({ unitValue1: value });
  }
  setBaseValue2(value: string | number): void {
    this.change({ baseValue2: value });
  }
  setUnitValue2(value: string | number): void {
    this.change({ unitValue2: value });
  }
  /**
   * Takes a value out of the data as one of the two base values. When it has another base unit, the conversion is from that one on
   * for data in it, and the other point is open: what it said was of the former unit.
   */
  @action setMeasuredPoint(point: 1 | 2, { value, prefix, unprefixedUnitName }: MeasuredValue): void {
    const isOfBase = unprefixedUnitName === this.unprefixedBaseUnitName;
    if (!isOfBase) {
      const others = point === 1 ? { baseValue2: '', unitValue2: '' } : { baseValue1: '', unitValue1: '' };
      Object.assign(this, { ...others, unprefixedBaseUnitName: unprefixedUnitName, baseUnitPrefix: prefix });
    }
    // 100 mV must not become 0.100000001490116 V: samples have no more digits.
    const scaled = Number((value * (scaleOf(prefix) / scaleOf(this.baseUnitPrefix))).toPrecision(7));
    this.change(point === 1 ? { baseValue1: scaled } : { baseValue2: scaled });
  }
  setIsOn(isOn: boolean): void {
    this.change({ isOn });
  }
  setPrefix(prefix: UnitPrefix): void {
    this.change({ userUnitPrefix: prefix });
  }
  setDecimalPlaces(places: number): void {
    this.change({ decimalPlaces: places });
  }

  /** As the engine has it after the last change. */
  createUnit(): Unit {
    return new Unit(this.unitSys);
  }

  @action refreshFromSys(): void {
    setFromUnitSys(this, this.unitSys);
  }

  @action apply(): void {
    applyToUnitSys(this, this.unitSys);
    this.onValidChange?.();
    this.refreshFromSys();
  }

  @action private change(settings: Partial<UnitSettings>): void {
    Object.assign(this, settings);
    this.apply();
  }
}

const scaleOf = (prefix: UnitPrefix): number => kUnitPrefixes.getPrefixValueForEnum(prefix) ?? 1;
