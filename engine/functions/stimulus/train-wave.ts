import { roundSamples, type Wave } from './wave';

export interface TrainSegment {
  /** Samples, from where the train stands now; `left`: what is left of the period behind the segments that follow. */
  length(left: () => number): number;
  start(length: number, position: number): Wave;
}

/** The numbers of a train may change while it plays; each is read when it is needed. */
export interface TrainNumbers {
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
 */
export class TrainWave implements Wave {
  private position = 0;
  /** Where the next pass should begin. */
  private due = 0;
  private pass = 0;
  private passStart = 0;
  private segment = 0;
  private isPadded = false;
  private hasPlayedAll = false;
  private current: Wave = kSilence;
  private left = 0;

  constructor(
    private readonly train: TrainNumbers,
    /** Where the train begins in the whole stimulus. */
    private readonly origin: number,
  ) {
    this.hasPlayedAll = !(train.repeats() > 0);
  }

  /** Only 0 comes now, whatever its numbers become. */
  get isOver(): boolean {
    return this.hasPlayedAll && this.left === 0;
  }

  play(out: Float64Array, at: number, count: number): number {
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
      this.left -= made;
      this.position += made;
      done += made;
    }
    return done;
  }

  /** Goes on to what plays next; false when the train is endless and makes nothing at all. */
  private startNext(): boolean {
    const { segments, loopStart } = this.train;
    while (!this.hasPlayedAll && this.left === 0) {
      if (this.segment < segments.length) {
        if (this.segment === loopStart) this.due = (this.pass === 0 ? this.position : this.due) + this.train.period();
        const segment = segments[this.segment++];
        const length = segment.length(() => this.leftBehind(this.segment));
        if (length > 0) return this.begin(segment.start(length, this.origin + this.position), length);
      } else if (!this.isPadded) {
        this.isPadded = true;
        const padding = roundSamples(this.due) - this.position;
        if (padding > 0) return this.begin(kSilence, padding);
      } else if (!this.endPass()) {
        return false;
      }
    }
    return true;
  }

  private begin(wave: Wave, length: number): true {
    this.current = wave;
    this.left = length;
    return true;
  }

  /** Samples up to the end of the period, less the segments from `next` on. */
  private leftBehind(next: number): number {
    let left = roundSamples(this.due) - this.position;
    for (const segment of this.train.segments.slice(next)) left -= segment.length(() => 0);
    return Math.max(0, left);
  }

  private endPass(): boolean {
    if (this.position > roundSamples(this.due)) this.due = this.position;
    const repeats = this.train.repeats();
    this.hasPlayedAll = ++this.pass >= repeats;
    this.segment = this.train.loopStart;
    this.isPadded = false;
    if (this.hasPlayedAll || this.position > this.passStart) {
      this.passStart = this.position;
      return true;
    }
    // A pass without a sample: instead of counting through millions of them, the rest is padding.
    const rest = roundSamples(this.due + (repeats - this.pass) * this.train.period()) - this.position;
    this.hasPlayedAll = Number.isFinite(repeats);
    if (rest > 0) return this.begin(kSilence, rest);
    return this.hasPlayedAll;
  }
}
