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
/** Rounds after which everything is still there, but for what was closed well. */
const kRoundsWithWayBack = 2;

export type AfterFailure = 'try again' | 'go on' | 'stay';

/**
 * A service that fails does not keep the others of its round from ending. The next round begins when all have succeeded or
 * `decide`, which is told the first failure, says so. False when the program is to stay instead, which it can before services end.
 */
export async function unloadAppAsync(
  decide: (error: Error, canStay: boolean) => Promise<AfterFailure>,
): Promise<boolean> {
  for (const [round, endService] of rounds.entries()) {
    let remaining = [...getServices()];
    for (;;) {
      const failures = await endAll(remaining, endService);
      const [failure] = failures.values();
      const answer = failure && (await decide(failure, round < kRoundsWithWayBack));
      if (answer === 'stay') return false;
      if (answer !== 'try again') break;
      remaining = [...failures.keys()];
    }
  }
  return true;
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
