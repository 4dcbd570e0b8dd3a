import { roundSamples, type Wave } from './wave';

export interface TrainSegment {
  /** Samples, from where the train stands now; `left`: what is left of the period behind the segments that follow. */
  length(left: () => number): number;
  /** Its length follows from its waveform: it lasts until that has given all, whatever becomes of the numbers meanwhile. */
  isWhole: boolean;
  start(length: number, position: number): Wave;
}

/** The numbers of a train may change while it plays; each is read whenever samples are made. */
export interface TrainNumbers {
  /** How often any of them has changed. */
  changes(): number;
  segments: readonly TrainSegment[];
  loopStart: number;
  /** Infinity for a train without end. */
  repeats(): number;
  /** In samples, with a fraction. */
  period(): number;
  scale(): number;
  offset(): number;
}

const kSilence: Wave = {
  play(out, at, count) {
    out.fill(0, at, at + count);
    return count;
  },
};

/**
 * Plays segments one after the other, again and again. The period keeps its fraction of a sample, so it holds on average;
 * a pass that is too short is padded, and time lost by one that is too long is not made up. Then 0 for ever.
 *
 * What is made shorter while it plays ends so much earlier, or at once: nobody waits for the end of an hour that was typed by
 * mistake. What is made longer counts from the next time on. But what is counted, as pulses and waves are, is given to the last one.
 */
export class TrainWave implements Wave {
  private position = 0;
  /** Where the period of this pass began, and where the next pass should begin. */
  private periodStart = 0;
  private due = 0;
  private pass = 0;
  private passStart = 0;
  private segment = 0;
  private isPadded = false;
  private hasPlayedAll = false;
  /** What plays, where it began, its length, and how long it would be by the numbers as they are now. */
  private current: Wave = kSilence;
  private start = 0;
  private length = 0;
  private lengthNow = () => 0;
  private isWhole = false;
  /** Those that it has followed. */
  private changes: number;

  constructor(
    private readonly train: TrainNumbers,
    /** Where the train begins in the whole stimulus. */
    private readonly origin: number,
  ) {
    this.changes = train.changes();
    this.hasPlayedAll = !(train.repeats() > 0);
  }

  /** Only 0 comes now, whatever its numbers become. */
  get isOver(): boolean {
    return this.hasPlayedAll && this.left === 0;
  }
  get isEndless(): boolean {
    const { repeats, segments } = this.train;
    return (
      repeats() === Number.POSITIVE_INFINITY || segments.some(one => one.length(() => 0) === Number.POSITIVE_INFINITY)
    );
  }
  private get left(): number {
    return this.length - (this.position - this.start);
  }

  play(out: Float64Array, at: number, count: number): number {
    this.followNumbers();
    let done = 0;
    while (done < count) {
      if (this.left === 0 && !this.hasPlayedAll && !this.startNext()) break;
      if (this.left === 0) {
        out.fill(0, at + done, at + count);
        return count;
      }
      const made = this.current.play(out, at + done, Math.min(count - done, this.left));
      if (made === 0) break;
      const scale = this.train.scale();
      const offset = this.train.offset();
      for (let i = at + done; i < at + done + made; i++) out[i] = (out[i] + offset) * scale;
      this.position += made;
      done += made;
    }
    return done;
  }

  /** Where it will have played all, or has. */
  get endsAt(): number {
    return this.position + this.rest();
  }

  /** All passes to come are equally long: as the period says, or longer when the segments are. */
  rest(): number {
    this.followNumbers();
    if (this.hasPlayedAll) return this.left;
    const { segments, loopStart } = this.train;
    const period = this.train.period();
    const between = (first: number, end: number) =>
      segments.slice(first, end).reduce((sum, segment) => sum + segment.length(() => 0), 0);
    let end = this.position + this.left;
    let { due } = this;
    if (this.segment <= loopStart) {
      end += between(this.segment, loopStart);
      due = (this.pass === 0 ? end : due) + period;
    }
    end += between(Math.max(this.segment, loopStart), segments.length);
    const passes = this.train.repeats() - this.pass - 1;
    if (!(passes > 0)) return Math.max(end, roundSamples(due)) - this.position;
    const pass = between(loopStart, segments.length);
    const isLate = end > roundSamples(due);
    const last =
      pass >= period ? Math.max(end, roundSamples(due)) + passes * pass : (isLate ? end : due) + passes * period;
    return Math.max(0, roundSamples(last) - this.position) || 0; // no number for an endless train without samples
  }

  /** As `ExpressionRun.pulseLeft`. */
  pulseLeft(most: number): number {
    const { segments, loopStart } = this.train;
    const length = segments.slice(loopStart).reduce((sum, segment) => sum + segment.length(() => 0), 0);
    if (this.segment > loopStart && length <= most) return Math.max(0, this.passStart + length - this.position);
    return Math.min(this.left, this.current.pulseLeft?.(most) ?? 0);
  }

  /** Without a change nothing is worked out anew, since what is counted from here may be rounded otherwise. */
  private followNumbers(): void {
    const changes = this.train.changes();
    if (changes === this.changes) return;
    this.changes = changes;
    this.due = Math.min(this.due, this.periodStart + this.train.period());
    if (this.left === 0) return;
    const played = this.position - this.start;
    const length = this.lengthNow();
    this.length =
      this.isWhole && this.current.rest
        ? played + this.current.rest(length)
        : Math.max(played, Math.min(this.length, length));
  }

  /** Goes on to what plays next; false when the train is endless and makes nothing at all. */
  private startNext(): boolean {
    const { segments, loopStart } = this.train;
    while (!this.hasPlayedAll && this.left === 0) {
      if (this.segment < segments.length) {
        if (this.segment === loopStart) {
          this.periodStart = this.pass === 0 ? this.position : this.due;
          this.due = this.periodStart + this.train.period();
          this.passStart = this.position;
        }
        const segment = segments[this.segment++];
        const { position, segment: next } = this;
        const hasBegun = this.begin(() => segment.length(() => this.leftBehind(next, position)));
        if (!hasBegun) continue;
        this.current = segment.start(this.length, this.origin + position);
        this.isWhole = segment.isWhole;
      } else if (!this.isPadded) {
        this.isPadded = true;
        const { position } = this;
        this.begin(() => roundSamples(this.due) - position);
      } else if (!this.endPass()) {
        return false;
      }
    }
    return true;
  }

  /** Silence, until there is another wave. False when it has no samples. */
  private begin(lengthNow: () => number): boolean {
    this.current = kSilence;
    this.start = this.position;
    this.lengthNow = () => Math.max(0, lengthNow() || 0); // no number for an endless train without samples
    this.length = this.lengthNow();
    return this.length > 0;
  }

  /** Samples from `start` up to the end of the period, less the segments from `next` on. */
  private leftBehind(next: number, start: number): number {
    let left = roundSamples(this.due) - start;
    for (const segment of this.train.segments.slice(next)) left -= segment.length(() => 0);
    return Math.max(0, left);
  }

  private endPass(): boolean {
    if (this.position > roundSamples(this.due)) this.due = this.position;
    const repeats = this.train.repeats();
    this.hasPlayedAll = ++this.pass >= repeats;
    this.segment = this.train.loopStart;
    this.isPadded = false;
    if (this.hasPlayedAll || this.position > this.passStart) return true;
    // A pass without a sample: instead of counting through millions of them, the rest is padding.
    const rest = roundSamples(this.due + (repeats - this.pass) * this.train.period()) - this.position;
    this.hasPlayedAll = Number.isFinite(repeats);
    return this.begin(() => rest) || this.hasPlayedAll;
  }
}
