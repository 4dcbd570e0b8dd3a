/** The services end in rounds, so that the project is closed before the engine is. */

import { getServices } from 'libs/service-api/service-api';
import type { Service } from 'libs/service-api/service-api-interfaces';
import { getErrorObject } from 'libs/varn-errors/handle-error';
import { log } from 'libs/varn-log/log';
import { queryFullProject } from 'libs/varn-project/project-interfaces';
import { getProjectManager } from 'libs/varn-projects/project-manager-access';
import { getUIStore } from 'libs/varn-state/ui-store-access';

const rounds: readonly ((service: Service) => unknown)[] = [
  service => service.beforeUninit?.(queryFullProject(getProjectManager()?.workspaceProject?.projectModel)),
  service => service.beforeUninitAsync?.(),
  service => service.uninit?.(),
  service => service.uninitAsync?.(),
];

/**
 * A service that fails does not keep the others of its round from ending. The next round begins when all have succeeded or
 * `shouldTryAgain`, which is told the first failure, answers no.
 */
export async function unloadAppAsync(shouldTryAgain: (error: Error) => Promise<boolean>): Promise<void> {
  for (const endService of rounds) {
    let remaining = [...getServices()];
    for (;;) {
      const failures = await endAll(remaining, endService);
      if (failures.size === 0 || !(await shouldTryAgain([...failures.values()][0]))) break;
      remaining = [...failures.keys()];
    }
  }
}

async function endAll(services: readonly Service[], endService: (service: Service) => unknown) {
  const failures = new Map<Service, Error>();
  for (const service of services) {
    const errorBefore = getUIStore()?.anyAppError;
    try {
      await endService(service);
      // What fails on the disk is put on the error screen, where it would vanish with the window.
      const shown = getUIStore()?.anyAppError;
      if (shown && shown !== errorBefore) throw new Error([...(shown.description ?? []), ...shown.details].join('\n'));
    } catch (error) {
      const failure = getErrorObject(error);
      log(`Closing the service ${service.name} failed: ${failure.message}`);
      console.error(failure);
      failures.set(service, failure);
    }
  }
  return failures;
}
