/** What the service knows of a unit now; the page keeps the last it was told. */
import type { HubEntry, PhysicalDeviceInfo } from '../protocol/types';
import { type DeviceModel, displayNameOf } from './device-model';
import type { HardwareRecord } from './settings-tree';
import type { InputState } from './stream-actions';

export interface UnitState {
  /** With the front ends that are plugged in now. */
  model: DeviceModel;
  isPresent: boolean;
  deviceError: string;
  needsRestart: boolean;
  inUseByCompatibleApplication: boolean;
  /** Outputs cannot be asked what they can do. */
  hidesCapabilities: boolean;
  /** The run that has it. */
  sampledBy?: { store: number; group: number; isPreview: boolean };
  inputs: InputState[];
}

export function deviceInfo(unit: UnitState): PhysicalDeviceInfo {
  const { model } = unit;
  return {
    id: model.serial,
    modelName: model.modelName,
    displayName: displayNameOf(model),
    serial: model.serial,
    deviceError: unit.deviceError,
    isPrimary: true,
    isSupported: true,
    needsRestart: unit.needsRestart,
    isSampling: unit.sampledBy !== undefined,
    connectionError: !unit.isPresent,
    inUseByCompatibleApplication: unit.inUseByCompatibleApplication,
    kvrError: (model.isHub ?? false) && unit.deviceError !== '',
    numAnalogInputs: model.inputs.length,
    numDigitalInputs: model.numDigitalInputs,
    numAnalogOutputs: model.outputs.length,
    numDigitalOutputs: model.outputs.length,
  };
}

/** Of hardware that is not there, as a recording remembers it. */
export function rememberedInfo(
  deviceName: string,
  hardware: HardwareRecord,
  isMissed: boolean,
  deviceError: string,
): PhysicalDeviceInfo {
  return {
    displayName: deviceName,
    deviceError,
    isPrimary: true,
    isSupported: true,
    needsRestart: false,
    isSampling: false,
    connectionError: isMissed,
    inUseByCompatibleApplication: false,
    kvrError: false,
    ...hardware,
  };
}

/** The hubs and what hangs on them; null without a hub. */
export function hubTree(models: readonly DeviceModel[]): HubEntry[] | null {
  const present = new Set(models.map(model => model.serial));
  const parentOf = (model: DeviceModel) =>
    model.parentSerial && present.has(model.parentSerial) ? model.parentSerial : '';
  const entries = models
    .filter(model => model.isHub || parentOf(model) !== '')
    .map(model => ({
      serial: model.serial,
      parentSerial: parentOf(model),
      childrenSerials: models.filter(other => parentOf(other) === model.serial).map(other => other.serial),
    }));
  return entries.length > 0 ? entries : null;
}
