/**
 * Which theme is active is nothing but the preference "theme", read anew at every call: a view that asks while it draws
 * is drawn again when the preference changes.
 */

import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { runInAction } from 'mobx';
import { getShell } from 'shell/page/current-shell';
import { darkTheme } from './dark-theme';
import { lightTheme } from './light-theme';
import type { Theme, ThemeId } from './theme-interfaces';

/** The dark theme for every id but "LIGHT": a preferences file may hold anything. */
export const getThemeFromId = (id: string): Theme => (id === 'LIGHT' ? lightTheme : darkTheme);

export function getActiveThemeId(): string {
  const id = getUserPreferencesStore().getUserPreference('theme');
  return typeof id === 'string' && id ? id : 'DEFAULT';
}

export const getActiveTheme = (): Theme => getThemeFromId(getActiveThemeId());

/**
 * Without `write` the change stays in this window, as in one that mirrors the main window. A theme that the user did not
 * set goes on following the system's.
 */
export function changeTheme(id: ThemeId, write: boolean, setByUser = true): void {
  const preferences = getUserPreferencesStore();
  runInAction(() => {
    preferences.setUserPreference('theme', id, false); // the next line writes both
    if (setByUser) preferences.setUserPreference('themeSetByUser', true, write);
    else preferences.removeUserPreference('themeSetByUser', write);
  });
}

/** Answers the new id. */
export function toggleTheme(write = true): ThemeId {
  const id = getActiveThemeId() === 'DEFAULT' ? 'LIGHT' : 'DEFAULT';
  changeTheme(id, write);
  return id;
}

/** The main process hands the id to the child windows. Nobody waits for its answer. */
export function updateChildWindowsTheme(id: ThemeId): void {
  getShell()
    .messages.request('theme-change', id)
    .catch(error => console.warn('The child windows were not told of the new theme', error));
}
