import { expect, test, vi } from 'vitest';
import { noteTurn, startOrStop } from './active-recording';
import type { Recording } from './recording';

test.each<[what: string, pressedAgo: number, setBack: number, stops: number]>([
  ['what was pressed before the chart turned to it', 1000, 0, 0],
  ['what is pressed since', 0, 0, 1],
  ['what is pressed since, also when the clock was set back', 0, 3_600_000, 1],
])('%s: a recording is stopped by it or not', async (_what, pressedAgo, setBack, stops) => {
  vi.stubGlobal('window', globalThis);
  noteTurn();
  const now = Date.now() + 1 - setBack;
  const clock = vi.spyOn(Date, 'now').mockReturnValue(now);
  const toggle = vi.fn();
  await startOrStop({ isSampling: true } as Recording, toggle, now - pressedAgo);
  expect(toggle).toHaveBeenCalledTimes(stops);
  clock.mockRestore();
});
