import fs from 'node:fs';
import path from 'node:path';
import {
  CloneDevManFlags,
  InputHWType,
  QelEnumDevConsts,
  SysEventType,
  TRecordIndexConsts,
  UnitPrefix,
} from 'engine/protocol/enums';
import type { DeviceProxyId, ReportedPath } from 'engine/protocol/types';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording, type TestRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { UnitSysImpl } from '../units/unit';
import { getAvailableDevices, searchForDevices } from './device-functions';
import { simulation } from './simulation';

let engine: TestEngine;
let run: TestRecording;

beforeEach(async () => {
  engine = startEngine();
  await findDevices(engine);
  run = await openTestRecording(engine, ['Q4-0001', 'Q8-0001']);
});
afterEach(async () => {
  await run.sample(false);
  run.close();
  await engine.stop();
});

const proxies = () => run.devices.getDeviceProxies();
const idOf = (place: number): DeviceProxyId => {
  const id = proxies()[place]?.getDeviceProxyId();
  if (!id) throw new Error(`no device ${place}`);
  return id;
};
const serials = () => proxies().map(proxy => proxy.getPhysicalDeviceInfo().serial);
const unit = (serial: string) => {
  const device = getAvailableDevices(true).find(one => one.getPhysicalDeviceInfo()?.serial === serial);
  if (!device) throw new Error(serial);
  return device;
};
const setupEvents = () => run.data.splice(0).filter(({ type }) => type === SysEventType.kOnSetupChannels);
const kSettings = '.deviceClasses.QuellanClass.devices';

test('a search finds the units, most capable first, and the tree of hubs', async () => {
  const found = new Promise(resolve => searchForDevices((_error, result) => resolve(result), []));
  expect(() => proxies()[0]?.getStimulatorOutputCapabilities(0, false)).toThrow('Devices are being searched.');
  await engine.clock.advance(0.5);
  expect(await found).toEqual({
    quellanRDeviceTree: [
      { serial: 'RSER-0002', parentSerial: 'RSER-RKV-0001', childrenSerials: [] },
      { serial: 'RSER-RKV-0001', parentSerial: '', childrenSerials: ['RSER-0002'] },
    ],
  });
  expect(getAvailableDevices(true).map(device => device.getPhysicalDeviceInfo()?.serial)).toEqual([
    'Q8-0001',
    'Q8-0002',
    'RSER-0002',
    'Q4-0001',
    'Q4-0002',
    'T4-0001',
    'RSER-RKV-0001',
  ]);
  expect(getAvailableDevices(false)).toHaveLength(5);
  expect(getAvailableDevices(true)[0]).toBe(unit('Q8-0001'));
});

test('devices keep ids and channels when others go, and come back under their own', async () => {
  expect(proxies().map(proxy => proxy.getRecordedSignals())).toEqual([
    [0, 1, 2, 3],
    [4, 5, 6, 7, 8, 9, 10, 11],
  ]);
  const [q4, q8] = [idOf(0), idOf(1)];
  run.devices.removeDeviceHolder(q4);
  expect(proxies()[0]?.getDeviceProxyId()).toEqual(q8);
  expect(proxies()[0]?.isAPrimaryDevice()).toBe(true);

  const added = run.devices.addDevice(unit('T4-0001'));
  expect(added.id).toEqual(q4);
  expect(proxies()[1]?.getRecordedSignals()).toEqual([0, 1, 2, 3]);
  const stored = { ...added.id, numInputsAdded: 4, deviceHolderInfo: JSON.parse(JSON.stringify(added.info)) };
  run.devices.addDeviceHolder(stored);
  expect(proxies()).toHaveLength(2);
  run.devices.removeDeviceHolder(added.id);
  run.devices.addDeviceHolder(stored);
  expect(serials()).toEqual(['Q8-0001', 'T4-0001']);
  expect(() => run.devices.addDevice(unit('T4-0001'))).toThrow('already used by this recording');
});

test('every change is told with event 7, later and with the channels concerned', async () => {
  run.data.length = 0;
  run.devices.setSetting(`${kSettings}.1.streams.2.inputSettings.range.value`, '2');
  run.devices.setDeviceEnabled(idOf(0), false);
  run.devices.clearAllDevices(() => {});
  expect(run.data).toEqual([]);
  await engine.settle();
  expect(setupEvents().map(({ data }) => data?.channelIds)).toEqual([['6'], ['0', '1', '2', '3'], undefined]);

  let timeouts = 0;
  run.devices.deviceManagerEventTimeout(() => timeouts++);
  await engine.clock.advance(6);
  expect(timeouts).toBe(1);
  run.devices.deviceManagerEventTimeout(() => timeouts++);
  run.devices.addDevice(unit('Q4-0002'));
  await engine.clock.advance(6);
  expect(timeouts).toBe(1);
});

test('settings are reached by paths and survive the way through the project file', async () => {
  const info: ReportedPath = { path: '' };
  expect(run.devices.recordedChannelSettings(5, info)).toMatchObject({ streamName: 'Input 2', streamInDevice: 1 });
  expect(info.path).toBe('deviceClasses.QuellanClass.devices.1.streams.1');
  run.devices.proxySettings(idOf(1), info);
  expect(info.path).toBe('deviceClasses.QuellanClass.devices.1');

  const [held] = proxies();
  run.devices.setSetting(`${kSettings}.0.streams.0.samplesPerSec.value`, '4000');
  const text = await new Promise<string>(resolve => run.devices.getSettings((_error, json) => resolve(json ?? '')));
  // The rate of all signals is the one that was chosen, whatever single inputs have.
  expect(JSON.parse(text).secsPerTick).toBe(0.001);
  run.devices.clearAllDevices(() => {});
  expect(held?.getDisplayName()).toBe('Quellan Q4 (simulated)');
  run.devices.setSettings(text);
  expect(serials()).toEqual(['Q4-0001', 'Q8-0001']);
  expect(run.devices.getSetting(`${kSettings}.0.streams.0.samplesPerSec.value`)).toBe('4000');
  expect(held?.getRecordedSignals()).toEqual([0, 1, 2, 3]);

  for (const broken of ['', '[]', '{"deviceClasses":{"QuellanClass":{"devices":{"0":{}}}}}']) {
    expect(() => run.devices.setSettings(broken)).toThrow('The device settings cannot be read');
  }
  expect(() => run.devices.setSetting(`${kSettings}.0.hardware.serial`, 'x')).toThrow('There is no setting');
  expect(serials()).toEqual(['Q4-0001', 'Q8-0001']);
});

test('a device moves to other hardware; whoever had that gets its own in return', () => {
  const [first, second] = proxies();
  expect(first?.getCompatibleDevices()).toHaveLength(6);
  expect(first?.getCompatibleDevices(QelEnumDevConsts.kDevManEnumDevUnused)).toHaveLength(4);
  first?.setPhysicalDevice(unit('Q8-0001'));
  expect([first, second].map(proxy => proxy?.getPhysicalDeviceInfo().serial)).toEqual(['Q8-0001', 'Q4-0001']);
  expect(second?.getRecordedSignals()).toHaveLength(8);
});

test('a front end that is plugged in changes the settings of its input', async () => {
  run.events.length = 0;
  simulation.plugFrontEnd('Q4-0001', 2, InputHWType.kPulvane);
  await engine.settle();
  expect(run.events).toEqual(['5']);
  expect(run.data.at(-1)?.data).toEqual({ type: 'signals data', channelIds: ['2'] });
  expect(run.devices.getSetting(`${kSettings}.0.streams.2.inputSettings.range.value`)).toBe('0.005');
  expect(run.dataset.getRecordedChannelDefaultName(2)).toBe('ECG');
});

test('a conversion for data to come belongs to the kind of input for which it was made', async () => {
  const pressure = UnitSysImpl.ofBase('V', UnitPrefix.kNoPrefix);
  pressure.setTwoPointConversionValues(0, 0, 1, 100, 'V', UnitPrefix.kNoPrefix, true, 'mmHg', UnitPrefix.kNoPrefix, 1);
  const { kPrototypeRecord } = TRecordIndexConsts;
  const unitToCome = () => UnitSysImpl.from(run.dataset.getUnit('1', kPrototypeRecord).getTwoPointConversionValues());
  run.dataset.setUnitSys('1', kPrototypeRecord, kPrototypeRecord, pressure);
  const plug = async (kind: InputHWType) => {
    simulation.plugFrontEnd('Q4-0001', 1, kind);
    await engine.settle();
    return unitToCome().shownName;
  };
  expect(unitToCome().shownName).toBe('mmHg');
  expect(await plug(InputHWType.kPulvane)).toBe('mV');
  expect(await plug(InputHWType.kInputAmp)).toBe('mmHg');

  // An undo while another one is plugged in, and the redo.
  const kind = run.dataset.getInputKind('1', 'V');
  expect(await plug(InputHWType.kPulvane)).toBe('mV');
  run.dataset.setUnitSys('1', kPrototypeRecord, kPrototypeRecord, UnitSysImpl.ofBase('V', UnitPrefix.kNoPrefix), kind);
  expect(await plug(InputHWType.kInputAmp)).toBe('V');
  expect(await plug(InputHWType.kPulvane)).toBe('mV');
  run.dataset.setUnitSys('1', kPrototypeRecord, kPrototypeRecord, pressure, kind);
  expect(unitToCome().shownName).toBe('mV');
});

test('a preview samples a copy, and ends when the recording needs the device', async () => {
  const copy = run.devices.cloneSys(CloneDevManFlags.kNoTrigger);
  const dataset = run.dataset.cloneSys(false);
  if (!dataset) throw new Error('no clone');
  const events: number[] = [];
  dataset.setEventHandler((_error, type) => events.push(type));
  copy.connectDataset(dataset, () => {});
  copy.setSampling(true, () => {});
  await engine.clock.advance(1);
  expect(copy.isSampling()).toBe(true);
  expect(run.devices.isSampling()).toBe(false);

  // A new setting shows at once, in a block of its own.
  copy.setSetting(`${kSettings}.0.streams.0.inputSettings.range.value`, '0.5');
  await engine.clock.advance(0.1);
  expect(dataset.getBlockChannelDefaultYRange(dataset.samplingBlockIndex, '0')).toMatchObject({ min: -500, max: 500 });
  expect(run.devices.getSetting(`${kSettings}.0.streams.0.inputSettings.range.value`)).toBe('10');

  expect(run.devices.isSamplingAvailable(true)).toBe(true);
  void run.sample(true);
  await engine.clock.advance(1);
  expect(copy.isSampling()).toBe(false);
  expect(run.devices.isSampling()).toBe(true);
  expect(copy.isSamplingAvailable(false)).toBe(false);
  copy.release();
  dataset.release();
});

test('another recording cannot sample with a device in use', async () => {
  void run.sample(true);
  await engine.clock.advance(1);
  const other = await openTestRecording(engine, ['Q4-0001']);
  expect(other.devices.isSamplingAvailable(false)).toBe(false);
  const answer = other.sample(true);
  await engine.settle();
  expect(await answer).toMatchObject({ reason: expect.stringContaining('is sampling for another recording') });
  other.close();
});

test('actions on inputs are answered in turn, each with its status fresh', async () => {
  const seen: (string | undefined)[] = [];
  const status = () => run.devices.getStreamStatus(idOf(1), 5, 'SetOffset');
  for (const value of ['12 %', '-30 %']) {
    run.devices.performStreamAction(
      idOf(1),
      5,
      'SetOffset',
      value,
      () => seen.push('done'),
      () => seen.push(status()),
    );
  }
  run.devices.performStreamAction(idOf(1), 5, 'Unknown', '', error => seen.push(String(error)));
  await engine.settle();
  expect(seen).toEqual(['12', 'done', '-30', 'done', 'null']);
  simulation.fail('Q8-0001', 'stream action', 'Zeroing failed.');
  run.devices.performStreamAction(idOf(1), 5, 'BPZero', '1', error => seen.push(error?.message));
  await engine.settle();
  expect(seen.at(-1)).toBe('Zeroing failed.');
});

test('requests are answered after release too', async () => {
  const manager = run.recording.getDeviceManagerSys();
  if (!manager) throw new Error('no manager');
  manager.release();
  const errors: unknown[] = [];
  const answer = (error: unknown) => errors.push((error as Error).message);
  manager.getSettings(answer);
  manager.clearAllDevices(answer);
  manager.setSampling(true, answer);
  manager.connectDataset(run.dataset, answer);
  manager.performStreamAction(idOf(0), 0, 'BPZero', '1', answer);
  expect(errors).toEqual([]);
  await engine.settle();
  expect(errors).toEqual(Array(5).fill(expect.stringContaining('is used after release')));
});

test('reconnecting tells of devices that are away or hang', async () => {
  const reconnect = async () => {
    const answer = new Promise(resolve => run.recording.reconnectToDevices(true, (_error, result) => resolve(result)));
    await engine.settle();
    return answer;
  };
  expect(await reconnect()).toEqual({ type: 'RECORDING_AVAILABLE' });
  simulation.unplug('Q4-0001');
  expect(await reconnect()).toMatchObject({ type: 'RECORDING_UNAVAILABLE', device: { serial: 'Q4-0001' } });
  simulation.fail('Q8-0001', 'hang');
  expect(await reconnect()).toMatchObject({ type: 'HUNG_DEVICE_NEEDS_RESTART', device: { needsRestart: true } });
  // One that this computer has never had.
  simulation.fail('Q8-0001', undefined);
  simulation.replug('Q4-0001');
  run.devices.getSettings((_error, text = '') => run.devices.setSettings(text.replaceAll('Q4-0001', 'Q4-0009')));
  await engine.settle();
  expect(await reconnect()).toMatchObject({ type: 'RECORDING_UNAVAILABLE', device: { serial: 'Q4-0009' } });
});

test('a recording starts as soon as its folder is back, which was away when the service died', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [file, away] = [path.join(engine.folder, run.id), path.join(engine.folder, 'away')];
  fs.renameSync(file, away);
  engine.service.die();
  await findDevices(engine);
  const start = async () => {
    const answer = run.sample(true);
    await engine.clock.advance(1);
    return answer;
  };
  expect(await start()).toEqual({
    type: 'SET_RECORDING_FAILED',
    reason: `${file} was moved or removed, or its drive is gone.`,
  });
  fs.renameSync(away, file);
  expect(await start()).toEqual({ type: 'RECORDING_PENDING' });
  expect(run.dataset.numberOfBlocksSys).toBe(1);
  warn.mockRestore();
});

test('the mains filter of an amplifier needs its Quellan R', async () => {
  run.devices.addDevice(unit('RSER-0002'));
  const isSupported = () => run.devices.getSetting(`${kSettings}.2.streams.0.inputSettings.MainsFilter.hwSupport`);
  expect(isSupported()).toBe('true');
  simulation.unplug('RSER-RKV-0001');
  await engine.settle();
  expect(isSupported()).toBe('false');
});

test('a rate for all signals stays the one that was chosen, though some inputs only come near', () => {
  run.devices.setAllChannelsSamplesPerSec(0.5);
  const rate = (input: number) => run.devices.getSetting(`${kSettings}.1.streams.${input}.samplesPerSec.value`);
  expect([run.devices.getSetting('secsPerTick'), rate(6), rate(0)]).toEqual(['2', '0.5', '1']);
});

test('an offset is a setting of its recording: a copy has its own, and it goes with the settings', async () => {
  const act = async (devices: typeof run.devices, type: string, value: string) => {
    devices.performStreamAction(idOf(1), 5, type, value, () => {});
    await engine.settle();
  };
  const offset = (devices: typeof run.devices) => devices.getStreamStatus(idOf(1), 5, 'SetOffset');
  await act(run.devices, 'SetOffset', '10 %');
  const before = run.devices.proxySettings(idOf(1), { path: '' });
  const copy = run.devices.cloneSys(CloneDevManFlags.kNoTrigger);
  await act(copy, 'SetOffset', '40 %');
  expect([offset(copy), offset(run.devices)]).toEqual(['40', '10']);
  run.devices.setProxySettings(idOf(1), copy.proxySettings(idOf(1), { path: '' }) ?? {});
  copy.release();
  expect(offset(run.devices)).toBe('40');
  run.devices.setProxySettings(idOf(1), before ?? {});
  expect(offset(run.devices)).toBe('10');
  // Nothing of it reaches another recording with the unit.
  const other = await openTestRecording(engine, ['Q8-0001']);
  expect(other.devices.getStreamStatus(other.devices.getDeviceProxies()[0]!.getDeviceProxyId()!, 5, 'SetOffset')).toBe(
    '0',
  );
  other.close();
});

test('readback inputs follow the range of their output', () => {
  run.devices.clearAllDevices(() => {});
  run.devices.addDevice(unit('RSER-0002'));
  const [hub] = proxies();
  const ranges = () =>
    [4, 5, 6].map(input => run.devices.getSetting(`${kSettings}.0.streams.${input}.inputSettings.range.display`));
  expect(ranges()).toEqual(['10 V', '100 mA', '10 V']);
  hub?.setStimOutputRangeIndex(0, 3);
  expect(ranges()).toEqual(['10 V', '10 mA', '10 V']);
  hub?.setStimOutputRangeIndex(0, 1);
  expect(ranges()).toEqual(['1 V', '100 mA', '10 V']);
  expect(() => hub?.setStimOutputRangeIndex(2, 0)).toThrow('has no output 3');
});
