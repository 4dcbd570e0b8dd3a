import { SamplingState } from 'libs/varn-recordings/sampling-state';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import * as texts from './recording-button-info';
import type { SamplingButtonVM } from './sampling-button-vm';

const ready = {
  samplingState: SamplingState.kIdle,
  isMonitoring: false,
  scheduleEnabled: false,
  anyDeviceInUseByAnotherRecording: false,
  searchStatus: 'succeeded' as 'started' | 'succeeded' | 'failed',
  hasDevices: true,
  isRecording: false,
  whatStartStimulates: undefined as string | undefined,
};

const running = { samplingState: SamplingState.kRunning, isRecording: true };
const { kStartRecording: startRecording, kStopRecording: stopRecording } = texts;

test.each<[string, Partial<typeof ready>, string, string, string | undefined]>([
  ['idle', {}, 'Start', startRecording, undefined],
  ['stimulates', { whatStartStimulates: 'Start will …' }, 'Start', `${startRecording}\nStart will …`, undefined],
  ['searching', { searchStatus: 'started', hasDevices: false }, 'Start', startRecording, 'the search for recording'],
  ['no unit', { hasDevices: false }, 'Start', startRecording, texts.kDisabledReasonNoAttachedDevices],
  ['in use', { anyDeviceInUseByAnotherRecording: true }, 'Start', startRecording, 'another recording'],
  [
    'starting',
    { samplingState: SamplingState.kStartSamplingRequested },
    'Start',
    startRecording,
    'sampling is starting',
  ],
  ['running, in use', { ...running, anyDeviceInUseByAnotherRecording: true }, 'Stop', stopRecording, undefined],
  ['running by schedule', { ...running, scheduleEnabled: true }, stopRecording, stopRecording, undefined],
  ['monitoring', { ...running, isRecording: false, isMonitoring: true }, startRecording, startRecording, undefined],
  ['stopping', { samplingState: SamplingState.kStopSamplingRequested }, 'Stop', stopRecording, 'sampling is stopping'],
])('%s', (_, state, text, title, reason) => {
  const { hasDevices, isRecording, ...members } = { ...ready, ...state };
  const vm = partialImpl<SamplingButtonVM>({
    ...members,
    recording: { isRecording },
    recordingHasAttachedDevices: () => hasDevices,
  });
  const info = texts.getRecordingButtonInfo(vm);
  expect([info.text, info.titleText, info.disabled]).toEqual([text, title, reason !== undefined]);
  expect(info.disabledReason ?? '').toContain(reason ?? '');
});
