/** Whatever hardware comes and goes: calculations keep their inputs, and what was recorded keeps its name. */
import 'libs/varn-recordings/all-recording-parts';
import fs from 'node:fs';
import type { StreamRecord } from 'engine/devices/settings-tree';
import { kSimulatedUnits } from 'engine/devices/simulated-units';
import { simulation } from 'engine/objects/devices/simulation';
import { InputHWType } from 'engine/protocol/enums';
import { DatabaseFile } from 'engine/service/storage/database-file';
import type { TestEngine } from 'engine/testing/start-engine';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { invokeAsyncUserAction } from 'libs/undohistory/index';
import { requireExists } from 'libs/utility/assert';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { getDevices } from 'libs/varn-devices/devices';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { ExportRecordingSettingsAction } from 'libs/varn-project/exported-recording-settings';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { Selection } from 'libs/varn-selection/selection';
import { makeRandom } from 'libs/varn-testing/make-random';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { recordFor, settleRecording } from 'services/device-recording/testing/recording-run';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const mainWindow = openProjectWindow({ models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] });
new TestFrames(); // nothing is drawn here
let engine: TestEngine;
let study: Study;
let away: string | undefined;
afterEach(async () => {
  if (away) simulation.replug(away);
  away = undefined;
  await engine.clock.advance(0.5);
  await study.workspace.close();
});
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());

const hardware = (serial: string) => requireExists(getDevices().all.find(({ info }) => info.serial === serial));

/** "Q8-0001 3": the fourth input of that unit. */
const modelOf = (input: string) => {
  const [serial, place] = input.split(' ');
  return kSimulatedUnits.find(unit => unit.serial === serial)?.inputs[Number(place)];
};
const kindOf = (input: string) => `${modelOf(input)?.name} ${modelOf(input)?.kind}`;
/** Not so for the last four of a Q8 that was given the hardware of a Q4. */
const isThere = (input: string) => modelOf(input) !== undefined;

class Study extends OpenedProject {
  readonly recording = requireExists(this.opened[0]);
  readonly dataset = this.recording.dataset;
  readonly devices = this.recording.deviceManager;

  settle = () => settleRecording(engine, this.recording);
  clear = () => this.devices.uaClearAllDevices();
  add = (serial: string) => this.devices.uaAddDevices([hardware(serial)]);
  swap = (serial: string, place = 0) =>
    this.devices.uaSwitchHardwareForDevice(this.devices.deviceProxies[place]!.id, hardware(serial).info);
  filter = (id: SignalId) =>
    defineSignalCalculation()
      .simple('LowPass', [requireExists(this.dataset.signals.get(id))], [40])
      .build(this.dataset)
      .commit();
  switchOff = (name: string) =>
    this.dataset.signals.find(name)?.streamSettings?.uaUpdateSetting(undefined, '.enabled', false);
  record = () => recordFor(engine, this.recording, 0.2);
}

/** Which input feeds which recorded signal, by the engine's ids. */
function inputsOf({ deviceManager }: Recording): Map<string, string> {
  return new Map(
    deviceManager.deviceProxies.flatMap(({ recordedSignalIndices, lastUsedPhysicalDeviceInfo: { serial } }) =>
      recordedSignalIndices.map((slot, input) => [String(slot), `${serial} ${input}`] as const),
    ),
  );
}

/** The rule, told plainly. */
class Model {
  private before = new Map<string, string>();
  /** Who fed each signal last, and which one each input fed last. */
  private readonly owners = new Map<string, string>();
  private readonly lastSignals = new Map<string, string>();
  /** Who has data in a signal. */
  readonly recorders = new Map<string, Set<string>>();
  private readonly hasData = (input: string) => [...this.recorders.values()].some(inputs => inputs.has(input));
  /** What signals with data are called. */
  readonly names = new Map<string, string>();
  private hasDeleted = false;
  /** Signals that calculations take. */
  readonly sources = new Set<string>();

  check(study: Study, step: string): void {
    const { dataset, recording } = study;
    const inputs = inputsOf(recording);
    const came = [...inputs].filter(([, input]) => ![...this.before.values()].includes(input));
    const isNeeded = (signal: string | undefined) =>
      signal !== undefined && (this.names.has(signal) || this.sources.has(signal));
    // An undo may need what deleted data hung on: which places are free then depends on the saves since.
    if (step === 'add' && !this.hasDeleted) {
      expect(Object.fromEntries(inputs), 'devices that are there stay').toMatchObject(Object.fromEntries(this.before));
      const free = Array.from({ length: 99 }, (_, signal) => String(signal)).filter(
        signal => !this.before.has(signal) && !isNeeded(signal),
      );
      for (const [signal, input] of came) {
        const last = this.lastSignals.get(input);
        const owner = this.owners.get(signal) ?? '';
        if (isNeeded(last) && !this.before.has(last ?? '') && this.owners.get(last ?? '') === input)
          expect(signal, `${input} has its own back`).toBe(last);
        else if (!isNeeded(signal)) expect(signal, `${input} takes the lowest free one`).toBe(free.shift());
        else if (!this.recorders.get(signal)?.has(input)) {
          const recorders = [...this.recorders].flatMap(([of, inputs]) => (of === signal ? [...inputs] : []));
          const kinds = recorders.length > 0 ? recorders.map(kindOf) : [kindOf(owner)];
          expect([...new Set(kinds)], `${input} takes the place of ${kinds}`).toEqual([kindOf(input)]);
          expect(this.hasData(input), `${input} has signals of its own`).toBe(false);
        }
      }
    }
    for (const [signal, input] of inputs) {
      if (!isThere(input)) continue;
      this.owners.set(signal, input);
      this.lastSignals.set(input, signal);
    }
    this.before = inputs;

    const { all, recorded } = dataset.signals;
    if (step === 'delete data') {
      const withData = recorded.filter(signal => signal.hasData()).map(({ id }) => id.zorbelId);
      for (const id of this.names.keys()) if (!withData.includes(id)) this.names.delete(id);
      this.hasDeleted = true;
    }
    for (const signal of recorded) {
      const id = requireExists(signal.id.zorbelId);
      if (signal.hasData() && !this.names.has(id)) this.names.set(id, signal.displayName);
      expect(inputs.has(id) || isNeeded(id), `${signal.displayName} has something to show`).toBe(true);
    }
    const nameOf = (id: string) => dataset.signals.findByZorbelId(id)?.displayName;
    expect(
      [...this.names.keys()].map(id => [id, nameOf(id)]),
      'recorded names',
    ).toEqual([...this.names]);
    const names = all.map(({ displayName }) => displayName);
    expect(new Set(names).size, 'each has a name of its own').toBe(names.length);
    expect(names).toEqual(all.map(({ id }) => dataset.datasetSys.getChannelName(id.zorbelId ?? '')));
  }
}

/** What feeds each signal, what all are called, their colours, and where the chart begins a scale. */
const lookOf = ({ recording, dataset }: Study) => ({
  inputs: Object.fromEntries(inputsOf(recording)),
  names: dataset.signals.all.map(({ id, displayName, colorIndex }) => `${id.localId} ${displayName} ${colorIndex}`),
  blocks: dataset.blockHeaderTypes.slice(),
});

/** Only a recording that is shown has its devices. */
const show = ({ id }: Recording) =>
  getChartViewAccess(study.project)?.navigateToSubjectSet(new SubjectSet({ recordingId: id }));

async function open(folder: string): Promise<void> {
  study = await Study.open(mainWindow, folder);
  show(study.recording);
  await study.settle();
}
/** As if the program had been killed. Goes on in a copy. */
async function kill(): Promise<void> {
  study.history.commitAnyUnfinishedAction(true); // as it is a moment later
  await engine.settle();
  const folder = study.project.getProjectFolderPath();
  await engine.settle();
  fs.cpSync(folder, `${folder} x`, { recursive: true });
  await study.workspace.close();
  await open(`${folder} x`);
}

type Step = (study: Study) => unknown;
const remove: Step = s => s.clear();
const add =
  (serial: string): Step =>
  s =>
    s.add(serial);
const swap =
  (serial: string): Step =>
  s =>
    s.swap(serial);
const filter =
  (name: string): Step =>
  s =>
    s.filter(requireExists(s.dataset.signals.find(name), name).id);
const record: Step = s => s.record();
const undo: Step = s => s.history.undo();

/** A new recording has the Q8-0001. Signals are given with "–" when they have no data. */
const cases: Record<string, { steps: Step[]; expected: string }> = {
  'calculations go on when "Remove all" is undone': {
    steps: [remove, add('Q8-0002'), filter('Force'), filter('O2'), remove, undo, record],
    expected: 'EMG, Force, pH, pH temperature, O2, CO2, Temperature, ECG, Force low-pass, O2 low-pass',
  },
  'and when their device is added again': {
    steps: [filter('EMG'), remove, add('Q8-0002'), remove, add('Q8-0001'), record],
    expected: 'ECG, EMG, Respiration, Pulse, Pressure, Chest, Skin, Flow, EMG low-pass',
  },
  'also beside another one that comes first': {
    steps: [
      add('Q4-0001'),
      filter('ECG (1)'),
      filter('Respiration (1)'),
      remove,
      add('Q8-0001'),
      add('Q4-0001'),
      record,
    ],
    expected:
      'ECG, EMG, Respiration, Pulse, Pressure, Chest, Skin, Flow, ECG (1), Respiration (1), Square wave, Sine wave, ECG (1) low-pass, Respiration (1) low-pass',
  },
  'also beside another one that comes later': {
    steps: [
      add('Q4-0001'),
      filter('ECG (1)'),
      filter('Respiration (1)'),
      remove,
      add('Q4-0001'),
      add('Q8-0001'),
      record,
    ],
    expected:
      'Square wave, Sine wave, ECG, EMG, Respiration, Pulse, Pressure, Chest, ECG (1), Respiration (1), Skin, Flow, ECG (1) low-pass, Respiration (1) low-pass',
  },
  'a swap takes no name from what was recorded': {
    steps: [s => s.switchOff('EMG'), record, swap('Q4-0001')],
    expected: 'ECG, –Respiration (1), Respiration, Pulse, Pressure, Chest, Skin, Flow',
  },
  'nor does the undo of a swap': {
    steps: [s => s.switchOff('Respiration'), swap('Q4-0001'), record, undo],
    expected: 'ECG, Respiration, –Respiration (1), Sine wave, –Pressure, –Chest, –Skin, –Flow',
  },
  'nor does a device that comes back': {
    steps: [remove, add('Q4-0001'), record, add('Q8-0001')],
    expected:
      'ECG, Respiration, Square wave, Sine wave, –ECG (1), –EMG, –Respiration (1), –Pulse, –Pressure, –Chest, –Skin, –Flow',
  },
  'a calculation of an input that the device swapped in does not have waits for it': {
    steps: [filter('Chest'), swap('Q4-0001'), remove, add('Q8-0001'), record],
    expected: 'ECG, EMG, Respiration, Pulse, Pressure, Chest, Skin, Flow, Chest low-pass',
  },
  'a device that was swapped in and removed comes back into its signals': {
    steps: [record, swap('Q8-0002'), remove, add('Q8-0001'), undo, undo],
    expected: 'ECG, EMG, Respiration, Pulse, Pressure, Chest, Skin, Flow',
  },
};
let lastCase = 0;
test.each(Object.entries(cases))('%s', async (_what, { steps, expected }) => {
  study = await Study.open(mainWindow, `${getHost().facts.documents}/Case ${++lastCase}`, true);
  await study.settle();
  for (const step of steps) {
    await step(study);
    await study.settle();
  }
  const names = study.dataset.signals.all.map(one => `${one.hasData() ? '' : '–'}${one.displayName}`);
  expect(names.join(', ')).toEqual(expected);
});
test('of two equal units that are added together, each finds its own signals', async () => {
  study = await Study.open(mainWindow, `${getHost().facts.documents}/Together`, true);
  for (const step of [remove, add('Q4-0002'), record, remove]) {
    await study.settle();
    await step(study);
  }
  await study.devices.uaAddDevices(['Q4-0001', 'Q4-0002'].map(hardware));
  await study.settle();
  expect(inputsOf(study.recording)).toEqual(
    new Map(
      ['Q4-0002', 'Q4-0001'].flatMap((serial, unit) => [0, 1, 2, 3].map(i => [`${4 * unit + i}`, `${serial} ${i}`])),
    ),
  );
});

const deleteBlock: Step = ({ dataset, recording, history }) => {
  const ends = [makeTickPosition(0, 0), makeTickPosition(0, requireExists(dataset.blockLengths[0]))] as const;
  const selection = new Selection(dataset, undefined, ...ends);
  return invokeAsyncUserAction(() =>
    history.execute(new DeleteSelectionUserAction({ recording, inputs: { selection } })),
  );
};
test.each([
  ['swapped', [record, deleteBlock, swap('Q8-0002'), record]],
  ['removed', [record, deleteBlock, remove, add('Q8-0002'), record]],
])('deleted data leave no names behind when their device is %s', async (what, steps) => {
  const folder = `${getHost().facts.documents}/Deleted ${what}`;
  study = await Study.open(mainWindow, folder, true);
  for (const step of steps) {
    await study.settle();
    await step(study);
  }
  await study.settle();
  const names = () => study.dataset.signals.all.map(({ displayName }) => displayName).join(', ');
  const expected = 'EMG, Force, pH, pH temperature, O2, CO2, Temperature, ECG';
  expect(names()).toBe(expected);
  // The second save is without the deleted block, which only the history needed.
  for (const _ of [1, 2]) await study.workspace.save();
  await study.workspace.close({ isSaved: true });
  await open(folder);
  expect(names()).toBe(expected);
});

const switchOff: Step = s => s.switchOff('EMG');
test.each([
  ['', [record, remove, add('Q8-0002'), record]],
  [', or took the place of an input that was off', [switchOff, record, remove, add('Q8-0002'), record]],
  [', or that a swap had moved', [remove, add('Q8-0002'), swap('Q8-0001'), record]],
])('signals are shown after a crash as before, also those that came since the last save%s', async (_what, steps) => {
  study = await Study.open(mainWindow, `${getHost().facts.documents}/Killed ${steps.length}`, true);
  await study.settle();
  for (const step of steps) {
    await step(study);
    await study.settle();
  }
  const before = lookOf(study);
  await kill();
  expect(lookOf(study)).toEqual(before);
});

test('devices are where they were when the program is killed as a recording begins', async () => {
  const folder = `${getHost().facts.documents}/Killed at the start`;
  study = await Study.open(mainWindow, folder, true);
  for (const step of [swap('Q8-0002'), add('Q8-0001')]) {
    await study.settle();
    await step(study);
  }
  await study.settle();
  const before = inputsOf(study.recording);
  const copies: string[] = [];
  const { transaction } = DatabaseFile.prototype;
  const spy = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(function (this: DatabaseFile, run) {
    transaction.call(this, run);
    copies.push(`${folder} ${copies.length}`);
    fs.cpSync(folder, copies.at(-1) as string, { recursive: true });
  });
  await study.record();
  spy.mockRestore();
  const blocks: number[] = [];
  for (const copy of copies) {
    await study.workspace.close();
    await open(copy);
    expect(inputsOf(study.recording), copy).toEqual(before);
    blocks.push(study.dataset.blockLengths.length);
  }
  expect(new Set(blocks), 'before and after the block has begun').toEqual(new Set([0, 1]));
});

test('results have their names in recordings that are made or opened while there is no device', async () => {
  const folder = `${getHost().facts.documents}/No device`;
  study = await Study.open(mainWindow, folder, true);
  await study.settle();
  await study.dataset.subjects.uaSetMultiSubject(true);
  await study.dataset.signals.find('EMG')?.uaSetSubject('Rat');
  for (const step of [filter('EMG'), filter('Pressure'), remove]) await step(study);
  await study.settle();
  expect(study.dataset.signals.calculated.map(({ subject }) => subject.name)).toEqual(['rat', '']);
  const file = `${folder}/Settings.vtxset`;
  await new ExportRecordingSettingsAction(study.recording, file).doAsync();
  await study.project.createSessionFromRecordingAsync(study.recording, {});
  await study.project.createRecordingFromSettingsAsync(file);
  await study.settle();
  const names = () => study.opened.map(({ dataset }) => dataset.signals.calculated.map(one => one.displayName));
  const expected = Array(3).fill(['EMG low-pass', 'Pressure low-pass']);
  expect(names()).toEqual(expected);
  await study.workspace.save();
  await study.workspace.close({ isSaved: true });
  study = await Study.open(mainWindow, folder);
  await study.settle();
  expect(names()).toEqual(expected);
  for (const recording of study.opened) {
    show(recording);
    await study.settle();
    await recording.deviceManager.uaAddDevices([hardware('Q8-0001')]);
    await study.settle();
  }
  expect(names()).toEqual(expected);
  const sources = getSignalCalculations(study.dataset).all.flatMap(({ sourceSignals }) => sourceSignals);
  expect(sources.map(({ displayName }) => displayName)).toEqual(['EMG', 'Pressure']);
});

test('signals keep the rates of their own that they were given, in a new recording and after an opening', async () => {
  const folder = `${getHost().facts.documents}/Rates`;
  study = await Study.open(mainWindow, folder, true);
  await study.settle();
  const ratesOf = ({ dataset }: Recording) =>
    dataset.signals.recorded
      .slice(0, 2)
      .map(
        ({ streamSettings }) =>
          (streamSettings?.settingsSys.unwrapOrUndefined() as StreamRecord | undefined)?.samplesPerSec.value,
      );
  await study.devices.uaApplyAllSignalSamplingRate(100);
  await study.settle();
  await study.dataset.signals.at(0)?.streamSettings?.uaUpdateSetting(undefined, '.samplesPerSec', 2000);
  await study.settle();
  expect([study.devices.multiRate, ratesOf(study.recording)]).toEqual([true, [2000, 100]]);
  await study.history.undo();
  await study.settle();
  expect([study.devices.multiRate, ratesOf(study.recording)]).toEqual([false, [100, 100]]);
  await study.history.redo();
  await study.settle();
  const next = (await study.project.createSessionFromRecordingAsync(study.recording, {})).value as Recording;
  show(next);
  await settleRecording(engine, next);
  expect(ratesOf(next)).toEqual([2000, 100]);
  await study.workspace.save();
  await study.workspace.close({ isSaved: true });
  await open(folder);
  expect(ratesOf(study.recording)).toEqual([2000, 100]);
});

test('a front end that is plugged in gives the next data its unit', async () => {
  study = await Study.open(mainWindow, `${getHost().facts.documents}/Front end`, true);
  await study.settle();
  const unit = () => study.dataset.signals.at(0)?.getUnit(kPrototypeBlock).unwrapOrUndefined()?.unitName;
  expect(unit()).toBe('mV');
  simulation.plugFrontEnd('Q8-0001', 0, InputHWType.kThermistorPod);
  await study.settle();
  expect(unit()).toBe('°C');
  simulation.plugFrontEnd('Q8-0001', 0, InputHWType.kPulvane);
});

test.each([1, 5, 16, 29, 42])('whatever comes and goes, in whichever order: walk %i', async seed => {
  const { below, pick } = makeRandom(seed);
  study = await Study.open(mainWindow, `${getHost().facts.documents}/Walk ${seed}`, true);
  await study.settle();
  const model = new Model();
  const serials = ['Q8-0001', 'Q8-0002', 'Q4-0001'];
  const unused = () => {
    const used = study.devices.deviceProxies.map(({ lastUsedPhysicalDeviceInfo: { serial } }) => serial);
    const isThere = (serial: string) => getDevices().all.some(({ info }) => info.serial === serial);
    return serials.filter(serial => !used.includes(serial) && serial !== away && isThere(serial));
  };
  const steps: Record<string, () => unknown> = {
    record: async () => {
      if (study.devices.deviceProxies.length === 0 || away) return;
      await study.record();
      for (const [slot, input] of inputsOf(study.recording)) {
        model.recorders.set(slot, (model.recorders.get(slot) ?? new Set()).add(input));
      }
    },
    add: () => unused().length > 0 && study.add(pick(unused())),
    clear: () => study.clear(),
    switch: () => {
      const fed = study.dataset.signals.recorded.filter(({ id }) => inputsOf(study.recording).has(id.zorbelId!));
      const signal = fed[below(fed.length)];
      return signal?.streamSettings?.uaUpdateSetting(undefined, '.enabled', !signal.streamSettings.samplingEnabled);
    },
    swap: () => {
      const { length } = study.devices.deviceProxies;
      return length > 0 && study.swap(pick(serials.filter(serial => serial !== away)), below(length));
    },
    filter: async () => {
      const fed = study.dataset.signals.recorded.filter(({ id }) => inputsOf(study.recording).has(id.zorbelId!));
      if (fed.length === 0 || model.sources.size > 3) return;
      const { id } = pick(fed);
      await study.filter(id);
      model.sources.add(id.zorbelId!);
      await study.workspace.save();
    },
    unplug: async () => {
      if (away) simulation.replug(away);
      away = away ? undefined : pick(serials);
      if (away) simulation.unplug(away);
      await engine.clock.advance(0.5);
    },
    'delete data': async () => {
      if (study.dataset.blockLengths.length === 0) return;
      await deleteBlock(study);
    },
    undo: () => study.history.undo(),
    redo: () => study.history.redo(),
    reopen: async () => {
      const folder = study.project.getProjectFolderPath();
      await study.workspace.save();
      await study.workspace.close({ isSaved: true });
      await open(folder);
    },
    kill,
    copy: async () => {
      if (study.opened.length > 1) return;
      await study.project.createSessionFromRecordingAsync(study.recording, {});
      await study.settle();
      const results = study.opened.map(({ dataset }) => dataset.signals.calculated.map(one => one.displayName));
      expect(results[1], 'results of the copy').toEqual(results[0]);
      show(study.recording);
    },
  };
  const done: string[] = [];
  let first = study.history.currentPositionIndex;
  const looks = new Map<number, ReturnType<typeof lookOf>>();
  try {
    model.check(study, 'begin');
    let last = lookOf(study);
    looks.set(first, last);
    for (let i = 0; i < 14; i++) {
      const name = pick([...Object.keys(steps), 'add', 'clear', 'add', 'record']);
      if (name === 'undo' && study.history.currentPositionIndex <= first) continue;
      done.push(name);
      await steps[name]?.();
      await study.settle();
      const { recording, history } = study;
      done.push(`(${[...inputsOf(recording)].map(([signal, input]) => `${signal}: ${input}`)})`);
      model.check(study, name);
      // What was recorded or calculated since stays.
      if (['record', 'filter', 'reopen'].includes(name)) looks.clear();
      const now = lookOf(study);
      if (['reopen', 'kill'].includes(name)) expect(now).toEqual(last);
      if (name === 'reopen') first = history.currentPositionIndex;
      const known = looks.get(history.currentPositionIndex);
      if (['undo', 'redo'].includes(name) && known) expect(now).toEqual(known);
      looks.set(history.currentPositionIndex, now);
      last = now;
    }
  } catch (error) {
    (error as Error).message = `${done.join(' ')}: ${(error as Error).message}`;
    throw error;
  }
});
