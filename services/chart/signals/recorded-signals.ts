/** The signals that the devices of a recording record, and their inputs. */
import { TNumberOfChannelsFlags } from 'engine/protocol/enums';
import type { Signal } from 'libs/chart-dataset/signal';
import { SignalId } from 'libs/chart-dataset/signal-id';
import type { DeviceManager } from 'libs/device-manager/device-manager';
import { isQuellan } from 'libs/device-manager/identify-device';
import type { DeviceStreamSettings } from 'libs/varn-devices-ui/device-stream-settings';
import { proxyIdsAreEqual } from 'libs/zorbel-sys/zorbel-types';

const kAllBlocks = -1;

const getDataset = (deviceManager: DeviceManager | undefined) => deviceManager?.dataset.unwrapOrUndefined();

/** Of all channels, also those that no device records. */
export function getNumberOfSignals(deviceManager: DeviceManager | undefined): number {
  const dataset = getDataset(deviceManager);
  // The engine cannot be observed; this list follows it.
  if (!dataset?.signals.all) return 0;
  return dataset.datasetSysSafe?.numberOfChannelsSys(kAllBlocks, TNumberOfChannelsFlags.kNChanAll) ?? 0;
}

/** By channel; empty for one that no device records. */
export function getSignals(deviceManager: DeviceManager, numberOfSignals: number): (Signal | undefined)[] {
  const dataset = getDataset(deviceManager);
  return Array.from({ length: numberOfSignals }, (_, index) => {
    const recorded = dataset?.datasetSysSafe?.getRecordedChannelId(index);
    const id = recorded && SignalId.fromSignalIdSys(recorded, true);
    return id?.zorbelId === undefined ? undefined : dataset?.signals.get(id);
  });
}

export const getRecordedSignals = (deviceManager: DeviceManager): readonly Signal[] =>
  getDataset(deviceManager)?.signals.recorded ?? [];

/** One whose input the user sets up here. */
export const validUserSignal = (signal: Signal | undefined): signal is Signal =>
  signal !== undefined && !signal.isCalculated && signal.streamSettings?.isValid === true;

export const getDeviceStreamSettings = (signal: Signal): DeviceStreamSettings | undefined =>
  signal.streamSettings?.access().unwrapOrUndefined() as DeviceStreamSettings | undefined;

export const getAllDevicesSettings = (signals: readonly Signal[]): DeviceStreamSettings[] =>
  signals.flatMap(signal => getDeviceStreamSettings(signal) ?? []);

/** Only the inputs of these can be switched on and off. */
export function isDeviceQuellan({ deviceProxies }: DeviceManager, { streamSettings }: Signal): boolean {
  const id = streamSettings?.deviceId;
  const proxy = id && deviceProxies.find(other => proxyIdsAreEqual(other.id, id));
  const info = proxy?.lastUsedPhysicalDeviceInfo;
  return info !== undefined && isQuellan(info.modelName, info.serial);
}

/** Can be undone. */
export function toggleSignal(deviceManager: DeviceManager, signalId: SignalId, streamEnabled: boolean): void {
  const signal = getDataset(deviceManager)?.signals.get(signalId);
  signal?.streamSettings?.uaUpdateSetting(undefined, '.enabled', !streamEnabled);
}
