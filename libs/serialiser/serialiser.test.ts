/*
 * Sends values through the serialiser in both directions and compares the stored form and what is
 * read from it. `write` and `read` wrap a prop schema in a schema with the single member `value`,
 * so a form of storing can be tested without a class. The decorated classes add what this cannot
 * show: inherited members, an alias and the completion hook. Since deserialisers report through
 * callbacks, some tests also check when, how often and with what a callback is called. A table of
 * refusals covers wrong declarations as well as wrong data.
 */
import { DateTime, Duration } from 'luxon';
import { expect, test, vi } from 'vitest';
import { auto } from './auto';
import { deserialize, update } from './deserialize';
import { createModelSchema, createSimpleSchema, getDefaultModelSchema, type PropSchema, SKIP } from './model-schema';
import { primitive, settingPrimitive } from './primitive';
import { alias, isoDateTime, list, map, mapAsArray, object } from './prop-types';
import { serializable } from './serializable';
import { serialize } from './serialize';

class Point {
  @serializable accessor x = 0;
  @serializable accessor y = 0;
  /**
   * Stays undefined until the hook runs, so an empty array proves a call without arguments.
   */
  completedWith: unknown[] | undefined;
  onDeserializeComplete(...args: unknown[]): void {
    this.completedWith = args;
  }
}

class Shape {
  @serializable accessor name = 'shape';
  @serializable(object(Point)) accessor origin: Point | null = new Point();
}

/**
 * Its members come after those of Shape in the JSON, because a schema writes its base level first.
 */
class Path extends Shape {
  @serializable(list(object(Point))) accessor points: Point[] | undefined;
  @serializable(map()) accessor weights = new Map<unknown, unknown>();
  @serializable(alias('c', primitive())) accessor colour = 'red';
}

/**
 * The member is named `value`, which is why that key turns up in the expected message for a list.
 */
const one = (type: PropSchema) => createSimpleSchema({ value: type });
const write = (type: PropSchema, value: unknown) => (serialize(one(type), { value }) as { value?: unknown }).value;
/**
 * No callback is passed, so a failed read throws here; the table of refusals relies on this.
 */
const read = (type: PropSchema, value: unknown) => (deserialize(one(type), { value }) as { value?: unknown }).value;

test('members are written from the base class down and read back', () => {
  const path = new Path();
  // Replaces the point made by the constructor, to show that null is stored as null and not left
  // out.
  path.origin = null;
  path.points = [new Point()];
  path.weights.set(1, 'a');
  // With null as the schema, the object's own default schema is used.
  const json = serialize(null, path);
  expect(JSON.stringify(json)).toBe(
    '{"name":"shape","origin":null,"points":[{"x":0,"y":0}],"weights":{"1":"a"},"c":"red"}',
  );
  // Only the alias counts as the stored key: `c` sets the colour, and the entry under the member's
  // own name has no effect.
  const again = deserialize(Path, { ...(json as object), c: 'blue', colour: 'ignored' }) as Path;
  expect(again).toBeInstanceOf(Path);
  expect(again).toMatchObject({ name: 'shape', origin: null, colour: 'blue', points: [{ x: 0, completedWith: [] }] });
  // The number 1 has become the text "1", as JSON keys are text.
  expect([...again.weights]).toEqual([['1', 'a']]);
});

test('a list is written with the schema of its first element; an empty one needs none', () => {
  expect(serialize(null, [])).toEqual([]);
  // The second element is a plain object without a schema. It is written because the schema of the
  // first one serves the whole list.
  expect(serialize(null, [new Point(), { x: 1, y: 2 }])).toEqual([
    { x: 0, y: 0 },
    { x: 1, y: 2 },
  ]);
});

test('a class without stored members has the schema of its nearest base', () => {
  class Plain extends Path {}
  expect(getDefaultModelSchema(Plain)).toBe(getDefaultModelSchema(Path));
  expect(getDefaultModelSchema(undefined)).toBeNull();
  expect(getDefaultModelSchema({ serializeInfo: getDefaultModelSchema(Point) })).toBe(getDefaultModelSchema(Point));
});

test('missing keys keep what the constructor gave; SKIP and false leave members out', () => {
  // SKIP is returned by a serializer that has run, while a member declared as false is passed over
  // before any serializer is called.
  const skipping = { ...primitive(), serializer: () => SKIP };
  const schema = createSimpleSchema({ a: skipping, b: false, c: true });
  expect(serialize(schema, { a: 1, b: 2, c: 3 })).toEqual({ c: 3 });
  expect(deserialize(Shape, {})).toMatchObject({ name: 'shape', origin: { x: 0 } });
});

test('update reads only the members that the record holds', () => {
  const path = Object.assign(new Path(), { colour: 'green' });
  // Kept to check below that the update refills this very map instead of assigning a new one.
  const { weights } = path;
  weights.set('old', 1);
  const done = vi.fn();
  update(path, { name: 'new', weights: { a: 2 } }, done);
  expect(path).toMatchObject({ name: 'new', colour: 'green' });
  expect(path.weights).toBe(weights);
  expect([...weights]).toEqual([['a', 2]]);
  expect(done).toHaveBeenCalledExactlyOnceWith(undefined, path);
});

// `JSON.parse` is used for the expected value because it makes "__proto__" an ordinary key,
// whereas an object literal would set the prototype.
test.each([
  ['absent list', list(), undefined, undefined],
  ['map with a hostile key', map(), new Map([['__proto__', 1]]), JSON.parse('{"__proto__":1}')],
  ['values with keys of their own', mapAsArray(object(Point), 'x'), new Map([[0, new Point()]]), [{ x: 0, y: 0 }]],
  ['duration', isoDateTime(Duration), Duration.fromObject({ minutes: 5 }), 'PT5M'],
  ['no date', isoDateTime(DateTime), null, null],
])('%s is written', (_name, type, value, expected) => {
  expect(write(type, value)).toEqual(expected);
});

test('a date-time keeps its offset', () => {
  const text = '2024-03-01T10:00:00.000+11:00';
  const time = read(isoDateTime(DateTime), text) as DateTime;
  // Luxon counts offsets in minutes, so +11:00 gives 660 whatever the zone of the machine.
  expect(time.offset).toBe(11 * 60);
  expect(write(isoDateTime(DateTime), time)).toBe(text);
});

test('values with equal keys: the later one wins', () => {
  const points = [
    { x: 1, y: 1 },
    { x: 1, y: 2 },
  ];
  // Both points have x = 1 and so share one key; the second, with y = 2, replaces the first.
  expect(read(mapAsArray(object(Point), 'x'), points)).toMatchObject({ 1: { y: 2 } });
});

test('a list keeps its order when elements complete late', () => {
  const late: (() => void)[] = [];
  // Completes nothing yet. As `unshift` puts the newest function in front, the loop below finishes
  // the elements in the order 3, 2, 1.
  const slow: PropSchema = { ...primitive(), deserializer: (json, done) => late.unshift(() => done(undefined, json)) };
  const callback = vi.fn();
  const target = deserialize(one(list(slow)), { value: [1, 2, 3] }, { callback }) as { value?: unknown };
  // The target is returned at once, but the callback waits for the last element.
  expect(callback).not.toHaveBeenCalled();
  for (const finish of late) finish();
  expect(target.value).toEqual([1, 2, 3]);
  expect(callback).toHaveBeenCalledExactlyOnceWith(undefined, target);
});

test('a read reports its first error once, and assigns nothing after it', () => {
  const schema = createSimpleSchema({ a: true, b: true, c: true });
  const callback = vi.fn();
  const target = deserialize(schema, { a: 1, b: {}, c: [] }, { callback });
  // `a` was read before the failure and stays. `c` is wrong as well, yet neither its value nor its
  // error gets through.
  expect(target).toEqual({ a: 1 });
  expect(callback).toHaveBeenCalledExactlyOnceWith('[serialiser] this value is not primitive: [object Object]');
});

/**
 * Has no decorated member and no decorated base, so no default schema can be found for it.
 */
class Undeclared {}

test.each([
  ['this value is not primitive', () => write(primitive(), {})],
  ['expected array (like) object (key: value)', () => write(list(), null)],
  ['expected object or Map', () => write(map(), undefined)],
  ['expected JSON array', () => read(list(), null)],
  ['expected JSON object', () => read(map(), 'text')],
  ['this value is not primitive', () => read(list(), [{}])],
  ['Failed to find default schema for null', () => serialize(null, new Undeclared())],
  ['expected modelSchema, got undefined', () => write(object(Undeclared), new Undeclared())],
  ['No modelschema provided', () => object(undefined as never)],
  ['first argument should be model schema', () => deserialize(Undeclared, {})],
  ['provided prop is aliased', () => list(alias('a'))],
  ['provided prop is already aliased', () => alias('a', alias('b'))],
  ['too few arguments', () => serializable(undefined as never)],
  ['one cannot simply put define a model schema for Object', () => createModelSchema(Object, {})],
  ['update needs an object', () => update(one(primitive()), [], {}, undefined)],
])('refuses with "%s"', (message, act) => {
  // A text given to `toThrow` only has to occur in the message, so the table can list just the
  // beginnings.
  expect(act).toThrow(`[serialiser] ${message}`);
});

test('settings are marked as such', () => {
  expect(settingPrimitive().dataType).toBe('setting');
});

test('auto stores values of any kind', () => {
  const value = { list: [1, { deep: true }], point: Object.assign(new Point(), { x: 5 }), none: null };
  const json = write(auto, value);
  // The point carries the name of its class, from which it is made again on reading; the plain
  // object gets no such mark.
  expect(json).toEqual({ list: [1, { deep: true }], point: { x: 5, y: 0, _autoObjId_: 'Point' }, none: null });
  const again = read(auto, json) as typeof value;
  expect(again).toMatchObject({ list: [1, { deep: true }], none: null });
  expect(again.point).toBeInstanceOf(Point);
  expect(again.point.x).toBe(5);

  expect(() => write(auto, { _typeId_: 'A' })).toThrow('does not support classes with custom schemas');
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // A class name that is not known costs only the entry that bears it: `bad` is left out with one
  // warning and `good` is still read.
  expect(read(auto, { good: 1, bad: { _autoObjId_: 'Nobody' } })).toEqual({ good: 1 });
  expect(warn).toHaveBeenCalledOnce();
});
