/*
 * Moves a signal by whole samples, and turns a moving mean of events into a rate; `before` and
 * `after` tell how far around a block each of them reads.
 */
import { halfWindow, type MakeKernel } from './kernel';
import { movingMean } from './smoothing';

/** Shift(Source, Time): outside the block there are gaps. */
export const shift: MakeKernel = ([, seconds], { samplesPerSec }) => {
  const later = Math.floor((seconds as number) * samplesPerSec + 0.5);
  return {
    before: Math.max(0, later),
    after: Math.max(0, -later),
    needsFrom: place => Math.max(0, place - Math.max(0, later)),
    run([x], from, to, results, at) {
      // With a source of samples 0 to 9, `later` 3 and a block from 0 to 5, samples 3 and 4 come
      // from 0 and 1; the others stay gaps.
      const begin = Math.min(to, Math.max(from, x.first + later));
      const end = Math.max(begin, Math.min(to, x.end + later));
      results.fill(Number.NaN, at, at + to - from);
      results.set(x.data.subarray(begin - later - x.first, end - later - x.first), at + begin - from);
    },
  };
};

/** EventRate(Events, Window): of a signal that is 1 at events and 0 elsewhere. */
export const eventRate: MakeKernel = ([, seconds], { samplesPerSec }) => {
  const mean = movingMean(halfWindow(seconds as number, samplesPerSec));
  return {
    ...mean,
    run(sources, from, to, results, at) {
      mean.run(sources, from, to, results, at);
      for (let i = at; i < at + to - from; i++) results[i] *= samplesPerSec;
    },
  };
};
