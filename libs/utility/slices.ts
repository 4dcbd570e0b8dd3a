import { type RequestTimeoutHandle, requestTimeout } from './timing';

/** In a frame, which also has to have time for what follows from it. */
const kMostMs = 5;

/**
 * For what one step asks of hundreds of objects, each of which may be late. It is done in the order in which it was asked for: at
 * once as long as that takes no time to speak of, and the rest in the frames that follow.
 */
export class Slices {
  private waiting: (() => void)[] = [];
  /** At once, in this turn. */
  private spentMs = 0;
  private nextFrame: RequestTimeoutHandle | undefined;

  /** `together` goes round what is done in one frame. */
  constructor(private readonly together: (work: () => void) => void) {}

  add(run: () => void): void {
    if (this.waiting.length > 0 || this.spentMs >= kMostMs) {
      this.waiting.push(run);
      this.goOn();
      return;
    }
    const begun = performance.now();
    run();
    if (this.spentMs === 0) queueMicrotask(this.endTurn);
    this.spentMs += performance.now() - begun;
  }
  /** For whoever can't do without it. */
  finish(): void {
    this.runUntil(Number.POSITIVE_INFINITY);
  }

  private readonly endTurn = (): void => {
    this.spentMs = 0;
  };
  private goOn(): void {
    this.nextFrame ??= requestTimeout(() => {
      this.nextFrame = undefined;
      this.runUntil(performance.now() + kMostMs);
      if (this.waiting.length > 0) this.goOn();
    });
  }
  private runUntil(end: number): void {
    this.together(() => {
      let done = 0;
      while (done < this.waiting.length && performance.now() < end) this.waiting[done++]?.();
      this.waiting = this.waiting.slice(done);
    });
  }
}
