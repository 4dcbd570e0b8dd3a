/** The records that events 8 and 9 carry. */

import type { SamplingPlan } from 'engine/devices/sampling-plan';
import { AlertTypes, DeviceEvent, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import type { DeviceMessage, SysDeviceEvent } from 'engine/protocol/event-data';
import type { Unit } from '../devices/unit';

/** A unit of which something is told, there or not. */
export type NamedUnit = Pick<Unit, 'serial' | 'name'>;

/** What the recording calls the unit. */
export function nameIn({ devices }: SamplingPlan, unit: NamedUnit): string {
  return devices.find(({ serial }) => serial === unit.serial)?.deviceName ?? unit.name;
}

export function deviceEvent(plan: SamplingPlan, unit: NamedUnit | undefined): SysDeviceEvent {
  const device = plan.devices.find(one => one.serial === unit?.serial);
  return {
    type: 'device event',
    flags: 0,
    severity: TMessageSeverity.kMessageNil,
    deviceEvent: DeviceEvent.kNoDeviceEvent,
    alertFlags: 0,
    message: '',
    deviceName: device?.deviceName ?? unit?.name ?? '',
    streamInDevice: { deviceProxyId: device?.deviceProxyId },
  };
}

/** Event 8: the run cannot begin or go on; as a warning, it goes on without the unit. */
export function managerError(
  plan: SamplingPlan,
  unit: NamedUnit | undefined,
  message: string,
  severity = TMessageSeverity.kMessageError,
): SysDeviceEvent {
  return {
    ...deviceEvent(plan, unit),
    type: 'device manager event',
    flags: TMessageFlags.kMessageDeviceError,
    severity,
    message,
    onceOnly: message,
  };
}

/** What event 9 tells of an alert. */
export function alertOf(unit: Unit, alertFlags: number): DeviceMessage {
  return { alertFlags, onceOnly: `${unit.serial} ${alertFlags}`, ...alertMessage(alertFlags) };
}

/** Single samples of a device are missing. */
export function gapWarning(deviceName: string, reason: string): DeviceMessage {
  const sentence = reason.replace(/[^.!?]$/, '$&.');
  const message = `${deviceName}: ${sentence} The samples that are missing are recorded as gaps.`;
  const { kMessageWarn: severity } = TMessageSeverity;
  return { flags: TMessageFlags.kMessageDeviceError, severity, message, onceOnly: message };
}

export function outputAlert(unit: Unit, alertFlags: number, outputIndex: number): DeviceMessage {
  return {
    ...alertOf(unit, alertFlags),
    flags: TMessageFlags.kMessageOutputWarning,
    // The device tells of its output by itself: no message about sampling.
    deviceEvent: DeviceEvent.kDeviceEvent,
    streamInDevice: { outputIndex },
  };
}

function alertMessage(alertFlags: number): DeviceMessage {
  const error = { flags: TMessageFlags.kMessageDeviceError, severity: TMessageSeverity.kMessageError };
  const warning = { flags: TMessageFlags.kMessageDeviceError, severity: TMessageSeverity.kMessageWarn };
  if (alertFlags === AlertTypes.kUSBSampleBufferOverflow) {
    return {
      ...error,
      message: 'Samples were lost because the computer was too busy. Close other programs and try again.',
    };
  }
  if (alertFlags === AlertTypes.kMainsLost) {
    return { ...warning, message: 'The device has lost mains power and runs on its battery.' };
  }
  if (alertFlags === AlertTypes.kMainsGained) {
    // Good news of the device's own: nobody has to act on it.
    return {
      flags: 0,
      deviceEvent: DeviceEvent.kDeviceEvent,
      severity: TMessageSeverity.kMessageInfo,
      message: 'The device has mains power again.',
    };
  }
  return { ...warning, message: 'The device reports a problem with an output.' };
}
