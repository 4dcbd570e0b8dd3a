import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { QelRangeCalcFlags, RangeCalcManagerIndices } from 'engine/protocol/enums';
import { kLongChannels, kLongTicks, openLongRecording } from 'engine/testing/long-recording';
import { type Figure, median } from './figure';

const kRegions = 1000;

/** The mean of each of 16 channels in each of 1000 regions of a day's recording, as a table asks for them all at once. */
export default async function measure(): Promise<Figure[]> {
  const { engine, open } = await openLongRecording({
    workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')),
  });
  const dataset = open();
  const fill = (ticks: number) =>
    new Promise<number>((done, fail) => {
      const since = performance.now();
      let left = kRegions * kLongChannels;
      for (let channel = 0; channel < kLongChannels; channel++) {
        const column = dataset.createRangeCalculation(
          RangeCalcManagerIndices.kProjectTableRangeCalcs,
          'Mean',
          (error, result) => {
            if (error || typeof result !== 'number') fail(error ?? new Error(`${result} instead of a mean`));
            else if (--left === 0) done(performance.now() - since);
          },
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
          const start = Math.floor(((kLongTicks - ticks) * region) / kRegions);
          column.queueSetRange(0, start, 0, start + ticks, undefined);
        }
      }
    });
  await fill(1000);
  const seconds: number[] = [];
  const minutes: number[] = [];
  for (let run = 0; run < 3; run++) {
    seconds.push(await fill(1000));
    minutes.push(await fill(60_000));
  }
  await engine.stop();
  return [
    { name: 'range-table', value: median(seconds) / 1000, unit: 's for regions of a second', budget: 5 },
    { name: 'range-table-minutes', value: median(minutes) / 1000, unit: 's for regions of a minute', budget: 10 },
  ];
}
