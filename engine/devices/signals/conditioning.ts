/** What an input's electronics do to its signal, in place and block by block. */
import { isSwitchedOn } from '../input-settings';
import type { ZeroRecord } from '../settings-tree';

export interface Conditioning {
  /** Full scale in volts; samples are clipped to it, in a window moved by `lowLimit`. */
  range: number;
  lowLimit: number;
  gain: number;
  /** Volts added after the filters, before the gain. */
  offset: number;
  /** Corner frequencies in hertz; 0 means off. */
  lowPass: number;
  highPass: number;
  notch: boolean;
  invert: boolean;
  /** What one volt stands for in the samples handed on. */
  perVolt: number;
}

const kMains = 50;
const kRelativeKeys = ['Δ CO2', 'Δ Oxygen', 'Δ Temp'];

/** From the input's settings by key, and what zeroing left behind. */
export function conditioningOf(
  values: Record<string, number>,
  { offset, lowLimit = 0 }: Pick<ZeroRecord, 'offset' | 'lowLimit'>,
  perVolt: number,
): Conditioning {
  const isOn = (key: string) => isSwitchedOn(key, values[key]);
  // Pods that can measure relative to a zero do so only while they are told to.
  const isAbsolute = kRelativeKeys.some(key => key in values && !isOn(key));
  const highPass = values.HPFilter ?? values['&High Pass'] ?? (isOn('ACCoupled') ? 0.1 : 0);
  return {
    range: values.range ?? 10,
    lowLimit,
    gain: isOn('x10 Gain') ? 10 : 1,
    // Direct current does not pass a high-pass filter, whoever added it.
    offset: isAbsolute || highPass > 0 ? 0 : offset,
    lowPass: values.LPFilter ?? 0,
    highPass,
    notch: isOn('MainsFilter') || isOn('MainsNotch'),
    invert: isOn('Invert'),
    perVolt,
  };
}

/**
 * Keep their state from one stretch of samples to the next. They start settled on the first sample, and so behind each gap:
 * a missing sample would stay in them for good. A value that no signal has, such as the 9999 that instruments send for "no
 * reading", passes them by: it would ring in all that follow.
 */
export class InputFilters {
  private readonly filters: Biquad[] = [];
  private isSettled = false;

  constructor(
    { highPass, lowPass, notch }: Conditioning,
    samplesPerSec: number,
    /** In volts, either way. */
    private readonly mostOfSignal = Number.POSITIVE_INFINITY,
  ) {
    // A filter above half the rate would have nothing to do.
    const works = (hertz: number) => hertz > 0 && hertz < 0.45 * samplesPerSec;
    if (notch && works(kMains)) this.filters.push(Biquad.notch(kMains / samplesPerSec));
    if (works(highPass)) this.filters.push(Biquad.highPass(highPass / samplesPerSec));
    if (works(lowPass)) this.filters.push(Biquad.lowPass(lowPass / samplesPerSec));
  }

  get areOff(): boolean {
    return this.filters.length === 0;
  }

  apply(samples: Float32Array): void {
    const count = samples.length;
    for (let begin = 0, end = 0; begin < count; begin = end + 1) {
      for (end = begin; end < count && Math.abs(samples[end] as number) <= this.mostOfSignal; ) end++;
      if (end > begin && !this.isSettled) {
        let level = samples[begin] as number;
        for (const filter of this.filters) level = filter.settle(level);
        this.isSettled = true;
      }
      for (const filter of this.filters) filter.run(samples, begin, end);
      if (end < count && Number.isNaN(samples[end])) this.isSettled = false;
    }
  }
}

/** All that follows the filters. */
export function amplify(samples: Float32Array, count: number, conditioning: Conditioning): void {
  const { range, lowLimit, invert, perVolt, offset } = conditioning;
  const gain = conditioning.gain * perVolt * (invert ? -1 : 1);
  const lowest = (lowLimit - range) * perVolt;
  const highest = (lowLimit + range) * perVolt;
  for (let i = 0; i < count; i++) {
    const value = ((samples[i] as number) + offset) * gain;
    samples[i] = Math.min(highest, Math.max(lowest, value));
  }
}

/** Second-order section; `frequency` is a share of the sampling rate. */
class Biquad {
  private z1 = 0;
  private z2 = 0;

  private constructor(
    private readonly b0: number,
    private readonly b1: number,
    private readonly b2: number,
    private readonly a1: number,
    private readonly a2: number,
  ) {}

  static lowPass(frequency: number): Biquad {
    const { cos, alpha } = angles(frequency, Math.SQRT1_2);
    return Biquad.normalised((1 - cos) / 2, 1 - cos, (1 - cos) / 2, cos, alpha);
  }

  static highPass(frequency: number): Biquad {
    const { cos, alpha } = angles(frequency, Math.SQRT1_2);
    return Biquad.normalised((1 + cos) / 2, -(1 + cos), (1 + cos) / 2, cos, alpha);
  }

  static notch(frequency: number): Biquad {
    const { cos, alpha } = angles(frequency, 10);
    return Biquad.normalised(1, -2 * cos, 1, cos, alpha);
  }

  private static normalised(b0: number, b1: number, b2: number, cos: number, alpha: number): Biquad {
    const a0 = 1 + alpha;
    return new Biquad(b0 / a0, b1 / a0, b2 / a0, (-2 * cos) / a0, (1 - alpha) / a0);
  }

  /** As if `level` had been there for ever; answers what comes out of it. */
  settle(level: number): number {
    const out = (level * (this.b0 + this.b1 + this.b2)) / (1 + this.a1 + this.a2);
    this.z2 = this.b2 * level - this.a2 * out;
    this.z1 = this.b1 * level - this.a1 * out + this.z2;
    return out;
  }

  run(samples: Float32Array, begin: number, end: number): void {
    const { b0, b1, b2, a1, a2 } = this;
    let { z1, z2 } = this;
    for (let i = begin; i < end; i++) {
      const value = samples[i] as number;
      const out = b0 * value + z1;
      z1 = b1 * value - a1 * out + z2;
      z2 = b2 * value - a2 * out;
      samples[i] = out;
    }
    this.z1 = z1;
    this.z2 = z2;
  }
}

function angles(frequency: number, quality: number): { cos: number; alpha: number } {
  const angle = 2 * Math.PI * frequency;
  return { cos: Math.cos(angle), alpha: Math.sin(angle) / (2 * quality) };
}
