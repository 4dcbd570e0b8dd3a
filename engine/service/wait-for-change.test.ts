/*
 * Pits `waitForChange` against a second thread that first wakes it without a change and only then
 * writes; one shared number is all that the two have in common.
 */
import { Worker } from 'node:worker_threads';
import { expect, onTestFinished, test } from 'vitest';
import { waitForChange } from './wait-for-change';

test('a late notice of what was changed before is no answer, and time is over when it is', async () => {
  const memory = new Int32Array(new SharedArrayBuffer(4));
  // `Atomics.notify` tells how many it woke: once that is not 0, the main thread has been asleep
  // and was woken while the number was still 0.
  const text = `const { parentPort, workerData: memory } = require('node:worker_threads');
    parentPort.postMessage('');
    const wait = milliseconds => Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, milliseconds);
    while (Atomics.notify(memory, 0) === 0) wait(1);
    wait(20);
    Atomics.store(memory, 0, 7);
    Atomics.notify(memory, 0);`;
  const thread = new Worker(text, { eval: true, workerData: memory });
  onTestFinished(async () => void (await thread.terminate()));
  await new Promise(resolve => thread.once('message', resolve));
  expect(waitForChange(memory, 0, 20_000)).toBe(7);
  expect(waitForChange(memory, 7, 10)).toBe(7);
});
