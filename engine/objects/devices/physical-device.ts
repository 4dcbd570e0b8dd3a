import { displayNameOf } from 'engine/devices/device-model';
import { deviceInfo, type UnitState } from 'engine/devices/unit-state';
import type { PhysicalDeviceInfo, PhysicalDeviceSys } from 'engine/protocol/types';

/** One unit of hardware. There is one such object for each, valid for the whole run, whoever asks and however often. */
export class PhysicalDevice implements PhysicalDeviceSys {
  /** What its inputs read at their last action, in volts, before gain and offset. A panel that opens begins with one. */
  readonly levels = new Map<number, number>();

  constructor(public unit: UnitState) {}

  get serial(): string {
    return this.unit.model.serial;
  }

  getPhysicalDeviceInfo(): PhysicalDeviceInfo {
    return deviceInfo(this.unit);
  }

  getDisplayName(): string {
    return displayNameOf(this.unit.model);
  }

  isSameDevice(other: PhysicalDeviceSys): boolean {
    return other.getPhysicalDeviceInfo()?.serial === this.serial;
  }

  queryInterface(): undefined {
    return undefined;
  }

  /** It stands for real hardware, which nobody gives back. */
  release(): void {}
}
