/**
 * What the substitutes in this folder have in common. Each answers with fixed values, without an engine, and refuses what it has
 * no answer for. It derives from the model that it stands for, so that the compiler tells when that changes.
 */

export const refuse = (): never => {
  throw new Error('Method not implemented.');
};

/** Whatever the user could undo fails. */
export function withoutUserActions(substitute: new (...args: never[]) => object): void {
  for (let model = substitute.prototype; model; model = Object.getPrototypeOf(model)) {
    for (const name of Object.getOwnPropertyNames(model)) {
      if (/^ua[A-Z]/.test(name)) Object.defineProperty(substitute.prototype, name, { value: refuse, writable: true });
    }
  }
}
