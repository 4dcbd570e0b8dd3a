/** The recording that the user works with. */
import type { FullProject } from 'libs/varn-project/project-interfaces';
import type { Recording } from './recording';

/** The one that the chart shows, or would show when it is open. */
export const getActiveRecording = (
  project: Pick<FullProject, 'getActiveRecording'> | undefined,
): Recording | undefined => project?.getActiveRecording() as Recording | undefined;

/** The same, while the chart is open. */
export const getShownRecording = (
  project: Pick<FullProject, 'anyActiveChartView'> | undefined,
): Recording | undefined => project?.anyActiveChartView?.recording as Recording | undefined;
