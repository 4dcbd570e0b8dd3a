/** What a run samples: the settings of the page's device manager, resolved to units, inputs and rates. */

import { UnitPrefix } from '../protocol/enums';
import type { ChannelSetup, SignalSettings } from '../protocol/records';
import type { DeviceProxyId } from '../protocol/types';
import { settingValues } from './build-settings';
import type { DeviceModel } from './device-model';
import { kInputKinds } from './input-kinds';
import { isSwitchedOn, notedSettings } from './input-settings';
import type { DeviceRecord, StreamRecord, ZeroRecord } from './settings-tree';
import { settingValue } from './settings-tree';
import { conditioningOf } from './signals/conditioning';
import { percentText, zeroOf } from './stream-actions';
import type { UnitState } from './unit-state';

export interface SamplingPlan {
  /** Ticks a second: the highest rate among the inputs. */
  samplesPerSec: number;
  devices: PlannedDevice[];
  inputs: PlannedInput[];
}
export interface PlannedDevice {
  serial: string;
  deviceName: string;
  deviceProxyId: DeviceProxyId;
}
export interface PlannedInput {
  serial: string;
  input: number;
  samplesPerSec: number;
  /** What the samples are multiplied by after the hardware's own range. */
  perVolt: number;
  /** The hardware settings by key. */
  values: Record<string, number>;
  zero: ZeroRecord;
  setup: ChannelSetup;
}

/** How the channel of an input is recorded at a tick rate. */
export function channelSetup(
  device: DeviceRecord,
  stream: StreamRecord,
  model: DeviceModel | undefined,
  ticksPerSec: number,
  offset = 0,
): ChannelSetup {
  const { unit, perVolt } = measured(stream, model);
  const fullScale = Number(stream.inputSettings.range.value) * perVolt;
  return {
    id: String(stream.recordedSignal),
    defaultName: model?.inputs[stream.streamInDevice]?.name ?? stream.signalName ?? stream.streamName,
    samplesPerTick: rateOf(stream) / ticksPerSec,
    fullScale,
    baseUnit: unit,
    basePrefix: prefixFor(fullScale),
    settings: signalSettings(device, stream, offset),
  };
}

export function plannedInput(
  device: DeviceRecord,
  stream: StreamRecord,
  { model, inputs }: UnitState,
  ticksPerSec: number,
): PlannedInput {
  const zero = zeroOf(device, stream, inputs[stream.streamInDevice]);
  const { perVolt } = measured(stream, model);
  const values = settingValues(stream.inputSettings);
  const { offset } = conditioningOf(values, zero, perVolt);
  return {
    serial: device.hardware.serial,
    input: stream.streamInDevice,
    samplesPerSec: rateOf(stream),
    perVolt,
    values,
    zero,
    setup: channelSetup(device, stream, model, ticksPerSec, offset),
  };
}

export function rateOf(stream: StreamRecord): number {
  return Number(stream.samplesPerSec.value);
}

/** A pod shows volts instead of its own unit when the user wants to convert them. */
function measured(stream: StreamRecord, model: DeviceModel | undefined): { unit: string; perVolt: number } {
  const input = model?.inputs[stream.streamInDevice];
  if (input?.readback?.quantity === 'current') return { unit: 'A', perVolt: 1 };
  const kinds = Object.values(kInputKinds);
  const { inputHWType, inputHWName } = stream.inputSettings;
  const kind = kinds.find(one => one.type === inputHWType && one.hwName === inputHWName);
  const defaultUnits = settingValue(stream.inputSettings, 'DefaultUnits');
  const showsVolts = defaultUnits !== undefined && !isSwitchedOn('DefaultUnits', defaultUnits);
  return kind?.measures && !showsVolts ? kind.measures : { unit: 'V', perVolt: 1 };
}

function prefixFor(fullScale: number): UnitPrefix {
  // A hair of tolerance: 0.001 V may arrive as 0.00099999….
  if (fullScale > 0.9999999) return UnitPrefix.kNoPrefix;
  return fullScale > 0.0009999999 ? UnitPrefix.kMilli : UnitPrefix.kMicro;
}

function signalSettings(device: DeviceRecord, stream: StreamRecord, offset: number): SignalSettings {
  const { streamName, inputSettings } = stream;
  const { inputHWName, range } = inputSettings;
  const percent = percentText(offset, Number(range.value));
  return {
    samplesPerSec: rateOf(stream),
    device: device.deviceName,
    deviceSerial: device.hardware.serial,
    deviceInput: streamName,
    ...(inputHWName !== undefined && { inputHardware: inputHWName }),
    ...(range.display !== undefined && { range: range.display }),
    ...notedSettings(inputSettings),
    ...(percent !== '0' && { offset: `${percent} %` }),
  };
}
