/** The colour-blind mode: the themes read their accessible palette while it is on. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

export const getColorblindState = (): boolean => Boolean(getUserPreferencesStore().getUserPreference('colorblind'));

/** Answers the new state. */
export function toggleColorblind(): boolean {
  const on = !getColorblindState();
  getUserPreferencesStore().setUserPreference('colorblind', on);
  return on;
}
