/**
 * Runs pieces of work one after another, each in a turn of the event loop of its own: whatever the engine tells its
 * callers reaches them through here, so never inside one of their calls, and in the order in which it came about.
 */
export class Turns {
  private readonly waiting: (() => void)[] = [];

  get isEmpty(): boolean {
    return this.waiting.length === 0;
  }

  /**
   * The turn is asked for at once, not when those before have come: in a busy page a frame is drawn between the end of a turn
   * and the next one that is asked for only then, so that fifty answers would take as many frames.
   */
  add(work: () => void): void {
    this.waiting.push(work);
    nextTurn(() => this.waiting.shift()?.());
  }
}

/** Quicker than a timer, which browsers slow down to some milliseconds. Taken early, as tests replace timers. */
const nextTurn: (work: () => void) => void = makeNextTurn();

function makeNextTurn(): (work: () => void) => void {
  if (typeof setImmediate === 'function') return setImmediate;
  const channel = new MessageChannel();
  const works: (() => void)[] = [];
  channel.port1.onmessage = () => works.shift()?.();
  return work => {
    works.push(work);
    channel.port2.postMessage(null);
  };
}

/** All of the page's: one order for everything that the engine tells. */
export const turns = new Turns();
