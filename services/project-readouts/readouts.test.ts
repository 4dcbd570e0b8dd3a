import 'libs/varn-recordings/all-recording-parts';
import { TRecordIndexConsts, UnitPrefix } from 'engine/protocol/enums';
import { kReadAround } from 'engine/protocol/sample-messages';
import { Store } from 'engine/service/samples/sampling-store';
import { kOnward } from 'engine/service/service';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import type { DeltaStart } from 'libs/varn-delta/delta-start';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import type { Recording } from 'libs/varn-recordings/recording';
import { newRecording } from 'libs/varn-recordings/testing/new-recording';
import { TestShell } from 'libs/window-manager/testing/test-shell';
import { type DataRecord, kWindowRequests } from 'libs/window-manager/window-requests';
import { UnitSysImpl } from 'libs/zorbel/index';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { ReadoutDescriptor } from './readout-descriptor';
import { ReadoutManager } from './readout-manager';
import {
  kReadoutDataKey,
  kReadoutSettingsKey,
  kTimeReadoutDataKey,
  type ReadoutData,
  ReadoutSettingsSchema,
} from './readout-messages';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));

let engine: TestEngine;
let recording: Recording;
let shell: TestShell;
let lastWindow = 1;
beforeAll(async () => {
  (globalThis as { window?: unknown }).window ??= globalThis;
  engine = startEngine();
  shell = new TestShell('1');
  shell.on(kWindowRequests.kCreateWindow, (_type, requestId) =>
    shell.send(kWindowRequests.kCreateWindowFinished, requestId, ++lastWindow),
  );
  shell.on(kWindowRequests.kCloseWindow, id => shell.send(kWindowRequests.kCloseWindowFinished, id));
  recording = await newRecording(engine, await findHardware(engine));
});
afterAll(() => engine.stop());

const shown = (): ReadoutData =>
  shell.sent
    .filter(([name]) => name === kWindowRequests.kSendDataToChild)
    .map(([, , record]) => record as { dataKey: string; data: ReadoutData })
    .findLast(({ dataKey }) => dataKey === kReadoutDataKey)?.data as ReadoutData;

async function sample(seconds: number, meanwhile = async () => {}): Promise<void> {
  const started = recording.setSampling(true);
  await engine.clock.advance(0);
  await started;
  await engine.clock.advance(seconds);
  await meanwhile();
  await recording.setSampling(false);
}

test('a readout shows the newest values while sampling, is stored, and leaves nothing in the dataset', async () => {
  const { dataset } = recording;
  const [ecg] = dataset.signals.recorded;
  const manager = new ReadoutManager(recording);
  manager.init();
  await manager.openReadoutAndWait(ecg!.id);
  await manager.openReadoutAndWait(ecg!.id.clone());
  const [readout] = manager.readouts;
  expect([manager.readouts.length, dataset.signals.calculated.length]).toEqual([1, 0]);
  expect(dataset.datasetSys.getStoredChannels().calculatedChannels).toEqual([]);

  await sample(2, async () => {
    await engine.settle();
    for (let step = 0; step < 12; step++) readout!.sendDataToWindow();
    const { value, signalName, unit, trendVisible } = shown();
    expect([Number.isFinite(Number(value)), signalName, unit, trendVisible]).toEqual([true, 'ECG', 'mV', true]);
  });

  const settings = { ...shown(), decimalPlaces: 4, unitVisible: false };
  shell.deliver(kWindowRequests.kSendDataToMain, readout!.id, { dataKey: kReadoutSettingsKey, data: settings });
  ecg!.setName('Lead II');
  expect(shown()).toMatchObject({ signalName: 'Lead II', decimalPlaces: 4, unitVisible: false });

  const stored = JSON.parse(JSON.stringify(manager.write()));
  manager.dispose();
  await vi.waitFor(() => expect(readout!.id).toBeUndefined());
  expect([manager.readouts.length, manager.closingWithoutPersist.size]).toEqual([1, 0]);
  expect(ReadoutManager.read(recording, stored).write()).toEqual(manager.write());
});

test('with a delta reference no bare value is shown, also while the drive is busy with the reference', async () => {
  const { dataset } = recording;
  const deltaStart = dataset.deltaStart as DeltaStart;
  const manager = new ReadoutManager(recording);
  manager.init();
  deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 100 }, undefined);
  await sample(2, async () => {
    await engine.settle();
    const answers = [{ starts: [], samples: [] }];
    engine.service.answerFirst(kReadAround, () => answers.shift() ?? kOnward);
    await manager.openReadoutAndWait(dataset.signals.recorded[0]!.id);
    const [readout] = manager.readouts;
    const texts = Array.from({ length: 12 }, () => {
      readout!.sendDataToWindow();
      return shown().value;
    });
    await engine.settle();
    readout!.sendDataOnce();
    expect([...new Set(texts), shown().value]).toEqual(['No data', expect.stringMatching(/^Δ /)]);
  });
  deltaStart.clear();
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('while a slow drive keeps calculations waiting, a recorded signal shows the present value and a calculated one none', async () => {
  const { dataset } = recording;
  const [ecg] = dataset.signals.recorded;
  await defineSignalCalculation().simple('Scale', [ecg!], [2]).build(dataset).commit();
  await engine.settle();
  const [doubled] = dataset.signals.calculated;
  const manager = new ReadoutManager(recording);
  manager.init();
  for (const { id } of [ecg!, doubled!]) await manager.openReadoutAndWait(id);
  for (const readout of manager.readouts) {
    readout.setReadoutSettings({ ...ReadoutSettingsSchema.parse(readout), averagingTimeMs: 30_000 });
  }
  const texts = () =>
    manager.readouts.map(readout => {
      for (let step = 0; step < 12; step++) readout.sendDataToWindow();
      return Number.isFinite(Number(shown().value.replace('−', '-'))) ? 'value' : shown().value;
    });
  await sample(2, async () => {
    await engine.settle();
    expect(texts()).toEqual(['value', 'value']);
    const { append } = Store.prototype;
    const late: (() => void)[] = [];
    const files = vi.spyOn(Store.prototype, 'append').mockImplementation(function (this: Store, ...samples) {
      late.push(() => append.apply(this, samples));
    });
    await engine.clock.advance(0.5);
    expect(texts()).toEqual(['value', 'value']);
    await engine.clock.advance(1);
    expect(texts()).toEqual(['value', 'No data']);
    files.mockRestore();
    for (const arrive of late) arrive();
    await engine.settle();
    expect(texts()).toEqual(['value', 'value']);
  });
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('what changes only with each breath is shown all the time', async () => {
  const { dataset } = recording;
  const breathing = dataset.signals.recorded.find(({ displayName }) => displayName === 'Respiration')!;
  const detection = ['Rate', 'General - Simple threshold', 0] as const;
  await defineSignalCalculation().simple('CyclicMeasurement', [breathing], detection).build(dataset).commit();
  await engine.settle();
  const manager = new ReadoutManager(recording);
  manager.init();
  await manager.openReadoutAndWait(dataset.signals.calculated[0]!.id);
  const [readout] = manager.readouts;
  await sample(12, async () => {
    const values: string[] = [];
    for (let i = 0; i < 10; i++) {
      await engine.clock.advance(0.5);
      await engine.settle();
      readout!.sendDataOnce();
      values.push(shown().value);
    }
    expect(values).not.toContain('No data');
  });
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('after a pause no value of before counts, however long the mean is', async () => {
  const { dataset } = recording;
  const manager = new ReadoutManager(recording);
  manager.init();
  await manager.openReadoutAndWait(dataset.signals.calculated.at(-1)!.id);
  const [readout] = manager.readouts;
  readout!.setReadoutSettings({ ...ReadoutSettingsSchema.parse(readout), averagingTimeMs: 30_000 });
  const look = () => {
    readout!.sendDataOnce();
    return shown().value;
  };
  await sample(12, async () => {
    await engine.settle();
    expect(Number(look())).not.toBeNaN();
  });
  await sample(0.5, async () => {
    await engine.settle();
    expect(look()).toBe('No data');
  });
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('values in another unit neither count from the delta reference nor get into a mean with those before', async () => {
  const { dataset } = recording;
  const [ecg] = dataset.signals.recorded;
  const deltaStart = dataset.deltaStart as DeltaStart;
  const manager = new ReadoutManager(recording);
  manager.init();
  await manager.openReadoutAndWait(ecg!.id);
  const [readout] = manager.readouts;
  readout!.setReadoutSettings({ ...ReadoutSettingsSchema.parse(readout), averagingTimeMs: 30_000 });
  deltaStart.setPosition({ blockIndex: 0, offsetInBlock: 100 }, undefined);
  const valueWhileSampling = async () => {
    await sample(1, async () => {
      await engine.settle();
      for (let step = 0; step < 12; step++) readout!.sendDataToWindow();
    });
    return shown().value;
  };
  expect(await valueWhileSampling()).toMatch(/^Δ /);

  const unit = new UnitSysImpl();
  unit.setTwoPointConversionValues('0', '1000', '1', '1001', 'V', UnitPrefix.kMilli, true, 'Pa', UnitPrefix.kKilo, 3);
  const { kPrototypeRecord } = TRecordIndexConsts;
  dataset.datasetSys.setUnitSys(ecg!.id.zorbelId!, kPrototypeRecord, kPrototypeRecord, unit);
  expect(Math.abs(Number(await valueWhileSampling()) - 1000)).toBeLessThan(5);
  expect(shown().unit).toBe('kPa');
  deltaStart.clear();
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('the newest value stays after a recording, whatever was under the pointer before it', async () => {
  let isFollowing = false;
  const readout = new ReadoutDescriptor(recording.dataset.signals.recorded[0]!.id, recording, {
    onWindowClosed: () => {},
    getDataValueAtCursor: () => ({ dataValue: 77, isDelta: false }),
    getCanSendIncomingDataToWindow: () => isFollowing,
  });
  await readout.createWindow(readout.createDataPayload());
  readout.setCursorPosition({ blockIndex: 0, offsetInBlock: 100 });
  expect(shown().value).toBe('77');
  isFollowing = true;
  readout.sendDataOnce();
  isFollowing = false;
  readout.sendCursorPositionDataToWindow(); // as when a calculation has reached the end
  expect(shown().value).not.toBe('77');
  await readout.closeWindow();
});

test('a value is neither taken for one at another place nor for one in another unit', async () => {
  const { dataset } = recording;
  const [ecg] = dataset.signals.recorded;
  let found: { dataValue: number; isDelta: boolean } | undefined = { dataValue: 77, isDelta: false };
  const readout = new ReadoutDescriptor(ecg!.id, recording, {
    onWindowClosed: () => {},
    getDataValueAtCursor: () => found,
    getCanSendIncomingDataToWindow: () => false,
  });
  await readout.init();
  await engine.settle();
  const newest = readout.createDataPayload();
  await readout.createWindow(newest);
  const { value, unit: unitBefore } = newest.data as ReadoutData;
  expect(Number(value)).not.toBeNaN();
  const unit = new UnitSysImpl();
  unit.setTwoPointConversionValues('0', '0', '1', '5', 'V', UnitPrefix.kMilli, true, 'N', UnitPrefix.kNoPrefix, 3);
  const last = dataset.getNumberOfBlocks() - 1;
  dataset.datasetSys.setUnitSys(ecg!.id.zorbelId!, last, last, unit);
  await vi.waitFor(() => expect(readout.unit).toBe('N'));
  expect(shown()).toMatchObject({ value, unit: unitBefore });

  readout.setCursorPosition({ blockIndex: 0, offsetInBlock: 100 });
  expect(shown().value).toBe('77');
  found = undefined;
  readout.setCursorPosition({ blockIndex: 1, offsetInBlock: 100 });
  expect(shown().value).toBe('No data');
  await readout.closeWindow();
  readout.dispose();
});

test.each([
  ['presses "Start" in the main window', true, false, 1],
  ['types there', true, true, 0],
  ['works in another window', false, false, 0],
])(
  'the readouts come to the front when a recording begins and the user %s',
  async (_what, hasFocus, isTyping, times) => {
    const manager = new ReadoutManager(recording);
    manager.init();
    await manager.openReadoutAndWait(recording.dataset.signals.recorded[0]!.id);
    shell.sent.length = 0;
    vi.stubGlobal('document', { hasFocus: () => hasFocus, activeElement: { matches: () => isTyping } });
    await sample(1);
    vi.unstubAllGlobals();
    expect(shell.sent.filter(([name]) => name === kWindowRequests.kFocusWindow)).toHaveLength(times);
    manager.closeAllReadoutWindows(true);
    manager.dispose();
  },
);

test('a readout whose recording is chosen again at once has its values again', async () => {
  const manager = new ReadoutManager(recording);
  manager.init();
  await manager.openReadoutAndWait(recording.dataset.signals.recorded[0]!.id);
  const [readout] = manager.readouts;
  const former = readout!.id;
  manager.dispose();
  manager.init();
  manager.openAllReadoutWindows();
  await vi.waitFor(() => expect([undefined, former]).not.toContain(readout!.id));
  await sample(1, async () => {
    await engine.settle();
    readout!.sendDataOnce();
    expect(Number(shown().value)).not.toBeNaN();
  });
  manager.closeAllReadoutWindows(true);
  manager.dispose();
});

test('a time readout that is opened while its recording is being sampled shows the time', async () => {
  await sample(1, async () => {
    const manager = new ReadoutManager(recording);
    manager.init();
    manager.timeReadout.createTimeReadout();
    const times = () => shell.sent.filter(([, , record]) => (record as DataRecord)?.dataKey === kTimeReadoutDataKey);
    await vi.waitFor(() => expect(times()).not.toHaveLength(0));
    manager.dispose();
    await vi.waitFor(() => expect(manager.timeReadout.canBeCreated).toBe(true));
  });
});

test('the readout that the user closes is forgotten, and the time readout opens again only when the program closed it', async () => {
  const manager = new ReadoutManager(recording);
  manager.init();
  const { timeReadout } = manager;
  await manager.openReadoutAndWait(recording.dataset.signals.recorded[1]!.id);
  timeReadout.createTimeReadout();
  await vi.waitFor(() => expect(timeReadout.id).toBeDefined());
  manager.closeAllReadoutWindows(false);
  await vi.waitFor(() => expect(timeReadout.canBeCreated).toBe(true));
  expect([manager.readouts.length, timeReadout.isOpen]).toEqual([1, true]);

  manager.openAllReadoutWindows();
  await vi.waitFor(() => expect([timeReadout.id, manager.readouts[0]!.id]).not.toContain(undefined));
  manager.closeAllReadoutWindows(true);
  await vi.waitFor(() => expect(manager.readouts).toHaveLength(0));
  expect(timeReadout.isOpen).toBe(false);
  manager.dispose();
});
