/**
 * Whether a list that was made on the fly says the same as an earlier one. Only the properties of the first value are looked
 * at. Pairs that are being compared count as equal, so that models which refer to each other come to an end.
 */
type Pairs = Map<object, Set<object>>;

export function deepCompareArrays(
  first: readonly unknown[],
  second: readonly unknown[],
  pairs: Pairs = new Map(),
): boolean {
  if (first === second || isUnderWay(first, second, pairs)) return true;
  return first.length === second.length && first.every((item, i) => areEqual(item, second[i], pairs));
}

export function deepCompareObjects(first: object, second: object, pairs: Pairs = new Map()): boolean {
  if (first === second || isUnderWay(first, second, pairs)) return true;
  if (!showsItsState(first) || !showsItsState(second)) return false;
  for (const name of namesOfState(first)) if (!areEqual(read(first, name), read(second, name), pairs)) return false;
  return true;
}

function areEqual(first: unknown, second: unknown, pairs: Pairs): boolean {
  if (first === second) return true;
  if (Array.isArray(first) || Array.isArray(second)) {
    return Array.isArray(first) && Array.isArray(second) && deepCompareArrays(first, second, pairs);
  }
  return isObject(first) && isObject(second) && deepCompareObjects(first, second, pairs);
}

function isUnderWay(first: object, second: object, pairs: Pairs): boolean {
  const others = pairs.get(first) ?? new Set();
  if (others.has(second)) return true;
  pairs.set(first, others.add(second));
  return false;
}

const isObject = (value: unknown): value is object => typeof value === 'object' && value !== null;

/** Maps, sets and dates keep theirs where no property leads: two of them are never taken for equal. */
const showsItsState = (object: object): boolean =>
  Array.isArray(object) || Object.prototype.toString.call(object) === '[object Object]';

const read = (object: object, name: string): unknown => (object as Record<string, unknown>)[name];

/** Enumerable properties, and the declared fields of models, which are accessors of their classes. */
function* namesOfState(object: object): Generator<string> {
  for (const name in object) yield name;
  if (Array.isArray(object)) return;
  for (
    let type = Object.getPrototypeOf(object);
    type && type !== Object.prototype;
    type = Object.getPrototypeOf(type)
  ) {
    for (const [name, { get, set }] of Object.entries(Object.getOwnPropertyDescriptors(type))) {
      if (get && set) yield name;
    }
  }
}
