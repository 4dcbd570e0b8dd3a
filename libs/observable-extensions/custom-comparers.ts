/**
 * Whether two lists hold the identical elements in the same order: the equality test of computed lists, so that a
 * computation that gives the same members again does not count as a change.
 */
export const arraysContainSameObjects = (a: readonly unknown[], b: readonly unknown[]): boolean =>
  a.length === b.length && a.every((element, index) => Object.is(element, b[index]));
