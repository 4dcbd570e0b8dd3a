/** How projects open and close, for developers. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { getHost } from 'shell/host/current-host';

const kSaveSnapshotOnClose = 'save-project-snapshot-on-close';
const kDisableAutoloadLastProject = 'disable-autoload-last-project';

export const getSaveSnapshotOnClose = (): boolean =>
  getUserPreferencesStore().getUserPreference(kSaveSnapshotOnClose) !== false;

export const setSaveSnapshotOnClose = (isOn: boolean): void =>
  getUserPreferencesStore().setUserPreference(kSaveSnapshotOnClose, isOn);

/** Also after the program has crashed again and again: the last project may be the reason. */
export const getDisableAutoloadLastProject = (): boolean =>
  getUserPreferencesStore().getUserPreference(kDisableAutoloadLastProject) === true ||
  getHost().facts.openNothing === true;

export const setDisableAutoloadLastProject = (isOn: boolean): void =>
  getUserPreferencesStore().setUserPreference(kDisableAutoloadLastProject, isOn);
