import { isPromise } from './promise-util';

/**
 * Runs the steps in order and stays synchronous until one of them hands back an asynchronous result: only then is there
 * something to wait for, and the answer is a promise. A failing step ends the queue.
 */
export function queueMaybePromises(...steps: (() => unknown)[]): Promise<void> | undefined {
  for (const [i, step] of steps.entries()) {
    const result = step();
    if (isPromise(result)) return finish(result, steps.slice(i + 1));
  }
  return undefined;
}

async function finish(pending: PromiseLike<unknown>, rest: (() => unknown)[]): Promise<void> {
  await pending;
  await queueMaybePromises(...rest);
}
