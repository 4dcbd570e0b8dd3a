/** The recording that the user works with. */

import { getProject } from 'libs/varn-project/project-access';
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

/** In milliseconds since 1970. */
let stoppedAt = 0;

/**
 * "Start" and "Stop" of the recording that is shown. Who has just asked for a new one starts that as soon as it is there, or nothing
 * when it cannot be made. Who presses "Stop" again in front of a window that hangs starts nothing, least of all a stimulus.
 */
export async function startOrStop(
  shown: Recording,
  toggle: (recording: Recording) => unknown,
  pressedAt = Date.now(),
): Promise<void> {
  if (shown.isSampling) stoppedAt = Date.now();
  else if (pressedAt < stoppedAt) return;
  const inTheMaking = shown.isSampling ? undefined : getProject()?.recordingInTheMaking;
  if (!inTheMaking) {
    toggle(shown);
    return;
  }
  const made = await inTheMaking;
  if (made.isOk) toggle(made.value as Recording);
}
