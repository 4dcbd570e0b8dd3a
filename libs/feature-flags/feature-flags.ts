/** Switches for developers, kept for each user in a small file. Without a readable file all flags are off. */
import { getPath } from 'libs/file-utility/path';
import { replaceFileSync } from 'libs/file-utility/side-file';
import { addToVarnStore } from 'libs/varn-api/varn-api';
import { appFoldersOf } from 'libs/varn-config/app-folders';
import { getLocalAppDataPath } from 'libs/varn-config/app-paths';
import { log } from 'libs/varn-log/log';
import { action, observable } from 'mobx';
import { getHost } from 'shell/host/current-host';

/**
 * The type and the lookup object below both derive from this list, so a name added here appears in
 * both. The names are also the keys in the saved file: a renamed flag reads as off until it is
 * toggled again.
 */
const flagNames = ['For Developers Menu', 'Features Menu'] as const;

export type FeatureFlag = (typeof flagNames)[number];

/** Every flag by its name, in the order of the menus. */
export const featureFlags = Object.fromEntries(flagNames.map(name => [name, name])) as {
  readonly [Name in FeatureFlag]: Name;
};

export class FeatureFlagManager {
  /** Also holds flags of other versions, which the file keeps. */
  @observable accessor featureFlags: Record<string, unknown> = {};

  constructor() {
    this.loadFeatureFlags();
  }

  /**
   * Only the boolean `true` counts as on. The values in the file are not checked, so a stored
   * "true" or 1 reads as off, and the first toggle turns it into `true`.
   */
  readonly isFeatureFlagActive = (flag: FeatureFlag): boolean => this.featureFlags[flag] === true;

  readonly toggleFeatureFlag = (flag: FeatureFlag): void => {
    action(() => {
      this.featureFlags[flag] = !this.isFeatureFlagActive(flag);
    })();
    this.saveFeatureFlags();
  };

  private loadFeatureFlags(): void {
    const host = getHost();
    const file = flagsPath();
    try {
      if (!host.exists(file)) return;
      const content: unknown = JSON.parse(host.readText(file));
      // `typeof` also gives 'object' for null and arrays, hence the two further checks. The error
      // is caught just below, so such a file is logged and the flags stay empty.
      if (typeof content !== 'object' || !content || Array.isArray(content)) throw new Error('It holds no flags.');
      this.featureFlags = content as Record<string, unknown>;
    } catch (error) {
      log(`Could not read feature flags ${file}: ${error}`);
      return;
    }
    if (globalThis.window) addToVarnStore({ name: 'featureFlags', api: this.featureFlags });
  }

  private saveFeatureFlags(): void {
    const file = flagsPath();
    try {
      getLocalAppDataPath(); // makes the folder
      replaceFileSync(file, JSON.stringify(this.featureFlags));
    } catch (error) {
      log(`Could not save feature flags ${file}: ${error}`);
    }
  }
}

/**
 * Must stand above the creation of the manager: its constructor loads the flags and calls this
 * constant, which would not be initialised yet.
 */
const flagsPath = (): string => getPath().join(appFoldersOf(getHost().facts).data, 'feature-flags.json');

/**
 * Taking the two functions off the instance works because they are arrow functions in fields,
 * which keep their `this`.
 */
export const { isFeatureFlagActive, toggleFeatureFlag } = new FeatureFlagManager();

if (globalThis.window) {
  addToVarnStore({ name: 'toggleFeatureFlag', api: toggleFeatureFlag });
  addToVarnStore({ name: 'isFeatureFlagActive', api: isFeatureFlagActive });
}
