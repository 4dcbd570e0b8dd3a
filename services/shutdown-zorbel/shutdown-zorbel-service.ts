/** Ends the engine when the main window closes, and lists for developers what is still alive in it. */
import { kForDevelopersLabel, kMenuGroupPriorities } from 'app/support/menu-groups';
import { defineService, ServiceBase } from 'libs/service-api/index';
import { setZorbelPropertiesForRun, shutdownNormally, shutdownNormallyAsync } from 'libs/zorbel/index';
import { showLeaksOnShutdown, toggleShowLeaksOnShutdown } from './shutdown-preferences';

export class ServiceImpl extends ServiceBase {
  init(): void {
    setZorbelPropertiesForRun({ reportLeaks: showLeaksOnShutdown() });
  }

  /** Whatever goes wrong here must not keep the window open. */
  async uninitAsync(): Promise<void> {
    try {
      await shutdownNormallyAsync();
      shutdownNormally();
    } catch (error) {
      console.error(error);
    }
  }

  getMenu() {
    return [
      {
        label: kForDevelopersLabel,
        priority: kMenuGroupPriorities.kGroupForDevelopers,
        submenu: [
          {
            label: 'Diagnostics',
            submenu: [
              {
                label: 'Show leaks on shutdown',
                type: 'checkbox' as const,
                checked: showLeaksOnShutdown(),
                click: toggleShowLeaksOnShutdown,
              },
              { label: 'Show leaks right now', click: showLeaksNow },
            ],
          },
        ],
      },
    ];
  }
}

/** The engine lists its objects only when it was told to, whatever the user chose for the end of the run. */
function showLeaksNow(): void {
  setZorbelPropertiesForRun({ reportLeaks: true });
  shutdownNormally();
  setZorbelPropertiesForRun({ reportLeaks: showLeaksOnShutdown() });
}

defineService(new ServiceImpl('Shutdown Zorbel'));
