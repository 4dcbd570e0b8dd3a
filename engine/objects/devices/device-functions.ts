/** The engine's functions about hardware as such, without a recording. */
import { kCheckDeviceFile } from 'engine/devices/messages';
import { TDeviceTestingFlags } from 'engine/protocol/enums';
import type { Cb, HubEntry, PhysicalDeviceSys } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import { Hardware } from './hardware';

export function searchForDevices(cb: Cb<{ quellanRDeviceTree: HubEntry[] | null }>, classNames: string[] = []): void {
  Hardware.of(getConnection()).search(classNames, cb);
}

export function getAvailableDevices(includeInUse: boolean): PhysicalDeviceSys[] {
  return Hardware.of(getConnection()).available(includeInUse);
}

export function checkDeviceJSFileIntegrity(path: string, cb: Cb<{ resultOfCheck: 0 | 1 | 2 | 3 }>): void {
  getConnection().request(kCheckDeviceFile, { path }, cb);
}

export function addOpenDeviceJSFile(path: string): void {
  Hardware.of(getConnection()).addDeviceFile(path);
}

export function setZorbelDeviceTestingFlags(toSet: number, toReset: number): void {
  Hardware.of(getConnection()).setTestingFlags(toSet, toReset);
}

export function enableMultipleMockSerialPorts(): void {
  setZorbelDeviceTestingFlags(TDeviceTestingFlags.kDeviceTestingMockAllSerialPorts, 0);
}

export function disableMultipleMockSerialPorts(): void {
  setZorbelDeviceTestingFlags(0, TDeviceTestingFlags.kDeviceTestingMockAllSerialPorts);
}
