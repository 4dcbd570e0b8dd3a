/*
 * Keeps one model for each tool that has a `modelProvider`, in step with the defined services. A
 * MobX reaction starts with `init` and, at each change, disposes of the old models before it makes
 * new ones, so `items` is replaced as a whole.
 */
import type { Service } from 'libs/service-api/service-api-interfaces';
import { getServicesAccess, type ServiceGlobal } from 'libs/service-api/services';
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { action, observableShallow, reaction } from 'mobx';
import type { FullProject } from './project-interfaces';

interface ProjectTool {
  id: string;
  modelProvider?(project: FullProject): unknown;
}

/** The models behind one kind of tool that services offer, made anew whenever a service is defined. Never stored. */
export class ProjectUxPlugins {
  @observableShallow accessor items: { id: string; model: unknown }[] = [];
  private stopFollowingServices: (() => void) | undefined;

  constructor(
    private readonly project: FullProject,
    private readonly toolsAccessor: (service: Service) => readonly ProjectTool[] | undefined,
    private readonly servicesAccess: ServiceGlobal = getServicesAccess(),
  ) {}

  init(): void {
    // `onLoad` can follow `onCreate`; without this, two reactions would rebuild the list.
    this.stopFollowingServices?.();
    this.stopFollowingServices = reaction(
      () => [...this.servicesAccess.services],
      () => this.refreshFromServices(),
      { fireImmediately: true },
    );
  }

  onCreate(): void {
    this.init();
  }

  /** The recordings are open now, which the models were made without. */
  onLoad(): void {
    this.init();
  }

  @action refreshFromServices(): void {
    this.disposeModels();
    this.items = this.servicesAccess.services
      .flatMap(service => this.toolsAccessor(service) ?? [])
      .flatMap(({ id, modelProvider }) => {
        if (!modelProvider) return [];
        // The wrapper tells a provider that returned nothing, whose item stays, from one that
        // failed, whose tool is left out while the others go on.
        const model = handleError(() => ({ made: modelProvider(this.project) }), {
          type: 'notify and log',
          id: kProjectErrorNotificationId,
          title: `The '${id}' feature is not working`,
        });
        return model ? [{ id, model: model.made }] : [];
      });
  }

  dispose(): void {
    // Stopped first, so that no change of the services makes models after the disposal.
    this.stopFollowingServices?.();
    this.disposeModels();
  }

  /** Not those of the project, which a tool only shows. */
  private disposeModels(): void {
    const { models } = this.project;
    for (const { model } of this.items) {
      if (models.some(other => other === model)) continue;
      // Guarded one by one, so a model that throws does not keep the rest from being disposed of.
      handleError(() => (model as { dispose?(): void } | undefined)?.dispose?.());
    }
  }
}
