import type { UnitSys } from 'engine/protocol/types';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { UnitSysImpl } from 'libs/zorbel/index';
import { kUnitPrefixes } from 'libs/zorbel-sys/zorbel-enums';
import { applyToUnitSys, setFromUnitSys } from './unit-interfaces';
import { withUnitSettings } from './with-unit-settings';

/** A copy of an engine unit's settings, which can be stored. Changing it changes nothing in the engine. */
@persistableClass('Unit')
export class Unit extends withUnitSettings(Persistable) {
  constructor(unitSys?: UnitSys) {
    super();
    if (unitSys) setFromUnitSys(this, unitSys);
  }

  createUnitSys(): UnitSys {
    const unitSys = new UnitSysImpl();
    applyToUnitSys(this, unitSys);
    return unitSys;
  }

  override toString(): string {
    const { unitName, baseValue1, unitValue1, baseValue2, unitValue2 } = this;
    return `${unitName} (${baseValue1} => ${unitValue1}, ${baseValue2} => ${unitValue2})`;
  }
}

/** The factor that a prefix letter stands for; 0 for any other character. */
export function scaleUnitsToPrefixedUnitsStr(prefix: string): number {
  if (prefix.trim() === '') return 1;
  return kUnitPrefixes.getPrefixValueForEnum(kUnitPrefixes.getEnumForPrefixName(prefix)) ?? 0;
}
