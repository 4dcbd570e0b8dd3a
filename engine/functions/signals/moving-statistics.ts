/*
 * Picks a kernel for a statistic over a window centred on each sample. Root mean square and
 * deviation carry running sums, whose rounding depends on where they began, so both are begun anew
 * at fixed places. The extremes are not wrapped and state through `needsFrom` how far back a run
 * must start.
 */
import { LargestWindow } from './extremes-window';
import { beginningAnew, halfWindow, type Kernel, type MakeKernel } from './kernel';
import { MeanWindow } from './mean-window';
import { DeviationWindow, roomFor } from './sliding-window';
import { moving } from './smoothing';

/** MovingStatistic(Source, Statistic, Window) */
export const movingStatistic: MakeKernel = ([, statistic, seconds], { samplesPerSec }) => {
  // At 1000 samples per second, 0.041 s gives 20.5, rounded down to 20: a window of 41 samples.
  const half = halfWindow(seconds as number, samplesPerSec);
  if (statistic === 'RMS') return beginningAnew(() => rootMeanSquare(half));
  if (statistic === 'Standard deviation') return beginningAnew(() => deviation(half));
  // Any name but these two extremes sets both flags and so gives the distance.
  return extremes(half, statistic !== 'Minimum', statistic !== 'Maximum');
};

function rootMeanSquare(half: number): Kernel {
  const window = new MeanWindow(true);
  return {
    before: half,
    after: half,
    run([x], from, to, results, at) {
      window.write(x, half, from, to, results, at);
      // The window has left mean squares here; the root is taken in place, and gaps stay NaN.
      for (let i = at; i < at + to - from; i++) results[i] = Math.sqrt(results[i]);
    },
  };
}

function deviation(half: number): Kernel {
  const window = new DeviationWindow();
  return moving(half, (x, _k, left, right) => {
    window.moveTo(x, left, right);
    return window.deviation;
  });
}

/** The largest, the smallest, or the distance of both. */
function extremes(half: number, hasLargest: boolean, hasSmallest: boolean): Kernel {
  const largest = new LargestWindow(1);
  const smallest = new LargestWindow(-1);
  let lower = new Float64Array(0);
  return {
    // The windows know what they need of the samples behind them.
    before: 0,
    after: half,
    needsFrom: place => Math.max(0, place - half),
    run([x], from, to, results, at) {
      const count = to - from;
      if (hasLargest) largest.write(x, half, from, to, results, at);
      if (hasLargest && hasSmallest) {
        // Kept between runs and often longer than `count`, so only its first `count` values belong
        // to this run.
        lower = roomFor(lower, count);
        smallest.write(x, half, from, to, lower, 0);
        for (let i = 0; i < count; i++) results[at + i] -= lower[i];
      } else if (hasSmallest) {
        smallest.write(x, half, from, to, results, at);
      }
      // A window around a gap can still hold valid samples, so the gap is put back last.
      for (let i = 0; i < count; i++) {
        const own = x.data[from + i - x.first];
        if (Number.isNaN(own)) results[at + i] = own;
      }
    },
  };
}
