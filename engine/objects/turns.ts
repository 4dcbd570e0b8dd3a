/**
 * Runs pieces of work one after another, each in a turn of the event loop of its own: whatever the engine tells its
 * callers reaches them through here, so never inside one of their calls, and in the order in which it came about.
 */
export class Turns {
  private readonly waiting: (() => void)[] = [];
  private scheduled = false;

  get isEmpty(): boolean {
    return this.waiting.length === 0;
  }

  add(work: () => void): void {
    this.waiting.push(work);
    this.schedule();
  }

  private schedule(): void {
    if (this.scheduled || this.isEmpty) return;
    this.scheduled = true;
    nextTurn(() => {
      this.scheduled = false;
      const work = this.waiting.shift();
      // Before the work: a callback that throws must not keep the others waiting.
      this.schedule();
      work?.();
    });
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
