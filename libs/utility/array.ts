/** Walks over lists that wait for each element's work, and updates that keep the list object and what did not change. */

export async function asyncForEach<T>(
  list: readonly T[],
  visit: (element: T, index: number, list: readonly T[]) => unknown,
): Promise<void> {
  for (const [i, element] of list.entries()) await visit(element, i, list);
}

/** Stops at the first true answer. */
export async function asyncSome<T>(
  list: readonly T[],
  test: (element: T, index: number, list: readonly T[]) => boolean | PromiseLike<boolean>,
): Promise<boolean> {
  for (const [i, element] of list.entries()) if (await test(element, i, list)) return true;
  return false;
}

export async function asyncMap<T, R>(
  list: readonly T[],
  change: (element: T, index: number, list: readonly T[]) => R | PromiseLike<R>,
): Promise<R[]> {
  const results: R[] = [];
  for (const [i, element] of list.entries()) results.push(await change(element, i, list));
  return results;
}

/** From `begin` in steps of one, without `end`. */
export const range = (begin: number, end: number): number[] =>
  Array.from({ length: Math.max(0, Math.ceil(end - begin)) }, (_, i) => begin + i);

/** "0", "1", … */
export const generateIntegerIds = (count: number): string[] => range(0, count).map(String);

/** In a list that rises: the place of the first element that is not less. Elements that are no numbers say which they have. */
export function placeNotLess(list: readonly number[], least: number): number;
export function placeNotLess<T>(list: readonly T[], least: number, numberOf: (element: T) => number): number;
export function placeNotLess<T>(list: readonly T[], least: number, numberOf: (element: T) => number = Number): number {
  let low = 0;
  let high = list.length;
  while (low < high) {
    const middle = (low + high) >> 1;
    if (numberOf(list[middle] as T) < least) low = middle + 1;
    else high = middle;
  }
  return low;
}

/** A copy without the last element. */
export const popped = <T>(list: readonly T[]): T[] => list.slice(0, -1);

const haveSameElements = <T>(list: readonly T[], other: readonly T[], same: (a: T, b: T) => boolean): boolean =>
  list.length === other.length && list.every((element, i) => same(element, other[i]));

/** A list that holds the wanted elements already is not touched, so that its observers stay quiet. */
export function updateArrayInPlace<T>(existing: T[], wanted: readonly T[]): void {
  if (haveSameElements(existing, wanted, Object.is)) return;
  const content = [...wanted];
  existing.length = 0;
  for (const element of content) existing.push(element);
}

export interface ComparableObject<T> {
  equals(other: T): boolean;
  init?(): void;
  dispose?(): void;
}

/**
 * As `updateArrayInPlace`, for objects that own something. An existing object stays in use where a wanted one equals it;
 * only new ones are initialised, and those no longer wanted are disposed.
 */
export function updateArrayOfObjectsInPlace<T extends ComparableObject<T>>(existing: T[], wanted: readonly T[]): void {
  if (haveSameElements(existing, wanted, (a, b) => a.equals(b))) {
    wanted.forEach((element, i) => {
      if (element !== existing[i]) element.dispose?.();
    });
    return;
  }

  const content = wanted.map(element => {
    const kept = existing.find(old => old.equals(element));
    if (kept) return kept;
    element.init?.();
    return element;
  });
  for (const old of [...existing]) if (!content.includes(old)) old.dispose?.();

  // One by one: after a single exchange of all elements, observers of an observable list can lose it.
  existing.length = 0;
  for (const element of content) existing.push(element);
}
