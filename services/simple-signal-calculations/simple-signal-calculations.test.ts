import 'libs/signal-calculation/supply-calculations';
import 'services/channel-signal-calculations/channel-signal-calculations-service';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { Size2d } from 'libs/geometry';
import type { SignalCalculation } from 'libs/signal-calculation/signal-calculation';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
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
  expect([names(), copy.disposed, panels.closed]).toEqual([['ECG low-pass'], true, 2]);

  const [filtered] = dataset.signals.calculated;
  const edit = makeEditCalculationViewModel(channelSignal(filtered), functions, {});
  edit.onDidFirstShow(panels);
  const change = edit.accessExtension<SimpleCalculationViewModel>(kDataViewExtension);
  expect(change.funcContents?.getParameterValue('Cutoff (Hz)')).toBe(12);
  change.selectCalculationType('Rectify');
  edit.apply();
  await engine.settle();
  expect([names(), panels.closed]).toEqual([['ECG rectified'], 3]);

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
