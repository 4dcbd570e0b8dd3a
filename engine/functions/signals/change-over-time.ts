import { timesTime } from '../units';
import type { Kernel, MakeKernel } from './kernel';
import { MomentsWindow } from './moments-window';
import { moving } from './smoothing';

/** Derivative(Source, Window): the slope of the line that fits the window best. */
export const derivative: MakeKernel = ([, samples], { samplesPerSec }) => {
  const half = Math.floor((samples as number) / 2);
  const length = 2 * half + 1;
  const window = new MomentsWindow(1, length);
  return moving(half, (x, _k, left, right) => {
    window.moveTo(x, left, right);
    const [n0, n1, n2, x0, x1] = window.sums;
    if (n0 < 2) return Number.NaN;
    return (((n0 * x1 - n1 * x0) / (n0 * n2 - n1 * n1)) * samplesPerSec) / length;
  });
};

/**
 * Integral(Source, Reset, Interval): trapezoids between neighbours. A gap adds nothing; the sum goes on behind it, and a
 * reset that falls into a gap counts there.
 */
export const integral: MakeKernel = ([, reset, interval], { samplesPerSec, unit }) => {
  const perSample = timesTime(unit).factor / (2 * samplesPerSec);
  const samplesPerInterval =
    reset === 'Every interval' ? samplesPerSec * (interval as number) : Number.POSITIVE_INFINITY;
  const resetsAtRise = reset === 'At each rise through zero';
  let sum = 0;
  let previous = Number.NaN;
  let current = 0;
  const run: Kernel['run'] = ([x], from, to, results, at) => {
    for (let k = from; k < to; k++) {
      const value = x.data[k - x.first];
      const isNew = Math.floor(k / samplesPerInterval + 1e-9) !== current;
      if (isNew) current = Math.floor(k / samplesPerInterval + 1e-9);
      if (isNew || (resetsAtRise && previous <= 0 && value > 0)) sum = 0;
      else if (!Number.isNaN(previous) && !Number.isNaN(value)) sum += (previous + value) * perSample;
      results[at + k - from] = Number.isNaN(value) ? value : sum;
      previous = value;
    }
  };
  return { before: 0, after: 0, run };
};
