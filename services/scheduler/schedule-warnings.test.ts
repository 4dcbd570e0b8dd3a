// @vitest-environment jsdom
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { expect, test } from 'vitest';
import { presentWarning, withdrawWarning } from './schedule-warnings';

test('a question whose recording has left the chart is answered with no, and does not keep the next one back', async () => {
  const former = presentWarning('about the former one', 'Start');
  // Withdrawing has to do two things: settle the first promise with false, and take its notice out
  // of the store. A notice left there would make the second call resolve to false without asking.
  withdrawWarning();
  expect(await former).toBe(false);
  const next = presentWarning('about the next one', 'Stop');
  const { actions } = getNotificationsStore().notifications.at(-1)?.options ?? {};
  actions?.find(({ text }) => text === 'Stop')?.performAction?.();
  expect(await next).toBe(true);
});
