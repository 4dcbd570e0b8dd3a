/*
 * Ties the properties of a recording to the chart that shows it. The factory builds the model with
 * two functions, one for the recording and one for the chart view, which look them up in the
 * project at each call, so the model follows a change of either. The validator is separate and
 * judges the text that is typed as a number of channels.
 */
import { localise } from 'libs/localisation/localise';
import { kChannelLimitMax } from 'libs/varn-channels/channels-constants';
import { type FullProject, requireFullProject } from 'libs/varn-project/project-interfaces';
import type { RecordingHolder } from 'services/device-recording/recording-holder';
import {
  makeDefaultRecordingPropertiesOptions,
  RecordingPropertiesModel,
} from 'services/device-recording/recording-properties-model';
import { recordingsOf } from 'services/device-recording/recordings-of';
import type { ChartViewImpl } from '../chart-view-impl';
import { getChartViewAccess } from '../models/chart-view-access';

export { kChannelLimitMax, kChannelLimitRequireConfirmation } from 'libs/varn-channels/channels-constants';

/** The recording that the chart shows, and the number of its channels. */
export class ChartPropertiesModel extends RecordingPropertiesModel {
  constructor(
    project: FullProject,
    getRecordingHolder: () => RecordingHolder | undefined,
    readonly chartViewAccess: () => ChartViewImpl | undefined,
  ) {
    super(project, getRecordingHolder, makeDefaultRecordingPropertiesOptions(project));
  }
  /**
   * Throws where there is no chart view. Code that may run while the chart is hidden has to call
   * chartViewAccess and handle undefined.
   */
  get chartView(): ChartViewImpl {
    const chartView = this.chartViewAccess();
    if (!chartView) throw new Error();
    return chartView;
  }
}

/** With a properties view, for a chart that is known to show a recording. */
export function makeChartPropertiesViewModel(openProject: unknown, propertiesView?: unknown): ChartPropertiesModel {
  const project = requireFullProject(openProject);
  // With a properties view the active subject set of the project counts, and its absence is an
  // error. Without one the chart's own set counts, and its absence means that there is no
  // recording.
  const getHolder = () => {
    const subjectSet = propertiesView ? project.activeSubjectSet : getChartViewAccess(project)?.activeSubjectSet;
    if (subjectSet) return recordingsOf(project).getRecordingHolder(subjectSet.recordingId);
    if (propertiesView) throw new Error();
    return undefined;
  };
  return new ChartPropertiesModel(project, getHolder, () => project.anyActiveChartView as ChartViewImpl | undefined);
}

export function validateValues(text: string): { isValid: boolean; reason: string } {
  // An empty text becomes 0 and fails the lower bound, 'abc' becomes NaN and 2.5 is no integer.
  // Spaces around a number do no harm: ' 3 ' gives 3.
  const count = Number(text);
  if (Number.isInteger(count) && count >= 1 && count <= kChannelLimitMax) {
    return {
      isValid: true,
      reason: localise('chart-properties.validateValues.valid-reason', 'Enter the number of channels'),
    };
  }
  return {
    isValid: false,
    reason: localise(
      'chart-properties.validateValues.invalid-reason',
      'Number of channels must be between 1 and ${0}.',
      kChannelLimitMax,
    ),
  };
}
