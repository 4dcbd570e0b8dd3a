import type { TestEngine } from './start-engine';

/**
 * Lets the clock run until the work has ended: some things wait for devices, or for a moment to pass, and files take their own time. All
 * steps of the clock end with an update of the samples.
 */
export async function advanceUntilDone<T>({ clock, settle }: TestEngine, work: T): Promise<Awaited<T>> {
  let isDone = false;
  const done = Promise.resolve(work).finally(() => {
    isDone = true;
  });
  const latest = Date.now() + 60_000;
  while (!isDone) {
    if (Date.now() > latest) throw new Error('It does not end.');
    await clock.advance(0.05);
  }
  const result = await done;
  await settle();
  return result;
}
