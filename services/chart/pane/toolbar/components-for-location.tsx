/*
 * Collects the React elements for one location of the toolbar from two sources: the plug-in views
 * of the chart and the components registered with the factory. Both are filtered by location,
 * given a priority and merged into one sorted list.
 */
import { IChartViewToolbarComponent } from 'libs/chart-pane/chart-view-toolbar-component';
import { all } from 'libs/factory/index';
import { getProject } from 'libs/varn-project/project-access';
import type { ReactElement } from 'react';
import type { PluginView } from '../../with-service-view-plugins';

/** Leaves room between plug-ins for components with a priority of their own. */
const kPriorityStep = 10;

interface ContainsPlugins {
  readonly pluginViews?: readonly PluginView[];
}

/**
 * The key is the position in the unfiltered list, so it does not depend on which location is asked
 * for.
 */
export const getPluginComponents = ({ pluginViews = [] }: ContainsPlugins, location: string): ReactElement[] =>
  pluginViews
    .filter(plugin => plugin.location === location)
    .map(plugin => <plugin.Component key={`plug-in ${pluginViews.indexOf(plugin)}`} vm={plugin.vm} />);

/** All that stands at a place of the chart's toolbar, in its order. */
export function getComponentsForLocation(chartView: ContainsPlugins, location: string): ReactElement[] {
  const project = getProject();
  const registered = all(IChartViewToolbarComponent);
  // Plug-ins count within their location: 0, 10, 20. A component of priority 15 thus lands between
  // the second and the third. On a tie the plug-in stands first, because it is listed first and
  // the sort is stable.
  const elements = [
    ...getPluginComponents(chartView, location).map((element, index) => ({ element, priority: index * kPriorityStep })),
    ...registered
      .filter(component => component.location === location)
      .map(component => ({
        element: <component.Component key={`component ${registered.indexOf(component)}`} project={project} />,
        priority: component.priority,
      })),
  ];
  return elements.sort((a, b) => a.priority - b.priority).map(({ element }) => element);
}
