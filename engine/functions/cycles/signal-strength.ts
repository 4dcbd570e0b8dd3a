import { halfWindow } from '../signals/kernel';
import { MeanWindow } from '../signals/mean-window';
import { Samples } from '../signals/samples';
import { roomFor } from '../signals/sliding-window';
import type { StrengthSeconds } from './presets';

/** How far the signal, with short changes smoothed away, lies above its mean over a longer time. */
export class LevelAboveOthers {
  readonly values: Samples;
  private readonly short = new MeanWindow();
  private readonly long = new MeanWindow();
  private slow = new Float64Array(0);

  /** `halfLong` 0: nothing is subtracted. */
  constructor(
    private readonly halfShort: number,
    private readonly halfLong: number,
    private readonly first: number,
    private readonly isUpperPart = false,
  ) {
    this.values = new Samples(first);
  }

  /** Samples of the source from here on are read again. */
  get keepFrom(): number {
    return this.values.end - Math.max(this.halfShort, this.halfLong);
  }

  /** As far as the source is known. Own values before `keepFrom` may be forgotten. */
  follow(source: Samples, isComplete: boolean, keepFrom: number): void {
    const { values, short, long, halfShort, halfLong, first } = this;
    const from = values.end;
    const end = isComplete ? source.end : source.end - Math.max(halfShort, halfLong);
    const count = end - from;
    if (count <= 0) return;
    const at = values.grow(count, keepFrom);
    const { data } = values;
    if (halfShort > 0) short.write(source, halfShort, from, end, data, at, first);
    else data.set(source.data.subarray(from - source.first, end - source.first), at);
    if (halfLong > 0) {
      this.slow = roomFor(this.slow, count);
      const { slow } = this;
      long.write(source, halfLong, from, end, slow, 0, first);
      for (let i = 0; i < count; i++) data[at + i] -= slow[i];
    }
    if (this.isUpperPart) for (let i = at; i < at + count; i++) if (data[i] < 0) data[i] = 0;
    values.end = end;
  }
}

/**
 * How much a signal moves around each sample, without its slow changes. A beat makes one hill there, whether it is narrow or
 * broad, points up or down.
 */
export class SignalStrength {
  readonly values: Samples;
  private readonly level: LevelAboveOthers;
  private readonly squares = new MeanWindow(true);
  private readonly halfTogether: number;

  constructor(
    { fine, coarse, together }: StrengthSeconds,
    samplesPerSec: number,
    private readonly first: number,
  ) {
    const halfFine = halfWindow(fine, samplesPerSec);
    this.level = new LevelAboveOthers(halfFine, Math.max(halfFine + 1, halfWindow(coarse, samplesPerSec)), first);
    this.halfTogether = halfWindow(together, samplesPerSec);
    this.values = new Samples(first);
  }

  /** How far the signal goes up and down. */
  get swings(): Samples {
    return this.level.values;
  }

  get keepFrom(): number {
    return this.level.keepFrom;
  }

  /** As far as the signal is known. Own values and swings before `keepFrom` may be forgotten. */
  follow(signal: Samples, isComplete: boolean, keepFrom: number): void {
    const { values, level, squares, halfTogether, first } = this;
    const from = values.end;
    level.follow(signal, isComplete, Math.min(keepFrom, from - halfTogether));
    const end = isComplete ? signal.end : level.values.end - halfTogether;
    const count = end - from;
    if (count <= 0) return;
    const at = values.grow(count, keepFrom);
    const { data } = values;
    squares.write(level.values, halfTogether, from, end, data, at, first);
    for (let i = at; i < at + count; i++) data[i] = Math.sqrt(data[i]);
    values.end = end;
  }
}
