/**
 * Holds changes back until a condition is true, then makes them in order, those added by a change included. A change that
 * fails is gone; the ones behind it wait for the next time.
 */
export class ChangesQueue {
  private readonly changes: (() => unknown)[] = [];

  constructor(private readonly canApply: () => boolean) {}

  add(change: () => unknown): void {
    this.changes.push(change);
    this.tryApply();
  }

  /** For whenever the condition may have become true. */
  tryApply(): void {
    if (this.canApply()) this.apply();
  }

  /** Without asking the condition. Asynchronous changes are started one after the other and not awaited. */
  apply(): void {
    for (let change = this.changes.shift(); change; change = this.changes.shift()) change();
  }
}
