/** What the value types of this folder need of regions, devices and recordings, which stand above it. */
import type { ActionRecording } from 'libs/undohistory/owned-actions';
import type { DeviceProxyId, OutputsOfDevice } from 'libs/zorbel-sys/zorbel-types';
import type { Dataset } from './dataset';
import type { SignalSet } from './signal-set';
import type { Tag } from './tags';

export interface DatasetRegion {
  readonly signalSet: SignalSet;
  readonly tags: readonly Tag[];
}

export interface DatasetRegions {
  readonly allRegions: readonly DatasetRegion[];
}

export interface DatasetDeviceManager {
  readonly deviceProxies: readonly DatasetDeviceProxy[];
  proxyFromId(id: DeviceProxyId): DatasetDeviceProxy;
  findProxyFromId(id: DeviceProxyId): DatasetDeviceProxy | undefined;
}

export interface DatasetDeviceProxy extends OutputsOfDevice {
  readonly displayName: string;
}

export interface RecordingOfDataset extends ActionRecording {
  readonly name: string;
  readonly dataset: Dataset;
  /** Those who follow actions on the devices find them by it. */
  readonly deviceManager?: object;
}
