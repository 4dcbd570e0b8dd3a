import type { IdOf } from 'libs/utility/id-of';
import { kChartViewId as kChartModelId } from 'libs/varn-project/known-models';
import type { ChartProjectModel } from '../chart-project-model';

/**
 * The name of the chart: of its service, its project model, its view and the view's place in the layout. Stored with projects:
 * never change it.
 */
export const kChartViewId = kChartModelId as IdOf<ChartProjectModel>;
