import { UnitPrefix } from 'engine/protocol/enums';
import type { UnitValues } from 'engine/protocol/types';
import { varnSerializable } from 'libs/persistence/varn-serializable';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { observable } from 'mobx';
import { kDefaultUnitDecimalPlaces, type UnitSettings } from './unit-interfaces';

/**
 * The settings of a unit and what is shown of them. Two points say which value in the user's unit stands for which one in
 * the base unit, in which the hardware or a calculation delivers.
 */
export const withUnitSettings = <Base extends Constructor>(BaseClass: Base) =>
  class WithUnitSettings extends BaseClass implements UnitSettings {
    @varnSerializable() @observable accessor baseValue1: string | number = '';
    @varnSerializable() @observable accessor unitValue1: string | number = '';
    @varnSerializable() @observable accessor baseValue2: string | number = '';
    @varnSerializable() @observable accessor unitValue2: string | number = '';
    @varnSerializable() @observable accessor unprefixedBaseUnitName = '';
    @varnSerializable() @observable accessor baseUnitPrefix = UnitPrefix.kNoPrefix;
    /** The user's unit is shown. */
    @varnSerializable() @observable accessor isOn = false;
    @varnSerializable() @observable accessor unprefixedUserUnitName = '';
    @varnSerializable() @observable accessor userUnitPrefix = UnitPrefix.kNoPrefix;
    @varnSerializable() @observable accessor decimalPlaces = kDefaultUnitDecimalPlaces;
    @observable accessor errorMessage: string | undefined;

    get baseUnitName(): string {
      return prefixed(this.baseUnitPrefix, this.unprefixedBaseUnitName);
    }
    get userUnitName(): string {
      return prefixed(this.userUnitPrefix, this.unprefixedUserUnitName);
    }
    get unitName(): string {
      return unitNameOf(this);
    }
    get unprefixedUnitName(): string {
      return this.isOn ? this.unprefixedUserUnitName : this.unprefixedBaseUnitName;
    }
    get prefix(): UnitPrefix {
      return this.isOn ? this.userUnitPrefix : this.baseUnitPrefix;
    }
  };

/** With its prefix, as it is shown. */
export const unitNameOf = (unit: UnitValues): string =>
  unit.isOn
    ? prefixed(unit.userUnitPrefix, unit.unprefixedUserUnitName)
    : prefixed(unit.baseUnitPrefix, unit.unprefixedBaseUnitName);

const prefixed = (prefix: UnitPrefix, name: string): string =>
  `${kUnitPrefixes.getPrefixNameForEnum(prefix) ?? ''}${name}`;
