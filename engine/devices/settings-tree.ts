/**
 * The settings document of a device manager: one tree of plain records, sent and stored as JSON. Stored undo actions hold
 * paths into it ("deviceClasses.QuellanClass.devices.0.streams.1"), so its keys never change.
 */
import type { DeviceSettingControlType } from '../protocol/enums';

export interface SettingsTree {
  /** Of the rate that was chosen for all signals. Inputs that do not offer it have the nearest one. */
  secsPerTick: number;
  deviceClasses: Record<string, DeviceClassRecord>;
}
export interface DeviceClassRecord {
  classGuid: string;
  /** By index in class, which a device keeps when others go. */
  devices: Record<string, DeviceRecord>;
}
export interface DeviceRecord {
  deviceName: string;
  enabled: boolean;
  isPrimary: boolean;
  hardware: HardwareRecord;
  outputs: OutputRecord[];
  streams: StreamRecord[];
  /** Place among all devices, in order of addition. */
  order: number;
}
/** The unit last used, kept while it is absent. */
export interface HardwareRecord {
  id: string;
  modelName: string;
  serial: string;
  numAnalogInputs: number;
  numDigitalInputs: number;
  numAnalogOutputs: number;
  numDigitalOutputs: number;
}
export interface OutputRecord {
  outputIndex: number;
  mode: number;
  rangeIndex: number;
  startMode: number;
  limit?: { type: number; amperes: number };
}
export interface StreamRecord {
  streamName: string;
  /** Its input is known by the name, which may look like a number. Former versions numbered all of them. */
  isNamed?: boolean;
  streamInDevice: number;
  /** What its signal is called by default: known also while the hardware is not there. */
  signalName?: string;
  /** Index of the recorded channel that this stream feeds. */
  recordedSignal: number;
  enabled: SettingRecord;
  samplesPerSec: SettingRecord;
  inputSettings: InputSettings;
  /** Values that the present hardware cannot take, by setting key; they return with hardware that can. */
  setAside?: Record<string, number>;
  /** Values of other kinds of input that were plugged in here, by kind and setting key; they return with their kind. */
  otherInputs?: Record<string, Record<string, number>>;
  /** What was zeroed or offset, by front end: a zero means nothing to another one. */
  zeros?: Record<string, ZeroRecord>;
}
/** What was added to the signal of an input besides its settings. */
export interface ZeroRecord {
  /** In volts at the input, before its gain. */
  offset: number;
  /** In volts: by how much the window in which values are clipped is moved. The values stay. */
  lowLimit?: number | undefined;
  /** The range, in volts, in which each was set by hand: it keeps that part of it. What zeroing has found stays a voltage. */
  rangeOfOffset?: number | undefined;
  rangeOfLowLimit?: number | undefined;
  /** Front ends that must be zeroed refuse to record before the last step. */
  zeroing: 'needed' | 'open circuit done' | 'done';
}
export interface SettingOption {
  value: number;
  display: string;
  metadata?: string;
}
/** A record with `settingName` is a setting; everything else in the tree is data. */
export interface SettingRecord {
  settingName: string;
  controlType: DeviceSettingControlType;
  value: number | boolean;
  display?: string;
  /** False: the model has it, the hardware plugged in now has not. */
  hwSupport?: boolean;
  staticFlags?: number;
  options?: SettingOption[];
  kvSettingId?: number;
}
export interface InputSettings {
  inputHWType: number;
  inputHWName?: string;
  range: SettingRecord;
  /** Readback inputs only. */
  AssociatedOutputIndex?: number;
  [key: string]: SettingRecord | number | string | undefined;
}

/** Names the kind of an input: only inputs of one kind give the same meaning to the same number. */
export function kindKey({ inputHWType, inputHWName = '' }: InputSettings): string {
  return `${inputHWType} ${inputHWName}`;
}

export function isSetting(value: unknown): value is SettingRecord {
  return typeof value === 'object' && value !== null && 'settingName' in value;
}

/** The value of a setting as a number; `undefined` when the input has no such setting. */
export function settingValue(settings: InputSettings, key: string): number | undefined {
  const setting = settings[key];
  return isSetting(setting) ? Number(setting.value) : undefined;
}

/** Undoes itself: twice applied it gives the rate again. */
export function secsPerTickOf(samplesPerSec: number): number {
  return Number((1 / samplesPerSec).toPrecision(12));
}

/** Samples a second of the quickest input that is switched on, whose samples are the ticks of a block. */
export function ticksPerSecOf({ secsPerTick, deviceClasses }: SettingsTree): number {
  const devices = Object.values(deviceClasses).flatMap(({ devices }) => Object.values(devices));
  const streams = devices.flatMap(device => (device.enabled ? device.streams : []));
  const rates = streams.flatMap(({ enabled, samplesPerSec }) => (enabled.value ? Number(samplesPerSec.value) : []));
  return Math.max(0, ...rates) || secsPerTickOf(secsPerTick);
}

/** What stands at a dotted path, with or without leading point; `undefined` when nothing does. */
export function atPath(tree: object, path: string): unknown {
  let node: unknown = tree;
  for (const key of pathKeys(path)) {
    if (typeof node !== 'object' || node === null || !Object.hasOwn(node, key)) return undefined;
    node = (node as Record<string, unknown>)[key];
  }
  return node;
}

/** Path of a setting's record and the member named last: "….range.value" gives ["….range", "value"]. */
export function splitPath(path: string): [parent: string, member: string] {
  const keys = pathKeys(path);
  const member = keys.pop() ?? '';
  return [keys.join('.'), member];
}

const kInputSettings = '.inputSettings.';

/** The kind of input that a setting at this path belongs to; absent for settings that every input has. */
export function inputKindAt(tree: object, path: string): string | undefined {
  const settings =
    path.includes(kInputSettings) &&
    atPath(tree, path.slice(0, path.indexOf(kInputSettings) + kInputSettings.length - 1));
  return settings ? kindKey(settings as InputSettings) : undefined;
}

/** The path of a setting of one kind of input, whether or not that is plugged in now. */
export function pathForKind(path: string, inputKind: string): string {
  return path.replace(kInputSettings, `.otherInputs.${inputKind}.`);
}

function pathKeys(path: string): string[] {
  return path.split('.').filter(key => key !== '');
}
