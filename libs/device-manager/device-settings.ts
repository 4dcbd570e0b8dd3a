/** The engine's document of all settings of a recording's devices, as far as it is looked into here. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { type SettingsTree, secsPerTickOf } from 'engine/devices/settings-tree';

export type { SettingsTree, StreamRecord } from 'engine/devices/settings-tree';

/** Turns a rate into seconds per sample, and back into the same rate. */
export const closeEnoughRate = secsPerTickOf;

export const deviceManagerHasProxies = (settings: Partial<SettingsTree> | undefined): boolean =>
  Object.values(settings?.deviceClasses ?? {}).some(({ devices }) => Object.keys(devices).length > 0);

/** Developers can stop the program from following what the engine makes of the settings. */
export const refreshingDeviceSettingsFromZorbel = (): boolean =>
  getUserPreferencesStore().getUserPreference('suppress-refresh-device-settings-from-zorbel') !== true;
