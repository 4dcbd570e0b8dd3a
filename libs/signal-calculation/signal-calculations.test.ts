import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import type { Signal } from 'libs/chart-dataset/signal';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { openDataset, type RecordedDataset } from 'libs/chart-dataset/testing/recorded-dataset';
import { callOnDeserializeCompleteOnNewObjects, createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import {
  defineSignalCalculation,
  editSignalCalculationDefinition,
} from 'libs/signal-calculation-api/signal-calculation-builder';
import {
  CustomizableCalculationDefinition,
  customizableExtn,
} from 'libs/signal-calculation-definition/extensions/calculation-definition-customize';
import { setSavedCalculationsLookup } from 'libs/signal-calculation-definition/used-saved-calculations';
import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { getNotificationsStore } from 'libs/varn-state/notifications-store';
import { ZorbelProjectImpl } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SignalCalculation } from './signal-calculation';
import { getSignalCalculations } from './signal-calculations-access';
import 'libs/varn-recordings/all-recording-parts';

(globalThis as { window?: unknown }).window ??= globalThis;

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
let engine: TestEngine;
let recorded: RecordedDataset;
let dataset: Dataset;
let history: UndoHistory;
let restoreLookup: () => void;
beforeEach(async () => {
  engine = startEngine();
  recorded = await openDataset(engine);
  ({ dataset } = recorded);
  history = new UndoHistory();
  setProjectUndoHistory(history);
  restoreLookup = setRecordingLookup(({ id }) => (id === dataset.id ? { id, name: 'Rat', dataset } : undefined));
});
afterEach(async () => {
  setProjectUndoHistory();
  restoreLookup();
  await engine.stop();
});

const recordedSignal = (index: number) => dataset.signals.recorded[index]!;
const names = () => dataset.signals.calculated.map(({ displayName }) => displayName);
const samplesOf = ({ id }: Signal, block = 0) => dataset.getBlockChannel(block, id)?.numberOfSamples ?? 0;
async function sample(seconds: number) {
  await recorded.run.sample(true);
  await engine.clock.advance(seconds);
  await recorded.run.sample(false);
  await engine.settle();
}

const settled = async <T>(built: T | PromiseLike<T>): Promise<T> => {
  const result = await built;
  await engine.settle();
  return result;
};
const define = (func: string, source: Signal, ...parameters: (number | string)[]) =>
  defineSignalCalculation().simple(func, [source], parameters);
const value = ({ id }: Signal, tick: number, block = 0) =>
  dataset.datasetSys.getSignalValue(0, id.zorbelId ?? '', block, tick);

test('a low-pass and a rate of a recorded signal are computed, and follow as sampling goes on', async () => {
  await sample(3);
  const heard: string[] = [];
  dataset.register(({ type }) => void heard.push(type));
  const lowPass = define('LowPass', recordedSignal(0), 40).build(dataset);
  expect([names(), lowPass.lastCalc.outputSignals[0]?.id.zorbelId]).toEqual([['ECG low-pass'], undefined]);
  await settled(lowPass.commit());
  const rate = await settled(
    define('CyclicMeasurement', recordedSignal(0), 'Rate', 'Heart - ECG').build(dataset).commit(),
  );
  const [filtered, perMinute] = [lowPass, rate].map(({ lastCalc }) => lastCalc.outputSignals[0]!) as [Signal, Signal];
  expect([names(), new Set(heard)]).toEqual([
    ['ECG low-pass', 'ECG rate'],
    new Set(['zorbel id arrived', 'data changed']),
  ]);
  expect(samplesOf(filtered)).toBe(samplesOf(recordedSignal(0)));
  const beats = value(perMinute, 2000);
  expect([beats > 40, beats < 150]).toEqual([true, true]);

  await sample(3);
  expect(samplesOf(filtered, 1)).toBe(samplesOf(recordedSignal(0), 1));
  expect(value(perMinute, 2000, 1)).toBeCloseTo(beats, -1);
});

test('a new signal has the subject of its sources from its first moment', async () => {
  dataset.subjects.setMultiSubject(true);
  recordedSignal(0).setSubject(new SubjectDescriptor('Anna'));
  const { lastCalc } = define('Scale', recordedSignal(0), 2).build(dataset);
  const subject = () => lastCalc.outputSignals[0]?.subject.name;
  expect(subject()).toBe('anna');
  await settled(lastCalc.checkAndUpdate());
  expect(subject()).toBe('anna');
});

test('another definition, undone and redone, keeps the signal', async () => {
  await sample(1);
  const { lastCalc } = await settled(define('Scale', recordedSignal(0), 2).build(dataset).commit());
  const [signal] = lastCalc.outputSignals as [Signal];
  const raw = value(recordedSignal(0), 500);
  const look = () => [signal.displayName, value(signal, 500) / raw, names().length];
  expect(look()).toEqual(['ECG scaled', 2, 1]);
  const { definition } = define('Rectify', recordedSignal(0));
  await settled(lastCalc.uaUseCalculationDefinition(definition));
  expect(look()).toEqual(['ECG rectified', Math.sign(raw), 1]);
  await settled(history.undo());
  expect(look()).toEqual(['ECG scaled', 2, 1]);
  await settled(history.redo());
  expect(look()).toEqual(['ECG rectified', Math.sign(raw), 1]);
});

test('calculations of calculations follow a new name and go when their source does', async () => {
  await sample(1);
  const first = await settled(define('Scale', recordedSignal(0), 2).build(dataset).commit());
  const [scaled] = first.lastCalc.outputSignals as [Signal];
  const second = await settled(define('Rectify', scaled).build(dataset).commit());
  const [rectified] = second.lastCalc.outputSignals as [Signal];
  expect([names(), value(rectified, 500)]).toEqual([
    ['ECG scaled', 'ECG scaled rectified'],
    Math.abs(2 * value(recordedSignal(0), 500)),
  ]);
  expect(
    [first, second].map(({ definition }) => definition.availableSources.map(({ displayName }) => displayName)),
  ).toEqual([
    dataset.signals.recorded.map(({ displayName }) => displayName),
    [...dataset.signals.recorded.map(({ displayName }) => displayName), 'ECG scaled'],
  ]);

  await settled(scaled.uaSetSignalName('Double'));
  expect(names()).toEqual(['Double', 'Double rectified']);
  await settled(history.undo());
  expect(names()).toEqual(['ECG scaled', 'ECG scaled rectified']);

  const third = await settled(define('Scale', recordedSignal(0), 3).build(dataset).commit());
  third.lastCalc.outputSignals[0]?.setName('ECG');
  await engine.settle();
  const { lastCalc } = third;
  const numbered = lastCalc.outputSignals[0]?.displayName ?? '';
  expect([numbered, lastCalc.definition.getRequestedSignalNames()]).toEqual(['ECG (1)', new Map([['Output', 'ECG']])]);
  lastCalc.outputSignals[0]?.setName(numbered);
  expect(lastCalc.definition.getRequestedSignalNames()).toEqual(new Map([['Output', 'ECG']]));

  const calculations = getSignalCalculations(dataset);
  expect(calculations.all.map(({ id }) => id)).toEqual(['calculation-1', 'calculation-2', 'calculation-3']);
  calculations.remove(second.lastCalc);
  await engine.settle();
  expect([names(), calculations.createNextId()]).toEqual([['ECG scaled', numbered], 'calculation-2']);
  expect(dataset.datasetSys.channelExists(rectified.id.zorbelId ?? '')).toBe(false);
});

test.each([true, false])(
  'an undo gives back the numbers that made names unique (taken up again: %s)',
  async isAgain => {
    const build = async (factor: number) => {
      const { lastCalc } = await settled(define('Scale', recordedSignal(0), factor).build(dataset).commit());
      return lastCalc.outputSignals[0] as Signal;
    };
    const [first, second] = [await build(2), await build(3)];
    const seen = [names()];
    const renamings: [Signal, string][] = [
      [first, 'Rate'],
      [second, 'Rate'],
      [first, 'Free'],
      [second, 'Other'],
    ];
    for (const [signal, name] of renamings) {
      await settled(signal.uaSetSignalName(name));
      // Whatever is taken up again keeps the name that it has.
      for (const calculation of isAgain ? getSignalCalculations(dataset).all : []) {
        await settled(calculation.checkAndUpdate());
      }
      seen.push(names());
    }
    expect(seen.slice(2)).toEqual([
      ['Rate', 'Rate (1)'],
      ['Free', isAgain ? 'Rate (1)' : 'Rate'],
      ['Free', 'Other'],
    ]);
    for (const before of seen.slice(0, -1).reverse()) {
      await settled(history.undo());
      expect(names()).toEqual(before);
    }
  },
);

test('a number that went with an undo does not come back when a source gets its name back', async () => {
  const source = recordedSignal(0);
  const build = async (from: Signal) =>
    (await settled(define('Scale', from, 2).build(dataset).commit())).lastCalc.outputSignals[0] as Signal;
  const [first, second] = [await build(source), await build(recordedSignal(1))];
  const look = () => [source, first, second].map(({ displayName }) => displayName);
  for (const signal of [first, second, source]) await settled(signal.uaSetSignalName('Rate'));
  const before = look();
  expect(before).toEqual(['Rate (2)', 'Rate', 'Rate (1)']);
  await settled(first.uaSetSignalName('Free'));
  await settled(history.undo());
  expect(look()).toEqual(before);
});

test('whoever takes an output that was removed gets no other signal in its place', async () => {
  vi.spyOn(console, 'trace').mockImplementation(() => {});
  await sample(1);
  const build = async (source: Signal) => (await settled(define('Scale', source, 2).build(dataset).commit())).lastCalc;
  const first = await build(recordedSignal(0));
  const second = await build(first.outputSignals[0]!);
  first.definition.remove(first.definition.graph.outputNodes[0]!);
  const other = first.definition.addOutput('Other');
  first.definition.connect(first.definition.graph.functionNodes[0]!, 0, other, 0);
  await settled(getSignalCalculations(dataset).completeEffects());
  getSignalCalculations(dataset).remove(first);
  const third = await build(recordedSignal(1));
  await settled(second.checkAndUpdate());
  expect([third.id, value(second.outputSignals[0]!, 500)]).toEqual(['calculation-3', Number.NaN]);
});

test('a signal is never calculated from itself, whatever was taken up already', async () => {
  await sample(1);
  const first = await settled(define('Scale', recordedSignal(0), 2).build(dataset).commit());
  const [scaled] = first.lastCalc.outputSignals as [Signal];
  const second = await settled(define('Rectify', scaled).build(dataset).commit());
  const [rectified] = second.lastCalc.outputSignals as [Signal];

  // As soon as a preview opens
  const preview = dataset.clone({ copyData: true, copyCalcs: { type: 'clone all' } });
  const [copy] = getSignalCalculations(preview).all;
  expect(copy?.definition.availableSources.some(({ isCalculated }) => isCalculated)).toBe(false);
  await preview.completeEffects();
  preview.dispose();

  first.lastCalc.definition.setSources([rectified.id]);
  expect((await first.lastCalc.checkAndUpdate()).isError).toBe(true);
  await engine.settle();
  expect(value(scaled, 500)).toBe(2 * value(recordedSignal(0), 500));
});

test('a value at the end of a name is no number that tells signals apart', async () => {
  for (let i = 0; i < 2; i++) await settled(define('Multiply', recordedSignal(1), 0.5).build(dataset).commit());
  const gas = recordedSignal(0);
  await settled(gas.uaSetSignalName('CO2'));
  const straight = define('Scale', gas, 2);
  const { functions } = straight.definition;
  editSignalCalculationDefinition(straight.definition, { functions }).replaceFunction(0, undefined);
  await settled(straight.build(dataset).commit());
  expect(names()).toEqual(['Respiration × 0.5', 'Respiration × 0.5 (1)', 'CO2 (1)']);
});

test('a calculation that fails says why on its function, and keeps what it had', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await sample(1);
  const { lastCalc, definition } = await settled(define('Scale', recordedSignal(0), 2).build(dataset).commit());
  const before = value(lastCalc.outputSignals[0]!, 500);
  const functionState = () => definition.graph.functionNodes[0]!.state;
  const node = definition.replaceFunction(definition.graph.functionNodes[0]!, definition.functions.byName('EventRate'));
  await engine.settle();
  expect([node.state.error, functionState().error]).toEqual(["'Events' needs a signal.", "'Events' needs a signal."]);
  expect(value(lastCalc.outputSignals[0]!, 500)).toBe(before);
  expect((await lastCalc.checkAndUpdate()).isError).toBe(true);
});

test('an error that a source has brought goes with it', async () => {
  await sample(1);
  const source = await settled(define('CyclicMeasurement', recordedSignal(0)).build(dataset).commit());
  const rate = await settled(define('EventRate', source.lastCalc.outputSignals[0]!).build(dataset).commit());
  const become = async (name: string) => {
    const { graph, functions } = source.definition;
    source.definition.replaceFunction(graph.functionNodes[0]!, functions.byName(name));
    await settled(getSignalCalculations(dataset).completeEffects());
    return rate.definition.graph.functionNodes[0]!.state.error;
  };
  expect([await become('Scale'), await become('CyclicMeasurement')]).toEqual([
    expect.stringContaining('needs a signal with events'),
    undefined,
  ]);
});

test('a preview has copies of the calculations, with the same signals', async () => {
  await sample(1);
  const { lastCalc } = await settled(define('Scale', recordedSignal(0), 2).build(dataset).commit());
  const preview = dataset.clone({ copyData: true, copyCalcs: { type: 'clone all' } });
  await preview.completeEffects();
  await engine.settle();
  const [copy] = preview.signals.calculated as [Signal];
  expect([copy.displayName, copy.id.equals(lastCalc.outputSignals[0]!.id)]).toEqual(['ECG scaled', true]);
  expect(preview.datasetSys.getSignalValue(0, copy.id.zorbelId ?? '', 0, 500)).toBe(2 * value(recordedSignal(0), 500));
  preview.dispose();
  await engine.settle();
  expect(value(lastCalc.outputSignals[0]!, 500)).toBe(2 * value(recordedSignal(0), 500));
});

test('several functions become one that the calculation calls, and stay so when stored', async () => {
  await sample(1);
  const built = define('Scale', recordedSignal(0), 2);
  const { definition } = built;
  definition.insertFunction(definition.functions.byName('Rectify'));
  const { customDefinition } = built.customize();
  expect([definition.displayName, customDefinition?.graph.functionNodes.map(({ state }) => state.displayName)]).toEqual(
    ['Custom', ['Scale', 'Rectify']],
  );
  const { lastCalc } = await settled(built.build(dataset).commit());
  const [signal] = lastCalc.outputSignals as [Signal];
  const raw = Math.abs(value(recordedSignal(0), 500));
  expect(value(signal, 500)).toBe(2 * raw);

  const inner = customDefinition!;
  inner.setFunctionParameterValue(inner.graph.functionNodes[0]!.state, 'Factor', 3);
  await settled(lastCalc.completeEffects());
  expect(value(signal, 500)).toBeCloseTo(3 * raw);

  const stored = JSON.parse(JSON.stringify(definition.write(value => value)));
  const read = CustomizableCalculationDefinition.read(stored, record => record as never);
  read.onZorbelLoadComplete(dataset);
  expect(JSON.parse(JSON.stringify(read.write(value => value)))).toEqual(stored);
  expect(customizableExtn(read).customizable?.customFunction?.definition.functionJs).toBe(inner.functionJs);
});

test('a saved calculation keeps its name, also when a recording brings a function of several that is called so', async () => {
  await sample(1);
  const raw = value(recordedSignal(0), 500);
  const functions = getCalculationFunctionsCollection();
  const built = define('Scale', recordedSignal(0), 2);
  built.customize();
  const name = built.definition.graph.functionNodes[0]!.state.func.name;
  const stored = JSON.parse(JSON.stringify(built.definition.write(value => value)));
  built.definition.dispose();

  const { functionJs } = define('Scale', recordedSignal(0), 7).definition.toFunction(name);
  functions.add(VarnCalculationFunction.fromString(functionJs, true));
  const saved = await settled(define(name, recordedSignal(0)).build(dataset).commit());
  const brought = CustomizableCalculationDefinition.read(stored, record => record as never);
  brought.onZorbelLoadComplete(dataset);
  const other = await settled(defineSignalCalculation().from(brought, { doNotClone: true }).build(dataset).commit());
  await settled(saved.lastCalc.checkAndUpdate());
  const factors = [saved, other].map(({ lastCalc }) => value(lastCalc.outputSignals[0]!, 500) / raw);
  expect(factors.map(Math.round)).toEqual([7, 2]);
  other.definition.dispose();
  expect(functions.byName(name)).toMatchObject({ userSaved: true });
  functions.remove(name);
});

test('a calculated signal stands in a lane of the chart, with its data', async () => {
  new TestFrames();
  const chart = await openSmallChart(engine);
  await chart.run.sample(true);
  await engine.clock.advance(1);
  await chart.run.sample(false);
  const [source] = chart.dataset.signals.recorded;
  const { lastCalc } = await settled(
    defineSignalCalculation().simple('LowPass', [source!], [40]).build(chart.dataset).commit(),
  );
  const [signal] = lastCalc.outputSignals as [Signal];
  chart.channelDescriptors.addEmpty(0).add(signal.id);
  const [lane] = chart.main.lanes;
  expect([lane?.signals.map(({ displayName }) => displayName), lane?.hasData(0)]).toEqual([['ECG low-pass'], true]);
});

test('saved calculations travel with the recording that uses them, and clash with others of their name', async () => {
  const functions = getCalculationFunctionsCollection();
  const { functionJs } = define('Rectify', recordedSignal(0)).definition.toFunction('Mine');
  const project = new Map([['Mine', { name: 'Mine', description: '', functionJs }]]);
  const restore = setSavedCalculationsLookup(() => ({
    find: name => project.get(name),
    add: (name, description, text) => {
      if (name === 'Scale') throw new Error('taken');
      project.set(name, { name, description, functionJs: text });
    },
  }));
  functions.add(VarnCalculationFunction.fromString(functionJs, true));
  const { lastCalc } = await settled(define('Mine', recordedSignal(0)).build(dataset).commit());
  const calculations = getSignalCalculations(dataset);
  const stored = calculations.write(value => value);
  expect(stored.savedCalculations).toEqual([project.get('Mine')]);

  project.set('Mine', { name: 'Mine', description: '', functionJs: 'another' });
  expect(calculations.getSavedCalcConflicts()).toEqual({
    conflictingSignals: lastCalc.outputSignals,
    conflictingSavedCalcs: stored.savedCalculations,
  });
  project.clear();
  expect(calculations.write(value => value).savedCalculations).toEqual(stored.savedCalculations);
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { definition } = lastCalc;
  definition.madeWith = [{ name: 'Scale', description: '', functionJs }, ...definition.madeWith];
  calculations.addAnyMissingSavedCalcsToProject();
  expect([...project.keys()]).toEqual(['Mine']);
  functions.remove('Mine');
  restore();
});

const reopen = async (from: Dataset, change = (stored: string) => stored) => {
  const context = new PersistenceContextImpl();
  const stored = JSON.parse(change(JSON.stringify(from.write(createSerialize(context)))));
  const read = Dataset.read(stored, createDeserialize(context));
  callOnDeserializeCompleteOnNewObjects(context);
  await settled(read.onZorbelLoadComplete(new ZorbelProjectImpl(engine.folder)));
  const [signal] = read.signals.calculated as [Signal];
  const [calculation] = getSignalCalculations(read).all;
  expect(signal.calculation).toBe(calculation);
  return { read, signal, remove: () => calculation && getSignalCalculations(read).remove(calculation) };
};

test('a result has the name that its file holds, and follows its source from then on', async () => {
  await settled(define('LowPass', recordedSignal(0), 40).build(dataset).commit());
  // Former versions did not rename it with its source.
  const { read, signal } = await reopen(dataset, stored => stored.replaceAll('ECG low-pass', 'Heart low-pass'));
  expect(signal.displayName).toBe('Heart low-pass');
  read.signals.recorded[0]?.setName('Left');
  await settled(read.completeEffects());
  expect(signal.displayName).toBe('Left low-pass');
});

test('a calculation whose function is gone keeps its signal, which can be named and deleted', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  await sample(1);
  const functions = getCalculationFunctionsCollection();
  const { functionJs } = define('Rectify', recordedSignal(0)).definition.toFunction('Brought');
  const brought = VarnCalculationFunction.fromString(functionJs, false);
  functions.add(brought);
  await settled(define('Brought', recordedSignal(0)).build(dataset).commit());

  functions.remove('Brought');
  const without = await reopen(dataset);
  const told = () => getNotificationsStore().notifications.map(({ options }) => options.details);
  expect(told().slice(-1)).toEqual(["A calculation function of name: 'Brought' is in use but could not be found."]);
  without.signal.setName('Mine');
  expect([without.signal.displayName, without.signal.requestedName]).toEqual(['Mine', 'Mine']);
  // As when its plug-in is authorised.
  const { calculation } = without.signal;
  expect(calculation?.hasFailed).toBe(true);
  functions.add(brought);
  await settled(getSignalCalculations(without.read).tryFailedAgain());
  const rectified = () => without.read.datasetSys.getSignalValue(0, without.signal.id.zorbelId ?? '', 0, 500);
  expect([without.signal.displayName, rectified(), calculation?.hasFailed]).toEqual([
    'Mine',
    Math.abs(value(recordedSignal(0), 500)),
    false,
  ]);
  const again = await reopen(without.read);
  expect([again.signal.displayName, value(again.signal, 500)]).toEqual([
    'Mine',
    Math.abs(value(recordedSignal(0), 500)),
  ]);
  without.remove();
  expect(without.read.signals.calculated).toEqual([]);

  functions.remove('Brought');
  const changed = await reopen(dataset);
  const { definition } = define('LowPass', changed.read.signals.recorded[0]!, 40);
  await settled((changed.signal.calculation as SignalCalculation).use(definition));
  expect(changed.signal.displayName).toBe('ECG low-pass');

  // It is there, and fails.
  const descriptor = { name: 'Pack' };
  const failure = { descriptor, type: 'error calling function', message: 'Error: Out of order' };
  functions.add(Object.assign(Object.create(brought), { apply: () => failure }));
  await reopen(dataset);
  functions.add(VarnCalculationFunction.fromString(functionJs.replaceAll('Output', 'Other'), false));
  await reopen(dataset);
  functions.remove('Brought');
  expect(told().slice(-2)).toEqual([
    expect.stringContaining("The function 'Brought' of the plug-in 'Pack' has failed: Out of order"),
    expect.stringContaining(`There are no data of "ECG rectified", calculated with 'Brought'.`),
  ]);
});

test('an error stands on the call that has it, and a signal is renamed whatever its functions are called', async () => {
  const { lastCalc } = await settled(define('LowPass', recordedSignal(0)).build(dataset).commit());
  const { definition } = lastCalc;
  const [first] = definition.graph.functionNodes;
  definition.insertFunction(first!.state.func, first, 0, definition.graph.outputNodes[0], 0);
  const calls = () => definition.graph.functionNodes.map(({ state }) => state);
  definition.setFunctionParameterValue(calls()[1]!, 'Cutoff (Hz)', -5);
  await engine.settle();
  expect(calls().map(({ error }) => error !== undefined)).toEqual([false, true]);

  const functions = getCalculationFunctionsCollection();
  functions.add(define('Scale', recordedSignal(0), 2).definition.toFunction('Output').func);
  const { lastCalc: saved } = await settled(define('Output', recordedSignal(0)).build(dataset).commit());
  saved.renameOutputSignal(saved.outputSignals[0]!.id, 'Mine');
  await engine.settle();
  expect(saved.outputSignals[0]?.displayName).toBe('Mine');
  functions.remove('Output');
});
