/*
 * Checks how device records are built, edited and carried over to other hardware. Most tests start
 * from newDeviceRecord on a simulated unit or a variant of it, then pass the record to
 * changeSetting, fitDeviceRecord or nameNumberedStreams. fitDeviceRecord answers a new record, so
 * earlier ones stay usable for comparison, while the other two write into what they get. For that
 * reason tests build their own records and share only the unit models and the features.
 */
import { describe, expect, test } from 'vitest';
import { changeSetting, fitDeviceRecord, nameNumberedStreams, newDeviceRecord } from './build-settings';
import type { DeviceModel } from './device-model';
import { readDeviceRecord } from './read-settings';
import { type DeviceRecord, settingValue } from './settings-tree';
import { kSimulatedUnits } from './simulated-units';

/**
 * Without a Quellan R the amplifier's MainsFilter has hwSupport false and RequiresKVRForFeature
 * gets its one option; both are expected below.
 */
const features = { hasQuellanR: false, isDigital: true };

function unit(serial: string): DeviceModel {
  const model = kSimulatedUnits.find(one => one.serial === serial);
  if (!model) throw new Error(serial);
  return model;
}
function settings(record: DeviceRecord, input: number) {
  const stream = record.streams[input];
  if (!stream) throw new Error(`no input ${input}`);
  return stream.inputSettings;
}

/**
 * Borrows serial and outputs from the simulated unit but replaces the inputs, so that one record
 * covers four kinds of input. The two inputs named ECG differ in kind only.
 */
const kMixedUnit: DeviceModel = {
  ...unit('Q4-0001'),
  inputs: [
    { kind: 'inputAmp', name: 'ECG' },
    { kind: 'pulvane', name: 'ECG' },
    { kind: 'carbonDioxide', name: 'CO2' },
    { kind: 'genericPod', name: 'Force' },
  ],
};

test('settings have the keys, names and first values that panels and stored actions rely on', () => {
  // The number of streams comes from this list of channels, not from the inputs of the model, so
  // it needs one entry per input.
  const record = newDeviceRecord(kMixedUnit, features, 0, [0, 1, 2, 3]);
  const [amplifier, pulvane, carbonDioxide, force] = record.streams;
  expect(record).toMatchObject({
    deviceName: 'Quellan Q4 (simulated)',
    hardware: { id: 'Q4-0001', numAnalogInputs: 4, numDigitalInputs: 2, numAnalogOutputs: 2, numDigitalOutputs: 2 },
    outputs: [{ outputIndex: 0, mode: 0, rangeIndex: 0, startMode: 1 }, { outputIndex: 1 }],
  });
  expect(amplifier?.samplesPerSec).toMatchObject({
    settingName: 'Rate',
    controlType: 0,
    value: 1000,
    display: '1 kHz',
  });
  expect(amplifier?.samplesPerSec.options).toHaveLength(12);
  expect(amplifier?.inputSettings).toMatchObject({
    inputHWType: 0,
    range: { settingName: 'Range', value: 10, display: '10 V', hwSupport: true },
    LPFilter: { settingName: 'Low pass', value: 0, display: 'Off' },
    MainsFilter: { settingName: 'Mains filter', controlType: 1, value: 2, hwSupport: false },
    RequiresKVRForFeature: { value: 1, staticFlags: 1, options: [{ value: 1, display: 'MainsFilter' }] },
  });
  // Comparing the key list also fixes its order: type, name and range come first, then the
  // settings in the order in which the kind declares them.
  expect(Object.keys(pulvane?.inputSettings ?? {})).toEqual([
    'inputHWType',
    'inputHWName',
    'range',
    'LPFilter',
    'HPFilter',
    'EEGMode',
    'RightLegDrive',
    'HeadphoneOutput',
    'MainsNotch',
    'MainsFilter',
    'Invert',
    'AntiAlias',
  ]);
  // An empty object matches any option, but the array length must agree, so this asks for exactly
  // four high-pass options and looks closely at the first and last.
  expect(pulvane?.inputSettings).toMatchObject({
    range: { value: 0.005, display: '5 mV' },
    HPFilter: {
      value: 0.5,
      options: [{ value: 0, metadata: 'EnableZero' }, {}, {}, { metadata: 'DisableDCControls' }],
    },
  });
  // Range values are volts: a full scale of 10 % at 10 % per volt is stored as 1.
  expect(carbonDioxide?.inputSettings).toMatchObject({
    inputHWType: 12,
    inputHWName: 'CO2 Pod',
    range: { value: 1, display: '10 %' },
    LPFilter: { value: 10, kvSettingId: 1 },
    DefaultUnits: { value: 0, kvSettingId: 2 },
    'Δ CO2': { value: 1, kvSettingId: 3 },
    '&Zero': { controlType: 2, kvSettingId: 12 },
  });
  expect(force?.inputSettings).toMatchObject({
    kSetAntiAlias: { value: 2, kvSettingId: 7 },
    Calibration: { options: [] },
  });
  // It comes back from the project file as it went.
  expect(readDeviceRecord(JSON.parse(JSON.stringify(record)))).toEqual(JSON.parse(JSON.stringify(record)));
});

describe('a setting takes its value as text', () => {
  test.each([
    ['0.1', 0.1, '100 mV'],
    ['0.013', 0.01, '10 mV'],
  ])('%s', (text, value, display) => {
    const { range } = settings(newDeviceRecord(kMixedUnit, features, 0, [0, 1, 2, 3]), 0);
    // 0.013 is not an option; 0.01 is nearest, only 0.003 away, and the display text changes along
    // with the value.
    changeSetting(range, text);
    expect(range).toMatchObject({ value, display });
  });

  // Number('') would be 0 and end up as the nearest range, which is why changeSetting turns blank
  // text into NaN before its finite check.
  test.each(['', 'ten', 'NaN'])('"%s" is refused and changes nothing', text => {
    const { range } = settings(newDeviceRecord(kMixedUnit, features, 0, [0, 1, 2, 3]), 0);
    expect(() => changeSetting(range, text)).toThrow('is no value for "Range"');
    expect(range.value).toBe(10);
  });
});

test('an input of another kind begins with its own settings; the former ones return with the hardware', () => {
  const q8 = unit('Q8-0001');
  const before = newDeviceRecord(q8, features, 0, [0, 1, 2, 3, 4, 5, 6, 7]);
  changeSetting(settings(before, 0).range, '0.002');
  // 1 L/s of the flow, which would be 100 mV of an amplifier.
  expect(settingValue(settings(before, 7), 'range')).toBe(0.1);
  // Where the kind differs, the old numbers move to otherInputs under the former kind, and the new
  // input keeps its first values.
  const onOther = fitDeviceRecord(before, unit('Q8-0002'), features);
  expect(settings(onOther, 7)).toMatchObject({ range: { display: '10 V' } });
  expect(settings(onOther, 0)).toMatchObject({ LPFilter: { value: 1000 }, HPFilter: { value: 10 } });
  // Only inputSettings are compared, because the returned streams also carry otherInputs with the
  // numbers of the kind they have just left.
  const returned = fitDeviceRecord(onOther, q8, features);
  expect(returned.streams.map(({ inputSettings }) => inputSettings)).toEqual(
    before.streams.map(({ inputSettings }) => inputSettings),
  );

  const onQ4 = fitDeviceRecord(before, unit('Q4-0001'), features);
  expect(settingValue(settings(onQ4, 0), 'range')).toBe(10);
  expect(settingValue(settings(onQ4, 0), 'LPFilter')).toBe(0);
  // Streams of a unit without named inputs are never dropped. One whose input does not exist is
  // built as an unsupported inputAmp, and its flow settings wait in otherInputs.
  expect(onQ4.streams).toHaveLength(8);
  expect(onQ4.streams[7]?.enabled.hwSupport).toBe(false);
  const back = fitDeviceRecord(onQ4, q8, features);
  expect(settings(back, 0)).toEqual(settings(before, 0));
  expect(settings(back, 7)).toEqual(settings(before, 7));
});

// After the title and serial, each row gives the input names now offered, then the expected input
// numbers, channels and stream names. In the second row Core finds input 1 and the first Skin
// input 0; the other Skin waits at 2, just behind the last input. On TH-2 the serial differs, so
// both Skins are left out and Leg is added with channel -1.
test.each([
  [
    'another order and a new one',
    'TH-1',
    ['New', 'Skin', 'Skin', 'Core'],
    [3, 1, 2, 0],
    [0, 1, 2, -1],
    ['Core', 'Skin', 'Skin (2)', 'New'],
  ],
  [
    'one that is gone, of two with the same name',
    'TH-1',
    ['Skin', 'Core'],
    [1, 0, 2],
    [0, 1, 2],
    ['Core', 'Skin', 'Input 3'],
  ],
  ['another device with other names', 'TH-2', ['Leg', 'Core'], [1, 0], [0, -1], ['Core', 'Leg']],
])('signals find their inputs by name: %s', (_what, serial, names, inputs, signals, streamNames) => {
  const model = (ofUnit: string, inputNames: string[]): DeviceModel => ({
    ...kMixedUnit,
    serial: ofUnit,
    outputs: [],
    namesInputs: true,
    inputs: inputNames.map(name => ({ kind: 'temperature', name })),
  });
  const { streams, ...record } = newDeviceRecord(model('TH-1', ['Core', 'Skin', 'Skin']), features, 0, [0, 1, 2]);
  // Former versions numbered them.
  const numbered = streams.map(({ isNamed: _, ...one }, place) => ({ ...one, streamName: `Input ${place + 1}` }));
  // signalName is still there, and matching goes by it. A stream that finds its input gets a fresh
  // streamName, while a waiting one keeps its numbered text, hence 'Input 3'.
  const stored = { ...record, streams: numbered };
  const fitted = fitDeviceRecord(stored, model(serial, names), features);
  expect(fitted.streams.map(({ streamInDevice }) => streamInDevice)).toEqual(inputs);
  expect(fitted.streams.map(({ recordedSignal }) => recordedSignal)).toEqual(signals);
  expect(fitted.streams.map(({ streamName }) => streamName)).toEqual(streamNames);
});

// Channels 0, 1 and 2 are called Core, Skin and Leg. In the second row Core is not offered, but
// its stream holds Skin, the name of another channel, so it was led astray and becomes Core. In
// the third, Rectal is no channel's name, so it counts as a renamed input and stays.
test.each([
  ['a probe was away', ['Core', 'Skin', 'Leg'], ['Skin', 'Leg', undefined], ['Core', 'Skin', 'Leg']],
  ['it still is', ['Skin', 'Leg'], ['Skin', 'Leg', undefined], ['Core', 'Skin', 'Leg']],
  ['one was renamed', ['Rectal', 'Skin', 'Leg'], ['Rectal', 'Skin', 'Leg'], ['Rectal', 'Skin', 'Leg']],
])('signals get back the inputs that numbers have led elsewhere: %s', (_what, offered, stored, expected) => {
  const model: DeviceModel = {
    ...kMixedUnit,
    namesInputs: true,
    inputs: offered.map(name => ({ kind: 'temperature', name })),
  };
  const record = newDeviceRecord(model, features, 0, [0, 1, 2]);
  for (const [place, stream] of record.streams.entries()) {
    // Clearing isNamed matters: nameNumberedStreams passes over streams that have it.
    Object.assign(stream, { streamName: `Input ${place + 1}`, isNamed: undefined, signalName: stored[place] });
  }
  nameNumberedStreams(record, model, signal => ['Core', 'Skin', 'Leg'][signal]);
  expect(record.streams.map(({ signalName }) => signalName)).toEqual(expected);
});

test('a name that looks like a number is no number', () => {
  const inputs = [0, 1].map(number => ({ kind: 'inputAmp' as const, name: `Input ${number}` }));
  const model: DeviceModel = { ...kMixedUnit, namesInputs: true, inputs };
  // Reading must keep isNamed. Without it both streams would count as numbered and, as both names
  // are offered, take the swapped channel names.
  const record = readDeviceRecord(newDeviceRecord(model, features, 0, [0, 1]));
  nameNumberedStreams(record, model, signal => ['Input 1', 'Input 0'][signal]);
  expect(record.streams.map(({ signalName }) => signalName)).toEqual(['Input 0', 'Input 1']);
});
