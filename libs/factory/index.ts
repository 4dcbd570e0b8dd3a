/**
 * How parts of the program find each other's contributions without importing them: a class declares which interfaces it
 * implements (`@is(IMenuProvider)`), and others ask for the classes of an interface. Lookups see the classes of the
 * modules loaded so far.
 */

/** Stands for an interface: what its instances offer, and what its classes offer without one. Told apart by identity. */
export interface InterfaceToken<Instance = unknown, Static = unknown> {
  /** For diagnostics only. */
  readonly name: string;
  readonly types?: { instance: Instance; static: Static };
}

type ImplementingClass<Token> =
  Token extends InterfaceToken<infer Instance, infer Static>
    ? (abstract new (...args: never[]) => Instance) & Static
    : never;

type ClassOfAll<Tokens extends readonly unknown[]> = Tokens extends readonly [infer First, ...infer Rest]
  ? ImplementingClass<First> & ClassOfAll<Rest>
  : unknown;

const implementers = new Map<InterfaceToken, Set<unknown>>();

export const register = <Instance = unknown, Static = unknown>(name: string): InterfaceToken<Instance, Static> => ({
  name,
});

/** Derived classes are found by `query` only, unless they declare the interface as well. */
export const is =
  <const Tokens extends readonly InterfaceToken[]>(...tokens: Tokens) =>
  <Class extends ClassOfAll<Tokens>>(declaring: Class, _context?: ClassDecoratorContext): void => {
    for (const token of tokens) {
      const classes = implementers.get(token) ?? new Set();
      implementers.set(token, classes.add(declaring));
    }
  };

/** The classes that declared the interface, in that order. */
export const all = <Instance, Static>(token: InterfaceToken<Instance, Static>): (Static & (new () => Instance))[] =>
  [...(implementers.get(token) ?? [])] as (Static & (new () => Instance))[];

/** One new instance of each of these classes. */
export const instances = <Instance, Static>(token: InterfaceToken<Instance, Static>): Instance[] =>
  all(token).map(implementer => new implementer());

/** Whether the object's class, or one it derives from, declared the interface. */
export function query<Instance>(object: unknown, token: InterfaceToken<Instance>): object is Instance {
  const classes = implementers.get(token);
  if (!classes || typeof object !== 'object') return false;
  for (let type = object && Object.getPrototypeOf(object); type; type = Object.getPrototypeOf(type)) {
    if (classes.has(type.constructor)) return true;
  }
  return false;
}
