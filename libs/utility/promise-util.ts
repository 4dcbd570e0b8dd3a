import { autorun } from 'mobx';
import { PromiseWithResolve } from './promise';

/** Anything with a `then` to call counts as an asynchronous result. */
export const isPromise = (value: unknown): value is PromiseLike<unknown> =>
  typeof (value as PromiseLike<unknown> | null | undefined)?.then === 'function';

/**
 * A reaction that runs a fixed delay after the first change, and covers all changes until then. The first run comes the
 * same delay after construction.
 */
abstract class DelayedReaction {
  /** There from a change until the run that covers it has ended. */
  protected completion: PromiseWithResolve | undefined = new PromiseWithResolve();
  private timer: ReturnType<typeof setTimeout> | undefined;
  private readonly stop: () => void;

  constructor(delayMs: number) {
    this.stop = autorun(() => this.run(), { scheduler: step => this.schedule(step, delayMs) });
  }

  protected abstract run(): void;

  private schedule(step: () => void, delayMs: number): void {
    this.completion ??= new PromiseWithResolve();
    this.timer = setTimeout(step, delayMs);
  }

  /** Settles the completion; a change from here on, also one that the run itself made, has a completion of its own. */
  protected finish(settle: (completion: PromiseWithResolve) => void): void {
    const { completion } = this;
    this.completion = undefined;
    if (completion) settle(completion);
  }

  /** Ends with the run that is due; at once when none is, or when the reaction is disposed. */
  waitForDone(): Promise<void> {
    return this.completion?.promise ?? Promise.resolve();
  }

  dispose(): void {
    clearTimeout(this.timer);
    this.stop();
    this.finish(completion => completion.resolve());
  }
}

export class DelayedAutorun extends DelayedReaction {
  constructor(
    private readonly tracked: () => void,
    delayMs: number,
  ) {
    super(delayMs);
  }

  protected run(): void {
    try {
      this.tracked();
    } finally {
      this.finish(completion => completion.resolve());
    }
  }

  done(): Promise<void> {
    return this.waitForDone();
  }
}

/** Its runs end when their asynchronous result does; whoever waits receives its failure. */
export class DelayedPromiseAutorun extends DelayedReaction {
  constructor(
    private readonly tracked: () => PromiseLike<unknown>,
    delayMs: number,
  ) {
    super(delayMs);
  }

  protected run(): void {
    const fail = (reason: unknown) => this.finish(completion => completion.reject(reason));
    try {
      this.tracked().then(() => this.finish(completion => completion.resolve()), fail);
    } catch (error) {
      fail(error);
      throw error;
    }
  }
}
