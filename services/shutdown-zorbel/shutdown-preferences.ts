/** Whether developers want to be told which engine objects are still alive when the engine ends. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { setZorbelPropertiesForRun } from 'libs/zorbel/index';

const kShowLeaksOnShutdown = 'showLeaksOnShutdown';

export const showLeaksOnShutdown = (): boolean =>
  getUserPreferencesStore().getUserPreference(kShowLeaksOnShutdown) === true;

export function toggleShowLeaksOnShutdown(): void {
  const reportLeaks = !showLeaksOnShutdown();
  getUserPreferencesStore().setUserPreference(kShowLeaksOnShutdown, reportLeaks);
  setZorbelPropertiesForRun({ reportLeaks });
}
