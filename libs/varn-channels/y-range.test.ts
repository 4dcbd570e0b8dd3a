/*
 * Checks the arithmetic behind a lane's range and zoom, together with the animation and the
 * throttle. The range tests are plain calls with numbers worked out by hand. Time is under the
 * tests' control in the other two: TestFrames shows animation frames on demand, and fake timers
 * move the throttle forward.
 */
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { Some } from 'libs/utility/maybe';
import { afterEach, expect, it, vi } from 'vitest';
import { TestFrames } from './testing/frames';
import { throttle } from './throttle';
import { animate, interpolateCubically, interpolateLinearTransform } from './transform-animation';
import {
  combineYUnitRangeResults,
  combineYUnitRanges,
  limitToMaxScaleRange,
  limitZoom,
  rangeFromDefaultRange,
  relativeRangeFromUnitsRange,
  scaleAndScrollYRange,
  setYRange,
  symmetricRangeFromUnitsRange,
  unitsRangeFromRelative,
} from './y-range';

afterEach(() => {
  // Runs after a failed test too, so replaced globals and fake timers do not reach the next one.
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

it('turns ranges into parts of a default range and back', () => {
  const defaultRange = { min: -10, max: 30 };
  const units = { min: 0, max: 10 };
  // The default range spans 40, so 0 lies (0 + 10) / 40 = 0.25 of the way up and 10 lies at 0.5.
  expect(relativeRangeFromUnitsRange(units, defaultRange)).toEqual({ min: 0.25, max: 0.5 });
  expect(symmetricRangeFromUnitsRange(defaultRange, defaultRange)).toEqual({ min: -0.5, max: 0.5 });
  expect(unitsRangeFromRelative({ min: 0.25, max: 0.5 }, defaultRange)).toEqual(units);
  expect(rangeFromDefaultRange(undefined, defaultRange)).toBe(defaultRange);
  // The next range is twice as high, so the ratio is 2 and the shift 1 - 2 * 0.5 = 0; the offset
  // becomes 2 * 0.25.
  expect(setYRange({ min: -1, max: 1 }, { min: -0.5, max: 0.5 }, { factor: 1, offset: 0.25 })).toEqual({
    factor: 2,
    offset: 0.5,
  });
});

it('combines ranges in the largest of their units', () => {
  const ranges = [
    { min: -500, max: 2000, scaleToUnits: 1e-3, unprefixedBaseUnitName: 'V' },
    { min: -1, max: 1, scaleToUnits: 1, unprefixedBaseUnitName: 'V' },
  ];
  // The larger scale, 1, wins: -500 to 2000 at 1e-3 becomes -0.5 to 2, and the envelope with -1 to
  // 1 is -1 to 2.
  expect(combineYUnitRanges(ranges)).toEqual(Some({ min: -1, max: 2, scaleToUnits: 1 }));
  expect(combineYUnitRangeResults([]).isNone).toBe(true);
});

it.each([
  [
    { factor: 0, offset: 0 },
    { factor: 2.220446049250313e-13, offset: 0 },
  ],
  [
    { factor: -1e-20, offset: 0 },
    { factor: -2.220446049250313e-13, offset: 0 },
  ],
  [
    { factor: 1, offset: 1e30 },
    { factor: 1e19, offset: 1e24 },
  ],
  [
    { factor: -0.001, offset: 1000 },
    { factor: -0.01, offset: 1000 },
  ],
  [
    { factor: -1e30, offset: 0 },
    { factor: -1e24, offset: 0 },
  ],
  [
    { factor: 0.5, offset: -3 },
    { factor: 0.5, offset: -3 },
  ],
])('limits the zoom of %o', (transform, limited) => {
  // Five digits allow an offset of 1e5 times the factor, so offset 1000 raises -0.001 to -0.01,
  // sign kept. The offset is capped first: 1e30 becomes 1e24, which then asks for a factor of
  // 1e19.
  expect(limitZoom(transform, 5)).toEqual(limited);
});

it('limits what a drag can reach', () => {
  expect(limitZoom(undefined, 5)).toBeUndefined();
  // NaN fails every comparison and so ends at the upper limit.
  expect([Number.NaN, Infinity, -Infinity, 3].map(limitToMaxScaleRange)).toEqual([1e24, 1e24, -1e24, 3]);
  expect(scaleAndScrollYRange({ factor: 1, offset: 0 }, 50, 2, 100)).toEqual(new LinearScaling(2, 1));
  // A ratio of 0 would flatten the scale, so the previous factor stays and the offset moves by 50
  // / 100 of it.
  expect(scaleAndScrollYRange({ factor: 1, offset: 0 }, 50, 0, 100)).toEqual(new LinearScaling(1, 0.5));
});

it('lets a value glide to its end, and a newer animation take over', () => {
  const frames = new TestFrames();
  const values: number[] = [];
  const run = (end: number) => animate(0, end, 200, interpolateCubically, value => void values.push(value), 'key');
  run(8);
  // The first frame gives the start value whatever its 5 ms; the four steps of 50 ms after it fill
  // the 200.
  for (const ms of [5, 50, 50, 50, 50]) frames.show(ms);
  expect(values).toEqual([0, 0.5, 4, 7.5, 8]);
  expect(frames.areRequested).toBe(false);

  // Emptied in place, because run keeps pushing to this same array.
  values.length = 0;
  run(8);
  frames.show();
  run(-8);
  for (const ms of [0, 300]) frames.show(ms);
  // Three frames give three values: under the shared key the first run adds nothing more once the
  // second has started, and 300 ms stops at the end value.
  expect(values).toEqual([0, 0, -8]);
  const [start, end] = [LinearScaling.identity, new LinearScaling(3, 2)];
  expect(interpolateLinearTransform(start, end, 2)).toEqual({ factor: 3, offset: 2 });
});

it('runs at once, and once more for all calls that came too early', () => {
  vi.useFakeTimers();
  const runs: string[] = [];
  let now = 0;
  const limited = throttle((what: string) => void runs.push(`${what} at ${now}`), 1200);
  const pass = (ms: number) => {
    for (const end = now + ms; now < end; ) {
      // The clock moves before the timers fire, so a callback run in this step records the time at
      // the step's end.
      now += 100;
      vi.advanceTimersByTime(100);
    }
  };
  limited('a');
  pass(100);
  limited('b');
  pass(400);
  limited('c');
  pass(2000);
  limited('d');
  // The calls at 100 and 500 share one run at 1200, with the latest argument, c. By 2500 another
  // 1200 ms have passed, so d runs at once.
  expect(runs).toEqual(['a at 0', 'a at 1200', 'd at 2500']);
  limited('e');
  limited.cancel();
  pass(2000);
  expect(runs).toHaveLength(3);
});
