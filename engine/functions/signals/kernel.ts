import type { Samples } from './samples';

/**
 * The arithmetic of one signal function on one block of a recording. It is run over the block from its first sample to its
 * last, in pieces of any length, and gives the same results as in one piece. Some may begin later, where only a part is wanted.
 */
export interface Kernel {
  /** How many samples of the sources in front of a result's own, and behind it, take part in it. */
  readonly before: number;
  readonly after: number;
  /** Each run goes through all samples that it looks at, so few long runs take less time than many short ones. */
  readonly looksAgain?: boolean;
  /**
   * Writes the results `from … to)` to `results`, beginning at `at`. The sources hold their samples from `from - before` on,
   * and up to `to + after` unless the block ends earlier.
   */
  run(sources: readonly Samples[], from: number, to: number, results: Float64Array, at: number): void;
  /**
   * From which sample on the sources must be run over for the very results from `place` on that a run over the whole block
   * gives. Without it, from the first one.
   */
  needsFrom?(place: number): number;
}

/** The arguments of a call by their places; undefined where a signal stands and for automatic values. */
export type Values = readonly (number | string | undefined)[];

export interface KernelContext {
  samplesPerSec: number;
  /** Unprefixed unit of the first source. */
  unit: string;
}

export type MakeKernel = (values: Values, context: KernelContext) => Kernel;

/** Samples on either side of the middle of a window of so many seconds. */
export function halfWindow(seconds: number, samplesPerSec: number): number {
  return Math.floor((seconds * samplesPerSec) / 2 + 1e-6);
}

/** A result that needs only the samples at its own place. */
export function pointwise(run: Kernel['run']): Kernel {
  return { before: 0, after: 0, run, needsFrom: place => place };
}

const kLeastStretch = 65_536;

/**
 * A function whose memory reaches back a limited time, made so that its results are the same to the last digit wherever a run
 * begins: at fixed places it begins anew, after a run over the last `memory` samples, which leave no trace of older ones.
 */
export function beginningAnew(make: () => Kernel, memory = 0): Kernel {
  let kernel = make();
  const { after, looksAgain } = kernel;
  const before = Math.max(kernel.before, memory);
  const stretch = Math.max(kLeastStretch, 8 * before);
  const runTo = (sources: readonly Samples[], from: number, to: number, results: Float64Array, at: number) => {
    if (from > 0 && from % stretch === 0) {
      kernel = make();
      const first = Math.max(from - memory, ...sources.map(source => source.first));
      if (first < from) kernel.run(sources, first, from, new Float64Array(from - first), 0);
    }
    kernel.run(sources, from, to, results, at);
  };
  return {
    before,
    after,
    looksAgain,
    run(sources, from, to, results, at) {
      for (let k = from; k < to; ) {
        const end = Math.min(to, (Math.floor(k / stretch) + 1) * stretch);
        runTo(sources, k, end, results, at + k - from);
        k = end;
      }
    },
    needsFrom: place => Math.max(0, Math.floor(place / stretch) * stretch - before),
  };
}

/**
 * Infinite and undefined results are gaps: one of them would spoil every later sum. Adding the difference, which is 0 or
 * undefined, takes half the time of a condition.
 */
export function finite(value: number): number {
  return value + (value - value);
}
