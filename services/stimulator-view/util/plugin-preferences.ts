/** Choices for developers, which hold for all projects of this user. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

export type PluginPreference = 'showStimulatorSegmentsUI' | 'showStimulatorMute' | 'loadStimulatorTestWaveforms';

/** Off until somebody turns it on. */
export const getPluginPreference = (key: PluginPreference): boolean =>
  getUserPreferencesStore().getUserPreference(key) === true;

export const togglePluginPreference = (key: PluginPreference): void =>
  getUserPreferencesStore().setUserPreference(key, !getPluginPreference(key));
