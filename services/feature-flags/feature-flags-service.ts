/** Lets developers switch features, among them the menus in which the switches stand. */
import { kFeaturesLabel, kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import {
  type FeatureFlag,
  featureFlags,
  isFeatureFlagActive,
  toggleFeatureFlag,
} from 'libs/feature-flags/feature-flags';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';

export const devToggleFeatureFlag = (flag: FeatureFlag): MenuItemTemplate => ({
  label: flag,
  type: 'checkbox',
  checked: isFeatureFlagActive(flag),
  click: () => toggleFeatureFlag(flag),
});

export class ServiceImpl extends ServiceBase {
  getMenu(): MenuItemTemplate[] {
    const submenu = Object.values(featureFlags).map(devToggleFeatureFlag);
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [{ label: 'Feature Flags', submenu }],
      },
      { label: kFeaturesLabel, priority: kMenuGroupPriorities.kGroupFeatures, submenu },
    ];
  }
}

defineService(new ServiceImpl('FeatureFlags'));
