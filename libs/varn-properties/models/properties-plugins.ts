/** What services contribute to the properties of the things a user works on, and how it is found. */
import { getServicesAccess } from 'libs/service-api/services';
import type { ComponentType } from 'react';
import type { PropertiesPanelsContainer } from './panels-container';

/** What a properties view shows. The framework calls only the members that it has. */
export interface PropertiesPanel {
  /** Once, before the view is first drawn. */
  onDidFirstShow?(container: PropertiesPanelsContainer): void;
  onDidShow?(): void;
  onDidHide?(): void;
  /** The popup that shows it as its first view has opened. */
  onNavigatorInit?(): void;
  /** Of its popup, in pixels. */
  readonly desiredWidth?: number;
  readonly desiredHeight?: number;
  apply?(): void;
  cancel?(): void;
  disposeAsync?(): Promise<unknown>;
  dispose?(): void;
}

// biome-ignore lint/suspicious/noExplicitAny: each view takes a model of its own
export type PropertiesViewComponent = ComponentType<{ model: any }>;

/** One kind of properties view. */
export interface PropertiesPanelPlugin {
  // Methods, so that each plug-in may name the type of what its view is opened on.
  id: string | { bivariance(metadata: unknown): string }['bivariance'];
  /** Of the metadata; in the sidebar, of the project. */
  title: string | { bivariance(metadata: unknown): string }['bivariance'];
  component: PropertiesViewComponent;
  /** The sidebar gives no metadata. Without a provider the metadata itself is shown. */
  modelProvider?(project: unknown, metadata?: unknown): object | undefined;
}

/** Something added to a view that another service owns. */
export interface PropertiesSection {
  // biome-ignore lint/suspicious/noExplicitAny: as above
  component: ComponentType<any>;
  /** The view's own model when absent. */
  model?: object;
  /** Higher first; 0 when absent. */
  priority?: number;
  /** Sections of one category share a row. */
  category?: string;
}

export interface PropertiesSectionPlugin {
  sectionsForProperties(propertiesViewModel: object, propertiesViewModelId: string): PropertiesSection[];
}

/** Metadata that names its own properties view. */
export interface PropertiesData {
  propertiesId: string;
}

interface ServiceWithProperties {
  readonly propertiesPanels?: readonly PropertiesPanelPlugin[];
  readonly propertiesSections?: readonly PropertiesSectionPlugin[];
}

export const allPropertiesPanelPlugins = (
  servicesAccess: { readonly services: readonly ServiceWithProperties[] } = getServicesAccess(),
): PropertiesPanelPlugin[] => servicesAccess.services.flatMap(({ propertiesPanels }) => propertiesPanels ?? []);

export const allPropertiesSectionPlugins = (services: readonly ServiceWithProperties[]): PropertiesSectionPlugin[] =>
  services.flatMap(({ propertiesSections }) => propertiesSections ?? []);

/** Neither sorted nor grouped: that is the host's. */
export const matchingPropertySections = (
  allPlugins: readonly PropertiesSectionPlugin[],
  propertiesViewModel: object,
  propertiesViewModelId: string,
): PropertiesSection[] =>
  allPlugins.flatMap(plugin => plugin.sectionsForProperties(propertiesViewModel, propertiesViewModelId));

export const describeMissingPlugin = (id: string): string =>
  `Unable to find panel properties. Cannot find a service plugin to display for: '${id}'`;

export function propertiesPluginForModel(
  allPropertiesPlugins: readonly PropertiesPanelPlugin[],
  model: unknown,
  id: string,
): PropertiesPanelPlugin {
  const found = allPropertiesPlugins.find(
    plugin => (typeof plugin.id === 'string' ? plugin.id : plugin.id(model)) === id,
  );
  if (!found) throw new Error(describeMissingPlugin(id));
  return found;
}
