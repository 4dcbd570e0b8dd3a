/*
 * Turns cut-offs, order and phase into kernels that filter a signal through a chain of
 * second-order sections. Each maker describes its filter as designs, whose sections `filter` joins
 * before it chooses between silence, a forward run and a zero-phase run. The zero-phase run uses
 * the forward one for its first pass, keeps that result across calls and runs backwards over it.
 */
import { BackwardFilter } from './backward-filter';
import { butterworth, canFilterAt, memoryOf, notch, RunningSection, type Section, settlingOf } from './biquad';
import { beginningAnew, type Kernel, type MakeKernel, pointwise } from './kernel';
import { kSamplesInCache, Samples } from './samples';

interface Design {
  sections: Section[];
  /** Samples after which the start of a backward run no longer matters. */
  settling: number;
  /** The signal holds nothing that this filter lets through. */
  isSilent?: boolean;
}

/** LowPass(Source, Cutoff, Order, Phase) */
export const lowPass: MakeKernel = ([, cutoff, order, phase], { samplesPerSec }) =>
  filter([designPass('low', cutoff as number, order as number, samplesPerSec)], phase);

/** HighPass(Source, Cutoff, Order, Phase) */
export const highPass: MakeKernel = ([, cutoff, order, phase], { samplesPerSec }) =>
  filter([designPass('high', cutoff as number, order as number, samplesPerSec)], phase);

/** BandPass(Source, Low cutoff, High cutoff, Order, Phase) */
export const bandPass: MakeKernel = ([, low, high, order, phase], { samplesPerSec }) =>
  filter(
    [
      designPass('high', low as number, order as number, samplesPerSec),
      designPass('low', high as number, order as number, samplesPerSec),
    ],
    phase,
  );

/** Notch(Source, Frequency, Width, Phase) */
export const notchFilter: MakeKernel = ([, frequency, width, phase], { samplesPerSec }) => {
  const [middle, band] = [frequency as number, width as number];
  // The width goes through the same tangent as the frequency, so both must be in range. Otherwise
  // there are no sections and the signal passes unchanged.
  const canFilter = canFilterAt(middle, samplesPerSec) && canFilterAt(band, samplesPerSec);
  return filter([designOf(canFilter ? notch(middle, band, samplesPerSec) : [])], phase);
};

function designPass(kind: 'low' | 'high', cutoff: number, wantedOrder: number, samplesPerSec: number): Design {
  // A cut-off too high to build leaves a low-pass nothing to remove and a high-pass nothing to let
  // through. At 1000 samples per second, 500 Hz returns the signal itself for the one and zeros
  // for the other.
  if (!canFilterAt(cutoff, samplesPerSec)) return { ...designOf([]), isSilent: kind === 'high' };
  // Each section accounts for two orders, so the order is rounded up to an even number and kept
  // within 2 to 8: 3 becomes 4, and 11 becomes 8.
  const order = Math.min(8, Math.max(2, 2 * Math.ceil(wantedOrder / 2)));
  return designOf(butterworth(kind, order, cutoff, samplesPerSec));
}

function designOf(sections: Section[]): Design {
  // Without sections `settlingOf` would take the maximum of nothing and answer NaN.
  return { sections, settling: sections.length > 0 ? settlingOf(sections) : 0 };
}

function filter(designs: Design[], phase: string | number | undefined): Kernel {
  const sections = designs.flatMap(design => design.sections);
  // The sections work one after another, so a single silent design silences the whole chain.
  if (designs.some(design => design.isSilent)) return silent();
  return phase === 'Zero phase' && sections.length > 0
    ? zeroPhase(
        sections,
        designs.reduce((sum, design) => sum + design.settling, 0),
      )
    : causal(sections);
}

/** So many samples, which have to be kept, are 8 MB. */
const kLongestMemory = 1_000_000;

function causal(sections: Section[]): Kernel {
  // Running sections remember their state, so each kernel made here needs its own.
  const make = (): Kernel => {
    const running = sections.map(section => new RunningSection(section));
    // The signal is copied first because sections filter in place: each takes the result of the
    // one before, and the source stays untouched.
    const run: Kernel['run'] = ([x], from, to, results, at) => {
      results.set(x.data.subarray(from - x.first, to - x.first), at);
      for (const section of running) section.filter(results, at, to - from, 1);
    };
    return { before: 0, after: 0, run };
  };
  // The memories add up because each section can only settle once the one before it has.
  const memory = sections.reduce((sum, section) => sum + memoryOf(section), 0);
  return memory <= kLongestMemory ? beginningAnew(make, memory) : make();
}

/** Forwards, then backwards: every delay is taken back. */
function zeroPhase(sections: Section[], settling: number): Kernel {
  const forwards = causal(sections);
  const backwards = new BackwardFilter(sections, settling);
  let ahead: Samples | undefined;
  return {
    before: forwards.before,
    after: backwards.after,
    needsFrom: forwards.needsFrom,
    run([x], from, to, results, at) {
      // Created once, at the start of the first run. Later runs append to it, because the forward
      // sections go on from where they stopped.
      ahead ??= new Samples(from);
      const end = Math.min(x.end, to + backwards.after);
      // Only samples not yet filtered forwards are run. With `after` 96 in a long block, results 0
      // to 50 filter up to 146, and results 50 to 100 then add just 146 to 196.
      while (ahead.end < end) {
        const stop = Math.min(end, ahead.end + kSamplesInCache);
        const place = ahead.grow(stop - ahead.end, from);
        forwards.run([x], ahead.end, stop, ahead.data, place);
        ahead.end = stop;
      }
      backwards.run(ahead, from, to, results, at);
    },
  };
}

function silent(): Kernel {
  return pointwise(([x], from, to, results, at) => {
    for (let k = from; k < to; k++) {
      const value = x.data[k - x.first];
      results[at + k - from] = Number.isNaN(value) ? value : 0;
    }
  });
}
