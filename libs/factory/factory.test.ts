/*
 * Tests three ways of finding things: by interface token, by a test function, and by name and
 * type. The registry is filled when the decorated class is evaluated, before the tests run, and
 * the tests of the registry share that one registration.
 */
import { FeaturesStore } from 'libs/varn-features/features-store-access';
import { isCloneable } from 'libs/varn-interfaces/cloneable';
import { queryInterface, requireInterface } from 'libs/varn-interfaces/query-interface';
import { describe, expect, it, vi } from 'vitest';
import { all, instances, is, query, register } from './index';

describe('the interface registry', () => {
  // Both tokens bear the same name and are still different interfaces, since the registry compares
  // tokens by identity.
  const IShape = register<{ area(): number }, { readonly kind: string }>('IShape');
  const IOther = register('IShape');

  // The two decorators both declare `IShape`; the set of classes still holds `Square` once.
  @is(IShape, IOther)
  @is(IShape)
  class Square {
    static readonly kind = 'square';
    area() {
      return 4;
    }
  }
  class Tile extends Square {}

  it('lists each declaring class once and derived ones not at all', () => {
    expect(all(IShape).map(shape => shape.kind)).toEqual(['square']);
    expect(all(register('IShape'))).toEqual([]);
    // Takes an element from a copy, so the registry must still hold the class afterwards.
    all(IShape).pop();
    expect(all(IShape)).toEqual([Square]);
  });

  it('makes new instances at every call', () => {
    const [first] = instances(IShape);
    expect(first.area()).toBe(4);
    expect(instances(IShape)[0]).not.toBe(first);
  });

  // `null` is an object to `typeof`, and an object without a prototype leaves nothing to walk;
  // both must give false and not throw.
  it.each([
    [new Square(), true],
    [new Tile(), true],
    [{}, false],
    [Object.create(null), false],
    [null, false],
    ['text', false],
    [undefined, false],
  ])('knows whether %s implements an interface', (object, expected) => expect(query(object, IOther)).toBe(expected));
});

it('finds an interface by its test, or says which one is missing', () => {
  const copy = { clone: () => copy };
  expect(requireInterface(copy, isCloneable)).toBe(copy);
  expect(queryInterface(undefined, isCloneable)).toBeUndefined();
  expect(() => requireInterface('a text', isCloneable)).toThrow(
    'Object does not support necessary interface: a text, interface query function: isCloneable',
  );
});

it('holds features by name and type', () => {
  const store = new FeaturesStore();
  const dispose = vi.fn();
  const filter = { descriptor: { name: 'Filter A', types: ['Channel Calculation Function'] as const }, dispose };
  const panel = { descriptor: { name: 'Filter A', types: ['Device UI'] as const } };
  store.add(filter);
  store.add(panel);
  expect(() => store.add(filter)).toThrow('name: Filter A and type: Channel Calculation Function was already added');
  expect(store.get('Filter A', '')).toBe(filter);
  expect(store.get('Filter A', 'Device UI')).toBe(panel);
  expect(store.allOfType('Device UI')).toEqual([panel]);
  // `panel` has no `dispose`, so clearing must cope with features that lack it.
  store.clear();
  expect(dispose).toHaveBeenCalledOnce();
  expect(store.allOfType('Device UI')).toEqual([]);
});
