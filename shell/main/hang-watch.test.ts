/*
 * Drives HangWatch with a fake clock and answers its questions by hand, recording each change it
 * reports.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { HangWatch } from './hang-watch';

let changes: boolean[];
let answer: () => void;
let paused: boolean;
let watch: HangWatch;

// The clock must be faked before the watch is made, since its fields start the interval and read
// the time.
beforeEach(() => {
  vi.useFakeTimers();
  changes = [];
  paused = false;
  watch = new HangWatch({
    ask: () => new Promise<void>(done => (answer = done)),
    onChange: hangs => changes.push(hangs),
    isPaused: () => paused,
  });
  return () => {
    watch.stop();
    vi.useRealTimers();
  };
});

// The tick at 2 s asks, and each later one adds 2 s of silence: 14 s at 16 s, 16 s at 18 s, which
// is the first to reach 15.
test('a page that is silent for 15 s hangs, until it answers', async () => {
  await vi.advanceTimersByTimeAsync(16_000);
  expect(changes).toEqual([]);
  await vi.advanceTimersByTimeAsync(4000);
  expect(changes).toEqual([true]);
  watch.goOnWaiting();
  await vi.advanceTimersByTimeAsync(20_000);
  expect(changes).toEqual([true, true]);
  answer();
  await vi.advanceTimersByTimeAsync(0);
  expect(changes).toEqual([true, true, false]);
});

test('the sleep of the computer does not count', async () => {
  await vi.advanceTimersByTimeAsync(4000);
  // The next tick sees over an hour gone by but counts 2 s of it.
  vi.setSystemTime(Date.now() + 3_600_000);
  await vi.advanceTimersByTimeAsync(4000);
  expect(changes).toEqual([]);
});

test('a page under inspection may stand still', async () => {
  paused = true;
  await vi.advanceTimersByTimeAsync(60_000);
  expect(changes).toEqual([]);
});
