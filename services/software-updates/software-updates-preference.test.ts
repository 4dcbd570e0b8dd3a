/*
 * Shows that a toggle is stored for objects made later, while one made earlier keeps the value it
 * read.
 */
import { expect, it } from 'vitest';
import { getCheckForSoftwareUpdatesPreference } from './software-updates-preference';

it('looks for updates unless told not to', () => {
  const [first, second] = [getCheckForSoftwareUpdatesPreference(), getCheckForSoftwareUpdatesPreference()];
  first.toggleCheck();
  expect([first.check, second.check, getCheckForSoftwareUpdatesPreference().check]).toEqual([false, true, false]);
});
