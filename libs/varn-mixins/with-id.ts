import type { Constructor } from './constructor';

export interface WithId {
  readonly id: string;
}

/** `withId('popup-')(Base)` numbers the objects of the class it makes: "popup-1", "popup-2" and so on. */
export const withId =
  (prefix: string) =>
  <Base extends Constructor>(BaseClass: Base): Base & Constructor<WithId> => {
    let nextId = 1;
    return class extends BaseClass {
      readonly id = `${prefix}${nextId++}`;
    };
  };
