import { isSetting, type SettingRecord, type StreamRecord } from 'engine/devices/settings-tree';
import type { DeviceStreamDescription, getDeviceInputStatus, performDeviceAction } from 'libs/zorbel/device-actions';

/** One input of a unit, as the hardware is asked for it. */
export type StreamDescription = DeviceStreamDescription;

export type PerformAction = typeof performDeviceAction;
export type GetStatus = typeof getDeviceInputStatus;

export interface HardwareAccess {
  performAction: PerformAction;
  getStatus: GetStatus;
}

/** Nothing when the input has no such setting. */
export function getSetting({ inputSettings }: StreamRecord, key: string): SettingRecord | undefined {
  const setting = inputSettings[key];
  return isSetting(setting) ? setting : undefined;
}

/** The hardware that is plugged in now has it. */
export function getSupportedSetting(stream: StreamRecord, key: string): SettingRecord | undefined {
  const setting = getSetting(stream, key);
  return setting?.hwSupport ? setting : undefined;
}
