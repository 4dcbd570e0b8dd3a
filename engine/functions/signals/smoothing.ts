import { halfWindow, type Kernel, type MakeKernel } from './kernel';
import { MeanWindow } from './mean-window';
import { MomentsWindow } from './moments-window';
import { writeMedians } from './moving-median';
import type { Samples } from './samples';

/** Fewer samples are fitted one by one: cheap, and exact where a few of them stand close together in a long window. */
const kFewSamples = 64;

/** SmoothSeconds(Source, Length) */
export const smoothSeconds: MakeKernel = ([, length], { samplesPerSec }) =>
  movingMean(halfWindow(length as number, samplesPerSec));

/** Smoothing(Source, Method, Window) */
export const smoothing: MakeKernel = ([, method, window]) => {
  const half = Math.floor((window as number) / 2);
  if (method === 'Triangular') return triangular(half);
  if (method === 'Savitzky-Golay') return savitzkyGolay(half);
  if (method === 'Median') {
    const run: Kernel['run'] = ([x], from, to, results, at) => writeMedians(x, half, from, to, results, at);
    return { before: half, after: half, looksAgain: true, run };
  }
  return movingMean(half);
};

export function movingMean(half: number): Kernel {
  const window = new MeanWindow();
  return {
    before: half,
    after: half,
    run: ([x], from, to, results, at) => window.write(x, half, from, to, results, at),
  };
}

/** Runs over the windows around each valid sample, cut at the ends of the block; gaps stay gaps. */
export function moving(half: number, valueAt: (x: Samples, k: number, left: number, right: number) => number): Kernel {
  const run: Kernel['run'] = ([x], from, to, results, at) => {
    for (let k = from; k < to; k++) {
      const own = x.data[k - x.first];
      results[at + k - from] = !Number.isNaN(own)
        ? valueAt(x, k, Math.max(x.first, k - half), Math.min(x.end, k + half + 1))
        : Number.NaN;
    }
  };
  return { before: half, after: half, run };
}

/** Weights that fall evenly from the middle to the ends, as two sums that share the middle between them. */
function triangular(half: number): Kernel {
  const length = 2 * half + 1;
  const rising = new MomentsWindow(1, length);
  const falling = new MomentsWindow(1, length);
  return moving(half, (x, k, left, right) => {
    rising.moveTo(x, left, k + 1);
    falling.moveTo(x, k + 1, Math.max(right, k + 1));
    const up = rising.sums;
    const down = falling.sums;
    const atUp = half + 1 - rising.placeOf(k) * length;
    const atDown = half + 1 + falling.placeOf(k) * length;
    const weights = atUp * up[0] + length * up[1] + atDown * down[0] - length * down[1];
    return (atUp * up[3] + length * up[4] + atDown * down[3] - length * down[4]) / weights;
  });
}

function savitzkyGolay(half: number): Kernel {
  const window = new MomentsWindow(2, 2 * half + 1);
  const isLong = 2 * half + 1 > kFewSamples;
  return moving(half, (x, k, left, right) => {
    if (isLong) window.moveTo(x, left, right);
    return isLong && window.count > kFewSamples ? valueOfSums(window, k) : valueOfParabola(x, k, left, right);
  });
}

/** The value at sample k of the parabola through `left … right)`; of fewer than three samples their mean. */
function valueOfParabola(x: Samples, k: number, left: number, right: number): number {
  let n0 = 0;
  let n1 = 0;
  let n2 = 0;
  let n3 = 0;
  let n4 = 0;
  let x0 = 0;
  let x1 = 0;
  let x2 = 0;
  for (let i = left; i < right; i++) {
    const value = x.data[i - x.first];
    if (Number.isNaN(value)) continue;
    const place = i - k;
    const square = place * place;
    n0++;
    n1 += place;
    n2 += square;
    n3 += square * place;
    n4 += square * square;
    x0 += value;
    x1 += value * place;
    x2 += value * square;
  }
  return n0 < 3 ? x0 / n0 : constantTerm(n0, n1, n2, n3, n4, x0, x1, x2);
}

function valueOfSums(window: MomentsWindow, k: number): number {
  const d = window.placeOf(k);
  const [m0, m1, m2, m3, m4, s0, s1, s2] = window.sums;
  const n1 = m1 - d * m0;
  const n2 = m2 - d * (2 * m1 - d * m0);
  const n3 = m3 - d * (3 * m2 - d * (3 * m1 - d * m0));
  const n4 = m4 - d * (4 * m3 - d * (6 * m2 - d * (4 * m1 - d * m0)));
  return constantTerm(m0, n1, n2, n3, n4, s0, s1 - d * s0, s2 - d * (2 * s1 - d * s0));
}

/** Solves the normal equations of a parabola for its value at place 0. */
function constantTerm(
  n0: number,
  n1: number,
  n2: number,
  n3: number,
  n4: number,
  x0: number,
  x1: number,
  x2: number,
): number {
  const a = n2 * n4 - n3 * n3;
  const b = n1 * n4 - n2 * n3;
  const c = n1 * n3 - n2 * n2;
  return (x0 * a - x1 * b + x2 * c) / (n0 * a - n1 * b + n2 * c);
}
