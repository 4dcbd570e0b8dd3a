/** The engine as the models import it: its objects, module functions and numbers. */

import { DriveType } from 'engine/protocol/enums';
import { kNameLog, kPing, kStartWorker } from 'engine/protocol/service-messages';
import type { Cb, RootStorageSys } from 'engine/protocol/types';
import { getHost } from 'shell/host/current-host';
import { getConnection } from './current-connection';
import { reportLeaks } from './handle';
import { createRootStorage, openRootStorage } from './storage/root-storage';

export { CalcVariableSysImpl } from 'engine/functions/calls/calculation-variable';
export { CalculationsSysImpl } from 'engine/functions/calls/calculations';
export * from 'engine/protocol/enums';
export { ZorbelError } from 'engine/protocol/error';
export type * from 'engine/protocol/types';
export { addWorkerCalculationJSFileAsync, updateWorkerCalculationLibraryAsync } from './calculations/worker-library';
export { BlockChannelSysImpl } from './dataset/block-channel';
export { DatasetSysImpl } from './dataset/memory-dataset';
export * from './devices/device-functions';
export { simulation } from './devices/simulation';
export { exportRecordingSys, exportRegionsSys, getClassObjectsInCategory } from './exports/export-functions';
export { packFiles } from './exports/pack-files';
export { ProjectSysImpl as ProjectSys } from './project/project';
export { closeTogether, type FileLeft, onFileLeft } from './storage/file-core';
export { commitStorages } from './storage/root-storage';
export { UnitSysImpl } from './units/unit';

let leaksAreReported = false;

export function setZorbelPropertiesForRun(properties: { reportLeaks: boolean }): void {
  leaksAreReported = properties.reportLeaks;
}

/** Lists what was not released, when the user wants to know; nothing stops. */
export function shutdownNormally(): void {
  if (leaksAreReported) reportLeaks();
}

/** Everything asked of the service by now is done and written. */
export function shutdownNormallyAsync(): Promise<void> {
  return new Promise(resolve => getConnection().request(kPing, {}, () => resolve()));
}

/** Calls back when the service has died; its last log lines stand under `fileName` in the engine's log folder. */
export function registerSegFaultHandler(fileName: string, callback: (exitCode: number) => void): void {
  getConnection().post(kNameLog, { fileName });
  getConnection().onClosed((_reason, exitCode) => callback(exitCode));
}

/**
 * The text from which a page makes a handle on one of the service's worker threads. The service has these threads itself, so
 * the text is one fixed line that carries the arguments as JSON; only that is ever read, the line is never run.
 */
export function generateWebWorkerScript(
  isProduction: boolean,
  isTest: boolean,
  rootPath: string,
  nativeFolder: string,
  isSampling: boolean,
  compiledPluginsFolder: string,
  disabledClasses: string[],
): string {
  const settings = { isProduction, isTest, rootPath, nativeFolder, isSampling, compiledPluginsFolder, disabledClasses };
  return `engineWorker(${JSON.stringify(settings)});`;
}

/** Makes the settings of such a text known to the service, and calls back when the thread is ready. */
export function startEngineWorker(script: string, ready: Cb): void {
  const settings = JSON.parse(script.slice(script.indexOf('(') + 1, script.lastIndexOf(')')));
  getConnection().request(kStartWorker, settings, error => ready(error));
}

/** Hardware that needs such files is out of reach, so nobody reads the folder. */
export function setPathToQuellanEnablers(folder: string): void {
  if (typeof folder !== 'string') throw new TypeError('The folder of the enabler files must be a text.');
}

const kDriveTypes = {
  internal: DriveType.kInternalDrive,
  external: DriveType.kExternalDrive,
  network: DriveType.kNetworkDrive,
  unknown: DriveType.kUnknownDrive,
} as const;

/** Never throws, also for a missing path. */
export function getDriveType(path: string): DriveType {
  try {
    return kDriveTypes[getHost().driveType(path)];
  } catch {
    return DriveType.kUnknownDrive;
  }
}

export function openRootFileStorage(path: string, mode: number): RootStorageSys {
  return openRootStorage(path, mode);
}

/** Makes the file; fails when it is there. */
export function createRootFileStorage(path: string, mode: number): RootStorageSys {
  return createRootStorage(path, mode);
}
