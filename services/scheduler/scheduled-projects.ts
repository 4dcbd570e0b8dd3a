/**
 * The projects whose schedule is on, by folder, among the notes that this computer keeps for its user. Who finds one here that is
 * only being opened knows that its schedule has ended with the window, the program or the computer.
 */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

const kScheduledProjects = 'scheduledProjects';

function read(): string[] {
  const folders = getUserPreferencesStore().getUserPreference(kScheduledProjects);
  return Array.isArray(folders) ? folders : [];
}

export const isScheduled = (folder: string): boolean => read().includes(folder);

export function setScheduled(folder: string, isOn: boolean): void {
  if (isScheduled(folder) === isOn) return;
  const others = read().filter(other => other !== folder);
  getUserPreferencesStore().setUserPreference(kScheduledProjects, isOn ? [...others, folder] : others);
}
