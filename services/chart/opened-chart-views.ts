import { list, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { isExtensible } from 'libs/service-api/api-base';
import { kChartViewExtensionId } from 'libs/service-api/service-api-interfaces';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { ChartViewImpl } from './chart-view-impl';
import { getChartView } from './models/chart-view-access';

/** One that could not be read stands among the extensions as it was stored, and is of no use. */
export function getUsableChartView(recording: unknown): ChartViewImpl | undefined {
  const chartView = getChartView(recording);
  return chartView instanceof ChartViewImpl ? chartView : undefined;
}

/** The chart views that were in use since the project was opened. The recordings own and store them. */
@persistableClass('OpenedChartViews')
export class OpenedChartViews extends Persistable {
  /** Of old projects. Always empty. */
  @varnSerializable(list()) accessor items: unknown[] = [];
  readonly openedChartViews: ChartViewImpl[] = [];
  project: FullProject | undefined;
  recordings: FullProject['recordings'] | undefined;

  onCreate(project: FullProject): void {
    this.onLoad(project);
  }
  onLoad(project: FullProject): void {
    this.project = requireFullProject(project);
    this.recordings = this.project.recordings;
  }

  /** A recording that was never shown has none. */
  get allChartViews(): ChartViewImpl[] {
    return (this.recordings?.allRecordings ?? []).flatMap(recording => getUsableChartView(recording) ?? []);
  }

  /** Fails when the recording has another one that is of use. */
  addToRecording(chartView: ChartViewImpl, recording: Recording): void {
    if (!isExtensible(recording)) throw new Error('recording is not extensible');
    const existing = getUsableChartView(recording);
    if (existing === chartView) return;
    if (existing) throw new Error('adding view that does not belong to recording');
    recording.removeExtension(kChartViewExtensionId);
    recording.addExtension(kChartViewExtensionId, chartView);
  }
  addToOpenedChartViews(chartView: ChartViewImpl): void {
    this.openedChartViews.push(chartView);
  }

  /** Also those that were never shown: their lanes look at the theme from the moment they are read. */
  dispose(): void {
    for (const chartView of new Set([...this.openedChartViews, ...this.allChartViews])) chartView.dispose();
  }
}
