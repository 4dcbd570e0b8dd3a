import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { QelRangeCalcFlags, RangeCalcManagerIndices } from 'engine/protocol/enums';
import type { RangeCalcCallback } from 'engine/protocol/types';
import { kLongChannels, kLongTicks, openLongRecording } from 'engine/testing/long-recording';
import { type Figure, median } from './figure';

const kRegions = 1000;
const kStatistics = ['Mean', 'Maximum', 'Standard Deviation'];
const kRounds = 3;

/**
 * Mean, maximum and deviation of each of 16 channels in each of 1000 regions of a day's recording, as a table asks for them
 * all at once, against a plain loop over as many samples in memory.
 */
export default async function measure(): Promise<Figure[]> {
  const { engine, open } = await openLongRecording({
    workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')),
  });
  const dataset = open();
  const samples = Float32Array.from({ length: kLongTicks }, (_, i) => i % 7);
  const startOf = (region: number, ticks: number) => Math.floor(((kLongTicks - ticks) * region) / kRegions);

  const fill = (ticks: number) =>
    new Promise<void>((done, fail) => {
      let left = kRegions * kLongChannels * kStatistics.length;
      const take: RangeCalcCallback = (error, result) => {
        if (error || typeof result !== 'number') fail(error ?? new Error(`${result} instead of a number`));
        else if (--left === 0) done();
      };
      for (let channel = 0; channel < kLongChannels; channel++) {
        for (const statistic of kStatistics) {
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
          for (let region = 0; region < kRegions; region++) {
            const start = startOf(region, ticks);
            column.queueSetRange(0, start, 0, start + ticks, undefined);
          }
        }
      }
    });
  const fillPlainly = (ticks: number) => {
    let sum = 0;
    for (let channel = 0; channel < kLongChannels; channel++) {
      for (let region = 0; region < kRegions; region++) {
        const start = startOf(region, ticks);
        sum += deviationAndMaximum(samples, start, start + ticks);
      }
    }
    if (Number.isNaN(sum)) throw new Error('The plain loop has no result.');
  };

  const figures: Figure[] = [];
  for (const [name, ticks] of [
    ['second', 1000],
    ['ten-seconds', 10_000],
    ['minute', 60_000],
  ] as const) {
    const ratios: number[] = [];
    // The first round warms up.
    for (let round = 0; round <= kRounds; round++) {
      const start = performance.now();
      fillPlainly(ticks);
      const begun = performance.now();
      await fill(ticks);
      ratios.push((performance.now() - begun) / (begun - start));
    }
    figures.push({ name: `range-table-${name}`, value: median(ratios.slice(1)), unit: '× plain loop', budget: 2 });
  }
  await engine.stop();
  return figures;
}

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
