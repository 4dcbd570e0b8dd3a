// @vitest-environment jsdom
import { act, fireEvent, screen, within } from '@testing-library/react';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { UIStore } from 'libs/varn-state/ui-store';
import { setUIStore } from 'libs/varn-state/ui-store-access';
import { useTheme } from 'libs/varn-styled-components';
import { runInAction } from 'mobx';
import { ErrorNotification } from 'services/project-errors/error-notification';
import { StatusBarNotifications } from 'services/status-bar-notifications/status-bar-notifications';
import { beforeEach, expect, it, vi } from 'vitest';
import { ToolbarNotifications } from './toolbar-notifications';

const plugins = [
  { id: kProjectErrorNotificationId, title: 'Errors', component: ErrorNotification },
  { id: 'b', title: 'Battery', component: () => <p>Low</p> },
];

preparePageForPopups();

let store: NotificationsStore;
beforeEach(() => {
  store = new NotificationsStore();
  setNotificationsStore(store);
});

it('each place has a button for every kind of its notifications, and they open and close together', () => {
  store.showNotification('b', { location: 'status bar' });
  store.showNotification('b', { location: 'toolbar' });
  store.showNotification(kProjectErrorNotificationId, { title: 'First' });
  store.showNotification(kProjectErrorNotificationId, { title: 'Second', location: 'toolbar' });
  store.showNotification('unknown');
  store.showNotification('b', { location: 'sampling' });
  renderInTheme(<ToolbarNotifications notificationPlugins={plugins} />);
  const buttons = screen.getAllByRole('button', { name: /Battery|Errors/ });
  expect(buttons.map(({ title }) => title)).toEqual(['Battery', 'Errors']);
  const controlled = buttons.map(button => document.getElementById(button.getAttribute('aria-controls') ?? ''));
  expect(controlled).toEqual([...document.querySelectorAll('dialog')]);
  expect(controlled).toHaveLength(2);
  act(() => store.toggleShowingNotifications('toolbar'));
  expect(document.querySelectorAll('dialog')).toHaveLength(0);

  renderInTheme(<StatusBarNotifications notificationPlugins={plugins} />);
  expect(screen.getAllByText('Low')).toHaveLength(1);
});

it('a list that opens by itself covers nothing; one that was asked for catches the press beside it', () => {
  store.showNotification('b', { location: 'toolbar' });
  renderInTheme(<ToolbarNotifications notificationPlugins={plugins} />);
  const button = screen.getByRole('button', { name: 'Battery' });
  button.focus();
  const covers = () => document.querySelectorAll('[style*="pointer-events: auto"][style*="opacity"]').length;
  expect([covers(), document.activeElement]).toEqual([0, button]);
  fireEvent.mouseDown(document.body);
  expect(document.querySelector('dialog')).toBeNull();
  fireEvent.click(button);
  expect([covers(), document.activeElement]).toEqual([1, document.querySelector('dialog')]);
  fireEvent.click(screen.getByRole('button', { name: 'Close' }));
  expect(document.querySelector('dialog')).toBeNull();
  const field = document.body.appendChild(document.createElement('input'));
  field.focus();
  act(() => store.showNotification('b', { location: 'toolbar' }));
  expect([covers(), document.activeElement]).toEqual([0, field]);
  field.remove();
});

it('a popup of the dark status bar has the theme of the window, also when that changes', () => {
  const themes = new UIStore({ getProjectManager: () => undefined, getWindowManager: () => ({}) });
  setUIStore(themes);
  const component = () => <p>{useTheme().isLight() ? 'light' : 'dark'}</p>;
  store.showNotification('b', { location: 'status bar' });
  renderInTheme(<StatusBarNotifications notificationPlugins={[{ id: 'b', title: 'Battery', component }]} />);
  for (const [id, text] of [
    ['LIGHT', 'light'],
    ['DEFAULT', 'dark'],
  ] as const) {
    act(() => runInAction(() => (themes.themeId = id)));
    expect(document.querySelector('dialog')?.textContent).toContain(text);
  }
});

it('an action of an error runs, and takes that error off the list', () => {
  const performAction = vi.fn();
  const error = (title: string) => ({ title, details: 'one\ntwo', actions: [{ type: 'ignore' as const }] });
  store.showNotification('b', { location: 'status bar' });
  store.showNotification(kProjectErrorNotificationId, error('First'));
  store.showNotification(kProjectErrorNotificationId, {
    ...error('Second'),
    actions: [{ type: 'fixup', text: 'Repair', performAction }],
  });
  renderInTheme(<ToolbarNotifications notificationPlugins={plugins} />);
  const dialog = within(document.querySelector('dialog') as HTMLElement);
  expect(dialog.getByText('Tarvix has encountered 2 errors')).toBeTruthy();
  fireEvent.click(dialog.getByText('Repair'));
  expect(performAction).toHaveBeenCalledOnce();
  expect(dialog.getByText('Tarvix has encountered 1 error')).toBeTruthy();
  fireEvent.click(dialog.getByText('Ignore'));
  expect(store.notifications.map(({ id }) => id)).toEqual(['b']);
});
