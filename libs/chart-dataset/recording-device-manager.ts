/** The devices of a recording as its dataset and signals use them. */
import type { CloneDevManFlags, SysEventType } from 'engine/protocol/enums';
import type { DeviceProxyId, ReportedPath } from 'engine/protocol/types';
import type { Maybe } from 'libs/utility/maybe';
import type { Dataset } from './dataset';
import type { DatasetDeviceManager, DatasetDeviceProxy } from './dataset-types';

export interface RecordingDeviceProxy extends DatasetDeviceProxy {
  readonly id: DeviceProxyId;
  readonly recordedSignalIndices: readonly number[];
}

export interface RecordingDeviceManager extends DatasetDeviceManager {
  readonly deviceProxies: readonly RecordingDeviceProxy[];
  readonly dataset: Maybe<Dataset>;
  /** The tree of all settings. */
  readonly settings: Maybe<object>;
  readonly isSamplingAvailable: boolean;
  readonly isMonitoring: boolean;
  readonly devices?: { readonly searchStatus: { readonly type: string } };
  /** The engine's side of it. */
  readonly sys: { setSetting(path: string, value: string): void };

  connectDataset(dataset: Dataset, dontWaitForSetupChannels?: boolean): Promise<unknown>;
  completeEffects(): Promise<unknown>;
  setSampling(isOn: boolean): Promise<unknown>;
  clone(flags: CloneDevManFlags): RecordingDeviceManager;
  dispose(): Promise<unknown>;

  /** Fills in the path of the stream's settings, without the leading point; none for a stream that no device has. */
  recordedSignalSettings(index: number, info: ReportedPath): Maybe<object>;
  setProxySettings(deviceId: DeviceProxyId, settings: string): void;
  onDeviceSettingChanged(): void;
}

/** Who hears of the engine's events before others do; the dataset itself is always the first. */
export enum SysEventOrder {
  DeviceManager = 0,
  Recording = 1,
  Others = 2,
}

export type SysEventObserver = (error: Error | null, type: SysEventType, data?: object) => void;
