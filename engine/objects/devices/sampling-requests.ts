/** Starting and stopping, as a recording and its device manager both ask for it. Every request is answered once. */
import { kCanSample, kStartSampling, kStopSampling } from 'engine/devices/messages';
import type { RecordMode } from 'engine/protocol/enums';
import type { Cb, ReconnectAnswer, SamplingAnswer } from 'engine/protocol/types';
import { FileCore } from '../storage/file-core';
import type { DeviceManagerCore } from './device-manager-core';
import { DeviceProxy } from './device-proxy';

/** `tellsAllFailures`: every failure also raises event 8, not only those of devices out of reach. */
export function setSampling(
  manager: DeviceManagerCore,
  start: boolean,
  { recordMode, tellsAllFailures }: { recordMode: RecordMode; tellsAllFailures: boolean },
  callback: (answer: SamplingAnswer) => void,
): void {
  const { connection } = manager.hardware;
  const { store } = manager;
  // Takes its place among the events of the run.
  const answered = (error: Error | null, answer?: SamplingAnswer) =>
    manager.afterEvents(() =>
      callback(answer ?? { type: 'SET_RECORDING_FAILED', reason: error?.message ?? 'The engine did not answer.' }),
    );
  if (store === undefined) {
    const reason = 'The devices are not connected to a recording yet.';
    connection.turns.add(() => callback({ type: 'SET_RECORDING_FAILED', reason }));
    return;
  }
  if (!start) {
    connection.request(kStopSampling, { store }, answered);
    return;
  }
  try {
    FileCore.comeBack(store);
  } catch (error) {
    connection.turns.add(() => answered(error as Error));
    return;
  }
  manager.keepDataset();
  manager.mode = recordMode;
  const { group, isPreview } = manager;
  connection.request(
    kStartSampling,
    { store, group, isPreview, recordMode, tellsAllFailures, plan: manager.plan() },
    (error, answer) => {
      // No run has begun, whose end would do it.
      if (error) manager.leaveDataset();
      answered(error, answer);
    },
  );
}

/**
 * Whether no other recording samples with these devices. `checkCanStart` also tries the hardware, which takes a moment and
 * may disturb it.
 */
export function canSample(manager: DeviceManagerCore, checkCanStart: boolean): boolean {
  const { group, isPreview, hardware } = manager;
  const holders = manager.devices.all.filter(({ record }) => record.enabled);
  const isFree = holders.every(holder => {
    const sampledBy = manager.unitOf(holder)?.unit.sampledBy;
    // A preview waits for its recording; a recording takes the device from its preview.
    return !sampledBy || sampledBy.store === manager.store || (sampledBy.group === group && !isPreview);
  });
  if (!isFree || !checkCanStart) return isFree;
  // A run begins without those that are away.
  const serials = holders.flatMap(holder => manager.unitOf(holder)?.serial ?? []);
  return serials.length > 0 && hardware.connection.ask(kCanSample, { group, serials });
}

export function reconnect(manager: DeviceManagerCore, rescan: boolean, callback: Cb<ReconnectAnswer>): void {
  const serials = manager.devices.all.map(({ record }) => record.hardware.serial);
  manager.hardware.reconnect(serials, rescan, error => {
    if (error) callback(error);
    else callback(null, condition(manager));
  });
}

/** Ends previews that still have the hardware. */
export function takeHardwareBack(manager: DeviceManagerCore): void {
  const stores = manager.devices.all.flatMap(holder => {
    const sampledBy = manager.unitOf(holder)?.unit.sampledBy;
    return sampledBy?.isPreview && sampledBy.group === manager.group ? [sampledBy.store] : [];
  });
  for (const store of new Set(stores)) manager.hardware.connection.request(kStopSampling, { store }, () => {});
}

function condition(manager: DeviceManagerCore): ReconnectAnswer {
  let missing: ReconnectAnswer | undefined;
  for (const holder of manager.devices.all) {
    const device = new DeviceProxy(manager, holder).getPhysicalDeviceInfo();
    if (device.needsRestart) return { type: 'HUNG_DEVICE_NEEDS_RESTART', device };
    if (device.connectionError || device.deviceError !== '' || device.inUseByCompatibleApplication) {
      missing ??= { type: 'RECORDING_UNAVAILABLE', device };
    }
  }
  return missing ?? { type: 'RECORDING_AVAILABLE' };
}
