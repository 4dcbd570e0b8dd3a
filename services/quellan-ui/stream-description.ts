import { isSetting, type SettingRecord, type StreamRecord } from 'engine/devices/settings-tree';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import type { DeviceStreamDescription, getDeviceInputStatus, performDeviceAction } from 'libs/zorbel/device-actions';

/** One input of a unit, as the hardware is asked for it, with the settings of the unit. */
export type StreamDescription = DeviceStreamDescription & {
  deviceManager: Pick<DeviceManager, 'proxySettings' | 'setProxySettings'>;
};

export type PerformAction = (
  input: StreamDescription,
  ...action: Tail<Parameters<typeof performDeviceAction>>
) => ReturnType<typeof performDeviceAction>;
type Tail<List extends unknown[]> = List extends [unknown, ...infer Rest] ? Rest : never;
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
