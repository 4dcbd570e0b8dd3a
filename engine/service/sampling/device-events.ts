/** The records that events 8 and 9 carry. */
import type { SamplingPlan } from 'engine/devices/sampling-plan';
import { DeviceEvent, TMessageFlags, TMessageSeverity } from 'engine/protocol/enums';
import type { Unit } from '../devices/unit';

export function deviceEvent(plan: SamplingPlan, unit: Unit | undefined) {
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

/** Event 8: the run cannot begin or go on. */
export function managerError(plan: SamplingPlan, unit: Unit | undefined, message: string) {
  return {
    ...deviceEvent(plan, unit),
    type: 'device manager event',
    flags: TMessageFlags.kMessageDeviceError,
    severity: TMessageSeverity.kMessageError,
    message,
    onceOnly: message,
  };
}
