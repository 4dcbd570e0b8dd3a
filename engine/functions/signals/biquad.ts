/** One second-order section: y = b0·x + z1, z1 = b1·x − a1·y + z2, z2 = b2·x − a2·y. */
export interface Section {
  b0: number;
  b1: number;
  b2: number;
  a1: number;
  a2: number;
}

/** Cut-offs at or above this part of the sampling rate cannot be built. */
const kHighestCutoff = 0.49;

export function canFilterAt(frequency: number, samplesPerSec: number): boolean {
  return frequency < kHighestCutoff * samplesPerSec;
}

/** Butterworth by the bilinear transform, exactly −3 dB at the cut-off. */
export function butterworth(kind: 'low' | 'high', order: number, cutoff: number, samplesPerSec: number): Section[] {
  const k = Math.tan((Math.PI * cutoff) / samplesPerSec);
  return Array.from({ length: order / 2 }, (_, i) => {
    const damping = 2 * Math.sin((Math.PI * (2 * i + 1)) / (2 * order)) * k;
    const d = 1 + damping + k * k;
    const b = kind === 'low' ? (k * k) / d : 1 / d;
    const b1 = kind === 'low' ? 2 * b : -2 * b;
    return { b0: b, b1, b2: b, a1: (2 * (k * k - 1)) / d, a2: (1 - damping + k * k) / d };
  });
}

export function notch(frequency: number, width: number, samplesPerSec: number): Section[] {
  const gain = 1 / (1 + Math.tan((Math.PI * width) / samplesPerSec));
  const b1 = -2 * gain * Math.cos((2 * Math.PI * frequency) / samplesPerSec);
  return [{ b0: gain, b1, b2: gain, a1: b1, a2: 2 * gain - 1 }];
}

/**
 * A section at work on a signal. At the start and behind each gap it takes the state that an endless past of the first value
 * would have left, so that nothing rings.
 */
export class RunningSection {
  private z1 = 0;
  private z2 = 0;
  private isFresh = true;

  constructor(private readonly section: Section) {}

  reset(): void {
    this.isFresh = true;
  }

  /** Filters `count` values in place, from `at` on forwards (`step` 1) or backwards (−1). */
  filter(values: Float64Array, at: number, count: number, step: 1 | -1): void {
    const { b0, b1, b2, a1, a2 } = this.section;
    const gain = (b0 + b1 + b2) / (1 + a1 + a2);
    const end = at + count * step;
    let { z1, z2, isFresh } = this;
    let i = at;
    while (i !== end) {
      const first = values[i];
      if (Number.isNaN(first)) {
        isFresh = true;
        i += step;
        continue;
      }
      if (isFresh) {
        z1 = (gain - b0) * first;
        z2 = (b2 - a2 * gain) * first;
        isFresh = false;
      }
      for (; i !== end; i += step) {
        const x = values[i];
        if (Number.isNaN(x)) break;
        const y = b0 * x + z1;
        z1 = b1 * x - a1 * y + z2;
        z2 = b2 * x - a2 * y;
        values[i] = y;
      }
    }
    // What is left of a signal long past would otherwise slow every operation down when it nears the smallest doubles.
    this.z1 = Math.abs(z1) < 1e-200 ? 0 : z1;
    this.z2 = Math.abs(z2) < 1e-200 ? 0 : z2;
    this.isFresh = isFresh;
  }
}
