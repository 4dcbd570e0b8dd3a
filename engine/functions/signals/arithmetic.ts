/*
 * Calculates signals sample by sample, from two sources or from one. The two-source kernels walk
 * both inputs side by side, the others hand a function of one number to `each`. All of them go
 * through `pointwise`, write from `at` on and pass what they calculate through `finite`.
 */
import { finite, type Kernel, type MakeKernel, pointwise } from './kernel';

export const add: MakeKernel = () =>
  pointwise(([a, b], from, to, results, at) => {
    const x = a.data;
    const y = b.data;
    // `data` begins with sample number `first`, which may differ between the inputs: with `from`
    // 100, `a.first` 90 and `b.first` 100, `i` starts at 10 and `j` at 0. `end` is fixed before
    // `at` moves.
    for (let i = from - a.first, j = from - b.first, end = at + to - from; at < end; i++, j++, at++) {
      results[at] = finite(x[i] + y[j]);
    }
  });

export const subtract: MakeKernel = () =>
  pointwise(([a, b], from, to, results, at) => {
    const x = a.data;
    const y = b.data;
    for (let i = from - a.first, j = from - b.first, end = at + to - from; at < end; i++, j++, at++) {
      results[at] = finite(x[i] - y[j]);
    }
  });

export const multiply: MakeKernel = () =>
  pointwise(([a, b], from, to, results, at) => {
    const x = a.data;
    const y = b.data;
    for (let i = from - a.first, j = from - b.first, end = at + to - from; at < end; i++, j++, at++) {
      results[at] = finite(x[i] * y[j]);
    }
  });

export const divide: MakeKernel = () =>
  pointwise(([a, b], from, to, results, at) => {
    const x = a.data;
    const y = b.data;
    for (let i = from - a.first, j = from - b.first, end = at + to - from; at < end; i++, j++, at++) {
      // Division by zero doesn't throw but gives an infinity, or NaN for 0 / 0, which `finite`
      // then receives.
      results[at] = finite(x[i] / y[j]);
    }
  });

/** Scale(Source, Factor) */
export const scale: MakeKernel = ([, factor]) => each(x => x * (factor as number));

/** Rectify(Source, Mode) */
export const rectify: MakeKernel = ([, mode]) => each(mode === 'Half wave' ? x => Math.max(x, 0) : Math.abs);

/** Clip(Source, Minimum, Maximum) */
export const clip: MakeKernel = ([, minimum, maximum]) => {
  // A missing limit becomes the infinity on its side and so limits nothing. A limit of 0 stays, as
  // `??` replaces only null and undefined.
  const [min, max] = [(minimum as number) ?? Number.NEGATIVE_INFINITY, (maximum as number) ?? Number.POSITIVE_INFINITY];
  // The maximum is applied last and wins if the limits cross: minimum 5 and maximum 2 give 2.
  return each(x => Math.min(Math.max(x, min), max));
};

const kOperations: Record<string, (x: number) => number> = {
  Square: x => x * x,
  'Square root': Math.sqrt,
  Reciprocal: x => 1 / x,
  'Natural logarithm': Math.log,
  'Logarithm base 10': Math.log10,
  Exponential: Math.exp,
};

/** MathFunction(Source, Operation) */
export const mathFunction: MakeKernel = ([, operation]) => each(kOperations[operation as string]);

/** Halves go away from zero. */
export const toShort: MakeKernel = () =>
  each(x => Math.min(32767, Math.max(-32768, Math.sign(x) * Math.floor(Math.abs(x) + 0.5))));

/**
 * NaN marks a gap and is passed on without calling `change`.
 */
function each(change: (x: number) => number): Kernel {
  return pointwise(([x], from, to, results, at) => {
    for (let k = from; k < to; k++) {
      const value = x.data[k - x.first];
      results[at + k - from] = Number.isNaN(value) ? value : finite(change(value));
    }
  });
}
