import { type Maybe, maybe, None } from 'libs/utility/maybe';
import { isPromise } from 'libs/utility/promise-util';

/** Finishes at once, or answers a promise. */
export type Effect = () => unknown;

interface ActiveEffect {
  readonly effect: Effect;
  readonly promise: Promise<unknown>;
  /** For diagnostics. */
  readonly description: string;
}

/** Those running in all queues of the window, in the order in which they started. */
export const globalActiveEffects: ActiveEffect[] = [];
export const getNumGlobalActiveEffects = (): number => globalActiveEffects.length;
Object.assign(globalThis, { globalActiveEffects, getNumGlobalActiveEffects }); // for the developer tools

/**
 * Runs the asynchronous work of one object, one piece at a time. While one runs, only the newest request is kept; those that
 * it replaces never run. A failure is written to the console and does not stop the queue. Where older runs may go on and only
 * their answers are no longer wanted, take `NewestWish`.
 */
export class LazyEffects {
  private _active: ActiveEffect | undefined;
  private next: { effect: Effect; description: string } | undefined;
  /** The effect itself may add to the queue before it answers. */
  private isStarting = false;

  get active(): Effect | undefined {
    return this._active?.effect;
  }
  get activePromise(): Promise<unknown> | undefined {
    return this._active?.promise;
  }

  /** Starts at once when nothing runs. With `onlyKeepFirst`, what runs already serves this request too. */
  add(effect: Effect, description: string, onlyKeepFirst = false): this {
    if (!this._active && !this.isStarting) this.start(effect, description);
    else if (!onlyKeepFirst) this.next = { effect, description };
    return this;
  }

  /** Ends when nothing runs or waits any more, with the last result; fails with the first effect that does. */
  async completeActiveEffect(): Promise<Maybe<unknown>> {
    let result: Maybe<unknown> = None();
    // What waited has started by the time its predecessor's result is here.
    while (this._active) result = maybe(await this._active.promise);
    return result;
  }

  private start(effect: Effect, description: string): void {
    let result: unknown;
    this.isStarting = true;
    try {
      result = effect();
    } finally {
      this.isStarting = false;
      if (!isPromise(result)) this.startNext();
    }
    if (!isPromise(result)) return;
    const active = { effect, promise: Promise.resolve(result), description };
    this._active = active;
    globalActiveEffects.push(active);
    active.promise.then(
      () => this.settle(active),
      error => {
        warn(error);
        this.settle(active);
      },
    );
  }

  private settle(active: ActiveEffect): void {
    globalActiveEffects.splice(globalActiveEffects.indexOf(active), 1);
    this._active = undefined;
    this.startNext();
  }

  private startNext(): void {
    const { next } = this;
    this.next = undefined;
    if (!next) return;
    try {
      this.start(next.effect, next.description);
    } catch (error) {
      warn(error);
    }
  }
}

export function debugGlobalEffects(silentIfNone = true): void {
  if (globalActiveEffects.length > 0) console.warn(describeGlobalEffects());
  else if (!silentIfNone) console.warn('No global effects outstanding.');
}

export function assertNoGlobalEffects(): void {
  if (globalActiveEffects.length > 0) throw new Error(describeGlobalEffects());
}

const describeGlobalEffects = () => globalActiveEffects.map(({ description }) => description).join(', ');

function warn(error: unknown): void {
  const { message, stack } = error as Partial<Error>;
  console.warn(`An error occurred when executing an effect: ${message ?? error}`, stack);
}
