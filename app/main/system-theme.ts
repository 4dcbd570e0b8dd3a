import { setupSystemThemeListener } from 'app/theme/system-theme';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';

/** For as long as the user has not chosen a theme. */
export function followSystemTheme(): void {
  setupSystemThemeListener(themeId => {
    if (getUserPreferencesStore().getUserPreference('themeSetByUser')) return;
    const store = getUIStore();
    if (store?.themeId !== themeId) store?.setTheme?.(themeId, false);
  });
}
