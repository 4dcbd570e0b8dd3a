/** The light or dark scheme of the system. */
import type { ThemeId } from './theme-interfaces';

const kDarkScheme = '(prefers-color-scheme: dark)';

export const getSystemThemeId = (): ThemeId =>
  window.matchMedia?.(kDarkScheme).matches === false ? 'LIGHT' : 'DEFAULT';

/** Calls back at once, and whenever the system changes. */
export function setupSystemThemeListener(callback: (themeId: ThemeId) => void): void {
  callback(getSystemThemeId());
  if (window.matchMedia) window.matchMedia(kDarkScheme).addEventListener('change', () => callback(getSystemThemeId()));
  else console.warn('window.matchMedia not supported. Cannot detect system theme changes automatically.');
}
