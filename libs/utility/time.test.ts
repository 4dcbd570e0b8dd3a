/*
 * Compares durations, clock times and position readouts with their expected texts, mostly through
 * tables of seconds. The cases gather where a text changes shape: at carries into the next unit,
 * at dropped fractions and at midnight. The readouts of positions run on a small hand-made dataset
 * whose seconds follow directly from the offset, so that an expected text can be worked out by
 * hand.
 */
import { SysTimeMode } from 'engine/protocol/enums/time';
import { Duration } from 'luxon';
import { describe, expect, test } from 'vitest';
import {
  type DecimalPlaceFormat,
  decimalPlacesToShowForTickRate,
  formatDuration,
  formatTimeForOnlySeconds,
  formatTimeForString,
  formatTimeForTickPos,
  type TimedDataset,
  type TimeType,
  tickTimeAsSecondsToString,
} from './time';

const hour = 3600;
const day = 24 * hour;

// Months have 30.436875 days, and what is left counts from the nearest whole day at their end. So
// 30.5 days are one month and, from day 30 on, 12 h; 400 days are 13 months, which end at day 396,
// and 4 d. An hour and a millisecond show as "1 h", since a rest below one second is dropped
// beside a larger unit.
test.each([
  [0, '0 s'],
  [0.0004, '0 s'],
  [0.5, '0.500 s'],
  [5.05, '5.050 s'],
  [123.456, '2 m 3.456 s'],
  [hour + 0.001, '1 h'],
  [day + hour + 61.5, '1 d 1 h 1 m 1.500 s'],
  [8 * day + hour + 61.001, '1 w 1 d 1 h 1 m 1.001 s'],
  [30 * day, '4 w 2 d'],
  [30.5 * day, '1 M 12 h'],
  [365 * day, '11 M 4 w 2 d'],
  [365.2425 * day, '1 y 5 h 49 m 12 s'],
  [400 * day, '1 y 1 M 4 d'],
])('%d seconds in the long form', (seconds, text) => {
  expect(formatDuration(Duration.fromObject({ seconds }))).toBe(text);
});

// A fraction that rounds up is carried before the text is split into units: 59.999 to 2 places
// becomes 60 and so "1:00", and a time just before midnight wraps to 12:00:00 AM. In the "max"
// format a time of day drops fractions below a millisecond, as with 5.0004. The last time is
// stored slightly below its millisecond, which still has to show.
test.each<[TimeType, number, number, DecimalPlaceFormat, string]>([
  ['duration', 0, 7, 'max', '0'],
  ['duration', 0, 2, 'fixed', '0.00'],
  ['duration', 0.25, 3, 'fixed', '0.250'],
  ['duration', 0.00000001, 7, 'max', '0'],
  ['duration', 0.0000001, 7, 'max', '0.0000001'],
  ['duration', 5, 2, 'fixed', '5.00'],
  ['duration', 65.25, 7, 'max', '1:05.25'],
  ['duration', 59.999, 2, 'max', '1:00'],
  ['duration', 59.999, 2, 'fixed', '1:00.00'],
  ['duration', 3600.5, 1, 'max', '1:00:00.5'],
  ['duration', 25 * hour, 7, 'max', '25:00:00'],
  ['time', 0, 7, 'max', '12:00:00 AM'],
  ['time', hour, 2, 'fixed', '1:00:00.00 AM'],
  ['time', 12 * hour, 7, 'max', '12:00:00 PM'],
  ['time', 12 * hour + 34 * 60 + 56.25, 7, 'max', '12:34:56.25 PM'],
  ['time', 5.0004, 4, 'max', '12:00:05 AM'],
  ['time', day - 0.0004, 3, 'max', '12:00:00 AM'],
  ['time', day - 0.0004, 3, 'fixed', '12:00:00.000 AM'],
  ['time', 1_700_000_000.001, 4, 'max', '10:13:20.001 PM'],
])('%s of %d seconds, %d decimals, %s', (type, seconds, places, format, text) => {
  expect(formatTimeForString(seconds, type, places, format)).toBe(text);
});

test('seconds alone', () => {
  expect(tickTimeAsSecondsToString(1.23456789)).toBe('1.2345679');
  // Without decimals no zeros are trimmed, or 100 would shrink to 1.
  expect(tickTimeAsSecondsToString(100, 0)).toBe('100');
  expect(tickTimeAsSecondsToString(100)).toBe('100');
  expect(formatTimeForOnlySeconds(61.5, 'duration', 3, 'fixed')).toBe('61.500');
  expect(formatTimeForOnlySeconds(61.5, 'time')).toBe('');
  // The cast gets an unknown type past the type check to reach the error at run time.
  expect(() => formatTimeForString(1, 'date' as TimeType)).toThrow('formatTimeForString: date');
});

test('decimals follow the tick rate', () => {
  // The count is the length of the number's text less one, so 0.001 with its five characters gives
  // 4. A tick of 1 would give 0 and is raised to 1.
  const ticks = [1, 0.1, 0.001, 0.0005, 0.000005, 1 / 3, 1e-7];
  expect(ticks.map(decimalPlacesToShowForTickRate)).toEqual([1, 2, 4, 5, 7, 17, 3]);
});

describe('the readout of a position', () => {
  /** Blocks of 10,000 ticks a second that begin at noon. */
  const dataset = (deltaAt?: number, deltaBlock = 0): TimedDataset => ({
    datasetSys: {
      secsPerTick: () => 0.0001,
      // Only the time of day adds the noon at which a block begins; other modes count from its
      // start.
      QelPositionToSeconds: (_block, offset, mode) =>
        offset / 10_000 + (mode === SysTimeMode.kTimeOfDay ? 12 * hour : 0),
      QelPositionToDate: () => '',
    },
    deltaStart: {
      position: deltaAt === undefined ? undefined : { blockIndex: deltaBlock, offsetInBlock: deltaAt * 1e4 },
    },
  });
  const read = (of: TimedDataset, seconds: number, mode = SysTimeMode.kFromStartOfBlock, format?: DecimalPlaceFormat) =>
    formatTimeForTickPos(of, { blockIndex: 0, offsetInBlock: seconds * 10_000 }, mode, format);

  test('in the time mode', () => {
    expect(read(dataset(), 12.3456)).toBe('12.3456 s');
    // The offset 123456.2 is rounded to a whole tick before it is turned into seconds.
    expect(read(dataset(), 12.34562)).toBe('12.3456 s');
    expect(read(dataset(), 12.3456, undefined, 'fixed')).toBe('12.35 s');
    expect(read(dataset(), 75.5, undefined, 'fixed')).toBe('1:15.50');
    // The carry to a full minute also decides the unit: a text with a colon gets no " s".
    expect(read(dataset(), 59.996, undefined, 'fixed')).toBe('1:00.00');
    expect(read(dataset(), 75.5, SysTimeMode.kTimeOfDay)).toBe('12:01:15.5 PM');
  });

  test('from the delta reference of the same block', () => {
    // The delta reference overrides the time of day: both positions are read from the start of
    // their block, and 10.5 - 12 gives -1.5.
    expect(read(dataset(12), 10.5, SysTimeMode.kTimeOfDay)).toBe('Δ -1.5 s');
    expect(read(dataset(65), 70)).toBe('Δ 5 s');
    expect(read(dataset(80), 10)).toBe('Δ -1:10');
    // A reference in another block is ignored, and the plain readout returns.
    expect(read(dataset(12, 1), 10.5)).toBe('10.5 s');
  });
});
