import type { UnitPrefix } from 'engine/protocol/enums';
import type { UnitSys } from 'engine/protocol/types';
import { action } from 'mobx';
import { Unit } from './unit';
import { applyToUnitSys, setFromUnitSys, type UnitSettings } from './unit-interfaces';
import { withUnitSettings } from './with-unit-settings';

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
