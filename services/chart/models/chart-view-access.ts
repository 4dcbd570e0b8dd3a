/** The ways to the chart view of a recording, and to the chart of a project. */
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { ChartProjectModel } from '../chart-project-model';
import { kChartViewId } from './chart-view-interfaces';

export { getChartView, requireChartView } from 'libs/varn-channels/chart-view-access';

/** Steers the chart. Nothing while the project has none, as one that is still being made. */
export const getChartViewAccess = (
  project: Pick<FullProject, 'getProjectModelById'> | undefined,
): ChartProjectModel | undefined => project?.getProjectModelById(kChartViewId);
