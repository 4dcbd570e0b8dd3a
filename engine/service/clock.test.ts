/*
 * Changes what lies beneath a Clock and compares what it answers: a mocked Date.now, a TZ variable
 * shared with a worker, and two counters kept by hand. The clock notices a change when it is
 * asked, so each change comes before the reading that it is to affect.
 */
import { once } from 'node:events';
import { SHARE_ENV, Worker } from 'node:worker_threads';
import { afterEach, expect, test, vi } from 'vitest';
import { awakeTime } from './awake-time';
import { Clock } from './clock';

afterEach(() => vi.restoreAllMocks());

test('the date follows the computer, which may sleep or have its clock set while the program runs', () => {
  const clock = new Clock();
  const began = clock.now();
  const anHour = 3_600_000;
  const later = Date.now() + anHour;
  vi.spyOn(Date, 'now').mockReturnValue(later);
  expect(Math.abs(clock.utc() - later)).toBeLessThan(100);
  // Only the date jumps; the time by which alarms are due must not gain the hour.
  expect(clock.now() - began).toBeLessThan(anHour);

  clock.setUtc(0);
  // After setUtc the computer's date no longer counts, or the mocked one would take over again.
  expect(clock.utc()).toBeLessThan(anHour);
  clock.stop();
});

test('the time zone may change while the program runs', async () => {
  const clock = new Clock();
  const midsummer = Date.UTC(2026, 6, 1);
  /** By another thread: this one does not hear of it, just as nobody tells of a change in the settings of the computer. */
  const moveTo = (zone: string) =>
    once(new Worker(`process.env.TZ = '${zone}'`, { eval: true, env: SHARE_ENV }), 'exit');
  const former = process.env.TZ;
  await moveTo('Europe/Berlin');
  expect(clock.zoneMinutesAt(midsummer)).toBe(120);
  await moveTo('Asia/Tokyo');
  // Date still answers for Berlin in this thread, until zoneMinutesAt writes TZ anew.
  expect(new Date(midsummer).getTimezoneOffset()).toBe(-120);
  expect(clock.zoneMinutesAt(midsummer)).toBe(540);
  // Assigning undefined would store the text "undefined" as the zone.
  if (former === undefined) delete process.env.TZ;
  else process.env.TZ = former;
  clock.stop();
});

test('a sleep that the steady clock has counted is left out, and a thread that was only busy misses nothing', () => {
  const computer = { time: 5000, beats: 0 };
  const clock = new Clock(
    1,
    awakeTime(
      () => computer.beats,
      () => computer.time,
    ),
  );
  const passing = (seconds: number, secondsAwake: number) => {
    const before = clock.now();
    computer.time += 1000 * seconds;
    computer.beats += secondsAwake;
    return (clock.now() - before) / 1000;
  };
  expect(passing(0.05, 0)).toBeCloseTo(0.05);
  expect(passing(120, 119)).toBeCloseTo(120); // busy
  expect(passing(600, 0)).toBe(0);
  expect(passing(0.05, 1)).toBeCloseTo(0.05); // the other thread wakes later
  // The date moves by 3620 seconds with only 20 beats, so 3600 count as slept.
  expect(passing(3620, 20)).toBeCloseTo(20);
  clock.stop();
});
