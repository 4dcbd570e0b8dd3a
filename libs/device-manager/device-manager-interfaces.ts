/** What a recording and its devices know of each other, and what the devices tell their listeners. */
import type { DeviceManagerSys, PhysicalDeviceInfo } from 'engine/protocol/types';
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RecordingOfSignals } from 'libs/chart-dataset/recording-of-signals';
import type { DeviceDescriptor } from 'libs/varn-devices/physical-device-info';
import type { DeviceProxyId } from 'libs/zorbel-sys/zorbel-types';
import type { DeviceManager } from './device-manager';
import type { DeviceProxy } from './device-proxy';

/** Names the action that removes all devices, for those who follow it. Stored: never change it. */
export const kClearAllDevicesActionId = '3595a46d-8256-4228-8576-2bfa13f4f08b';

/** The recording that samples with the devices. */
export interface RecordingOfDevices extends RecordingOfSignals {
  readonly deviceManager: DeviceManager;
  readonly dataset: Dataset;
  /** Connects a recording that was not used yet, and its devices. Actions wait for it. */
  resume(): unknown;
  /** Takes that back when an action needed it for a moment only. */
  suspend(): unknown;
}

/** "hardware scan completed" comes when the devices were listed again, the others when new settings are there. */
export type DeviceManagerEvent =
  | { type: 'hardware scan completed' }
  | { type: 'device manager settings arrived' | 'hardware might have changed'; settings: object }
  | { type: 'device proxy settings changed'; deviceId: DeviceProxyId }
  | { type: 'device setting changed' }
  | { type: 'reconnect to device failed' }
  | {
      type: 'physical hardware for proxy has changed';
      proxy: DeviceProxy;
      newPhysicalDevice: DeviceDescriptor;
      previousPhysicalDevice: DeviceDescriptor;
    };

export interface AddedDevice {
  addedDeviceInfo: ReturnType<DeviceManagerSys['addDevice']>;
  physInfo: PhysicalDeviceInfo;
}

/** Which settings a view is about: those of a device as a whole, or of one of its inputs. */
export type DeviceSettingsDescriptor =
  { type: 'device'; deviceId: DeviceProxyId } | { type: 'stream'; deviceId: DeviceProxyId; streamIndex: number };

/** What an output of a stimulator has to say. */
export enum IOutputAlert {
  kOverTempError = 0,
  kOverCurrentError = 1,
  kOverPowerError = 2,
  kOverTempWarning = 3,
  kOverCurrentWarning = 4,
}

export const isDeviceManager = (object: unknown): object is DeviceManager =>
  typeof (object as Partial<DeviceManager> | null | undefined)?.clearAllDevices === 'function';
