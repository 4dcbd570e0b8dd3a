/** What services add to a view, such as the tools of its toolbar. */
import type { Service, ServiceComponent, ViewPlugin } from 'libs/service-api/service-api-interfaces';
import type { Constructor } from 'libs/varn-mixins/constructor';
import { action, observableRef } from 'mobx';

export interface PluginView {
  readonly vm: unknown;
  readonly Component: ServiceComponent;
  readonly location: string;
}

/** Those for one type of view, the lowest priority number first; equal ones in the order of the services. */
export const allServiceViewPlugins = (services: readonly Service[], viewType: string): ViewPlugin[] =>
  services
    .flatMap(({ viewPlugins }) => viewPlugins ?? [])
    .filter(({ targetViewTypes }) => targetViewTypes.includes(viewType))
    .toSorted((a, b) => a.priority - b.priority);

/** Gives a view the plug-ins that services have for it. Whether one can be shown is asked with each `refresh`. */
export const withServiceViewPlugins =
  (services: readonly Service[], viewType: string) =>
  <Base extends Constructor<{ dispose(): void }>>(BaseClass: Base) =>
    class WithServiceViewPlugins extends BaseClass {
      @observableRef accessor pluginViews: readonly PluginView[] = [];

      // biome-ignore lint/suspicious/noExplicitAny: a mixin passes on whatever its base takes
      constructor(...args: any[]) {
        super(...args);
        this.refresh();
      }

      @action refresh(): void {
        this.pluginViews = allServiceViewPlugins(services, viewType)
          .filter(({ canBeShown }) => canBeShown?.(this) ?? true)
          .map(({ makeVM, component, location }) => ({ vm: makeVM(this), Component: component, location }))
          .filter(plugin => this.isValidPlugin(plugin));
      }

      /** A plug-in's model is disposed with the view, which must not go round in circles. */
      isValidPlugin({ vm }: PluginView): boolean {
        if (vm !== this) return true;
        console.warn('Invalid view plugin will be ignored. The vm must not be the view itself.');
        return false;
      }

      override dispose(): void {
        super.dispose();
        for (const { vm } of this.pluginViews) (vm as { dispose?(): void } | undefined)?.dispose?.();
      }
    };
