/**
 * The name of the chart: of its service, its project model, its view and the view's place in the layout. Stored with projects:
 * never change it.
 */
export const kChartViewId = 'Chart';
