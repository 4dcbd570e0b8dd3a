// @vitest-environment jsdom
import { getNotificationsStore, NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { expect, it, vi } from 'vitest';
import { ServiceImpl as CheckWebGL } from './check-webgl-service';

it('tells of missing graphics', async () => {
  setNotificationsStore(new NotificationsStore());
  const notified = () => getNotificationsStore().notifications.map(({ id }) => id);
  const canDraw = vi.fn(() => true);
  // The delay of 0 spares the two seconds that the service waits by default.
  new CheckWebGL('Check WebGL', canDraw, 0).init();
  await vi.waitFor(() => expect(canDraw).toHaveBeenCalled());
  // The check asks `canDraw` and notifies in one synchronous step, so once the spy was called a
  // notification would already be in the list.
  expect(notified()).toEqual([]);
  new CheckWebGL('Check WebGL', () => false, 0).init();
  await vi.waitFor(() => expect(notified()).toEqual(['check-webgl/NO_WEBGL']));
});
