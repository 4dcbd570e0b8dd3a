import { getActiveTheme } from 'app/theme/active-theme';
import { kCommonTxtGeneralStart, kCommonTxtGeneralStop } from 'libs/localisation/common-text-constants';
import { localise } from 'libs/localisation/localise';
import { SamplingState } from 'libs/varn-recordings/sampling-state';
import type { SamplingButtonVM } from './sampling-button-vm';

export const kStartRecording = localise('sampling-button.start-recording', 'Start recording');
export const kStopRecording = localise('sampling-button.stop-recording', 'Stop recording');
export const kDisabledReasonIsSamplingElsewhere = localise(
  'sampling-button.disabled.in-use',
  'another recording is using the recording unit; it has a lamp under Recordings',
);
export const kDisabledReasonNoAttachedDevices = localise(
  'sampling-button.disabled.no-devices',
  'this recording has no recording unit',
);
export const kDisabledReasonsDevicesSearch: Readonly<Record<string, string>> = {
  started: localise('sampling-button.disabled.searching', 'the search for recording units has not ended yet'),
  failed: localise('sampling-button.disabled.search-failed', 'the search for recording units has failed'),
};
export const kStartSamplingRequestInProgress = localise('sampling-button.disabled.starting', 'sampling is starting');
export const kStopSamplingRequestInProgress = localise('sampling-button.disabled.stopping', 'sampling is stopping');

export interface RecordingButtonInfo {
  icon: string;
  iconColor: string;
  /** Shows that a press stimulates. */
  secondIcon?: string | undefined;
  titleText: string;
  text: string;
  disabled: boolean;
  disabledReason?: string;
}

const kRecordIcon = 'vki-media-record';
const kFlashingRecordIcon = `${kRecordIcon} vki-flash-1hz`;

/** What the button says and whether it can be pressed. A run can always be stopped, whatever has become of its devices. */
export function getRecordingButtonInfo(vm: SamplingButtonVM): RecordingButtonInfo {
  const { isMonitoring, whatStartStimulates } = vm;
  const theme = getActiveTheme();
  const start = {
    titleText: whatStartStimulates ? `${kStartRecording}\n${whatStartStimulates}` : kStartRecording,
    text: isMonitoring ? kStartRecording : kCommonTxtGeneralStart,
    secondIcon: whatStartStimulates && 'vki-annotation-stimulator',
  };
  const stop = {
    titleText: kStopRecording,
    text: vm.scheduleEnabled && vm.recording.isRecording ? kStopRecording : kCommonTxtGeneralStop,
  };
  const waiting = { icon: kFlashingRecordIcon, iconColor: theme.textColor(0), disabled: true };
  switch (vm.samplingState) {
    case SamplingState.kIdle: {
      const disabledReason = getReasonToStayIdle(vm);
      return {
        icon: kRecordIcon,
        iconColor: theme.otherColor('success'),
        ...start,
        disabled: disabledReason !== undefined,
        disabledReason,
      };
    }
    case SamplingState.kStartSamplingRequested:
      return { ...waiting, ...start, disabledReason: kStartSamplingRequestInProgress };
    case SamplingState.kPreparing:
    case SamplingState.kRunning: {
      const texts = isMonitoring ? start : stop;
      return { icon: kFlashingRecordIcon, iconColor: theme.otherColor('success'), ...texts, disabled: false };
    }
    case SamplingState.kStopSamplingRequested:
    case SamplingState.kPaused:
      return { ...waiting, ...stop, disabledReason: kStopSamplingRequestInProgress };
  }
}

/** The one that has to be dealt with first. */
function getReasonToStayIdle(vm: SamplingButtonVM): string | undefined {
  const { searchStatus } = vm;
  if (searchStatus && searchStatus !== 'succeeded') return kDisabledReasonsDevicesSearch[searchStatus];
  if (!vm.recordingHasAttachedDevices()) return kDisabledReasonNoAttachedDevices;
  return vm.anyDeviceInUseByAnotherRecording ? kDisabledReasonIsSamplingElsewhere : undefined;
}
