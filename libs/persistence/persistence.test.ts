/*
 * Exercises writing object graphs to JSON records and reading them back through a context that
 * numbers the objects. Two classes register themselves in the shared factory while this module
 * loads, one for graph shapes and one for upgrades between stored versions. Unless a test passes a
 * context of its own, each write and each read starts with an empty table, so numbers begin at 0
 * and nothing carries over. Tests on streams, externals and completion pass a context, because
 * what it remembers between calls is what they check.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { list, objectNoRefs, objectOrRef, Persistable, persistableClass, varnSerializable } from './index';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize, type LoadOptions, varnDeserialize } from './load';
import { ObjectFactory, overrideObjectFactory, theObjectFactory } from './object-factory';
import { ObjectRef } from './object-ref';
import { makeUpgrade } from './persistable-class';
import { PersistenceContextImpl } from './persistence-context';
import { refOnly } from './references';
import { createSerialize, varnPreSerialize, varnSerialize } from './save';

/**
 * Listing no versions registers the class at version 1 alone, so asking the factory for version 2
 * throws.
 */
@persistableClass('Test-Node')
class Node extends Persistable {
  @varnSerializable() accessor name = '';
  @varnSerializable(objectOrRef()) accessor next: Node | undefined;
  @varnSerializable(refOnly()) accessor friend: Node | undefined;
  @varnSerializable(objectNoRefs()) accessor owned: Node | undefined;
  @varnSerializable(list(objectOrRef())) accessor others: Node[] = [];
  /**
   * Not a stored member, so every instance read starts with an empty list and the list shows how
   * often completion ran on it.
   */
  calls: string[] = [];

  static named(name: string, members: Partial<Node> = {}): Node {
    return Object.assign(new Node(), { name }, members);
  }
  override onUnresolvedExternalReferencesFound(): unknown {
    return this.name === 'can do without' ? 'ignore' : undefined;
  }
  override onDeserializeComplete(): void {
    this.calls.push('complete');
    // Thrown after the push, so a failing object still shows that it was called.
    if (this.name === 'fails') throw new Error('not today');
  }
}

const log: string[] = [];
/**
 * Supplies only a layout: it has no type id of its own. Records of versions 1 and 2 become `Steps`
 * instances whose stored members are taken from here, which is why the upgrade to version 4 can
 * see `old` on a `Steps`.
 */
class StepsV1 extends Persistable {
  @varnSerializable() accessor old = '';
}
/**
 * Version 3 is left out on purpose of the numbering: the factory then has a hole between 2 and 4.
 * The id `Test-StepsOfOld` is registered for version 1 only, and `Test-Former` for the current
 * version only.
 */
@persistableClass(
  'Test-Steps',
  ['Test-Former'],
  [
    { version: 1, schema: StepsV1, _typeId_: 'Test-StepsOfOld' },
    { version: 2, schema: StepsV1, upgrade: () => log.push('2') },
    { version: 4, upgrade: (steps: Steps & StepsV1) => log.push(`4:${steps.old}`) },
  ],
)
class Steps extends Persistable {
  @varnSerializable() accessor now = 'now';
}

/**
 * The trip through JSON text drops undefined members and leaves plain data, as a stored file
 * would.
 */
const write = (object: unknown, context = new PersistenceContextImpl()) =>
  JSON.parse(JSON.stringify(varnSerialize(null, object, context)));
/**
 * The options are spread last, so a context given by a test replaces the fresh one.
 */
const read = <T = Node>(json: unknown, options: LoadOptions = {}) =>
  varnDeserialize(Persistable, json, { persistenceContext: new PersistenceContextImpl(), ...options }) as T;

let warn: ReturnType<typeof vi.spyOn>;
let trace: ReturnType<typeof vi.spyOn>;
beforeEach(() => {
  log.length = 0;
  warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  trace = vi.spyOn(console, 'trace').mockImplementation(() => {});
});
afterEach(() => vi.restoreAllMocks());

test('a ring of objects is read as a ring', () => {
  const a = Node.named('a');
  a.next = Node.named('b', { next: a });
  const again = read(write(a));
  expect(again.next?.name).toBe('b');
  expect(again.next?.next).toBe(again);
  expect(again.calls).toEqual(['complete']);
});

// The root takes place 0 and `friend` reserves place 1, written as -1 - 1 = -2. When `others` then
// writes the object in full it keeps place 1 and leaves the set of objects only referred to, hence
// no externals. On reading, the instance made for -2 is found at place 1 and filled.
test('a reference that is read before its record gives the same object', () => {
  const shared = Node.named('shared');
  const json = write(Node.named('root', { friend: shared, others: [shared] }));
  expect(json.friend).toEqual({ _typeId_: 'Test-Node', version: 1, objIdx: -2 });
  expect(json.others[0]).toMatchObject({ objIdx: 1, name: 'shared' });
  expect(json).not.toHaveProperty('externals');
  const again = read(json);
  expect(again.friend).toBe(again.others[0]);
  expect(again.friend).toMatchObject({ name: 'shared', calls: ['complete'] });
});

test('an object written nowhere is listed as external, and fails the read unless it is supplied or waived', () => {
  const missing = Node.named('missing');
  const json = write(Node.named('root', { friend: missing }));
  const obj = { _typeId_: 'Test-Node', version: 1, referencingObjectTypeId: 'Test-Node', referencingObjectIndex: 0 };
  expect(json.externals).toEqual([{ obj, idx: 1 }]);
  expect(trace.mock.calls[0]?.[0]).toContain('1 object being persisted as refOnly() was never fully witten out');

  expect(() => read(json)).toThrow('unresolved external Persistables found');
  expect(read(json, { allowUnresolvedExternals: true }).friend).toBeInstanceOf(Node);

  // Externals are matched by type id and entered as held in full at their recorded place, here 1,
  // so the reference to them is not tracked as unresolved.
  const supplied = new PersistenceContextImpl({ externals: [missing], externalRefs: json.externals });
  expect(read(json, { persistenceContext: supplied }).friend).toBe(missing);

  // The name is changed in the record because the referring object, once read, is the one asked
  // whether it can do without.
  expect(read({ ...json, name: 'can do without' }).friend).toBeInstanceOf(Node);
});

test('an owned object cannot be written twice', () => {
  const owned = Node.named('owned');
  expect(() => write(Node.named('root', { owned, others: [Node.named('other', { owned })] }))).toThrow(
    '"owned" holds a Test-Node that was already written in this save',
  );
});

test('a stream keeps one context: later records refer to objects of earlier ones', () => {
  const shared = Node.named('shared');
  const context = new PersistenceContextImpl();
  // The first write gives `shared` place 0 and `later` gets place 1, so its `next` is written as
  // -1 - 0 = -1. A root that is already known is written in full again under its old number.
  const lines = [write(shared, context), write(Node.named('later', { next: shared }), context), write(shared, context)];
  expect(lines[1].next.objIdx).toBe(-1);
  expect(lines[2]).toEqual(lines[0]);

  const persistenceContext = new PersistenceContextImpl();
  const [first, later] = lines.map(line => read(line, { persistenceContext }));
  expect(later?.next).toBe(first);
  // Reading the third record finds place 0 filled and reuses the object there, so it does not
  // count as newly loaded and is not completed twice.
  expect(first?.calls).toEqual(['complete']);
});

// An instance starts at its stored version and takes each later step in turn: from 1 it logs "2",
// then "4:x". Without a version the lookup uses -1, which picks the newest layout, so no step
// runs.
test.each([
  ['the first version', { _typeId_: 'Test-Steps', version: 1, old: 'x' }, ['2', '4:x']],
  ['the first version under its old id', { _typeId_: 'Test-StepsOfOld', version: 1, old: 'x' }, ['2', '4:x']],
  ['the second version', { _typeId_: 'Test-Steps', version: 2, old: 'x' }, ['4:x']],
  ['the current version', { _typeId_: 'Test-Steps', version: 4 }, []],
  ['no version at all', { _typeId_: 'Test-Steps' }, []],
])('a record of %s takes the steps after it', (_name, record, steps) => {
  // Named by its class or not, a record is read by its own type id and version.
  for (const clazz of [Persistable, Steps]) {
    // `beforeEach` runs once for each row, not for each class in this loop.
    log.length = 0;
    const persistenceContext = new PersistenceContextImpl();
    const object = varnDeserialize<Persistable>(clazz, { objIdx: 0, ...record }, { persistenceContext });
    expect(log).toEqual(steps);
    expect(object.constructor).toBe(Steps);
    // The upgrade also switches the layout and the type id, so even a record stored under the old
    // id is written as `Test-Steps` with `now` and without `old`.
    expect(write(object)).toMatchObject({ objIdx: 0, _typeId_: 'Test-Steps', version: 4, now: 'now' });
    expect(write(object)).not.toHaveProperty('old');
  }
});

// A legacy id maps to the plain constructor, without the upgrade that would reset the type id, so
// the stored id survives a rewrite. A known id with an unregistered version, here 1, throws.
test('a legacy id is read at the current version only, and kept', () => {
  const record = { objIdx: 0, _typeId_: 'Test-Former', version: 4, now: 'y' };
  expect(write(read(record))).toEqual(record);
  expect(() => read({ ...record, version: 1 })).toThrow('product upgrade needed');
});

// Version 5 lies past the newest and 3 falls in the hole; both fail because the id is known but
// the version is not. An unknown id gives no maker at all and fails with the other message.
test.each([
  ['product upgrade needed', { _typeId_: 'Test-Steps', version: 5 }],
  ['product upgrade needed', { _typeId_: 'Test-Steps', version: 3 }],
  ['Unable to find clazz for typeId: Test-Nobody, version: -1', { _typeId_: 'Test-Nobody' }],
  ['missing necessary type information', { name: 'x' }],
  ['missing necessary type information', 'damaged'],
  ['no JSON value', null],
])('refuses with "%s"', (message, record) => {
  expect(() => read(record)).toThrow(message);
});

// The reference -2 puts a `Steps` at place 1 first; the full record numbered 1 then finds it there
// and claims to be a `Test-Node`.
test('an object of another type at the same number is refused', () => {
  const record = {
    objIdx: 0,
    _typeId_: 'Test-Node',
    version: 1,
    friend: { _typeId_: 'Test-Steps', version: 4, objIdx: -2 },
  };
  const others = [{ _typeId_: 'Test-Node', version: 1, objIdx: 1 }];
  expect(() => read({ ...record, others })).toThrow('wrong type, got: Test-Steps, expected: Test-Node');
});

test('type ids are unique, in a copied factory too', () => {
  const copy = ObjectFactory.fromExisting(theObjectFactory);
  const make = () => new Node();
  expect(() => copy.addClazz('Test-Node', 1, make)).toThrow('Test-Node is not unique');
  copy.addClazz('Test-Node', 2, make);
  // The copy has version lists of its own, so the version 2 added to it stays unknown to the
  // shared factory.
  expect(() => theObjectFactory.getClazz('Test-Node', 2)).toThrow('product upgrade needed');
  const restore = overrideObjectFactory(new ObjectFactory());
  expect(() => read(write(new Node()))).toThrow('Unable to find clazz');
  // The shared factory is module state, so later tests could read nothing if the empty one stayed
  // in place.
  restore();
});

test('completion leaves objects alone that were there before, and goes on after a failure', () => {
  const context = new PersistenceContextImpl();
  const before = Node.named('before');
  context.setExternal(0, before);
  const record = write(Node.named('fails', { next: Node.named('fine') }));
  // Place 0 is taken by `before`, so the root and its neighbour are renumbered to 5 and 6; at
  // number 0 the root would be read into `before` instead.
  const root = read({ ...record, objIdx: 5, next: { ...record.next, objIdx: 6 } }, { persistenceContext: context });
  expect(before.calls).toEqual([]);
  expect(root.calls).toEqual(['complete']);
  expect(root.next?.calls).toEqual(['complete']);
  expect(warn).toHaveBeenCalledExactlyOnceWith('Object onDeserializeComplete() failed with error:', expect.any(Error));
});

test('bound functions leave absent values absent and take the position that a mapping passes', () => {
  const context = new PersistenceContextImpl();
  const records = [new Node(), undefined].map(createSerialize(context));
  expect(records).toEqual([expect.objectContaining({ objIdx: 0 }), undefined]);
  const readContext = new PersistenceContextImpl();
  // In JSON text the undefined entry has become null, so only the first record is read. Functions
  // bound to a context leave completion to the caller, which is why `calls` is still empty here.
  const [node] = JSON.parse(JSON.stringify(records)).slice(0, 1).map(createDeserialize(readContext));
  expect(node.calls).toEqual([]);
  callOnDeserializeCompleteOnNewObjects(readContext);
  expect(node.calls).toEqual(['complete']);
});

test('before a save each object reached fetches its state, one after the other', async () => {
  const order: string[] = [];
  const fetching = (name: string) =>
    Object.assign(Node.named(name), {
      onBeforeSerializeAsync: async () => {
        order.push(`${name} starts`);
        // Gives up control in the middle, so fetches that overlapped would show up in the order.
        // `b` is reachable through both `next` and `others` but fetches once.
        await Promise.resolve();
        order.push(`${name} ends`);
      },
    });
  const a = fetching('a');
  a.next = fetching('b');
  a.others = [a.next];
  await varnPreSerialize(a);
  expect(order).toEqual(['a starts', 'a ends', 'b starts', 'b ends']);
});

// The reference names a file instead of a number. With only `f2` supplied, the id `f1` still has a
// waiting place in the list, and that id is reported.
test('objects from files take their place in lists; a missing file fails the read', () => {
  const reference = { _typeId_: 'Test-Node', persistenceFileId: 'f1' };
  const record = { objIdx: 0, _typeId_: 'Test-Node', version: 1, others: [reference] };
  const load = (persistenceFileId: string) =>
    read(record, {
      persistenceContext: new PersistenceContextImpl({ manageFileReferences: true }),
      fileReferences: [{ persistenceFileId, content: JSON.stringify(write(Node.named('filed'))) }],
    });
  expect(load('f1').others[0]).toMatchObject({ name: 'filed', calls: ['complete'] });
  expect(() => load('f2')).toThrow('Unresolved file references in project: f1');
});

test('numbers of objects and references map one to one', () => {
  const context = new PersistenceContextImpl();
  const [a, b] = [new Node(), new Node()];
  // `a` is first only referred to, at place 0, then added in full without moving; `b` is added in
  // full at 1, and a later reference to it answers the same place.
  expect([context.addRefOnly(a), context.addObject(b), context.addObject(a), context.addRefOnly(b)]).toEqual([
    0, 1, 0, 1,
  ]);
  expect(context.getExternals()).toEqual([]);
  expect(new ObjectRef('A', 1, 5)).toMatchObject({ objIdx: -6 });
  expect([-1, 4].map(ObjectRef.makeObjectIndex)).toEqual([0, 4]);
  expect([0, -3].map(ObjectRef.makeRefIndex)).toEqual([-1, -3]);
  expect(context.getObject(-1)).toBe(context.getObject(0));
  context.clear();
  expect(context.addObject(b)).toBe(0);
});

test('upgrade steps of parsed records are chained', () => {
  const upgrade = makeUpgrade(
    (record: { a: number }, by: number) => ({ b: record.a + by }),
    (record: { b: number }, by: number) => ({ c: record.b * by }),
  );
  // Both steps get the same extra argument: 1 + 3 = 4, then 4 * 3 = 12. With no steps the record
  // comes back as it was.
  expect(upgrade({ a: 1 }, 3)).toEqual({ c: 12 });
  expect(makeUpgrade()('same')).toBe('same');
});
