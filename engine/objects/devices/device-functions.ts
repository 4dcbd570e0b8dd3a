/** The engine's functions about hardware as such, without a recording. */
import {
  type FoundRun,
  type FoundRuns,
  kCheckDeviceFile,
  kFindRuns,
  kSetScheduledBlock,
  kStopUnshownStimuli,
} from 'engine/devices/messages';
import { TDeviceTestingFlags } from 'engine/protocol/enums';
import type { Cb, HubEntry, PhysicalDeviceSys } from 'engine/protocol/types';
import { getConnection } from '../current-connection';
import { Hardware, type OnPluginLoaded } from './hardware';

export type { FoundRun } from 'engine/devices/messages';

export function searchForDevices(cb: Cb<{ quellanRDeviceTree: HubEntry[] | null }>, classNames: string[] = []): void {
  Hardware.of(getConnection()).search(classNames, cb);
}

export function getAvailableDevices(includeInUse: boolean): PhysicalDeviceSys[] {
  return Hardware.of(getConnection()).available(includeInUse);
}

/** What is being recorded, also without a page or in a project that is not open. */
export function findRuns(cb: Cb<FoundRuns>): void {
  getConnection().request(kFindRuns, {}, cb);
}

/** Tells them now and at each change. Returns what ends that. */
export function watchRuns(tell: (runs: readonly FoundRun[]) => void): () => void {
  const look = () => findRuns((_error, found) => tell(found?.runs ?? []));
  look();
  return Hardware.of(getConnection()).watchRuns(look);
}

/** Of all but these recordings. Answers the files of those that had some. */
export function stopUnshownStimuli(shownIds: readonly string[], cb: Cb<{ files: string[] }>): void {
  const connection = getConnection();
  const shown = shownIds.flatMap(id => Hardware.of(connection).datasetWithId(id)?.store ?? []);
  connection.request(kStopUnshownStimuli, { shown }, cb);
}

export interface ScheduledRun {
  recordingId: string;
  endUtc: number;
}

/** For the case that the page dies. Nothing while no schedule records. */
export function tellOfScheduledRun(run: ScheduledRun | undefined): void {
  const connection = getConnection();
  const store = run && Hardware.of(connection).datasetWithId(run.recordingId)?.store;
  connection.post(kSetScheduledBlock, store === undefined ? null : { store, endUtc: run?.endUtc ?? 0 });
}

export function checkDeviceJSFileIntegrity(path: string, cb: Cb<{ resultOfCheck: 0 | 1 | 2 | 3 }>): void {
  getConnection().request(kCheckDeviceFile, { path }, cb);
}

export function addOpenDeviceJSFile(path: string, onLoaded: OnPluginLoaded = () => {}): void {
  Hardware.of(getConnection()).addDeviceFile(path, onLoaded);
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
