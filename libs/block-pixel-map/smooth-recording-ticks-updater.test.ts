/*
 * Runs the updater on a clock the tests set themselves, with a plain object as the block being
 * sampled. A helper simulates a recording frame by frame, moving the display before the error is
 * measured, and returns the frames for the checks of evenness. The other tests call the updater
 * directly, with numbers that can be worked out by hand.
 */
import { expect, test } from 'vitest';
import { SmoothRecordingTicksUpdater } from './smooth-recording-ticks-updater';

const kTicksPerSec = 20_000;

/** Samples for some seconds, with data in bursts, and answers how far behind the data's true end each frame was. */
function record(seconds: number, { burstMs = 50, lateMs = 0, deviceRate = 1, frameMs = 1000 / 60 }) {
  const source = { block: 0, secsPerTick: 1 / kTicksPerSec, blockLength: 0 };
  let now = 0;
  const updater = new SmoothRecordingTicksUpdater(source, () => now);
  updater.onRecordStart();
  let nextBurst = burstMs;
  let lastRateUpdate = 0;
  const frames: { time: number; step: number; behindSecs: number }[] = [];
  let before = 0;
  for (; now < seconds * 1000; now += frameMs) {
    // A late burst still brings the length of its nominal time: the first one of 50 ms gives 1000
    // ticks, whenever it comes. Several bursts may fall into one frame.
    while (nextBurst + lateMs * Math.abs(Math.sin(nextBurst)) <= now) {
      source.blockLength = Math.floor((nextBurst / 1000) * kTicksPerSec * deviceRate);
      nextBurst += burstMs;
    }
    updater.onRecordUpdate();
    if (now - lastRateUpdate > 50) {
      lastRateUpdate = now;
      updater.udpateScrollRate();
    }
    const ticks = updater.getTicks();
    const trueEnd = (now / 1000) * kTicksPerSec * deviceRate;
    frames.push({ time: now / 1000, step: ticks - before, behindSecs: (trueEnd - ticks) / kTicksPerSec });
    before = ticks;
  }
  return frames;
}

test.each([
  { name: 'even bursts', options: {} },
  { name: 'late bursts', options: { lateMs: 40 } },
  { name: 'a device whose clock is fast', options: { deviceRate: 1.002 } },
  { name: 'a device whose clock is slow', options: { deviceRate: 0.998, lateMs: 20 } },
  { name: 'a fast display', options: { frameMs: 1000 / 144, lateMs: 20 } },
])('scrolls evenly behind the data: $name', ({ options }) => {
  const frames = record(20, options);
  // About 333 ticks at 60 frames a second, by the computer's clock even where the device's clock
  // differs.
  const evenStep = (frames[1]!.time - frames[0]!.time) * kTicksPerSec;
  expect(Math.min(...frames.map(({ step }) => step))).toBeGreaterThanOrEqual(0);
  for (const { step, behindSecs } of frames.filter(({ time }) => time > 5)) {
    // No frame moves by a third more or less than the others.
    expect(Math.abs(step - evenStep)).toBeLessThan(evenStep / 3);
    // What has arrived is up to a burst behind the true end, and the display a tenth of a second behind that.
    expect(behindSecs).toBeGreaterThan(0.09);
    expect(behindSecs).toBeLessThan(0.2);
  }
});

test('a large error is closed at once when there are new data, and waits for them when there are none', () => {
  const source = { block: 0, secsPerTick: 0.001, blockLength: 2000 };
  let now = 0;
  const updater = new SmoothRecordingTicksUpdater(source, () => now);
  updater.onRecordStart();
  updater.onRecordUpdate();
  expect(updater.getTicks()).toBe(0);
  updater.udpateScrollRate();
  // The error is 2 - 0.1 = 1.9 seconds, beyond the limit of 0.6, and the length is not the 0 seen
  // last, so the ticks jump.
  expect(updater.getTicks()).toBe(2000);

  // The data stop; the display goes on.
  for (let frame = 0; frame < 100; frame++) {
    now += 16;
    updater.onRecordUpdate();
  }
  updater.udpateScrollRate();
  // 100 frames of 16 ms add 1600 ticks. The error is then -1.7 seconds, but the length is still
  // 2000, so nothing jumps back.
  expect(updater.getTicks()).toBeCloseTo(3600);
  now += 16;
  updater.onRecordUpdate();
  expect(updater.getTicks()).toBeCloseTo(3616);
});

test('learns the ratio of the clocks within limits', () => {
  const source = { block: 0, secsPerTick: 0.001, blockLength: 1000 };
  const updater = new SmoothRecordingTicksUpdater(source, () => 0);
  updater.ticks = 850;
  updater.udpateScrollRate();
  expect(updater.deviceTicksPerPCTicks).toBeCloseTo(1.00025);
  updater.ticks = 400;
  // An error of 0.6 - 0.1 = 0.5 seconds is still within the limit and adds 0.0025 with each call,
  // so the ratio meets its bound after about 40.
  for (let i = 0; i < 1000; i++) updater.udpateScrollRate();
  expect(updater.deviceTicksPerPCTicks).toBe(1.1);
});
