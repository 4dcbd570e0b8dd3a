import type { Samples } from './samples';

/**
 * The arithmetic of one signal function on one block of a recording. It is run over the block from its first sample to its
 * last, in pieces of any length, and gives the same results as in one piece.
 */
export interface Kernel {
  /** How many samples of the sources in front of a result's own, and behind it, take part in it. */
  readonly before: number;
  readonly after: number;
  /**
   * Writes the results `from … to)` to `results`, beginning at `at`. The sources hold their samples from `from - before` on,
   * and up to `to + after` unless the block ends earlier.
   */
  run(sources: readonly Samples[], from: number, to: number, results: Float64Array, at: number): void;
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
  return { before: 0, after: 0, run };
}

/**
 * Infinite and undefined results are gaps: one of them would spoil every later sum. Adding the difference, which is 0 or
 * undefined, takes half the time of a condition.
 */
export function finite(value: number): number {
  return value + (value - value);
}
