/** The Theme menu. Until the user has chosen a theme, the window follows the light or dark scheme of the system. */
import { kMenuGroupPriorities } from 'app/support/menu-groups';
import { getActiveTheme } from 'app/theme/active-theme';
import { getSystemThemeId } from 'app/theme/system-theme';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { kCommonTxtMenuView } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getUIStore } from 'libs/varn-state/ui-store-access';

export class ServiceImpl extends ServiceBase {
  getMenu(): MenuItemTemplate[] {
    const store = getUIStore();
    const isSetByUser = getUserPreferencesStore().getUserPreference('themeSetByUser') === true;
    const isLight = getActiveTheme().isLight();
    const submenu: MenuItemTemplate[] = [
      {
        label: localise('theme-service.light', '&Light'),
        type: 'checkbox',
        accelerator: 'CmdOrCtrl+Shift+H',
        checked: isSetByUser && isLight,
        click: () => store?.setTheme?.('LIGHT'),
      },
      {
        label: localise('theme-service.dark', '&Dark'),
        type: 'checkbox',
        accelerator: 'CmdOrCtrl+Shift+J',
        checked: isSetByUser && !isLight,
        click: () => store?.setTheme?.('DEFAULT'),
      },
      {
        label: localise('theme-service.system', 'Use &System Theme'),
        type: 'checkbox',
        accelerator: 'CmdOrCtrl+Shift+K',
        checked: !isSetByUser,
        click: () => store?.setTheme?.(getSystemThemeId(), false),
      },
      { type: 'separator' },
      {
        label: localise('theme-service.colorblind', '&Colorblind Mode'),
        type: 'checkbox',
        checked: store?.colorblindOn ?? false,
        click: () => store?.toggleColorblindMode(),
      },
    ];
    return [
      {
        label: kCommonTxtMenuView,
        priority: kMenuGroupPriorities.kGroupView,
        submenu: [
          { type: 'separator', priority: 15 },
          { label: localise('theme-service.view.theme', 'The&me'), priority: 16, submenu },
        ],
      },
    ];
  }
}

defineService(new ServiceImpl('Theme'));
