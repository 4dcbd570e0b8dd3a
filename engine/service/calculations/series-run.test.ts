/*
 * Drives a SpreadRun with a calculator that finishes nothing until the test says so, so that
 * stretches can end in a chosen order. Work from the pool arrives at `do`, which files a function
 * under the number of the stretch; calling it delivers the results. What the run hands to its
 * owner lands in `taken`.
 */
import { calculations, RecordedSignal, start } from 'engine/functions/testing/recorded-signals';
import { expect, test } from 'vitest';
import { MemoryBudget } from '../memory-budget';
import type { Advanced, Work } from '../workers/work';
import { WorkerPool } from '../workers/worker-pool';
import { ResultRooms } from './result-rooms';
import { SpreadRun } from './series-run';

test('stretches that several threads compute come in order, whichever is ready first, up to the end of the block', async () => {
  const stretches = new Map<number, (isFinished?: boolean) => Promise<void>>();
  const calculator = {
    onProgress: () => {},
    do: ({ from, room }: Work & { kind: 'stretch' }) =>
      new Promise<Advanced>(done => {
        // Stretches are equally long here, so one that begins at twice the length is number 2. Its
        // samples hold that number too.
        stretches.set(from / room.length, async (isFinished = false) => {
          done({
            samples: room.fill(from / room.length),
            summary: undefined,
            marks: undefined,
            currentUntil: 0,
            isFinished,
          });
          await new Promise(resolve => setImmediate(resolve));
        });
      }),
    cancel: () => {},
    stop: () => {},
  };
  const pool = new WorkerPool(
    () => calculator as never,
    () => {},
    4,
  );
  const taken: number[] = [];
  const owner = {
    rooms: new ResultRooms(new MemoryBudget(1e9)),
    describe: () => ({ expression: { nodes: [], result: 0 }, signals: {}, known: {} }),
    sourcesUntil: () => 0,
    take: ({ samples }: Advanced) => taken.push(samples[0] as number),
    fail: (error: Error) => {
      throw error;
    },
  };
  const run = new SpreadRun(owner, pool, start(calculations.Scale(new RecordedSignal([], 10).handle, 2)));
  run.advance();
  expect([...stretches.keys()]).toEqual([0, 1, 2]);
  for (const early of [2, 1, 3]) await stretches.get(early)?.();
  // Nothing is taken while 0 is missing, yet each early result lets another stretch begin, until
  // six are held.
  expect([taken, [...stretches.keys()]]).toEqual([[], [0, 1, 2, 3, 4, 5]]);
  // The end is known from here on, so no seventh begins when 0 to 3 leave.
  await stretches.get(5)?.(true);
  await stretches.get(0)?.();
  expect([taken, run.isBusy]).toEqual([[0, 1, 2, 3], true]);
  await stretches.get(4)?.();
  expect([taken, run.isBusy, stretches.size]).toEqual([[0, 1, 2, 3, 4, 5], false, 6]);
});
