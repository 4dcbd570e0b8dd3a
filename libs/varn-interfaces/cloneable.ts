/** Objects that give a copy of themselves; what the options are is fixed by the kind of object. */
import { queryInterface, requireInterface } from './query-interface';

export interface Cloneable<Options = unknown, Copy = unknown> {
  clone(options: Options): Copy;
}

export const isCloneable = (object: unknown): object is Cloneable =>
  typeof (object as Partial<Cloneable> | null | undefined)?.clone === 'function';

export const queryCloneable = (object: unknown): Cloneable | undefined => queryInterface(object, isCloneable);
export const requireCloneable = (object: unknown): Cloneable => requireInterface(object, isCloneable);

/** The same queries for one kind of object, kept as named constants by those who clone it. */
export const queryCloneableUsingOptions = <Options, Copy = unknown>() =>
  queryCloneable as (object: unknown) => Cloneable<Options, Copy> | undefined;
export const requireCloneableUsingOptions = <Options, Copy = unknown>() =>
  requireCloneable as (object: unknown) => Cloneable<Options, Copy>;
