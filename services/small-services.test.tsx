// @vitest-environment jsdom

import { cleanup, fireEvent, screen } from '@testing-library/react';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { preparePageForPopups } from 'libs/components/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/render-in-theme';
import { isFeatureFlagActive } from 'libs/feature-flags/feature-flags';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getReleaseNotesPath } from 'libs/varn-config';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { getNotificationsStore, NotificationsStore, setNotificationsStore } from 'libs/varn-state/notifications-store';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { getHost, setHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { ServiceImpl as CheckWebGL } from './check-webgl/check-webgl-service';
import { ServiceImpl as DevTools } from './dev-tools/dev-tools-service';
import { ServiceImpl as FeatureFlags } from './feature-flags/feature-flags-service';
import { ServiceImpl as HelpAndSupport } from './help-and-support/help-and-support-service';
import { ReleaseNotes } from './help-and-support/release-notes-dialog';
import type { ReleaseNotesModel } from './help-and-support/release-notes-model';
import { ServiceImpl as HelpMenu } from './help-menu/help-menu-service';
import { getCheckForSoftwareUpdatesPreference } from './software-updates/software-updates-preference';

preparePageForPopups();
afterEach(cleanup);

/**
 * The text holds one link to another site and one to a heading within itself, so a single dialog
 * shows how both kinds are treated.
 */
const openOutside = vi.fn(async () => {});
const loadText = vi.fn(async (_file: string) => '# News\n\n[Page](https://a.example) and [place](#news)');
let shell: TestShell;
// A fresh shell takes the messages of each test, and the host is made to look like a build that is
// not for development. Only openOutside is cleared here: loadText keeps its count through the
// whole file, so the first test can ask for exactly one call only as long as no earlier test loads
// the notes.
beforeEach(() => {
  shell = new TestShell('1');
  openOutside.mockClear();
  const host = getHost();
  // Spreading copies one level only, so facts and build are each spread again. Otherwise the other
  // facts would be lost along with the one that is replaced.
  setHost({
    ...host,
    openOutside,
    loadText,
    facts: { ...host.facts, build: { ...host.facts.build, development: false } },
  });
});

/**
 * A missing menu gives undefined, so the comparison fails with a readable difference instead of a
 * thrown error.
 */
const labels = (menu: readonly MenuItemTemplate[] | undefined) => menu?.map(({ label }) => label);

it('shows the release notes once in a run, with links that leave the program', async () => {
  const service = new HelpAndSupport('HelpAndSupport');
  service.init();
  shell.deliver('show-release-notes');
  // Delivering the message returns before the notes are loaded, so the test retries until a modal
  // is active.
  await vi.waitFor(() => expect(getAppModalAccess().active).toBeDefined());
  expect(loadText).toHaveBeenCalledExactlyOnceWith(getReleaseNotesPath('release-notes.md'));
  // The test draws the dialog itself from the model of the active modal, and the clicks below act
  // on that copy.
  renderInTheme(<ReleaseNotes model={getAppModalAccess().active?.activeModel as ReleaseNotesModel} />);
  fireEvent.click(screen.getByText('Page'));
  expect(openOutside).toHaveBeenCalledWith('https://a.example');
  expect(screen.getByText('place').getAttribute('href')).toBe('#news');

  fireEvent.click(screen.getByTitle('Submit feedback'));
  // The button appears only after the click above, hence the waiting search. The next line waits
  // for it to go away again before the address is looked at.
  fireEvent.click(await screen.findByTitle('Open feedback page in external browser'));
  await vi.waitFor(() => expect(screen.queryByTitle('Open feedback page in external browser')).toBeNull());
  // The link in the notes was the first call, so only the last one is compared here.
  expect(openOutside).toHaveBeenLastCalledWith(expect.stringMatching(/\/tarvixfeedback$/));
  getAppModalAccess().dismissActiveModal();
  // This is the second request in the same run, and the count of loads stays at one.
  shell.deliver('show-release-notes');
  expect(loadText).toHaveBeenCalledOnce();
  expect(labels(service.getMenu()[0].submenu)).toEqual([
    '&Help and Support',
    '&Feedback',
    '&License Agreement',
    "&What's New",
  ]);
});

it('offers hints with a project only', () => {
  const sidebar = { helpIsVisible: true, setHelpVisible: vi.fn() };
  const service = new HelpMenu('Help-Menu');
  expect(service.getMenu()).toEqual([]);
  // The cast lets an object with only these two members pass as a project. With no submenu, item
  // would be undefined and the next expectation would fail.
  const [item] = service.getMenu({ createSession() {}, sidebar } as never)[0].submenu ?? [];
  expect(item).toMatchObject({ label: '&Hints', checked: true, priority: 10 });
  // The hints count as visible, so the click asks for the opposite, false. The mock leaves
  // helpIsVisible as it was.
  item.click?.();
  expect(sidebar.setHelpVisible).toHaveBeenCalledWith(false);
});

it('tells of missing graphics', () => {
  // An empty store makes the lists below depend on this test alone.
  setNotificationsStore(new NotificationsStore());
  // The second argument answers whether WebGL works. Both services report to the same store, so
  // the final list of one entry also shows that the first added nothing.
  new CheckWebGL('Check WebGL', () => true).init();
  expect(getNotificationsStore().notifications).toEqual([]);
  new CheckWebGL('Check WebGL', () => false).init();
  expect(getNotificationsStore().notifications.map(({ id }) => id)).toEqual(['check-webgl/NO_WEBGL']);
});

it('remembers whether the developer tools are open, and switches features', () => {
  const tools = new DevTools('Developer Tools');
  tools.init();
  shell.deliver('dev-tools-opened');
  expect(getUserPreferencesStore().getUserPreference('showdevtools')).toBe(true);
  shell.deliver('dev-tools-closed');
  expect(getUserPreferencesStore().getUserPreference('showdevtools')).toBe(false);
  const [developers, features] = new FeatureFlags('FeatureFlags').getMenu();
  // Comparing with toBe asks for the very same submenu object, not just an equal one: the
  // developers menu reuses the features menu as its first entry.
  expect(developers.submenu?.[0].submenu).toBe(features.submenu);
  // The second entry belongs to the flag that is checked next, so reordering the features breaks
  // this line.
  features.submenu?.[1].click?.();
  expect(isFeatureFlagActive('Features Menu')).toBe(true);
});

it('looks for updates unless told not to', () => {
  // Both objects are made before the change and read the default, true. The toggle turns the first
  // to false and stores that; the second keeps its true, and a third, made afterwards, reads the
  // stored false.
  const [first, second] = [getCheckForSoftwareUpdatesPreference(), getCheckForSoftwareUpdatesPreference()];
  first.toggleCheck();
  expect([first.check, second.check, getCheckForSoftwareUpdatesPreference().check]).toEqual([false, true, false]);
});
