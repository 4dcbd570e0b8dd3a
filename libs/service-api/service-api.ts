/**
 * How a feature joins the program. Its folder in `services` has a file whose name ends in "-service", which is loaded for
 * that reason, and ends in a registration. `service-api-interfaces.ts` lists all that a service can bring.
 *
 *     export class ServiceImpl extends ServiceBase {
 *       readonly models = [{ id: 'Notes', modelFactory: () => new NotesModel() }];
 *       getMenu(project?: FullProject) { … }
 *     }
 *     defineService(new ServiceImpl('Notes'));
 *
 * The walks over all services go on when a service fails; the user is told which feature is in trouble.
 */
import { addToVarnStore } from 'libs/varn-api/varn-api';
import {
  type HowToHandle,
  handleError,
  handleErrorAsync,
  kProjectErrorNotificationId,
} from 'libs/varn-errors/handle-error';
import { writeLogEntries } from 'libs/varn-log/log-entries';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { autorun, runInAction } from 'mobx';
import type { Path } from 'shell/host/host';
import type { Service, ServiceEvents } from './service-api-interfaces';
import { getServices, getServicesAccess, type ServiceListener } from './services';

export { getServices, getServicesAccess } from './services';

export class ServiceBase implements Pick<Service, 'name' | 'dispose'> {
  constructor(readonly name: string) {}

  dispose(): void {}
}

export function defineService(service: Service): object {
  const registry = getServicesAccess();
  if (registry.services.some(({ name }) => name === service.name)) return {};
  runInAction(() => registry.services.push(service));
  for (const tell of registry.subs) tell(service.name);
  autorun(() => {
    for (const api of service.apis ?? []) addToVarnStore(api);
  });
  return {};
}

/** Answers what ends the listening. */
export function onServiceDefined(listener: ServiceListener): () => void {
  const registry = getServicesAccess();
  registry.subs = [...registry.subs, listener];
  return () => {
    registry.subs = registry.subs.filter(other => other !== listener);
  };
}

/** One after the other, also those that are defined meanwhile: each finds the ones before it ready. */
export async function initializeServices(filePath?: Path): Promise<void> {
  const trail = new Trail();
  for (const service of getServices()) {
    trail.add('Initializing service: ', service.name);
    if (service.init) {
      trail.write();
      await handleErrorAsync(() => service.init?.(filePath), trouble(service, 'starting'));
    }
    trail.add('Service initialized:  ', service.name);
  }
  trail.write();
}

export async function initializeServicesForProject(project: FullProject): Promise<void> {
  const trail = new Trail();
  for (const service of getServices()) {
    trail.add('Initializing service for project: ', service.name);
    if (service.initForProject) {
      trail.write();
      await handleErrorAsync(() => service.initForProject?.(project), trouble(service, 'starting for the project'));
    }
    trail.add('Service initialized for project:  ', service.name);
  }
  trail.write();
}

/** Is in the log whenever a service begins to work, so that a hang shows where it was. Most services have nothing to do. */
class Trail {
  private entries: string[][] = [];

  add(...entry: string[]): void {
    this.entries.push(entry);
  }
  write(): void {
    writeLogEntries(this.entries);
    this.entries = [];
  }
}

export function notifyServices(event: ServiceEvents, project?: FullProject): void {
  for (const service of getServices()) {
    handleError(() => service.onEvent?.(event, project), trouble(service, `taking the event ${event}`));
  }
}

/** True when a service took the file; those after it are not asked. */
export async function tryHandleFileWithService(filePath: Path): Promise<boolean> {
  for (const service of getServices()) {
    const isTaken = await handleErrorAsync(
      () => service.tryHandleFile?.(filePath),
      trouble(service, `opening ${filePath}`),
    );
    if (isTaken) return true;
  }
  return false;
}

const trouble = ({ name }: Service, when: string): HowToHandle => ({
  type: 'notify and log',
  id: kProjectErrorNotificationId,
  title: `The '${name}' feature is not working`,
  errorMessage: message => `Problem encountered when ${when}: ${message}`,
});
