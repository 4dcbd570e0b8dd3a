import { type RequestTimeoutHandle, requestTimeout } from './timing';

/** In a frame, which also has to have time for what follows from it. */
const kMostMs = 5;

/**
 * For what one step asks of hundreds of objects, each of which may be late. It is done in the order in which it was asked for: at
 * once as long as that takes no time to speak of, and the rest in the frames that follow.
 */
export class Slices {
  private readonly waiting: (() => void)[] = [];
  /** At once, in this turn. */
  private spentMs = 0;
  private nextFrame: RequestTimeoutHandle | undefined;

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

  private readonly endTurn = (): void => {
    this.spentMs = 0;
  };
  private goOn(): void {
    this.nextFrame ??= requestTimeout(() => {
      this.nextFrame = undefined;
      const end = performance.now() + kMostMs;
      while (this.waiting.length > 0 && performance.now() < end) this.waiting.shift()?.();
      if (this.waiting.length > 0) this.goOn();
    });
  }
}
