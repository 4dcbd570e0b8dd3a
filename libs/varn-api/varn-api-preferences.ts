/** Whether it is measured how long recordings take to load. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

const kRecordPerformanceMetrics = 'recordPerformanceMetrics';

export const recordingPerformanceMetrics = (): boolean =>
  getUserPreferencesStore().getUserPreference(kRecordPerformanceMetrics) === true;

export function toggleRecordingPerformanceMetrics(): void {
  getUserPreferencesStore().setUserPreference(kRecordPerformanceMetrics, !recordingPerformanceMetrics());
}
