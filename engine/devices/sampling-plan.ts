/** What a run samples: the settings of the page's device manager, resolved to units, inputs and rates. */

import { UnitPrefix } from '../protocol/enums';
import type { ChannelSetup, SignalSettings } from '../protocol/records';
import type { DeviceProxyId } from '../protocol/types';
import { settingValues } from './build-settings';
import type { DeviceModel } from './device-model';
import { kInputKinds } from './input-kinds';
import { isSwitchedOn, notedSettings } from './input-settings';
import { quantities } from './setting-lists';
import type { DeviceRecord, StreamRecord, ZeroRecord } from './settings-tree';
import { settingValue } from './settings-tree';
import { conditioningOf } from './signals/conditioning';
import { offsetText, shownRangeOf, zeroOf } from './stream-actions';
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
  /** Names of inputs that were there before, and without which it is recorded. */
  missingInputs: string[];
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
    // Settings from elsewhere may number the inputs otherwise than the unit does now.
    defaultName: stream.signalName ?? model?.inputs[stream.streamInDevice]?.name ?? stream.streamName,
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

/** Of a pod, when the user wants to convert them to a unit of his own. */
function showsVolts({ inputSettings }: StreamRecord): boolean {
  const defaultUnits = settingValue(inputSettings, 'DefaultUnits');
  return defaultUnits !== undefined && !isSwitchedOn('DefaultUnits', defaultUnits);
}

function measured(stream: StreamRecord, model: DeviceModel | undefined): { unit: string; perVolt: number } {
  const input = model?.inputs[stream.streamInDevice];
  if (input?.readback?.quantity === 'current') return { unit: 'A', perVolt: 1 };
  const kinds = Object.values(kInputKinds);
  const { inputHWType, inputHWName } = stream.inputSettings;
  const kind = kinds.find(one => one.type === inputHWType && one.hwName === inputHWName);
  return kind?.measures && !showsVolts(stream) ? kind.measures : { unit: 'V', perVolt: 1 };
}

function prefixFor(fullScale: number): UnitPrefix {
  // A hair of tolerance: 0.001 V may arrive as 0.00099999….
  if (fullScale > 0.9999999) return UnitPrefix.kNoPrefix;
  return fullScale > 0.0009999999 ? UnitPrefix.kMilli : UnitPrefix.kMicro;
}

function signalSettings(device: DeviceRecord, stream: StreamRecord, offset: number): SignalSettings {
  const { streamName, isNamed, inputSettings } = stream;
  const { inputHWName, range } = inputSettings;
  // Its texts are in the unit of the pod.
  const display = showsVolts(stream) ? quantities('V', [Number(range.value)])[0]?.display : range.display;
  const percent = offsetText(offset, shownRangeOf(stream));
  return {
    samplesPerSec: rateOf(stream),
    device: device.deviceName,
    deviceSerial: device.hardware.serial,
    deviceInput: streamName,
    ...(isNamed && { isInputNamed: true }),
    ...(inputHWName !== undefined && { inputHardware: inputHWName }),
    ...(display !== undefined && { range: display }),
    ...notedSettings(inputSettings),
    ...(percent !== '0' && { offset: `${percent} %` }),
  };
}
