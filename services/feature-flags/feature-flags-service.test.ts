import { isFeatureFlagActive } from 'libs/feature-flags/feature-flags';
import { expect, it } from 'vitest';
import { ServiceImpl as FeatureFlags } from './feature-flags-service';

it('switches features from both menus', () => {
  const [developers, features] = new FeatureFlags('FeatureFlags').getMenu();
  expect(developers.submenu?.[0].submenu).toBe(features.submenu);
  features.submenu?.[1].click?.();
  expect(isFeatureFlagActive('Features Menu')).toBe(true);
});
