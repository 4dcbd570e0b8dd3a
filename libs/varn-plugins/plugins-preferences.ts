/** Choices for those who write plug-ins, which hold for all projects of this user. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

export const kDefaultPreferences = {
  loadtestdevices: false,
  userealorvelledevice: true,
  loaddunmeredevice: true,
  loadplugins: true,
  loadStimulatorTestWaveforms: false,
  showStimulatorSegmentsUI: false,
  showStimulatorMute: false,
};

export type PluginPreference = keyof typeof kDefaultPreferences;

/**
 * A stored false wins over a default of true, since only a missing value falls back.
 */
export const getPluginPreference = (key: PluginPreference): boolean =>
  Boolean(getUserPreferencesStore().getUserPreference(key) ?? kDefaultPreferences[key]);

/**
 * Stores the opposite of what holds now, default included: with nothing stored, the first toggle
 * of `loadplugins` writes false.
 */
export const togglePluginPreference = (key: PluginPreference): void =>
  getUserPreferencesStore().setUserPreference(key, !getPluginPreference(key));
