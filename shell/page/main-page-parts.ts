/** What the main page needs of the program before its entry loads. Nothing of it may ask the host while it loads. */
import { changeTheme, getActiveThemeId } from 'app/theme/active-theme';
import { getSystemThemeId } from 'app/theme/system-theme';
import { createUserPreferences, getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { supplyComeToFront } from 'libs/components/layers';
import type { Host } from 'shell/host/host';
import { findDroppedFiles } from './browser/dropped-files';
import { followTheme } from './browser/page-theme';
import { createDialogs } from './dialogs/create-dialogs';
import { installDrops } from './drops/install-drops';
import type { ApplicationMenu } from './menu/application-menu';
import { installMenuBar } from './menu/menu-bar';
import type { Dialogs, Messages } from './shell';

export function setUpMainPage(): void {
  createUserPreferences(); // some libraries read the theme while they load
  const isSetByUser = getUserPreferencesStore().getUserPreference('themeSetByUser');
  if (!isSetByUser && getActiveThemeId() !== getSystemThemeId()) changeTheme(getSystemThemeId(), true, false);
  followTheme(document);
}

/** Dialogs, and the drops that they hold back. */
export function showDialogs(host: Host, messages: Messages, comeToFront: () => void): Dialogs {
  supplyComeToFront(comeToFront);
  const dialogs = createDialogs({
    element: elementOf('shell-dialogs'),
    host,
    comeToFront,
    keepFolder: (purpose, folder) => messages.send('keep-folder', purpose, folder),
  });
  installDrops(window, { ...findDroppedFiles(messages), dialogs });
  return dialogs;
}

export const showMenuBar = (menu: ApplicationMenu): void => void installMenuBar(elementOf('menu-bar'), menu);

/** For a child window, as they are now. */
export const readPreferencesForChild = (): Record<string, unknown> =>
  Object.fromEntries(getUserPreferencesStore().prefs);

function elementOf(id: string): HTMLElement {
  const element = document.getElementById(id);
  if (!element) throw new Error(`The page has no element "${id}".`);
  return element;
}
