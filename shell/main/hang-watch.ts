export interface HangWatchOptions {
  /** Settles when the page has answered. */
  ask(): Promise<unknown>;
  /** With true after 15 s without an answer, with false when it answers after all. */
  onChange(hangs: boolean): void;
  /** Nothing is asked meanwhile: a page that is being looked into may well stand still. */
  isPaused(): boolean;
}

const interval = 2000;
const patience = 15_000;

/** Notices a page that answers no more. Time in which the computer slept does not count. */
export class HangWatch {
  private hangs = false;
  private silence = 0;
  private question: Promise<void> | undefined;
  private lastTick = Date.now();
  private readonly timer = setInterval(() => this.tick(), interval);

  constructor(private readonly options: HangWatchOptions) {
    this.timer.unref();
  }

  get isHanging(): boolean {
    return this.hangs;
  }

  /** For a page that begins anew. */
  reset(): void {
    this.question = undefined;
    this.answered();
  }

  /** Tells of the hang once more when it has gone on as long again. */
  goOnWaiting(): void {
    this.hangs = false;
    this.silence = 0;
  }

  stop(): void {
    clearInterval(this.timer);
  }

  private tick(): void {
    const elapsed = Date.now() - this.lastTick;
    this.lastTick = Date.now();
    if (this.options.isPaused()) {
      this.reset();
    } else if (!this.question) {
      this.ask();
    } else {
      this.silence += Math.min(elapsed, interval);
      if (this.silence >= patience && !this.hangs) {
        this.hangs = true;
        this.options.onChange(true);
      }
    }
  }

  private ask(): void {
    const question: Promise<void> = this.options.ask().then(
      () => this.settle(question),
      () => this.settle(question),
    );
    this.question = question;
  }

  private settle(question: Promise<void>): void {
    if (question !== this.question) return; // of a former page
    this.question = undefined;
    this.answered();
  }

  private answered(): void {
    this.silence = 0;
    if (!this.hangs) return;
    this.hangs = false;
    this.options.onChange(false);
  }
}
