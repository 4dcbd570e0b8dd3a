/** The settings of the user of this computer: one observable map for each window, written whole at every change. */
import 'libs/observable-extensions/mobx-settings'; // here, because every window loads this module first
import { addToVarnStore } from 'libs/varn-api/varn-api';
import { action, observable } from 'mobx';
import { type PreferencesRecord, readPreferences, writePreferences } from './preferences-file';

export class UserPreferencesStoreImpl {
  readonly prefs = observable.map<string, unknown>(undefined, { deep: false });
  private isFilled = false;

  constructor(readonly preferencesWriter: (preferences: ReadonlyMap<string, unknown>) => void = writePreferences) {}

  getUserPreference(name: string): unknown {
    return this.prefs.get(name);
  }

  /** With `write` false the value reaches the file with the next change that is written. */
  setUserPreference(name: string, value: unknown, write = true): void {
    this.change(() => this.prefs.set(name, value), write);
  }

  removeUserPreference(name: string, write = true): void {
    this.change(() => this.prefs.delete(name), write);
  }

  /** Replaces everything, as one change; nothing is written. */
  rxUserPreferences = action((preferences: PreferencesRecord) => {
    this.isFilled = true;
    this.prefs.clear();
    for (const [name, value] of Object.entries(preferences)) this.prefs.set(name, value);
  });

  private change(apply: () => void, write: boolean): void {
    // A window that has not read the file yet would replace it with the few values it knows.
    if (!this.isFilled) this.rxUserPreferences(readPreferences() ?? {});
    action(apply)();
    if (write) this.preferencesWriter(this.prefs);
  }
}

const store = new UserPreferencesStoreImpl();
if (globalThis.window) addToVarnStore({ name: 'userPreferences', api: store });

export const getUserPreferencesStore = (): UserPreferencesStoreImpl => store;

interface TakesPreferences {
  rxUserPreferences(preferences: PreferencesRecord): void;
}

let getUIStore: () => TakesPreferences | undefined = () => undefined;

/** The window's user-interface store stands above the preferences and gives itself here as it loads. */
export function setUIStoreOfPreferences(getStore: () => TakesPreferences | undefined): void {
  getUIStore = getStore;
}

/** To the user-interface store, which comes later than the preferences. */
export const passOnUserPreferences = (): void =>
  getUIStore()?.rxUserPreferences(Object.fromEntries(getUserPreferencesStore().prefs));

/** Loads the file at the start of the main window, before anything is drawn. */
export function createUserPreferences(): void {
  const preferences = readPreferences() ?? {};
  try {
    store.rxUserPreferences(preferences);
    getUIStore()?.rxUserPreferences(preferences);
  } catch (error) {
    console.warn('Error reading user preferences', error);
  }
}
