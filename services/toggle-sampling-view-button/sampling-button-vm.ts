import { kScheduledRecordingsModelId, type ScheduledRecordings } from 'libs/varn-project/known-models';
import { getProject } from 'libs/varn-project/project-access';
import { findUserOfUnits, whatStartDoes } from 'libs/varn-recordings/active-recording';
import type { Recording } from 'libs/varn-recordings/recording';
import { SamplingState } from 'libs/varn-recordings/sampling-state';
import { getStimulatorViewAccess } from 'services/stimulator-view/util/stimulator-model-access';

/** What the sampling button reads of a recording. It holds nothing else, so a new one may be made whenever one is needed. */
export class SamplingButtonVM {
  constructor(readonly recording: Recording) {}

  get canSample(): boolean {
    return this.recording.canSample;
  }
  get samplingState(): SamplingState {
    const meaning = whatStartDoes(this.recording);
    if (meaning === 'takes back the start') return SamplingState.kPreparing;
    return meaning === 'starts the next one' ? SamplingState.kIdle : this.recording.sessionRecording.samplingState;
  }
  get schedulerModel(): ScheduledRecordings | undefined {
    return getProject()?.getProjectModelById(kScheduledRecordingsModelId);
  }
  /** The schedule is on, and for this recording. */
  get scheduleEnabled(): boolean {
    const sampler = this.schedulerModel?.sampler;
    return sampler?.state.enabled === true && sampler.sourceRecording?.id === this.recording.id;
  }
  get anyDeviceInUseByAnotherRecording(): boolean {
    return findUserOfUnits(this.recording) !== undefined;
  }
  get isMonitoring(): boolean {
    return this.recording.deviceManager.isMonitoring;
  }
  /** What the user has to know of before a press on "Start", in words. */
  get whatStartStimulates(): string | undefined {
    const project = getProject();
    return project && getStimulatorViewAccess(project)?.whatStartStimulates;
  }
  get searchStatus(): 'started' | 'succeeded' | 'failed' | undefined {
    return this.recording.devicesRef?.searchStatus.type;
  }
  recordingHasAttachedDevices(): boolean {
    return this.recording.deviceManager.deviceProxies.length > 0;
  }

  dispose(): void {}
}

export const isMonitoring = (recording: Recording): boolean => new SamplingButtonVM(recording).isMonitoring;
