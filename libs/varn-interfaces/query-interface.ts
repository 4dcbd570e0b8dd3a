/**
 * Interfaces as tests on an object, as a rule for one characteristic operation. New interfaces are declared with
 * `libs/factory` instead.
 */
export type InterfaceTest<T> = (object: unknown) => object is T;

export const queryInterface = <T>(object: unknown, test: InterfaceTest<T>): T | undefined =>
  object !== undefined && object !== null && test(object) ? object : undefined;

export function requireInterface<T>(object: unknown, test: InterfaceTest<T>): T {
  const found = queryInterface(object, test);
  if (found !== undefined) return found;
  throw new Error(
    `Unexpected error. Object does not support necessary interface: ${object}, interface query function: ${test.name}`,
  );
}
