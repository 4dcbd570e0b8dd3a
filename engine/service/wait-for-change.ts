/**
 * Stands still until another thread has changed the first number, or until the time is over; answers what it is then. To be
 * woken is no change: whoever made the one before may come to say so only now.
 */
export function waitForChange(memory: Int32Array, from: number, milliseconds = Number.POSITIVE_INFINITY): number {
  const end = performance.now() + milliseconds;
  for (let left = milliseconds; left > 0 && Atomics.load(memory, 0) === from; left = end - performance.now()) {
    Atomics.wait(memory, 0, from, left);
  }
  return Atomics.load(memory, 0);
}
