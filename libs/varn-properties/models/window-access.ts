/** What the properties framework reads of the window it runs in: the services defined there, and the open project. */
import { getVarnApi } from 'libs/varn-api/varn-api';
import type { PropertiesPanelPlugin, PropertiesSectionPlugin } from './properties-plugins';

export interface ServiceWithProperties {
  readonly propertiesPanels?: readonly PropertiesPanelPlugin[];
  readonly propertiesSections?: readonly PropertiesSectionPlugin[];
}

export interface ServicesAccess {
  /** In the order in which they were defined. */
  readonly services: readonly ServiceWithProperties[];
}

export const getServicesAccess = (): ServicesAccess =>
  (globalThis as { __varnServiceGlobal?: ServicesAccess }).__varnServiceGlobal ?? { services: [] };

export function getProjectOrThrow(): object {
  const project = getVarnApi('project');
  if (project) return project;
  throw new Error(
    "getProjectOrThrow called before there is an active project. Try moving this call until after the service's kProjectReady event",
  );
}
