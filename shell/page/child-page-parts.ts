/** What a child window's page needs of the program before its entry loads. Imported when its host is there. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { followTheme } from './browser/page-theme';

/** It starts with the main window's preferences, and never writes the file: only the main window knows it whole. */
export function setUpChildPage(preferences: Record<string, unknown>): void {
  const store = getUserPreferencesStore();
  Object.assign(store, { preferencesWriter: () => {} });
  store.rxUserPreferences(preferences);
  followTheme(document);
}
