/*
 * Gathers the ids and the user-visible texts of the recording devices UI. The ids are plain
 * strings, while the titles, labels and sentences go through `localise` with a key and an English
 * text. Each of those calls runs once, when the module is loaded, so the constants hold whatever
 * the call returned at that moment.
 */
import { localise } from 'libs/localisation/localise';

/**
 * Reads like the title further down but does not go through `localise`: an id has to be the same
 * string in each language.
 */
export const kRecordingDevicesServiceId = 'Recording Devices';
export const kRecordingDevicesPanelId = 'Recording Devices';
export const kAddDevicePanelId = 'Add Device';
export const kBadDeviceNotificationId = 'recording-devices/BAD_DEVICE';

export const kRecordingDevicesTitle = localise('recording-devices.title', 'Recording Devices');
export const kAddDevicesTitle = localise('recording-devices.add.title', 'Add Devices');
export const kRefreshDevicesLabel = localise('recording-devices.refresh', 'Refresh');
export const kFindDevicesLabel = localise('recording-devices.find', 'Find devices');
export const kFindDevicesTitle = localise('recording-devices.find.title', 'Search for devices again');
/**
 * In lower case and without a full stop, like the next one, so it reads well only inside a longer
 * sentence.
 */
export const kSearchingReason = localise('recording-devices.searching', 'devices are searched for');
export const kSamplingReason = localise('recording-devices.sampling', 'the recording samples');
export const kAddDevicesLabel = localise('recording-devices.add', 'Add devices');
export const kNoDevicesText = localise(
  'recording-devices.none',
  'No devices have been configured for this recording. Use the Add Devices button to add some.',
);
export const kNoDevicesToAddText = localise(
  'recording-devices.none-to-add',
  'All devices that were found are part of this recording already.',
);
export const kRemoveDevicesText = localise(
  'recording-devices.remove',
  'The recording will have no devices to record with until you add some. Its data stays.',
);
export const kDeviceWarningText = localise(
  'recording-devices.warning',
  'A device of this recording cannot sample. Open the recording devices to see why.',
);
export const kDeviceInUseText = localise(
  'recording-devices.disabled-device',
  'This device samples for another recording at present.',
);
export const kSimulatedLabel = localise('recording-devices.simulated', 'Simulated');
