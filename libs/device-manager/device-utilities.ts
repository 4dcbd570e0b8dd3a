/** The state of a device and its hardware in a few words, for lists to choose from. */
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import { localise } from 'libs/localisation/localise';
import { PhysicalDeviceInfoModel } from 'libs/varn-devices/physical-device-info';
import type { DeviceProxy } from './device-proxy';

export type DeviceState = 'DeviceNotConnected' | 'DeviceError' | 'DeviceDisabled' | 'DeviceAvailable';

/**
 * Being a Record over DeviceState, this fails to compile when a state is added without its text.
 */
const kStatusTexts: Record<DeviceState, string> = {
  DeviceNotConnected: localise(
    'stimulator-device-utils.status.device-disconnected',
    'Selected device is not available.',
  ),
  DeviceError: localise('stimulator-device-utils.status.device-error', 'Device error detected.'),
  DeviceDisabled: localise('stimulator-device-utils.status.device-disabled', 'This device has been disabled.'),
  DeviceAvailable: localise('stimulator-device-utils.status.device-available', 'Device present and available.'),
};

/**
 * The first check that fails decides, so missing hardware hides an error, and an error hides that
 * the device is disabled: a disabled device without hardware gives 'DeviceNotConnected'.
 */
export function getDeviceState({ physicalDevice, lastUsedPhysicalDeviceInfo, enabled }: DeviceProxy): DeviceState {
  if (!physicalDevice) return 'DeviceNotConnected';
  // A unit that is sampling counts as usable whatever readyForSampling() would answer; the model
  // is built only for one that is not.
  const isUsable =
    lastUsedPhysicalDeviceInfo.isSampling || new PhysicalDeviceInfoModel(lastUsedPhysicalDeviceInfo).readyForSampling();
  if (!isUsable) return 'DeviceError';
  return enabled ? 'DeviceAvailable' : 'DeviceDisabled';
}

type HardwareNames = Pick<PhysicalDeviceInfo, 'modelName' | 'displayName' | 'serial'>;
type HasHardware = { lastUsedPhysicalDeviceInfo: HardwareNames } | { lastUsedPhysicalOutputDescriptor: HardwareNames };

export interface DeviceDescription {
  deviceName: string;
  /** In parentheses. */
  deviceDetails: string;
}

/** Of a device, or of the device behind an output. */
export function getDeviceDescription(proxy: HasHardware): DeviceDescription {
  // The property that is present tells the two shapes apart; with both, the device's own hardware
  // wins.
  const { modelName, displayName, serial } =
    'lastUsedPhysicalDeviceInfo' in proxy ? proxy.lastUsedPhysicalDeviceInfo : proxy.lastUsedPhysicalOutputDescriptor;
  const serialText = localise('stimulator-device.deviceDescription.serial', 'serial: ${0}', serial);
  // The display name is left out when it would repeat the model name. With serial 12, model A
  // shown as A gives "(serial: 12)", shown as B "(B, serial: 12)", in the default wording.
  const details = modelName === displayName ? serialText : `${displayName}, ${serialText}`;
  return { deviceName: modelName, deviceDetails: `(${details})` };
}

/**
 * Carries the state beside its localised text, so callers can branch without comparing
 * translations.
 */
export function getDeviceOverview(proxy: DeviceProxy) {
  const state = getDeviceState(proxy);
  return { deviceStatus: { state, description: kStatusTexts[state] }, ...getDeviceDescription(proxy) };
}
