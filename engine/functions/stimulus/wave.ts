/** A waveform being played from its start, or from where it was left. */
export interface Wave {
  /** Writes the next `count` samples from `at` on and answers how many: fewer only when it can make none. */
  play(out: Float64Array, at: number, count: number): number;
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

/** From one level towards another over `length` samples, which may become less. */
export class RampWave implements Wave {
  private next = 0;

  constructor(
    private readonly from: () => number,
    private readonly to: () => number,
    private readonly length: () => number,
  ) {}

  play(out: Float64Array, at: number, count: number): number {
    const from = this.from();
    const slope = (this.to() - from) / this.length();
    for (let i = 0; i < count; i++) out[at + i] = from + slope * this.next++;
    return count;
  }
}

/**
 * The phase goes on from sample to sample, so a change of frequency makes no jump. At 0 Hz or below there is no wave, since one that
 * stands still is a constant level; it begins anew when there is a frequency again.
 */
export class PeriodicWave implements Wave {
  private turns: number | undefined;

  constructor(
    private readonly shape: 'Sine' | 'Triangle',
    private readonly frequency: () => number,
    private readonly phase: () => number,
    private readonly samplesPerSec: number,
  ) {}

  play(out: Float64Array, at: number, count: number): number {
    const step = this.frequency() / this.samplesPerSec;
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
    return count;
  }
}

function triangle(turns: number): number {
  if (turns < 0.25) return 4 * turns;
  return turns < 0.75 ? 2 - 4 * turns : 4 * turns - 4;
}
