/** What developers can change about calculations. Each is stored as soon as it changes. */
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';

const kLogScripts = 'calculation-js-logging';
/**
 * Held in the negative: a stored true keeps changes back, so a preference that was never stored
 * means that they are committed.
 */
const kSuppressCommits = 'suppress-apply-calculations-to-zorbel';
const kAllowDisallowed = 'allow-disallowed-calculations';

/**
 * A missing value, null or undefined, counts as off.
 */
const isOn = (key: string): boolean => (getUserPreferencesStore().getUserPreference(key) as boolean | null) ?? false;
/**
 * Stores the opposite of what is read at that moment, so the first toggle of an unset key stores
 * true.
 */
const toggle = (key: string): void => getUserPreferencesStore().setUserPreference(key, !isOn(key));

export const writingCalculationJsToConsole = (): boolean => isOn(kLogScripts);
export const toggleCalculationJsLogging = (): void => toggle(kLogScripts);

export const suppressingCalculationChangesToZorbel = (): boolean => isOn(kSuppressCommits);
export const committingCalculationChangesToZorbel = (): boolean => !suppressingCalculationChangesToZorbel();
/**
 * Flips the suppressing key: from unset, true is stored and committing turns false.
 */
export const toggleCommittCalculationChangesToZorbel = (): void => toggle(kSuppressCommits);

export const allowingDisallowedCalculations = (): boolean => isOn(kAllowDisallowed);
export const toggleAllowingDisallowedCalculations = (): void => toggle(kAllowDisallowed);
