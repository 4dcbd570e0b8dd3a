import { DateTime } from 'luxon';
import { createAtom } from 'mobx';

export interface PromiseFulfilledObservable {
  /** False also while nothing observes it. */
  readonly promiseFulfilled: boolean;
  /** Absent when no work is under way. */
  readonly timeStarted: DateTime | undefined;
}

const kRunning = Symbol('running');
const afterMs = (ms: number): Promise<typeof kRunning> => new Promise(resolve => setTimeout(resolve, ms, kRunning));

/**
 * Resolves when there is no work left, also none that began meanwhile: the promise is asked for afresh until one is settled
 * already.
 */
export async function waitForReturnedPromiseFulfilled(getPromise: () => Promise<unknown>): Promise<void> {
  for (;;) {
    const work = getPromise();
    if ((await Promise.race([work, afterMs(0)])) !== kRunning) return;
    await work;
  }
}

/** Whether some work is done, for display: it is looked at again and again while something observes it. */
export function createPromiseFulfilledCustomObservable(
  getPromise: () => Promise<unknown>,
  { timeout = 100 }: { timeout?: number } = {},
): PromiseFulfilledObservable {
  /** Changes with each observation, so that the loop of the one before ends. */
  let listening: object | undefined;
  let promiseFulfilled = false;
  let timeStarted: DateTime | undefined;

  const atom = createAtom(
    'Promise running',
    () => {
      listening = {};
      timeStarted = DateTime.now();
      void listen(listening);
    },
    () => {
      listening = undefined;
      timeStarted = undefined;
      promiseFulfilled = false;
    },
  );

  async function listen(own: object): Promise<void> {
    while (listening === own) {
      await update(own);
      await afterMs(timeout);
    }
  }
  async function update(own: object): Promise<void> {
    const done = waitForReturnedPromiseFulfilled(getPromise).catch(() => {});
    // A few turns, since settled work takes some to say so.
    if ((await Promise.race([done, afterMs(5)])) === kRunning) {
      if (listening !== own) return;
      timeStarted ??= DateTime.now();
      if (promiseFulfilled) {
        promiseFulfilled = false;
        atom.reportChanged();
      }
      await done;
    }
    if (listening !== own) return;
    timeStarted = undefined;
    if (promiseFulfilled) return;
    promiseFulfilled = true;
    atom.reportChanged();
  }

  return {
    get promiseFulfilled() {
      atom.reportObserved();
      return promiseFulfilled;
    },
    get timeStarted() {
      atom.reportObserved();
      return timeStarted;
    },
  };
}
