/**
 * One second-order section. Its two states are integrators, "band" and "low", of which the result is a mixture. The usual
 * form with two delayed values gives the same in theory, but a tenth of the frequency costs it two digits: a slow low-pass
 * would not even keep a constant, and a slow high-pass would add noise to small ripples on a large offset.
 */
export interface Section {
  /** tan(π · frequency / rate) */
  g: number;
  /** 1/Q */
  damping: number;
  /** Parts of the signal itself and of its "band" and "low" states in the result. */
  mixture: readonly [signal: number, band: number, low: number];
}

/** Cut-offs at or above this part of the sampling rate cannot be built. */
const kHighestCutoff = 0.49;

export function canFilterAt(frequency: number, samplesPerSec: number): boolean {
  return frequency < kHighestCutoff * samplesPerSec;
}

/** Butterworth by the bilinear transform, exactly −3 dB at the cut-off. */
export function butterworth(kind: 'low' | 'high', order: number, cutoff: number, samplesPerSec: number): Section[] {
  const g = Math.tan((Math.PI * cutoff) / samplesPerSec);
  return Array.from({ length: order / 2 }, (_, i) => {
    const damping = 2 * Math.sin((Math.PI * (2 * i + 1)) / (2 * order));
    return { g, damping, mixture: kind === 'low' ? [0, 0, 1] : [1, -damping, -1] };
  });
}

export function notch(frequency: number, width: number, samplesPerSec: number): Section[] {
  const g = Math.tan((Math.PI * frequency) / samplesPerSec);
  const damping = Math.tan((Math.PI * width) / samplesPerSec) * (1 / g + g);
  return [{ g, damping, mixture: [1, -damping, 0] }];
}

/** Samples after which it no longer matters to any section how it was started: a billionth of the difference is left. */
export function settlingOf(sections: readonly Section[]): number {
  const slowest = Math.max(...sections.map(partLeft));
  return 2 * sections.length + Math.ceil(Math.log(1e-9) / Math.log(slowest));
}

/** How much of what a section remembers is left one sample later. */
function partLeft({ g, damping }: Section): number {
  if (damping < 2) return Math.sqrt((1 - g * damping + g * g) / (1 + g * damping + g * g));
  const fast = (g * (damping + Math.sqrt(damping * damping - 4))) / 2;
  const slow = (g * g) / fast;
  return Math.max(...[fast, slow].map(speed => Math.abs(1 - speed) / (1 + speed)));
}

/** After so many samples nothing that a double could hold is left of its state. */
export const memoryOf = (section: Section): number => Math.ceil(-45 / Math.log(partLeft(section)));

/**
 * A section at work on a signal. At the start and behind each gap it takes the state that an endless past of the first value
 * would have left, so that nothing rings.
 */
export class RunningSection {
  band = 0;
  low = 0;
  isFresh = true;

  constructor(private readonly section: Section) {}

  /** Filters `count` values in place, from `at` on forwards (`step` 1) or backwards (−1). */
  filter(values: Float64Array, at: number, count: number, step: 1 | -1): void {
    const { g, damping, mixture } = this.section;
    const gain = 2 / (1 + g * damping + g * g);
    const bandToBand = gain - 1;
    const change = gain * g;
    const changeToLow = gain * g * g;
    const ofSignal = mixture[0];
    // The result needs the means of the states before and after each sample.
    const ofBand = mixture[1] / 2;
    const ofLow = mixture[2] / 2;
    const end = at + count * step;
    let { band, low, isFresh } = this;
    let i = at;
    while (i !== end) {
      const first = values[i];
      if (Number.isNaN(first)) {
        isFresh = true;
        i += step;
        continue;
      }
      if (isFresh) {
        band = 0;
        low = first;
        isFresh = false;
      }
      for (; i !== end; i += step) {
        const x = values[i];
        if (Number.isNaN(x)) break;
        const distance = x - low;
        const newBand = bandToBand * band + change * distance;
        const newLow = low + (change * band + changeToLow * distance);
        values[i] = ofSignal * x + ofBand * (band + newBand) + ofLow * (low + newLow);
        band = newBand;
        low = newLow;
      }
    }
    // What is left of a signal long past would otherwise slow every operation down when it nears the smallest doubles.
    this.band = Math.abs(band) < 1e-200 ? 0 : band;
    this.low = Math.abs(low) < 1e-200 ? 0 : low;
    this.isFresh = isFresh;
  }
}
