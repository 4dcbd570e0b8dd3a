/** What the user and developers have chosen about new versions. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { action, observable } from 'mobx';

const kCheckKey = 'checkforupdatesautomatically';
const kDefaultValue = true;
const kShowWhatsNewOnStartup = 'show-whats-new-on-startup';
const kUseLocalJSONFileForSoftwareUpdates = 'use-local-json-file-for-updates';

/** Holds the value of the time when it was made, and the changes made through it. */
export class CheckForSoftwareUpdatesPreference {
  @observable accessor check = read(kCheckKey, kDefaultValue);

  @action toggleCheck(): void {
    this.check = !this.check;
    getUserPreferencesStore().setUserPreference(kCheckKey, this.check);
  }
}

export const getCheckForSoftwareUpdatesPreference = (): CheckForSoftwareUpdatesPreference =>
  new CheckForSoftwareUpdatesPreference();

/** Developers see the release notes at the start only while it is on. */
export const getShowWhatsNewOnStartupPreference = (): boolean => read(kShowWhatsNewOnStartup, false);
export const toggleShowWhatsNewOnStartupPreference = (): void => toggle(kShowWhatsNewOnStartup);

/** Updates are tried out with a version file of one's own. */
export const getUseLocalJSONFileForSoftwareUpdatesPreference = (): boolean =>
  read(kUseLocalJSONFileForSoftwareUpdates, false);
export const toggleUseLocalJSONFileForSoftwareUpdatesPreference = (): void =>
  toggle(kUseLocalJSONFileForSoftwareUpdates);

function read(key: string, whenAbsent: boolean): boolean {
  const value = getUserPreferencesStore().getUserPreference(key);
  return value === undefined ? whenAbsent : (value as boolean);
}

function toggle(key: string): void {
  getUserPreferencesStore().setUserPreference(key, !read(key, false));
}
