/*
 * Times the engine's range calculations against a plain loop over an array, for regions of three
 * lengths. Both sides use the same region starts and the same number of channels. In each round a
 * fresh engine opens the recording, the plain loop runs, and then fill queues every range at once
 * and waits for the last result.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { QelRangeCalcFlags, RangeCalcManagerIndices } from 'engine/protocol/enums';
import type { DatasetSys, RangeCalcCallback } from 'engine/protocol/types';
import { kLongChannels, openLongRecording } from 'engine/testing/long-recording';
import { against, type Figure } from './figure';

const kSeconds = 3600;
const kTicks = kSeconds * 1000;
const kMostRegions = 1000;
const kStatistics = ['Mean', 'Maximum', 'Standard Deviation'];
const kRounds = 3;

/**
 * Mean, maximum and deviation of each of 16 channels in each of 1000 regions, or as many as have room beside each other in an hour,
 * as a table asks for them all at once in a recording that was just opened, against a plain loop over as many samples in memory.
 */
export default async function measure(): Promise<Figure[]> {
  const workerScript = pathToFileURL(path.resolve('dist/current/node/engine-worker.js'));
  const samples = Float32Array.from({ length: kTicks }, (_, i) => i % 7);
  // Spreads the regions evenly over the hour without overlap. For 1000 ticks there is room for
  // 3600, so 1000 are taken, 3600 ticks apart; for 60,000 ticks only 60 fit, end to end.
  const startsFor = (ticks: number) => {
    const regions = Math.min(kMostRegions, Math.floor(kTicks / ticks));
    return Array.from({ length: regions }, (_, region) => Math.floor((kTicks * region) / regions));
  };

  const fill = (dataset: DatasetSys, ticks: number) =>
    new Promise<void>((done, fail) => {
      const starts = startsFor(ticks);
      // One count for all columns, so results may come in any order. With 16 channels, 1000
      // regions need 1000 * 16 * 3 = 48,000 numbers. It is set before anything is queued, because
      // take counts it down.
      let left = starts.length * kLongChannels * kStatistics.length;
      const take: RangeCalcCallback = (error, result) => {
        // The first error or non-number rejects the promise, and whatever arrives later no longer
        // changes that.
        if (error || typeof result !== 'number') fail(error ?? new Error(`${result} instead of a number`));
        else if (--left === 0) done();
      };
      for (let channel = 0; channel < kLongChannels; channel++) {
        for (const statistic of kStatistics) {
          // The flag asks for no initial range: left counts only the ranges queued below, so one
          // extra result would end the wait too early.
          const column = dataset.createRangeCalculation(
            RangeCalcManagerIndices.kProjectTableRangeCalcs,
            statistic,
            take,
            String(channel),
            '',
            '',
            0,
            0,
            0,
            0,
            QelRangeCalcFlags.kRangeCalcNoInitialSetRange,
          );
          for (const start of starts) column.queueSetRange(0, start, 0, start + ticks, undefined);
        }
      }
    });
  // Every channel reads the same array, as only the amount of work matters. The results go into a
  // sum that is checked, so the loops cannot be dropped as unused work.
  const fillPlainly = (ticks: number) => {
    const starts = startsFor(ticks);
    let sum = 0;
    for (let channel = 0; channel < kLongChannels; channel++) {
      for (const start of starts) sum += deviationAndMaximum(samples, start, start + ticks);
    }
    if (Number.isNaN(sum)) throw new Error('The plain loop has no result.');
  };

  const figures: Figure[] = [];
  for (const [name, ticks] of [
    ['second', 1000],
    ['ten-seconds', 10_000],
    ['minute', 60_000],
  ] as const) {
    const rounds: { ours: number; limit: number }[] = [];
    // The first round warms up.
    for (let round = 0; round <= kRounds; round++) {
      // Nothing that an earlier round has read is known to the new service.
      const { engine, open } = await openLongRecording({ workerScript, seconds: kSeconds });
      const dataset = open();
      const start = performance.now();
      fillPlainly(ticks);
      const begun = performance.now();
      await fill(dataset, ticks);
      // begun ends the plain loop's time and starts the engine's, so nothing may come between the
      // two fills.
      rounds.push({ ours: performance.now() - begun, limit: begun - start });
      await engine.stop();
    }
    figures.push(against('plain loop', `range-table-${name}`, 'ms', rounds.slice(1)));
  }
  return figures;
}

/**
 * Two passes, since the squares need the finished mean. The samples 0 to 6 have mean 3, squares of
 * 28 and so a deviation of 2, which with the maximum 6 returns 8. An empty range gives NaN, at
 * which fillPlainly throws.
 */
function deviationAndMaximum(samples: Float32Array, from: number, to: number): number {
  let sum = 0;
  let highest = Number.NEGATIVE_INFINITY;
  for (let i = from; i < to; i++) {
    const value = samples[i];
    sum += value;
    if (value > highest) highest = value;
  }
  const mean = sum / (to - from);
  let squares = 0;
  for (let i = from; i < to; i++) squares += (samples[i] - mean) ** 2;
  return Math.sqrt(squares / (to - from)) + highest;
}
