/** For developers: starts the window again, and its tools. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { forceReloadApp, reloadApp } from 'app/support/reload-app';
import { getUserPreferencesStore } from 'app/user-preferences/user-preferences-store';
import { defineService, ServiceBase } from 'libs/service-api';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getShell } from 'shell/page/current-shell';

/** Whether the tools of the main window are open, however that came. */
const kShowDevTools = 'showdevtools';

export class ServiceImpl extends ServiceBase {
  init(): void {
    const remember = (areOpen: boolean) => () => getUserPreferencesStore().setUserPreference(kShowDevTools, areOpen);
    getShell().messages.on('dev-tools-opened', remember(true));
    getShell().messages.on('dev-tools-closed', remember(false));
  }

  getMenu(): MenuItemTemplate[] {
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [
          { label: '&Reload', accelerator: 'CmdOrCtrl+R', priority: 0, click: reloadApp },
          {
            label: '&Force Reload',
            accelerator: 'CmdOrCtrl+Shift+R',
            priority: 1,
            click: forceReloadApp,
          },
          { label: '&Toggle Developer Tools', role: 'toggleDevTools', priority: 2 },
          { type: 'separator', priority: 4 },
        ],
      },
    ];
  }
}

defineService(new ServiceImpl('Developer Tools'));
