// @vitest-environment jsdom
import { fireEvent, screen } from '@testing-library/react';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getReleaseNotesPath } from 'libs/varn-config';
import { getAppModalAccess } from 'libs/varn-state/app-modal-access';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { getHost, setHost } from 'shell/host/current-host';
import { expect, it, vi } from 'vitest';
import { ServiceImpl as HelpAndSupport } from './help-and-support-service';
import { ReleaseNotes } from './release-notes-dialog';
import type { ReleaseNotesModel } from './release-notes-model';

preparePageForPopups();

/**
 * Resolves at once, so openPage goes on to close the popup after its await.
 */
const openOutside = vi.fn(async () => {});
/**
 * One link to a page outside and one to a heading in the text, so that both branches of
 * LinkRenderer are drawn.
 */
const loadText = vi.fn(async (_file: string) => '# News\n\n[Page](https://a.example) and [place](#news)');
const host = getHost();
// Keeps the host as it is apart from the two calls that are watched and the development flag. With
// that flag off, the service shows the notes without asking for the preference.
setHost({
  ...host,
  openOutside,
  loadText,
  facts: { ...host.facts, build: { ...host.facts.build, development: false } },
});
const shell = new TestShell('1');
const labels = (menu: readonly MenuItemTemplate[] | undefined) => menu?.map(({ label }) => label);

it('shows the release notes once in a run, with links that leave the program', async () => {
  const service = new HelpAndSupport('HelpAndSupport');
  service.init();
  shell.deliver('show-release-notes');
  // The dialog comes after a dynamic import and an awaited read, so it is not there yet when
  // deliver returns.
  await vi.waitFor(() => expect(getAppModalAccess().active).toBeDefined());
  expect(loadText).toHaveBeenCalledExactlyOnceWith(getReleaseNotesPath('release-notes.md'));
  // Nothing on this page draws the active modal, so the test renders the content itself, with the
  // very model that the service handed over.
  renderInTheme(<ReleaseNotes model={getAppModalAccess().active?.activeModel as ReleaseNotesModel} />);
  fireEvent.click(screen.getByText('Page'));
  expect(openOutside).toHaveBeenCalledWith('https://a.example');
  // The heading link keeps its plain hash address; it is not sent to the host.
  expect(screen.getByText('place').getAttribute('href')).toBe('#news');

  fireEvent.click(screen.getByTitle('Submit feedback'));
  fireEvent.click(await screen.findByTitle('Open feedback page in external browser'));
  // The popup closes after the awaited openOutside, which is why its button disappears a little
  // later than the click.
  await vi.waitFor(() => expect(screen.queryByTitle('Open feedback page in external browser')).toBeNull());
  expect(openOutside).toHaveBeenLastCalledWith(expect.stringMatching(/\/tarvixfeedback$/));
  getAppModalAccess().dismissActiveModal();
  shell.deliver('show-release-notes');
  // The first message used up the subscription, so the count of reads stays at one.
  expect(loadText).toHaveBeenCalledOnce();
  expect(labels(service.getMenu()[0].submenu)).toEqual([
    '&Help and Support',
    '&Feedback',
    '&License Agreement',
    "&What's New",
  ]);
});
