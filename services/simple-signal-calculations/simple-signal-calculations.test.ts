import 'libs/varn-recordings/all-recording-parts';
import 'services/channel-signal-calculations/channel-signal-calculations-service';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { Size2d } from 'libs/geometry';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import {
  defineSignalCalculation,
  editSignalCalculationDefinition,
} from 'libs/signal-calculation-api/signal-calculation-builder';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { calculationMenu } from './calculation-menu';
import { describeDeletion } from './calculation-panels';
import { cloneStateForCalculationPreview } from './calculation-preview';
import type { DeleteCalculationModel } from './delete-calculation-model';
import { makeAddCalculationViewModel, makeEditCalculationViewModel } from './panel-view-models';
import type { SimpleCalculationViewModel } from './simple-calculation-view-model';
import { kDataViewExtension, kDeleteCalculationExtension } from './simple-signal-calculations-interfaces';

vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  new TestFrames();
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

async function open() {
  const chart = await openSmallChart(engine);
  setRecordingLookup(() => chart.recording);
  await chart.run.sample(true);
  await engine.clock.advance(2);
  await chart.run.sample(false);
  const { dataset, main } = chart;
  const functions = getCalculationFunctionsCollection();
  const [channelView] = main.lanes;
  const channelSignal = (signal = dataset.signals.recorded[0]!) => ({ channelView: channelView!, signal });
  const names = () => dataset.signals.calculated.map(({ displayName }) => displayName);
  return { ...chart, functions, channelSignal, names };
}

test('a calculation is tried in a copy, then added, changed and deleted in one step each', async () => {
  const { channelSignal, functions, names, history, dataset } = await open();
  const panels = { closed: 0, navigateTo: () => {}, closeActiveTab: () => void panels.closed++ };
  const add = makeAddCalculationViewModel(channelSignal(), functions, {});
  add.onDidFirstShow(panels);
  const editor = add.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  expect([editor.shownName, editor.func]).toEqual(['No calculation', undefined]);
  editor.selectCalculationType('LowPass');
  editor.funcContents?.onParameterValueChanged('Cutoff (Hz)', '12');
  await engine.settle();
  expect([editor.shownName, editor.error, names()]).toEqual(['Low-pass filter', undefined, []]);
  const { viewport, traits, diagram } = editor.definitionView.diagramView;
  const middle = () => viewport.offset.x + traits.extent(diagram.nodes).w / 2;
  viewport.setViewportSize(Size2d.create(600, 200).unwrap());
  expect(middle()).toBe(300);
  viewport.setViewportSize(Size2d.create(800, 200).unwrap());
  expect(middle()).toBe(400);
  expect(editor.mainChannel?.signals.map(({ displayName }) => displayName)).toEqual(['ECG', 'ECG low-pass']);
  const { dataset: copy } = add.state.discardable;
  add.apply();
  await engine.settle();
  expect([names(), copy.disposed, panels.closed]).toEqual([['ECG low-pass'], true, 3]);

  const [filtered] = dataset.signals.calculated;
  const edit = makeEditCalculationViewModel(channelSignal(filtered), functions, {});
  edit.onDidFirstShow(panels);
  const change = edit.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  expect(change.funcContents?.getParameterValue('Cutoff (Hz)')).toBe(12);
  change.selectCalculationType('Rectify');
  edit.apply();
  await engine.settle();
  expect([names(), panels.closed]).toEqual([['ECG rectified'], 4]);

  const remove = makeEditCalculationViewModel(channelSignal(filtered), functions, {});
  const deletion = remove.accessExtension<DeleteCalculationModel>(kDeleteCalculationExtension);
  expect(describeDeletion(deletion)).toHaveLength(1);
  remove.cancel();
  deletion.deleteCalculation();
  await engine.settle();
  expect(names()).toEqual([]);
  for (const expected of [['ECG rectified'], ['ECG low-pass'], []]) {
    await history.undo();
    await engine.settle();
    expect(names()).toEqual(expected);
  }
});

test('a chosen function replaces the whole calculation, with what the former one alone needed', async () => {
  const { channelSignal, functions, dataset } = await open();
  const [ecg, respiration] = dataset.signals.recorded;
  const custom = defineSignalCalculation().simple('Scale', [ecg!], [2]).customize();
  const { customDefinition } = custom;
  const added = customDefinition!.addFunction(functions.byName('Add'));
  const second = customDefinition!.addSource('Other', respiration!.id);
  customDefinition!.batch(() => {
    customDefinition!.connect(customDefinition!.graph.sourceNodes[0]!, 0, added, 0);
    customDefinition!.connect(second, 0, added, 1);
    customDefinition!.connect(added, 0, customDefinition!.addOutput('Sum'), 0);
  });
  editSignalCalculationDefinition(custom.definition).customize();
  const { lastCalc } = await custom.build(dataset).commit();
  await engine.settle();
  const [scaled] = dataset.signals.calculated;
  expect([lastCalc.outputSignals.length, lastCalc.sourceSignals.length]).toEqual([2, 2]);
  const difference = () => {
    const read = ({ id }: { id: { zorbelId?: string | undefined } }) =>
      dataset.datasetSys.getSignalValue(0, id.zorbelId ?? '', 0, 100);
    return read(scaled!) - read(ecg!);
  };
  expect(difference()).not.toBeCloseTo(0, 6);

  const panel = makeEditCalculationViewModel(channelSignal(scaled), functions, {});
  const editor = panel.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  const shown = [];
  for (const name of ['EventRate', 'Scale', 'CyclicMeasurement', 'SmoothSeconds', 'No calculation']) {
    editor.selectCalculationType(name);
    await engine.settle();
    const { graph } = editor.definition;
    const nodes = graph.nodes.map(({ state, inputs }) =>
      [state.displayName, ...inputs.map(({ node }) => node.state.displayName)].join('<'),
    );
    shown.push([nodes.join(' '), editor.error]);
    // The result that there was before is none of a calculation that gives none.
    expect(
      editor.mainChannel?.signals.some(({ calculation }) => calculation),
      name,
    ).toBe(!editor.error);
  }
  expect(shown).toEqual([
    ['Source EventRate<Source Output<EventRate', expect.stringMatching(/needs a signal with events/)],
    ['Source Scale<Source Output<Scale', undefined],
    ['Source CyclicMeasurement<Source Output<CyclicMeasurement', undefined],
    ['Source SmoothSeconds<Source Output<SmoothSeconds', undefined],
    ['Source Output<Source', undefined],
  ]);
  panel.apply();
  await engine.settle();
  expect([lastCalc.outputSignals, lastCalc.sourceSignals]).toEqual([[scaled], [ecg]]);
  expect(difference()).toBe(0);
});

test('a cyclic measurement begins with the preset that suits the signal', async () => {
  const { channelSignal, functions, dataset } = await open();
  const presets = dataset.signals.recorded.map(signal => {
    const add = makeAddCalculationViewModel(channelSignal(signal), functions, {});
    const editor = add.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
    editor.selectCalculationType('CyclicMeasurement');
    const preset = editor.funcContents?.getParameterValue('Preset') ?? 'General - Peaks';
    add.cancel();
    return `${signal.displayName}: ${preset}`;
  });
  expect(presets).toEqual([
    'ECG: Heart - ECG',
    'Respiration: Breathing - Respiration',
    'Square wave: General - Peaks',
    'Sine wave: General - Peaks',
  ]);
});

test('a signal far down a chain is the source of what is added to it, and known for what it was recorded as', async () => {
  const { channelSignal, functions, dataset } = await open();
  const last = () => dataset.signals.all.at(-1)!;
  const add = (name: string) => defineSignalCalculation().simple(name, [last()]).build(dataset).commit();
  await defineSignalCalculation().simple('HighPass', dataset.signals.recorded).build(dataset).commit();
  await add('SmoothSeconds');
  const choose = (name: string) => {
    const panel = makeAddCalculationViewModel(channelSignal(last()), functions, {});
    const editor = panel.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
    editor.selectCalculationType(name);
    const { signalName } = editor.sourceContents;
    const preset = editor.funcContents?.getParameterValue('Preset');
    return { panel, editor, shown: [signalName, preset] };
  };
  const measured = choose('CyclicMeasurement');
  expect(measured.shown).toEqual(['ECG high-pass smoothed', 'Heart - ECG']);
  measured.panel.cancel();
  await add('CyclicMeasurement');
  const again = choose('EventRate');
  expect(again.shown[0]).toBe(last().displayName);
  await engine.settle();
  expect([again.editor.error, again.editor.mainChannel?.signals.length]).toEqual([undefined, 2]);
  again.panel.cancel();
});

test('a saved calculation of two signals has a source for each', async () => {
  const { channelSignal, functions } = await open();
  const { definition } = defineSignalCalculation().empty();
  const divide = definition.addFunction(functions.byName('Divide'));
  definition.batch(() => {
    for (const input of [0, 1]) definition.connect(definition.addSource(), 0, divide, input);
    definition.connect(divide, 0, definition.addOutput(), 0);
  });
  functions.add(definition.toFunction('Ratio').func);
  const panel = makeAddCalculationViewModel(channelSignal(), functions, {});
  const editor = panel.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  editor.selectCalculationType('Ratio');
  await engine.settle();
  expect([editor.error, editor.definition.graph.sourceNodes.map(({ state }) => state.signalName)]).toEqual([
    undefined,
    ['ECG', 'ECG'],
  ]);
  panel.cancel();
  functions.remove('Ratio');
});

test('a calculation that others need cannot be deleted', async () => {
  const { channelSignal, functions, dataset } = await open();
  const { lastCalc } = await defineSignalCalculation()
    .simple('LowPass', [dataset.signals.recorded[0]!])
    .build(dataset)
    .commit();
  const [filtered] = lastCalc.outputSignals;
  await defineSignalCalculation().simple('Scale', [filtered!]).build(dataset).commit();
  const panel = makeEditCalculationViewModel(channelSignal(filtered), functions, {});
  const deletion = panel.accessExtension<DeleteCalculationModel>(kDeleteCalculationExtension);
  expect(describeDeletion(deletion)[0]?.message.details).toMatch(/: ECG low-pass scaled$/);
  panel.cancel();
});

test('no update takes away an output that others are made from', async () => {
  vi.spyOn(console, 'trace').mockReturnValue();
  const { channelSignal, functions, dataset, names } = await open();
  const built = defineSignalCalculation().simple('LowPass', [dataset.signals.recorded[0]!]);
  const { definition } = built;
  definition.connect(definition.graph.sourceNodes[0]!, 0, definition.addOutput('Second'), 0);
  const { lastCalc } = await built.build(dataset).commit();
  const [first, second] = lastCalc.outputSignals;
  await defineSignalCalculation().simple('SmoothSeconds', [second!]).build(dataset).commit();
  const panel = makeEditCalculationViewModel(channelSignal(first), functions, {});
  const editor = panel.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  editor.funcContents?.onParameterValueChanged('Cutoff (Hz)', '12');
  expect(editor.error).toBe(undefined);
  editor.selectCalculationType('HighPass');
  await engine.settle();
  expect(editor.error).toMatch(/remove ECG1, .* calculated: ECG1 smoothed\./);
  getSignalCalculations(dataset).remove(getSignalCalculations(dataset).all[1]!);
  expect(editor.error).toBe(undefined);
  panel.apply();
  await engine.settle();
  expect(names()).toEqual(['ECG high-pass']);
});

test('a preview that cannot be made leaves no copy', async () => {
  const { functions, dataset } = await open();
  const { lastCalc } = defineSignalCalculation().simple('Scale', [dataset.signals.recorded[0]!]).build(dataset);
  getSignalCalculations(dataset).remove(lastCalc);
  const clone = vi.spyOn(dataset, 'clone');
  const extra = { dispose: vi.fn() };
  const calculation = lastCalc as SignalCalculation;
  expect(cloneStateForCalculationPreview({ type: 'for edit', calculation }, { extra, functions })).toEqual({
    type: 'failed',
    reason: 'Could not find calculation in the cloned dataset by its index: -1',
  });
  expect([clone.mock.results[0]?.value.disposed, extra.dispose.mock.calls.length]).toEqual([true, 1]);
});

test('a calculation becomes one of several functions in a preview', async () => {
  const { functions, dataset } = await open();
  const { lastCalc } = await defineSignalCalculation()
    .simple('Scale', [dataset.signals.recorded[0]!])
    .build(dataset)
    .commit();
  const preview = cloneStateForCalculationPreview(
    { type: 'for customize', calculation: lastCalc },
    { extra: {}, functions },
  );
  if (preview.type === 'failed') expect.fail(preview.reason);
  const { calculation } = preview.state.discardable;
  expect([calculation.id, calculation.definition.isCustom, calculation.definition.displayName]).toEqual([
    lastCalc.id,
    true,
    'Scale',
  ]);
  expect(lastCalc.definition.isCustom).toBe(false);
  preview.state.dispose();
});

test('the menu of calculations', () => {
  const select = vi.fn();
  const categories = [{ name: 'Alone' }, { name: 'Several', calcs: ['Plain', { label: 'Later', value: '' }] }];
  const menu = calculationMenu(select, [], categories);
  expect(menu.map(({ label }) => label)).toEqual(['No calculation', 'categories', 'Alone', 'Several']);
  menu[2]?.callback?.();
  expect(menu[3]?.childrenItems?.map(({ enabled }) => enabled)).toEqual([true, false]);
  const saved = calculationMenu(select, [{ name: 'Mine' }], categories).at(-1);
  saved?.childrenItems?.[0]?.callback?.();
  expect(select.mock.calls).toEqual([
    ['Alone', 'Alone'],
    ['Mine', 'Mine'],
  ]);
});
