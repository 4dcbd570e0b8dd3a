/** What a run samples: the settings of the page's device manager, resolved to units, inputs and rates. */

import { UnitPrefix } from '../protocol/enums';
import type { ChannelSetup, SignalSettings } from '../protocol/records';
import type { DeviceProxyId } from '../protocol/types';
import { settingValues } from './build-settings';
import type { DeviceModel } from './device-model';
import { kInputKinds } from './input-kinds';
import type { DeviceRecord, InputSettings, SettingRecord, StreamRecord } from './settings-tree';
import { isSetting, settingValue } from './settings-tree';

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
  setup: ChannelSetup;
}

/** How the channel of an input is recorded at a tick rate. */
export function channelSetup(
  device: DeviceRecord,
  stream: StreamRecord,
  model: DeviceModel | undefined,
  ticksPerSec: number,
): ChannelSetup {
  const { unit, perVolt } = measured(stream, model);
  const fullScale = Number(stream.inputSettings.range.value) * perVolt;
  return {
    id: String(stream.recordedSignal),
    defaultName: model?.inputs[stream.streamInDevice]?.name ?? stream.streamName,
    samplesPerTick: rateOf(stream) / ticksPerSec,
    fullScale,
    baseUnit: unit,
    basePrefix: prefixFor(fullScale),
    settings: signalSettings(device, stream),
  };
}

export function plannedInput(
  device: DeviceRecord,
  stream: StreamRecord,
  model: DeviceModel,
  ticksPerSec: number,
): PlannedInput {
  return {
    serial: device.hardware.serial,
    input: stream.streamInDevice,
    samplesPerSec: rateOf(stream),
    perVolt: measured(stream, model).perVolt,
    values: settingValues(stream.inputSettings),
    setup: channelSetup(device, stream, model, ticksPerSec),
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
  const ownUnits = settingValue(stream.inputSettings, 'DefaultUnits') === 1;
  return kind?.measures && !ownUnits ? kind.measures : { unit: 'V', perVolt: 1 };
}

function prefixFor(fullScale: number): UnitPrefix {
  // A hair of tolerance: 0.001 V may arrive as 0.00099999….
  if (fullScale > 0.9999999) return UnitPrefix.kNoPrefix;
  return fullScale > 0.0009999999 ? UnitPrefix.kMilli : UnitPrefix.kMicro;
}

function signalSettings(device: DeviceRecord, stream: StreamRecord): SignalSettings {
  const { inputSettings: inputs } = stream;
  const supported = (key: string): SettingRecord | undefined => {
    const setting = inputs[key];
    return isSetting(setting) && setting.hwSupport !== false ? setting : undefined;
  };
  const texts: [keyof SignalSettings, string | undefined][] = [
    ['device', device.deviceName],
    ['deviceSerial', device.hardware.serial],
    ['deviceInput', stream.streamName],
    ['inputHardware', inputs.inputHWName],
    ['range', inputs.range.display],
    ['lowPassFilter', filterText(supported('LPFilter'))],
    ['highPassFilter', filterText(supported('HPFilter') ?? supported('&High Pass'))],
    ['mainsFilter', switchText(supported('MainsFilter'))],
    ['mainsNotch', switchText(supported('MainsNotch'))],
    ['invert', switchText(supported('Invert'))],
    ['antiAlias', switchText(supported('AntiAlias') ?? supported('kSetAntiAlias'), 2)],
    ['acCoupled', switchText(supported('ACCoupled'))],
    ['differential', switchText(supported('Differential'), 2)],
  ];
  return {
    samplesPerSec: rateOf(stream),
    ...Object.fromEntries(texts.filter(([, text]) => text !== undefined)),
  };
}

/** Hertz: "off", "100" or "1 k". */
function filterText(setting: InputSettings[string]): string | undefined {
  if (!isSetting(setting)) return undefined;
  const hertz = Number(setting.value);
  if (hertz === 0) return 'off';
  return hertz >= 1000 ? `${hertz / 1000} k` : String(hertz);
}

function switchText(setting: SettingRecord | undefined, onValue = 1): string | undefined {
  return setting && (setting.value === onValue ? 'on' : 'off');
}
