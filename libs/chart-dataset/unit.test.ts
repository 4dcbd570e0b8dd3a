/*
 * Follows a unit from editing against the engine, through storage, to a new engine unit. The
 * creator pushes each setting to the engine and reads the result back, so expected values include
 * ones that the test never set. Prefix letters and a unit made without an engine are checked
 * apart.
 */
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { UnitPrefix, UnitSysImpl } from 'libs/zorbel/index';
import { expect, it, test, vi } from 'vitest';
import { scaleUnitsToPrefixedUnitsStr, Unit } from './unit';
import { UnitCreator } from './unit-creator';

it('edits an engine unit step by step and shows what the engine makes of it', () => {
  const onChange = vi.fn();
  const creator = new UnitCreator(new UnitSysImpl(), onChange);
  creator.setUnprefixedUnitName('Hg');
  creator.setPrefix(UnitPrefix.kMilli);
  creator.setUnitValue2('1000');
  // The base unit's name is shown until the user's unit is switched on.
  expect([creator.unitName, creator.userUnitName]).toEqual(['V', 'mHg']);
  creator.setIsOn(true);
  // Four setters have run, each reporting once; construction only reads from the engine and
  // reports nothing.
  expect([creator.unitName, creator.isValid, onChange.mock.calls.length]).toEqual(['mHg', true, 4]);

  const stored = JSON.parse(
    JSON.stringify(createSerialize(new PersistenceContextImpl({ filter: 'setting' }))(creator.createUnit())),
  );
  const unit = createDeserialize(new PersistenceContextImpl())<Unit>(stored);
  // Only the 1000 was set here; the other three numbers were read back from the engine.
  expect(String(unit)).toBe('mHg (0 => 0, 1 => 1000)');
  expect(unit.createUnitSys().getTwoPointConversionValues()).toEqual(creator.unitSys.getTwoPointConversionValues());

  creator.setBaseValue2('0');
  // Both base values are now 0, which the engine rejects, yet the callback still runs a fifth
  // time.
  expect([creator.isValid, onChange.mock.calls.length]).toEqual([false, 5]);
  expect(creator.createUnit().errorMessage).toBe('Both base values are the same.');
});

it('has only its decimal places when it is made of nothing', () => {
  expect([new Unit().decimalPlaces, new Unit().unitName]).toEqual([3, '']);
});

test.each([
  ['', 1],
  [' ', 1],
  ['m', 1e-3],
  ['M', 1e6],
  ['u', 1e-6],
  ['\u00b5', 1e-6],
  ['7', 0],
])('the prefix %j scales by %j', (prefix, factor) => expect(scaleUnitsToPrefixedUnitsStr(prefix)).toBe(factor));
