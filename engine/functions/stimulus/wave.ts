/** A waveform being played from its start, or from where it was left. */
export interface Wave {
  /** Writes the next `count` samples from `at` on and answers how many: fewer only when it can make none. */
  play(out: Float64Array, at: number, count: number): number;
  /**
   * How many samples it still has to give, when all of it would take `length` by the numbers as they are now. Absent: it gives the same
   * for ever.
   */
  rest?(length: number): number;
  /** As `ExpressionRun.pulseLeft`. */
  pulseLeft?(most: number): number;
}

/** Halves go up, and so does what rounding has left just below a half. */
export function roundSamples(samples: number): number {
  return Math.floor(samples + 0.5 + 1e-9);
}

/** Samples in a duration: none for 0, else at least one. What is no number counts as 0. */
export function samplesIn(seconds: number, samplesPerSec: number): number {
  return seconds > 0 ? Math.max(1, roundSamples(seconds * samplesPerSec)) : 0;
}

/** A level that may change while it is played. */
export class LevelWave implements Wave {
  constructor(private readonly level: () => number) {}

  play(out: Float64Array, at: number, count: number): number {
    out.fill(this.level(), at, at + count);
    return count;
  }
}

/**
 * From one level to another. When its numbers change, it goes on from where it stands, in its share of the new length: nobody gets by a
 * leap what was to come slowly. Only what is made lower is lower at once.
 */
export class RampWave implements Wave {
  /** Since the last change: the level and the part of the ramp that were reached then, the samples left, and those made since. */
  private level: number;
  private part = 0;
  private samples: number;
  private made = 0;
  private numbers: { from: number; to: number };

  constructor(
    private readonly from: () => number,
    private readonly to: () => number,
    private length: number,
  ) {
    this.numbers = { from: from(), to: to() };
    this.level = this.numbers.from;
    this.samples = length;
  }

  rest(length: number): number {
    if (length !== this.length) {
      this.goOnFromHere();
      this.length = length;
      this.samples = roundSamples((1 - this.part) * length) || 0; // no number when nothing is left of an endless one
    }
    return this.samples - this.made;
  }

  play(out: Float64Array, at: number, count: number): number {
    const [from, to] = [this.from(), this.to()];
    if (from !== this.numbers.from || to !== this.numbers.to) {
      this.goOnFromHere();
      this.numbers = { from, to };
      const level = from + (to - from) * this.part;
      if (Math.abs(level) < Math.abs(this.level)) this.level = level;
    }
    const slope = (to - this.level) / this.samples;
    for (let i = 0; i < count; i++) out[at + i] = this.level + slope * this.made++;
    return count;
  }

  private goOnFromHere(): void {
    const done = this.samples > 0 ? this.made / this.samples : 1;
    this.level += (this.numbers.to - this.level) * done;
    this.part += (1 - this.part) * done;
    this.samples -= this.made;
    this.made = 0;
  }
}

/**
 * The phase goes on from sample to sample, so a change of frequency makes no jump. At 0 Hz or below there is no wave, since one that
 * stands still is a constant level; it begins anew when there is a frequency again.
 */
export class PeriodicWave implements Wave {
  private turns: number | undefined;
  /** Where it would stand if it had always had this step. */
  private place = 0;
  private step = 0;

  constructor(
    private readonly shape: 'Sine' | 'Triangle',
    private readonly frequency: () => number,
    private readonly phase: () => number,
    private readonly samplesPerSec: number,
  ) {}

  /** Waves are counted, whatever time they take. What has had enough ends with the wave that has begun. */
  rest(length: number): number {
    this.followFrequency();
    const left = roundSamples(length - this.place);
    return left > 0 ? left : this.waveLeft();
  }

  pulseLeft(most: number): number {
    return this.step * most >= 1 ? this.waveLeft() : 0;
  }

  private waveLeft(): number {
    const turns = this.place * this.step;
    return Math.max(0, roundSamples((Math.ceil(turns - this.step) - turns) / this.step) || 0);
  }

  play(out: Float64Array, at: number, count: number): number {
    const step = this.followFrequency();
    if (!(step > 0)) {
      this.turns = undefined;
      out.fill(0, at, at + count);
      return count;
    }
    const isSine = this.shape === 'Sine';
    this.turns ??= this.phase() / 360;
    let turns = this.turns;
    for (let i = 0; i < count; i++) {
      turns -= Math.floor(turns);
      out[at + i] = isSine ? Math.sin(2 * Math.PI * turns) : triangle(turns);
      turns += step;
    }
    this.turns = turns;
    this.place += count;
    return count;
  }

  private followFrequency(): number {
    const step = this.frequency() / this.samplesPerSec;
    if (step > 0 && step !== this.step) {
      this.place *= this.step / step;
      this.step = step;
    }
    return step;
  }
}

function triangle(turns: number): number {
  if (turns < 0.25) return 4 * turns;
  return turns < 0.75 ? 2 - 4 * turns : 4 * turns - 4;
}
