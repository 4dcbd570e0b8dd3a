/**
 * Whether two lists hold the identical elements in the same order: the equality test of computed lists, so that a
 * computation that gives the same members again does not count as a change.
 */
export const arraysContainSameObjects = <T>(a: readonly T[], b: readonly T[]): boolean =>
  a.length === b.length && a.every((element, index) => Object.is(element, b[index]));
