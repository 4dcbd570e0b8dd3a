/** What the settings panel of any input has: its name, rate and range, and its signal as it is now. */
import type { StreamRecord } from 'engine/devices/settings-tree';
import { InputHWType } from 'engine/protocol/enums';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { isDeviceManager } from 'libs/device-manager/device-manager-interfaces';
import { localise } from 'libs/localisation/localise';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import { SignalDataPreviewModel } from './components/signal-data-preview-model';
import type { DeviceUIArea } from './device-ui-elements';

export const kMultiRateErrorMessage = localise(
  'default-device-ui.multi.rate.error.message',
  'Setting a different rate for just this signal requires selecting sampling rate individually in Recorded Signal Settings',
);
export const kRangeDisabledReadbackMessage = localise(
  'default-device-ui.range.readback.disabled.message',
  'Stimulator readback signal ranges are controlled by your stimulator settings and will match the range of the stimulator outputs',
);

const kControlsSize = 400;
/** The preview stands beside the controls. */
const kPreviewWidth = 250;

export interface StreamTitle {
  signalType: string;
  inputInfo: string;
}

/**
 * Both fallbacks use `||`, so an empty name is replaced as well as a missing one. An unnamed
 * device with the stream "In 1" gives "Device, In 1".
 */
export function streamDisplayName(
  { inputSettings, streamName }: StreamRecord,
  deviceId: DeviceProxyId,
  deviceManager: Pick<DeviceManager, 'deviceDisplayName'>,
): StreamTitle {
  return {
    signalType: inputSettings.inputHWName || 'Input Amplifier',
    inputInfo: `${deviceManager.deviceDisplayName(deviceId) || 'Device'}, ${streamName}`,
  };
}

/**
 * Builds a new area at each call, including a new preview model when there is a dataset.
 */
export function describeDefaultStreamSettingsUI(
  { samplesPerSec, inputSettings }: StreamRecord,
  deviceManager: DeviceManager,
  { signalType, inputInfo }: StreamTitle,
  _deviceId: DeviceProxyId,
): DeviceUIArea {
  const isReadback = inputSettings.inputHWType === InputHWType.kReadback;
  // Each lock is spread into its element below, so a locked setting is still shown, with its
  // present value and the reason in `info`. An empty object leaves the element enabled.
  const rateLock = deviceManager.multiRate ? {} : { disabled: true, info: kMultiRateErrorMessage };
  const rangeLock = isReadback ? { disabled: true, info: kRangeDisabledReadbackMessage } : {};
  const area: DeviceUIArea = {
    elements: [
      { type: 'header', title: signalType, subtitle: inputInfo },
      { type: 'setting', controlType: 'rate-list', setting: samplesPerSec, ...rateLock },
      { type: 'setting', controlType: 'list', setting: inputSettings.range, ...rangeLock },
    ],
    layout: 'default',
    desiredWidthPixels: kControlsSize,
    desiredHeightPixels: kControlsSize,
  };
  // A preview needs a full device manager with a dataset. Failing either, the area goes back as it
  // is, with the controls alone and 400 pixels wide.
  const dataset = isDeviceManager(deviceManager) ? deviceManager.dataset.unwrapOrUndefined() : undefined;
  if (!dataset) return area;
  // The model is only constructed here; it has no signal until `showSignal` is called on it.
  area.elements.push({ type: 'signal-preview', preview: new SignalDataPreviewModel(dataset, deviceManager) });
  // The copy shares its `elements` array with `area`, so the preview just added is in it. The
  // width grows to 400 + 250 = 650 pixels.
  return { ...area, desiredWidthPixels: kControlsSize + kPreviewWidth };
}
