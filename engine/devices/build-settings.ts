/** Makes the settings of a unit, fits them to other hardware, and takes new values. */
import { S2StimulatorStartMode } from '../protocol/enums';
import type { OutputRange } from '../protocol/types';
import { type DeviceModel, displayNameOf, findInputs, type InputModel, inputNameOn } from './device-model';
import { kInputKinds, type UnitFeatures } from './input-kinds';
import { outputCapabilities } from './output-capabilities';
import { kRateOptions, kSlowRateOptions, list, quantities, toggle } from './setting-lists';
import {
  type DeviceRecord,
  type HardwareRecord,
  type InputSettings,
  isSetting,
  kindKey,
  type OutputRecord,
  type SettingOption,
  type SettingRecord,
  type StreamRecord,
} from './settings-tree';

/** The settings of a unit that is added to a recording; `recordedSignals` has the channel of each of its inputs. */
export function newDeviceRecord(
  model: DeviceModel,
  features: UnitFeatures,
  order: number,
  recordedSignals: readonly number[],
): DeviceRecord {
  const outputs = model.outputs.map((_, outputIndex) => newOutput(outputIndex));
  return {
    deviceName: displayNameOf(model),
    enabled: true,
    isPrimary: false,
    hardware: hardwareRecord(model),
    outputs,
    streams: recordedSignals.map((signal, input) => newStream(model, input, features, outputs, signal)),
    order,
  };
}

/**
 * The same settings on other hardware, or on hardware whose front ends have changed. What the hardware cannot take falls
 * back to its own first value and comes back with hardware that can. Inputs that a unit with named ones has beyond those of the
 * settings are added, as yet without a channel.
 */
export function fitDeviceRecord(record: DeviceRecord, model: DeviceModel, features: UnitFeatures): DeviceRecord {
  const outputs = model.outputs.map((_, outputIndex) => {
    const before = record.outputs.find(output => output.outputIndex === outputIndex);
    if (!before) return newOutput(outputIndex);
    const ranges = outputCapabilities(model, outputIndex).outputRanges.length;
    return { ...before, rangeIndex: before.rangeIndex < ranges ? before.rangeIndex : 0 };
  });
  return {
    ...record,
    deviceName: displayNameOf(model),
    hardware: hardwareRecord(model),
    outputs,
    streams: model.namesInputs
      ? fitNamedStreams(record, model, input => newStream(model, input, features, outputs, -1))
      : record.streams.map(stream =>
          fitStream(stream, newStream(model, stream.streamInDevice, features, outputs, stream.recordedSignal)),
        ),
  };
}

/**
 * Former versions numbered all inputs, and so led others into a signal when a plug-in had numbered them anew. It gets back the one
 * after which it is called.
 */
export function nameNumberedStreams(
  { streams }: DeviceRecord,
  { namesInputs, inputs }: DeviceModel,
  nameOf: (signal: number) => string | undefined,
): void {
  const numbered = namesInputs ? streams.filter(({ isNamed }) => !isNamed) : [];
  const names = numbered.map(({ recordedSignal }) => nameOf(recordedSignal));
  for (const [place, stream] of numbered.entries()) {
    const name = names[place];
    const isOffered = inputs.some(input => input.name === name);
    // Else its author has renamed the input.
    if (name !== undefined && (isOffered || names.includes(stream.signalName))) stream.signalName = name;
  }
}

/**
 * Each stream goes on with the input of its name, and with no other. While the unit does not offer that, the stream waits with a
 * number behind the last one; what other hardware does not have stays behind with the former one.
 */
function fitNamedStreams(
  { streams, hardware }: DeviceRecord,
  model: DeviceModel,
  makeStream: (input: number) => StreamRecord,
): StreamRecord[] {
  const names = streams.map(stream => stream.signalName ?? model.inputs[stream.streamInDevice]?.name);
  const found = findInputs(names, model.inputs);
  let behindLast = model.inputs.length;
  const known = streams.flatMap((stream, place) => {
    const input = found[place];
    if (input !== undefined) return fitStream(stream, { ...makeStream(input), recordedSignal: stream.recordedSignal });
    return hardware.serial === model.serial ? { ...stream, streamInDevice: behindLast++ } : [];
  });
  const others = [...model.inputs.keys()].filter(input => !found.includes(input));
  return [...known, ...others.map(makeStream)];
}

function hardwareRecord(model: DeviceModel): HardwareRecord {
  return {
    id: model.serial,
    modelName: model.modelName,
    serial: model.serial,
    numAnalogInputs: model.inputs.length,
    numDigitalInputs: model.numDigitalInputs,
    numAnalogOutputs: model.outputs.length,
    numDigitalOutputs: model.outputs.length,
  };
}

/**
 * Takes a value as text, as the setting's own type, and fits it to the options. Throws for a text that is no such value;
 * then nothing has changed.
 */
export function changeSetting(setting: SettingRecord, text: string): void {
  if (typeof setting.value === 'boolean') {
    if (!['true', 'false', '1', '0'].includes(text)) throw notAValue(setting, text);
    setting.value = text === 'true' || text === '1';
    return;
  }
  const value = text.trim() === '' ? Number.NaN : Number(text);
  if (!Number.isFinite(value)) throw notAValue(setting, text);
  chooseValue(setting, value);
}

/** Takes the option nearest to the value; a setting without options takes it as it is. */
export function chooseValue(setting: SettingRecord, value: number): void {
  const option = nearestOption(setting.options, value);
  setting.value = option?.value ?? value;
  if (option && setting.display !== undefined) setting.display = option.display;
}

/** Inputs that read the output back take its full scale. Answers them. */
export function followOutputRange(
  { streams }: DeviceRecord,
  model: DeviceModel | undefined,
  outputIndex: number,
  range: OutputRange,
): StreamRecord[] {
  return streams.filter(stream => {
    const readback = model?.inputs[stream.streamInDevice]?.readback;
    const full = readback?.outputIndex === outputIndex && readbackFullScale(range, readback.quantity);
    if (full) chooseValue(stream.inputSettings.range, full);
    return full;
  });
}

/** Full scale of one quantity of an output at a range. */
export function readbackFullScale(range: OutputRange, quantity: 'voltage' | 'current'): number | undefined {
  const unit = quantity === 'voltage' ? 'V' : 'A';
  return range.units === unit ? range.max : range.secondaryUnits === unit ? range.secondaryMax : undefined;
}

function notAValue(setting: SettingRecord, text: string): Error {
  return new Error(`"${text}" is no value for "${setting.settingName}".`);
}

function nearestOption(options: SettingOption[] | undefined, value: number): SettingOption | undefined {
  let nearest: SettingOption | undefined;
  for (const option of options ?? []) {
    if (!nearest || Math.abs(option.value - value) < Math.abs(nearest.value - value)) nearest = option;
  }
  return nearest;
}

function newOutput(outputIndex: number): OutputRecord {
  return { outputIndex, mode: 0, rangeIndex: 0, startMode: S2StimulatorStartMode.WhenSamplingStarts };
}

function newStream(
  model: DeviceModel,
  input: number,
  features: UnitFeatures,
  outputs: readonly OutputRecord[],
  recordedSignal: number,
): StreamRecord {
  const inputModel = model.inputs[input];
  // A recording keeps the inputs that it began with, also on a unit with fewer.
  const kind = kInputKinds[inputModel?.kind ?? 'inputAmp'];
  const hwSupport = inputModel !== undefined;
  return {
    streamName: inputNameOn(model, input),
    ...(model.namesInputs && { isNamed: true }),
    streamInDevice: input,
    ...(inputModel && { signalName: inputModel.name }),
    recordedSignal,
    enabled: toggle('Enabled', true, { hwSupport }),
    samplesPerSec: list('Rate', kind.rate, kind.slow ? kSlowRateOptions : kRateOptions, { hwSupport }),
    inputSettings: {
      inputHWType: kind.type,
      ...(kind.hwName === undefined ? {} : { inputHWName: kind.hwName }),
      ...(inputModel?.readback
        ? readbackSettings(model, inputModel.readback, outputs)
        : { range: list('Range', kind.range, kind.ranges, { hwSupport }) }),
      ...kind.settings(features),
    },
  };
}

function readbackSettings(
  model: DeviceModel,
  { outputIndex, quantity }: NonNullable<InputModel['readback']>,
  outputs: readonly OutputRecord[],
): { AssociatedOutputIndex: number; range: SettingRecord } {
  const ranges = outputCapabilities(model, outputIndex).outputRanges;
  const scales = [...new Set(ranges.map(range => readbackFullScale(range, quantity) ?? 0))].filter(scale => scale > 0);
  const options = quantities(quantity === 'voltage' ? 'V' : 'A', scales);
  const current = ranges[outputs[outputIndex]?.rangeIndex ?? 0];
  const full = (current && readbackFullScale(current, quantity)) ?? scales[0] ?? 1;
  return { AssociatedOutputIndex: outputIndex, range: list('Range', full, options, { hwSupport: true }) };
}

/** Whatever is plugged in, the input stays switched on or off and keeps its rate; all else belongs to one kind of input. */
function fitStream(before: StreamRecord, fresh: StreamRecord): StreamRecord {
  const { zeros } = before;
  const setAside = { ...before.setAside };
  const otherInputs = { ...before.otherInputs };
  const [formerKind, kind] = [kindKey(before.inputSettings), kindKey(fresh.inputSettings)];
  let known = numbersOf(before.inputSettings);
  if (kind !== formerKind) {
    otherInputs[formerKind] = known;
    known = otherInputs[kind] ?? {};
    delete otherInputs[kind];
  }
  fresh.enabled.value = Boolean(before.enabled.value);
  const wanted: Record<string, number> = { ...known, samplesPerSec: Number(before.samplesPerSec.value) };
  // The range of an input that reads an output back is that of the output.
  if (fresh.inputSettings.AssociatedOutputIndex !== undefined) delete wanted.range;
  for (const [key, setting] of Object.entries({ ...fresh.inputSettings, samplesPerSec: fresh.samplesPerSec })) {
    if (!isSetting(setting)) continue;
    const values = [setAside[key], wanted[key]].filter(value => value !== undefined);
    const taken = values.find(value => canTake(setting, value));
    if (taken !== undefined) chooseValue(setting, taken);
    const left = values.findLast(value => !canTake(setting, value));
    if (left === undefined) delete setAside[key];
    else setAside[key] = left;
  }
  return {
    ...fresh,
    ...(Object.keys(setAside).length > 0 && { setAside }),
    ...(Object.keys(otherInputs).length > 0 && { otherInputs }),
    ...(zeros && { zeros }),
  };
}

function numbersOf(
  settings: InputSettings,
  isWanted: (setting: SettingRecord) => boolean = () => true,
): Record<string, number> {
  const values: Record<string, number> = {};
  for (const [key, setting] of Object.entries(settings)) {
    if (isSetting(setting) && isWanted(setting)) values[key] = Number(setting.value);
  }
  return values;
}

export function canTake({ options = [] }: SettingRecord, value: number): boolean {
  return options.length === 0 || options.some(option => option.value === value);
}

/** The values alone, as a running unit needs them; without those that its hardware lacks. */
export function settingValues(settings: InputSettings): Record<string, number> {
  return numbersOf(settings, ({ hwSupport }) => hwSupport !== false);
}
