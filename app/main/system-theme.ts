/** Keeps the theme on the system's light or dark scheme for as long as the user has not chosen one. */
import type { ThemeId } from 'app/theme/theme-interfaces';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';

const kDarkScheme = '(prefers-color-scheme: dark)';

export const getSystemThemeId = (): ThemeId => (window.matchMedia?.(kDarkScheme).matches === false ? 'LIGHT' : 'DEFAULT');

/** Calls back at once, and whenever the system changes. */
export function setupSystemThemeListener(callback: (themeId: ThemeId) => void): void {
  callback(getSystemThemeId());
  if (window.matchMedia) window.matchMedia(kDarkScheme).addEventListener('change', () => callback(getSystemThemeId()));
  else console.warn('window.matchMedia not supported. Cannot detect system theme changes automatically.');
}

export function followSystemTheme(): void {
  setupSystemThemeListener(themeId => {
    if (getUserPreferencesStore().getUserPreference('themeSetByUser')) return;
    const store = getUIStore();
    if (store?.themeId !== themeId) store?.setTheme?.(themeId, false);
  });
}
