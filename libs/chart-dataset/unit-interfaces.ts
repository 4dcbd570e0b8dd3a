/** The settings of a unit, and their way to and from the engine. */
import type { UnitSys, UnitValues } from 'engine/protocol/types';

export const kDefaultUnitDecimalPlaces = 3;

/** Why the settings make no valid conversion; absent when they do. */
export type UnitSettings = UnitValues & { errorMessage: string | undefined };

export function applyToUnitSys(unit: UnitValues, unitSys: UnitSys): void {
  unitSys.setTwoPointConversionValues(
    unit.baseValue1,
    unit.unitValue1,
    unit.baseValue2,
    unit.unitValue2,
    unit.unprefixedBaseUnitName,
    unit.baseUnitPrefix,
    unit.isOn,
    unit.unprefixedUserUnitName,
    unit.userUnitPrefix,
    unit.decimalPlaces,
  );
}

export function setFromUnitSys(unit: UnitSettings, unitSys: UnitSys): void {
  unit.errorMessage = unitSys.getErrorMessage();
  Object.assign(unit, unitSys.getTwoPointConversionValues());
}
