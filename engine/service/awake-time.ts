import { Worker } from 'node:worker_threads';

const kBeat = 1000;
/** Milliseconds by which a thread may be late on a computer that has much to do; more is a sleep. */
const kLongestDelay = 10_000;

/**
 * Milliseconds that never go back and stand still while the computer sleeps, in which the steady clock of some systems goes on, as
 * that of Windows. From within, a thread that was busy for long cannot be told from one that has slept: `beats` counts the seconds
 * in which anything could run.
 */
export function awakeTime(beats: () => number, steady = () => performance.now()): () => number {
  let slept = 0;
  let last = { time: steady(), beats: beats() };
  return () => {
    const next = { time: steady(), beats: beats() };
    const passed = next.time - last.time;
    const awake = (next.beats - last.beats) * kBeat;
    if (passed > awake + kLongestDelay) slept += passed - awake;
    last = next;
    return next.time - slept;
  };
}

/** For as long as the process lives. */
export function startAwakeTime(): () => number {
  if (process.platform === 'linux') return () => performance.now(); // stands still by itself
  const count = new Int32Array(new SharedArrayBuffer(4));
  const beat = `setInterval(() => Atomics.add(require('node:worker_threads').workerData, 0, 1), ${kBeat})`;
  new Worker(beat, { eval: true, workerData: count }).unref();
  return awakeTime(() => Atomics.load(count, 0));
}
