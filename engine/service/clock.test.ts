import { afterEach, expect, test, vi } from 'vitest';
import { Clock } from './clock';

afterEach(() => vi.restoreAllMocks());

test('the date follows the computer, which may sleep or have its clock set while the program runs', () => {
  const clock = new Clock();
  const began = clock.now();
  const anHour = 3_600_000;
  const later = Date.now() + anHour;
  vi.spyOn(Date, 'now').mockReturnValue(later);
  expect(Math.abs(clock.utc() - later)).toBeLessThan(100);
  expect(clock.now() - began).toBeLessThan(anHour);

  clock.setUtc(0);
  expect(clock.utc()).toBeLessThan(anHour);
  clock.stop();
});
