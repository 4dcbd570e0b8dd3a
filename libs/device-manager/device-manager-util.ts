import { kStimulatorViewId } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { getShownRecording } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import type { DeviceManager } from './device-manager';
import type { RecordingOfDevices } from './device-manager-interfaces';

/** The recording that the chart shows, while it samples. */
export function activeSamplingChartViewRecording(project = getProject()): Recording | undefined {
  const recording = getShownRecording(project);
  return recording?.isSampling ? recording : undefined;
}

export const activeChartViewIsSampling = (project?: FullProject): boolean =>
  activeSamplingChartViewRecording(project) !== undefined;

/** For actions that change devices or their settings, of the given recording or of the one that the chart shows. */
export const whyDevicesMustStay = (recording?: Pick<RecordingOfDevices, 'deviceManager'>): string | undefined =>
  activeChartViewIsSampling() || recording?.deviceManager.isSampling ? 'Action is disabled while sampling' : undefined;

/** For actions that change which devices there are. Their outputs come and go with them. */
export const whyDeviceSetMustStay = (recording: RecordingOfDevices | undefined, step: object): string | undefined =>
  whyDevicesMustStay(recording) ??
  (recording && getProject()?.getProjectModelById(kStimulatorViewId)?.whyUnitsMustStay(recording, step));

/** The devices of a recording that was not used yet are connected for the time of the step. */
export async function handleResumeSuspend(
  recording: RecordingOfDevices,
  step: (deviceManager: DeviceManager) => unknown,
): Promise<void> {
  const { deviceManager } = recording;
  const wasUnused = deviceManager.status === 'uninitialized';
  if (wasUnused) await recording.resume();
  try {
    await step(deviceManager);
  } finally {
    if (wasUnused) recording.suspend();
  }
}
