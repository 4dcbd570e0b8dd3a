// @vitest-environment jsdom
import { getNotificationsStore, NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { expect, it } from 'vitest';
import { ServiceImpl as CheckWebGL } from './check-webgl-service';

it('tells of missing graphics', () => {
  setNotificationsStore(new NotificationsStore());
  new CheckWebGL('Check WebGL', () => true).init();
  expect(getNotificationsStore().notifications).toEqual([]);
  new CheckWebGL('Check WebGL', () => false).init();
  expect(getNotificationsStore().notifications.map(({ id }) => id)).toEqual(['check-webgl/NO_WEBGL']);
});
