/** Finds the view for a thing, makes what it shows, and turns both into a tab. */
import { handleError, kProjectErrorNotificationId } from 'libs/varn-errors/handle-error';
import { getProject, getProjectOrThrow } from 'libs/varn-project/project-access';
import type { PropertiesPanelsContainer } from './panels-container';
import {
  allPropertiesPanelPlugins,
  describeMissingPlugin,
  type PropertiesData,
  type PropertiesPanel,
  type PropertiesPanelPlugin,
  type PropertiesViewComponent,
  propertiesPluginForModel,
} from './properties-plugins';
import { TabPanelModel, type TabTitle, titleOf } from './tab-panel-model';

export interface PropertiesViewDescriptor {
  viewModel: PropertiesPanel;
  title: TabTitle;
  /** What the view was opened on; in the sidebar, nothing. */
  model?: unknown;
  viewModelId: string;
  component: PropertiesViewComponent;
  /** By the plug-in's provider, which has not made the view model: it was there before the view, and lives on after it. */
  isHandedOn?: boolean;
}

/** For popups and the views below them. Fails when no plug-in has the id. */
export function makePropertiesViewDescriptor(
  project: unknown,
  plugins: readonly PropertiesPanelPlugin[],
  model: unknown,
  propertiesViewModelId?: string,
): PropertiesViewDescriptor | undefined {
  const viewModelId =
    propertiesViewModelId || (model as Partial<PropertiesData> | undefined)?.propertiesId || 'Unknown';
  const plugin = propertiesPluginForModel(plugins, model, viewModelId);
  const { title, component } = plugin;
  const viewModel = plugin.modelProvider ? plugin.modelProvider(project, model) : (model as object | undefined);
  const ownTitle = typeof title === 'string' ? title : () => title(model);
  const isHandedOn = plugin.modelProvider !== undefined && viewModel === model;
  return viewModel && { viewModel, title: ownTitle, model, viewModelId, component, isHandedOn };
}

/** For the sidebar, which knows a view by its id alone. */
export function makePropertiesAreaViewDescriptor(
  project: unknown,
  plugins: readonly PropertiesPanelPlugin[],
  propertiesViewModelId: string,
): PropertiesViewDescriptor | undefined {
  const plugin = plugins.find(({ id }) => id === propertiesViewModelId);
  if (!plugin) {
    console.warn(describeMissingPlugin(propertiesViewModelId));
    return undefined;
  }
  const { title, component } = plugin;
  const viewModel = plugin.modelProvider?.(project);
  const ownTitle = typeof title === 'string' ? title : () => title(project);
  return viewModel && { viewModel, title: ownTitle, viewModelId: propertiesViewModelId, component };
}

export const makePropertiesViewDescriptorFromServices = (
  model: unknown,
  propertiesViewModelId?: string,
): PropertiesViewDescriptor | undefined =>
  makePropertiesViewDescriptor(getProjectOrThrow(), allPropertiesPanelPlugins(), model, propertiesViewModelId);

/** A view that fails is reported, and gets no tab. */
export function makeTabPanelForPropertiesView(
  host: PropertiesPanelsContainer,
  { viewModel, title, viewModelId, component, isHandedOn }: PropertiesViewDescriptor,
): TabPanelModel | undefined {
  return handleError(
    () => {
      viewModel.onDidFirstShow?.(host);
      // A model of the project lives on when another view takes the place of this one.
      const isOfProject = getProject()?.models?.some(other => other === viewModel) ?? false;
      return new TabPanelModel(viewModelId, title, component, viewModel, 1, true, !isHandedOn && !isOfProject);
    },
    {
      type: 'notify and log',
      id: kProjectErrorNotificationId,
      title: `Properties for ${titleOf(title)} could not be shown`,
      actions: [{ type: 'ignore' }],
      errorMessage: error => `The active properties could not be shown because of an unexpected error: ${error}`,
    },
  );
}
