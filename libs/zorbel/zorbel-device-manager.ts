/** The devices of a recording as the engine holds them. */
import { CloneDevManFlags } from 'engine/protocol/enums';
import type { DatasetSys, DeviceManagerSys, DeviceProxyId, ReportedPath } from 'engine/protocol/types';
import { settle } from './settle';

export class ZorbelDeviceManager {
  constructor(readonly sys: DeviceManagerSys) {}

  /** The same devices and settings, to be changed without changing these. */
  clone(flags = CloneDevManFlags.kDefault): ZorbelDeviceManager {
    return new ZorbelDeviceManager(this.sys.cloneSys(flags));
  }

  release(): void {
    this.sys.release();
  }

  setAllChannelsSamplesPerSec(samplesPerSec: number): void {
    this.sys.setAllChannelsSamplesPerSec(samplesPerSec);
  }

  async getSettings(): Promise<unknown> {
    return JSON.parse(await settle<string>(done => this.sys.getSettings(done)));
  }

  /** Replaces all devices: their proxies must be fetched again. */
  setSettings(settingsText: string): void {
    this.sys.setSettings(settingsText);
  }

  /** The path of one value ends in ".value". */
  setSetting(path: string, value: string): void {
    this.sys.setSetting(path, value);
  }

  getSetting(path: string): string | undefined {
    return this.sys.getSetting(path);
  }

  /** Answers a copy; `infoOut` gets the place of these settings in the whole. */
  recordedChannelSettings(channelIndex: number, infoOut: ReportedPath): object | undefined {
    return this.sys.recordedChannelSettings(channelIndex, infoOut);
  }

  proxySettings(deviceId: DeviceProxyId, infoOut: ReportedPath): object | undefined {
    return this.sys.proxySettings(deviceId, infoOut);
  }

  setProxySettings(deviceId: DeviceProxyId, settings: object | string): void {
    this.sys.setProxySettings(deviceId, settings);
  }

  /** False while a device of this recording samples elsewhere. To check that it can start takes the hardware's answer. */
  isSamplingAvailable(checkCanStartSampling?: boolean): boolean {
    try {
      return this.sys.isSamplingAvailable(checkCanStartSampling === true);
    } catch (error) {
      console.warn(error);
      return false;
    }
  }

  connectDataset(dataset: DatasetSys): Promise<void> {
    return new Promise((resolve, reject) =>
      this.sys.connectDataset(dataset, error => (error === null ? resolve() : reject(error))),
    );
  }

  /** Calls back only when the event that follows a change of the devices does not come in time. */
  deviceManagerEventTimeout(callback: () => void): void {
    this.sys.deviceManagerEventTimeout(callback);
  }
}
