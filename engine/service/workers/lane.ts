import type { Calculator } from './thread-worker';
import { CancelledError, type Done, type Work } from './work';

/** The order in which work is taken. */
export enum Urgency {
  /** Somebody watches samples come in. */
  kLive,
  /** Somebody waits for an answer. */
  kAsked,
  kBackground,
}

export interface Step<Kind extends Work['kind'] = Work['kind']> {
  urgency: Urgency;
  /** Called when its turn has come, so that it says what is known then. */
  work: () => Work & { kind: Kind };
  done: (result: Done[Kind]) => void;
  failed: (error: Error) => void;
}

/** The work of one calculator: the most urgent first, among equals the oldest. */
export class Lane {
  private readonly waiting: Step[] = [];
  private current: Step | undefined;

  constructor(private readonly calculator: Calculator) {}

  get load(): number {
    return this.waiting.length + (this.current ? 1 : 0);
  }

  /** The function that is returned cancels it: `failed` is called, as soon as it can be interrupted, unless it is done before. */
  add<Kind extends Work['kind']>(wanted: Step<Kind>): () => void {
    const step = wanted as unknown as Step;
    const behind = this.waiting.findLastIndex(({ urgency }) => urgency <= step.urgency);
    this.waiting.splice(behind + 1, 0, step);
    this.next();
    return () => this.cancel(step);
  }

  stop(): void {
    this.waiting.length = 0;
    this.calculator.stop();
  }

  private cancel(step: Step): void {
    if (this.current === step) {
      this.calculator.cancel();
      return;
    }
    const place = this.waiting.indexOf(step);
    if (place < 0) return;
    this.waiting.splice(place, 1);
    step.failed(new CancelledError());
  }

  private next(): void {
    if (this.current) return;
    const step = this.waiting.shift();
    if (!step) return;
    this.current = step;
    // The lane is free before anybody hears of the result, who may have more work.
    const settle = (tell: () => void) => {
      this.current = undefined;
      tell();
      this.next();
    };
    new Promise<Done[Work['kind']]>(done => done(this.calculator.do(step.work()))).then(
      result => settle(() => step.done(result as never)),
      error => settle(() => step.failed(error as Error)),
    );
  }
}
