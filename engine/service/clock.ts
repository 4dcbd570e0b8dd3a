export interface Alarm {
  cancel(): void;
}

interface Due extends Alarm {
  at: number;
  every: number | undefined;
  work: () => void;
}

/** By which the computer's date may differ before it counts as another one. */
const kEvenMilliseconds = 100;
/** By which it runs ahead after a sleep. */
const kLeastSleep = 5000;

/**
 * The time by which the service does everything that is timed. It follows the computer's clock at `speed`; at speed 0 it
 * moves only by `advance`, which is how tests wait.
 */
export class Clock {
  /** Lets everything that the last alarm set off run its course before time goes on. */
  settle: () => Promise<void> = () => new Promise(resolve => setImmediate(resolve));

  private due: Due[] = [];
  private base = 0;
  private realBase: number;
  private utcBase = Date.now();
  private hasOwnDate: boolean;
  private awakeSince: number | null = null;
  private rate: number;
  private timer: NodeJS.Timeout | undefined;

  /** `steady` counts milliseconds, but not those for which the computer sleeps. */
  constructor(
    speed = 1,
    private readonly steady = () => performance.now(),
  ) {
    this.realBase = steady();
    this.rate = speed;
    this.hasOwnDate = speed !== 1;
  }

  get speed(): number {
    return this.rate;
  }

  set speed(speed: number) {
    this.base = this.now();
    this.realBase = this.steady();
    this.rate = speed;
    this.hasOwnDate ||= speed !== 1;
    this.wake();
  }

  /** Milliseconds since the clock began; never goes back. */
  now(): number {
    return this.base + (this.steady() - this.realBase) * this.rate;
  }

  /** Milliseconds since 1970. Goes on evenly unless the computer has slept, or its date was set. */
  utc(): number {
    const now = this.now();
    const computersBase = Date.now() - now;
    if (!this.hasOwnDate && Math.abs(computersBase - this.utcBase) > kEvenMilliseconds) this.setBase(computersBase);
    return this.utcBase + now;
  }

  /** When the computer was first seen awake after its last sleep, or after its date was set forward; null when neither happened. */
  get wokeAt(): number | null {
    this.utc();
    return this.awakeSince;
  }

  /** By how much the clocks on the wall are ahead of UTC at a date, in the time zone that the computer has now. */
  zoneMinutesAt(utc: number): number {
    // Node.js looks for the zone as it starts, and whenever this variable is written, also when it stays what it was.
    const { TZ } = process.env;
    if (TZ === undefined) delete process.env.TZ;
    else process.env.TZ = TZ;
    return -new Date(utc).getTimezoneOffset();
  }

  /** Milliseconds since the computer had this date, which may have been read by another process a moment ago. */
  since(date: number): number {
    return Math.max(0, Date.now() - date) * this.rate;
  }

  /** Makes the present moment this date. */
  setUtc(utc: number): void {
    this.setBase(utc - this.now());
    this.hasOwnDate = true;
  }

  private setBase(base: number): void {
    if (base - this.utcBase > kLeastSleep) this.awakeSince = base + this.now();
    this.utcBase = base;
  }

  after(milliseconds: number, work: () => void): Alarm {
    return this.add(milliseconds, undefined, work);
  }

  /** When the work is late, the next one comes at once, so that none is lost. */
  every(milliseconds: number, work: () => void): Alarm {
    return this.add(milliseconds, milliseconds, work);
  }

  /** Moves a clock at speed 0; every alarm on the way goes off at its own time. */
  async advance(seconds: number): Promise<void> {
    const end = this.now() + seconds * 1000;
    await this.settle();
    for (let next = this.first(); next && next.at <= end; next = this.first()) {
      this.base = Math.max(this.base, next.at);
      this.ring(next);
      await this.settle();
    }
    this.base = end;
  }

  /** No alarm goes off any more. */
  stop(): void {
    clearTimeout(this.timer);
    this.due = [];
  }

  private add(milliseconds: number, every: number | undefined, work: () => void): Alarm {
    const due: Due = {
      at: this.now() + milliseconds,
      every,
      work,
      cancel: () => {
        this.due = this.due.filter(other => other !== due);
      },
    };
    this.due.push(due);
    this.wake();
    return due;
  }

  private first(): Due | undefined {
    let first: Due | undefined;
    for (const due of this.due) if (!first || due.at < first.at) first = due;
    return first;
  }

  private ring(due: Due): void {
    if (due.every === undefined) due.cancel();
    else due.at += due.every;
    due.work();
  }

  private wake(): void {
    clearTimeout(this.timer);
    const next = this.first();
    if (!next || this.rate === 0) return;
    this.timer = setTimeout(
      () => {
        const due = this.first();
        try {
          if (due && due.at <= this.now()) this.ring(due);
        } finally {
          this.wake();
        }
      },
      Math.max(0, (next.at - this.now()) / this.rate),
    );
  }
}
