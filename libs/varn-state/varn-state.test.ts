// @vitest-environment jsdom

import { act, renderHook } from '@testing-library/react';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { layersOf } from 'libs/components/layers';
import { localise } from 'libs/localisation/localise';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { createDeserialize, varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnSerialize } from 'libs/persistence/save';
import { getErrorDisplay } from 'libs/varn-errors/error-display';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { autorun } from 'mobx';
import { setShell } from 'shell/page/current-shell';
import type { Shell } from 'shell/page/shell';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ActiveProperties } from './active-properties';
import { getAppModalAccess, usePopupOpen } from './app-modal-access';
import { getLightNotificationStore, tellThatNothingHappened } from './light-notification-store';
import { MinimalUIStore } from './minimal-ui-store';
import { setMinimalUIStore } from './minimal-ui-store-access';
import {
  getNotificationsStore,
  type NotificationOptions,
  notificationMessage,
  resetNotificationsStore,
} from './notifications-store';
import { setLanguageForTranslations, setTranslationStore } from './translation-store';
import { UIPersistentStoreImpl } from './ui-persistent-store';
import { UIStore } from './ui-store';
import { getUIStore, setUIStore } from './ui-store-access';
import { AppStatus, ownsPopup } from './varn-state-interfaces';

/**
 * Both mocks are made once for the whole file and beforeEach does not clear them, so the tests
 * below that compare exact calls rely on no earlier test having caused any.
 */
const showProjectDialog = vi.fn();
const request = vi.fn(async () => undefined);
let store: UIStore;
let restoreUIStore: () => void;
beforeEach(() => {
  setShell(partialImpl<Shell>({ messages: { request } }));
  store = new UIStore({ getProjectManager: () => ({ showProjectDialog }), getWindowManager: () => window });
  restoreUIStore = setUIStore(store);
  resetNotificationsStore();
});
// Wrapped in a function because restoreUIStore is assigned only in beforeEach; handing over the
// variable itself would pass undefined.
afterEach(() => restoreUIStore());

test('the full store stands before that of a child window', () => {
  const minimal = new MinimalUIStore();
  // Taking the store away early leaves neither store, so the error display answers false. The same
  // call in afterEach then does no harm, as it sets the same earlier value again.
  restoreUIStore();
  expect([getUIStore(), getErrorDisplay().showFatalError('', '', undefined, undefined)]).toEqual([undefined, false]);
  setMinimalUIStore(minimal);
  // This second call remembers that there was no full store, so its own restore uncovers the
  // minimal one.
  const restore = setUIStore(store);
  expect(getUIStore()).toBe(store);
  restore();
  expect(getUIStore()).toBe(minimal);
});

test('an error fills the window until the status changes', () => {
  // Goes through the display that ui-store-access registers when it is imported. The single text
  // comes out as a list of one line, while a description that was not given stays undefined.
  expect(getErrorDisplay().showFatalError('Broken', 'a line', '/p', undefined)).toBe(true);
  expect([store.appStatus, store.anyAppError]).toEqual([
    AppStatus.Error,
    { title: 'Broken', details: ['a line'], projectPaths: '/p', description: undefined },
  ]);
  // Setting `Error` again must keep the error, since only another status clears it. The project
  // dialog likewise opens at `NoProject` alone.
  store.setAppStatus(AppStatus.Error);
  expect(store.anyAppError).toBeDefined();
  store.checkProjectManagement();
  expect(showProjectDialog).not.toHaveBeenCalled();
  store.setAppStatus(AppStatus.NoProject);
  store.checkProjectManagement();
  expect([store.anyAppError, showProjectDialog.mock.calls.length]).toEqual([undefined, 1]);
});

test('the theme of the main window goes to the preferences and to the child windows', () => {
  expect(store.theme.id).toBe('DEFAULT');
  store.toggleTheme();
  expect([store.theme.id, getUserPreferencesStore().getUserPreference('theme')]).toEqual(['LIGHT', 'LIGHT']);
  // False goes on to changeTheme as its last argument, and the preference then does not count the
  // theme as the user's choice.
  store.setTheme('DEFAULT', false);
  expect(getUserPreferencesStore().getUserPreference('themeSetByUser')).toBeUndefined();
  // One message for each change, in order. The whole list is compared, so a theme sent twice would
  // fail here.
  expect(request.mock.calls).toEqual([
    ['theme-change', 'LIGHT'],
    ['theme-change', 'DEFAULT'],
  ]);
});

test('key and copy events go to the view that was active last, unless a popup has the keyboard', () => {
  const [chart, table, copy] = [vi.fn(), vi.fn(), vi.fn()];
  store.registerKeydownHandler('Chart', chart);
  store.registerKeydownHandler('Table', table);
  store.registerCopyHandler('Chart', copy);
  // No view has been active yet, so this event finds no handler although two are registered.
  window.dispatchEvent(new Event('keydown'));
  store.setLastActiveView('Chart');
  document.body.dispatchEvent(new Event('keydown', { bubbles: true }));
  window.dispatchEvent(new Event('copy'));

  const popup = document.body.appendChild(document.createElement('button'));
  popup.focus();
  // The layer goes into the same document that tellLastActiveView asks about, with the focused
  // button as its element. Both events below bubble up to the window and are dropped there.
  const layer = { order: 0, former: null, current: { element: () => popup } };
  layersOf(document).add(layer);
  for (const type of ['keydown', 'copy']) popup.dispatchEvent(new Event(type, { bubbles: true }));
  // The layer has to go before the last keydown, or that event would be dropped because of the
  // layer and prove nothing about the handler taken off.
  layersOf(document).remove(layer);
  popup.remove();
  store.deregisterKeydownHandler('Chart');
  window.dispatchEvent(new Event('keydown'));
  expect([chart, table, copy].map(handler => handler.mock.calls.length)).toEqual([1, 0, 1]);
});

test('popups are a stack, and clearing it closes the one in the properties panel once', () => {
  const popups = ownsPopup(store);
  const first = store.setActivePopup({ type: 'signal', dismissibleByOverlay: false });
  const second = store.pushActivePopup({ type: 'units' });
  // The token counter lives outside the instances, so the first number depends on what other
  // stores have drawn. Only the step of one is certain, as from "popup 100" to "popup 101".
  expect(Number(second.split(' ')[1])).toBe(Number(first.split(' ')[1]) + 1);
  // With two entries, peek(1) reads index 2 - 1 - 1 = 0 and peek(2) reads index -1, which is
  // undefined. The modal counts although it lies under the newest popup.
  expect([popups?.activePopup?.type, store.peek(1)?.type, store.peek(2), store.isAModalPopupActive]).toEqual([
    'units',
    'signal',
    undefined,
    true,
  ]);
  store.removeActivePopup(first);
  // Tokens start at 100, so this one matches no entry and the stack stays as it is.
  store.removeActivePopup('popup 1');
  expect([store.get(second)?.type, store.isAModalPopupActive]).toEqual(['units', false]);

  // This closer clears the popups itself. The store forgets the closer before calling it, so the
  // inner call finds none; otherwise the two would call each other without end.
  const close = vi.fn(() => void store.setActivePopup());
  store.setActivePopupCloser(close);
  store.setActivePopup();
  expect([close.mock.calls.length, store.activePopup]).toEqual([1, undefined]);
  // Clearing pushes an entry without a value, and here both the inner and the outer call did so.
  // The stack therefore holds two entries while activePopup is undefined, and popping throws only
  // once both are gone.
  while (store.items.length > 0) store.popActivePopup();
  expect(() => store.popActivePopup()).toThrow('there are currently no active properties');
});

test('the sidebar shows what the project remembers, and builds a region panel anew', () => {
  // Without a project the show methods do nothing and the id is undefined, whereas reading
  // activeProperties itself throws.
  store.showRegionPropertiesInSidebar();
  expect(store.idOfActiveProperties).toBeUndefined();
  expect(() => store.activeProperties).toThrow('none is open');

  const persistent = new UIPersistentStoreImpl();
  store.setPersistent(persistent);
  const seen: unknown[] = [];
  // Records every change of the id that observers get to see. If showAfresh made its two changes
  // in one action, the second region call would leave no trace in the list.
  const stop = autorun(() => seen.push(store.idOfActiveProperties));
  store.showRecordingPropertiesInSidebar({ id: 'r' });
  store.showRegionPropertiesInSidebar();
  store.showRegionPropertiesInSidebar();
  stop();
  expect(seen).toEqual([undefined, 'RecordingProperties', undefined, 'Region View', undefined, 'Region View']);

  persistent.layout.add(Object.assign(new Panel(), { id: 'project-layout' }));
  // The trip through JSON leaves only what a saved file could hold, and reading uses a fresh
  // context that knows nothing of the writing.
  const record = JSON.parse(JSON.stringify(varnSerialize(null, persistent, new PersistenceContextImpl())));
  const again = createDeserialize(new PersistenceContextImpl())<UIPersistentStoreImpl>(record);
  // The recording id "r" outlives the switch to the region view, as showing a region sets only the
  // id of the view.
  expect(again).toMatchObject({
    layout: { panels: [{ id: 'project-layout' }] },
    activeProperties: { id: 'Region View', activePropertiesRecordingId: 'r' },
  });
});

/**
 * LayoutPanel is only an interface, so the test brings a concrete class, registered under a type
 * name and with a saved id.
 */
@persistableClass('Test-Panel')
class Panel extends Persistable {
  @varnSerializable() accessor id = '';
}

// The second case names a class that is not registered. Reading must drop the metadata without
// looking that class up, and writing gives version 2 with the id kept.
test.each([undefined, { _typeId_: 'ClassThatIsGone', version: 1 }])(
  'old properties are read without their metadata %#',
  metadata => {
    const record = { objIdx: 0, _typeId_: 'ActiveProperties', version: 1, metadata, _id: 'Default' };
    const properties = varnDeserialize(ActiveProperties, record, { persistenceContext: new PersistenceContextImpl() });
    const written = varnSerialize(null, properties, new PersistenceContextImpl());
    expect(JSON.parse(JSON.stringify(written))).toEqual({
      objIdx: 0,
      _typeId_: 'ActiveProperties',
      version: 2,
      _id: 'Default',
    });
  },
);

test('an application modal closes the popup that opened last', () => {
  const access = getAppModalAccess();
  const a = renderHook(() => usePopupOpen());
  const b = renderHook(() => usePopupOpen(true));
  const isOpen = () => [a, b].map(({ result }) => result.current[0]);
  // Opened in separate steps, so that b is surely the later one and the modal closes it and leaves
  // a open.
  act(() => a.result.current[1](true));
  act(() => b.result.current[1](true));
  act(() => access.setActiveModal({ name: 'model' }, () => null, { modalId: 'projectDialog' }));
  expect([isOpen(), access.active?.options.modalId]).toEqual([[true, false], 'projectDialog']);
  // Both popups can still change while the modal is up, and dismissing it reopens or closes
  // neither.
  act(() => b.result.current[1](true));
  act(() => a.result.current[1](false));
  act(() => access.dismissActiveModal());
  expect([isOpen(), access.active]).toEqual([[false, true], undefined]);
});

test('a message that nobody asked for waits for the modals before it', () => {
  const access = getAppModalAccess();
  const shown = () => access.active?.activeModel;
  // Four empty objects that differ only in identity, which is what toBe compares.
  const [copying, result, first, second] = [{}, {}, {}, {}];
  access.setActiveModal(copying, () => null);
  access.setNextModal(first, () => null);
  access.setNextModal(second, () => null);
  // Takes the place of the copying modal at once, ahead of the two that wait. The replaced one
  // does not come back: the order is result, first, second, nothing.
  access.setActiveModal(result, () => null);
  for (const expected of [result, first, second, undefined]) {
    expect(shown()).toBe(expected);
    access.dismissActiveModal();
  }
  // With nothing shown, the first appears immediately and the second waits; dismissAll drops the
  // waiting one too.
  access.setNextModal(first, () => null);
  access.setNextModal(second, () => null);
  expect(shown()).toBe(first);
  access.dismissAll();
  expect(shown()).toBeUndefined();
});

test('notifications stay in their areas until they are dismissed', () => {
  const notifications = getNotificationsStore();
  const show = (id: string, options?: NotificationOptions) => notifications.showNotification(id, options);
  const ids = () => notifications.notifications.map(({ id }) => id).join('');
  show('a');
  expect(notifications.notifications[0]?.options).toEqual({ title: 'Error', details: 'Unknown error' });
  show('b', { location: 'sampling', metadata: 'r1', onceOnly: 'key' });
  // Shares its key with b, which is still there, so it is not shown even though its location
  // differs.
  show('c', { location: 'toolbar', onceOnly: 'key' });
  show('d', { location: 'sampling', metadata: 'r2' });
  show('e', { location: 'sampling' });
  expect(ids()).toBe('abde');
  expect([
    notifications.anyNotificationsIn('sampling', '').length,
    notifications.anyNotificationsIn('sampling', 'r1').length,
  ]).toEqual([3, 1]);
  // Takes b and also e, which has no metadata, but leaves d with "r2". The lookup above counted
  // just one for "r1".
  notifications.dismissNotificationsIn('sampling', 'r1');
  expect(ids()).toBe('ad');
  // The key is free again since b was dismissed, so c now appears.
  show('c', { onceOnly: 'key' });
  // An index outside the list must change nothing; a plain splice at -1 would remove the last
  // notification.
  notifications.dismissNotification(-1);
  notifications.dismissNotification(9);
  notifications.dismissNotifications('d', 'r1');
  expect(ids()).toBe('adc');
  notifications.dismissNotifications('d');
  notifications.dismissNotification(0);
  expect(ids()).toBe('c');

  notifications.toggleShowingNotifications('toolbar');
  expect(notifications.showingNotifications('toolbar')).toBe(false);
  // Names no location, yet showing it opens the toolbar's area again.
  show('f');
  expect(notifications.showingNotifications('toolbar')).toBe(true);
  notifications.toggleShowingNotifications('toolbar');
  resetNotificationsStore();
  expect([
    getNotificationsStore().notifications.length,
    getNotificationsStore().showingNotifications('toolbar'),
  ]).toEqual([0, true]);
});

// Details win, whether as text or as an object's message. Empty details fall back to the title,
// and without either the result is undefined.
test.each<[NotificationOptions, string | undefined]>([
  [{ title: 'T', details: 'text' }, 'text'],
  [{ title: 'T', details: { message: 'of a device' } }, 'of a device'],
  [{ title: 'T', details: '' }, 'T'],
  [{}, undefined],
])('the text of %o is %s', (options, details) => {
  expect(notificationMessage(options).details).toBe(details);
});

test('a light notification goes after a while, unless it is kept open', () => {
  vi.useFakeTimers();
  const light = getLightNotificationStore();
  const shown = (ms: number) => {
    vi.advanceTimersByTime(ms);
    return light.currentNotificationId;
  };
  light.showNotification('a');
  expect(shown(5000)).toBe('a');
  // The time of b runs from its own start: 15 seconds later, 20 after a began, it is still there,
  // so the timer of a must not end it.
  light.showNotification('b', { title: 'B' }, false, 82);
  expect([shown(15_000), shown(5000), light.showCloseButton]).toEqual(['b', undefined, true]);
  light.showNotification('a');
  expect(shown(15_000)).toBe('a');
  // A repeat does not prolong the time: 15 000 + 4999 + 1 ms after the first showing it is gone.
  light.showNotification('a'); // again, within its time
  expect([shown(4999), shown(1)]).toEqual(['a', undefined]);
  light.showNotification('a');
  // Keeping it open stops the running timer; the plain call after it starts a full 20 seconds
  // again.
  light.showNotification('a', {}, true, undefined, 'Keep Open');
  expect(shown(60_000)).toBe('a');
  light.showNotification('a');
  expect([shown(19_999), shown(1)]).toEqual(['a', undefined]);

  const tell = () => tellThatNothingHappened('nothing', 'Nothing was done', 'Because');
  tell();
  expect(shown(15_000)).toBe('nothing');
  // Unlike a repeated showNotification, telling again starts the 20 seconds anew.
  tell();
  expect([shown(19_999), shown(1)]).toEqual(['nothing', undefined]);

  light.showNotification('a');
  const component = () => null;
  // Objects without lightNotifications are passed over. If none offers the id, the answer is the
  // id without a component.
  expect(light.getCurrentNotification([{}, { lightNotifications: [{ id: 'a', component }] }])).toEqual({
    id: 'a',
    component,
  });
  expect(light.getCurrentNotification([])).toEqual({ id: 'a' });
  light.clearNotification('a');
  expect(light.getCurrentNotification([])).toBeUndefined();
  vi.useRealTimers();
});

test('texts are in the language of the window', () => {
  setTranslationStore(new Map([['key', { ja: '日本語' }]]));
  // The language is set before each lookup because localise asks for it when called. The
  // comparison minds case, so "JA" gives English.
  const texts = ['ja-JP', 'en-GB', 'JA', '', 'jav'].map(locale => {
    setLanguageForTranslations(locale);
    return localise('key', 'English');
  });
  // The language is module state; it is put back before the expectation, so a failure there cannot
  // leave Japanese behind.
  setLanguageForTranslations('en');
  expect(texts).toEqual(['日本語', 'English', 'English', 'English', '日本語']);
});
