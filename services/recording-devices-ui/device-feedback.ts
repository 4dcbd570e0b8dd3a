/*
 * Turns the error fields of a device into at most one message with a level and advice. The checks
 * run in a fixed order and the first that applies wins, so moving one changes which text the user
 * sees.
 */
import type { PhysicalDeviceInfo } from 'engine/protocol/types';
import type { HardwareMessageInfo } from 'libs/varn-devices-ui/components/hardware-message';
import { kFindDevicesLabel, kRefreshDevicesLabel } from './texts';

interface FeedbackOptions {
  hasCompatibleDevices: boolean;
  isAddingDevice?: boolean;
  /** Of the button that looks for the device again. */
  scanLabel?: string;
}

/** Why the device cannot be used, and what to try. Nothing when it is well. */
export function getDeviceFeedbackMessage(
  info: PhysicalDeviceInfo,
  { hasCompatibleDevices, isAddingDevice = false, scanLabel }: FeedbackOptions,
): HardwareMessageInfo | undefined {
  const { deviceError, connectionError, needsRestart } = info;
  // `||` makes an empty label fall back as well, so the advice still names a button.
  const label = scanLabel || (isAddingDevice ? kFindDevicesLabel : kRefreshDevicesLabel);
  if (info.kvrError) return { level: 'error', message: deviceError };
  if (info.inUseByCompatibleApplication) {
    return {
      level: 'warn',
      message: `This device is in use by another application. Stop sampling in the other application and click ${label} (or just "Start")`,
    };
  }
  // The device has explained itself and needs no restart, so its own text comes first. With a
  // connection error but an empty `deviceError`, control goes on to the advice to switch it off
  // and on.
  if (deviceError && connectionError && !needsRestart) {
    return { level: 'error', message: `Device message: ${deviceError}. Try clicking ${label}` };
  }
  if (connectionError || needsRestart) {
    const start = 'The device is not responding. Switch the device off then on, ';
    const whatToDo = hasCompatibleDevices
      ? `${start}\ncheck connections and click ${label} (or switch to a different source device using the dropdown menu)`
      : `${start}check connections and click ${label}`;
    return { level: 'error', message: deviceError ? `${whatToDo}. Device message: ${deviceError}` : whatToDo };
  }
  // What is left is an error text without connection trouble, shown without advice.
  return deviceError ? { level: 'error', message: deviceError } : undefined;
}
