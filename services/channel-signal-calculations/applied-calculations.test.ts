/*
 * Runs calculations on a small chart with a test engine and checks that lanes, regions, names,
 * colours and values survive applying, removing, undo and redo. The tests share one starting
 * state, a low-pass filter of the first recorded signal shown in that signal's lane, and go on
 * from there. Most steps are followed by settling the engine, so that its work is done before
 * anything is compared. Expected states are often captured on the way and compared again after the
 * history has been walked back or forth.
 */
import 'libs/varn-recordings/all-recording-parts';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { LinearScaling } from 'libs/chart-dataset/linear-scaling';
import { setRecordingLookup } from 'libs/chart-dataset/recording-lookup';
import { NamesAroundAction, NamesAroundActionSchema } from 'libs/chart-dataset/signal-names';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { getSignalCalculations } from 'libs/signal-calculation/signal-calculations-access';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { VarnCalculationFunction } from 'libs/signal-calculation-functions/calculation-function';
import { getCalculationFunctionsCollection } from 'libs/signal-calculation-functions/calculation-functions-access';
import { ChannelDescriptors } from 'libs/varn-channels/channel-descriptors';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { kChannelSignalCalculationsExtension } from 'libs/varn-channels-api/built-in-extensions';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { createSimpleCalculation } from 'services/project-readouts/create-simple-calculation';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { AppliedCalculations } from './applied-calculations';
import './channel-signal-calculations-service';

// Hoisted above the imports, so that modules which touch window while loading find it.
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

/**
 * The type has to be named by hand, as the key alone does not carry it here.
 */
const appliedTo = (channels: ChannelDescriptors) =>
  channels.accessExtension<AppliedCalculations>(kChannelSignalCalculationsExtension);

/** Two seconds of data and a low-pass filter of the first signal, in the channel of that signal. */
async function openWithFilter() {
  const chart = await openSmallChart(engine);
  // Any lookup of a recording leads to this chart's, whatever is asked for.
  setRecordingLookup(() => chart.recording);
  await chart.run.sample(true);
  // Time passes by hand between the start and the stop of sampling, so the amount of data is the
  // same in each run.
  await engine.clock.advance(2);
  await chart.run.sample(false);
  const { dataset, channelDescriptors: channels } = chart;
  const applied = appliedTo(channels);
  const [source] = dataset.signals.recorded;
  // Applies a function to the first recorded signal unless told otherwise, into the first lane and
  // without its sources. The new calculation is taken from the end of the list, so the action must
  // be finished first.
  const apply = async (name: string, signal = source!) => {
    const { definition } = defineSignalCalculation().simple(name, [signal]);
    await applied.uaApplySignalCalculation(definition, {
      channel: channels.all[0]!,
      includeSourceSignalsInChannel: false,
    });
    await engine.settle();
    return getSignalCalculations(dataset).all.at(-1)!;
  };
  const calculation = await apply('LowPass');
  // One list of display names per lane, read anew at each call.
  const names = () => channels.all.map(channel => channel.signals(dataset).map(({ displayName }) => displayName));
  return { ...chart, channels, applied, apply, calculation, names };
}

test('a region on an output that was removed gets no other signal in its place', async () => {
  vi.spyOn(console, 'trace').mockReturnValue();
  const { applied, apply, calculation, dataset } = await openWithFilter();
  const { definition, outputSignals } = calculation;
  const [start, end] = [100, 200].map(offsetInBlock => ({ blockIndex: 0, offsetInBlock }));
  const signalSet = SignalSet.create(
    dataset,
    outputSignals.map(({ id }) => id),
  );
  const region = getDatasetRegions(dataset).createRegion('own', start!, end!, signalSet);
  // The region's output is replaced by another one fed from the same function, so the calculation
  // still has an output, but not that of the region.
  definition.remove(definition.graph.outputNodes[0]!);
  definition.connect(definition.graph.functionNodes[0]!, 0, definition.addOutput('Other'), 0);
  await engine.settle();
  await applied.uaRemoveSignalCalculation(calculation);
  // A new calculation may get the id of the removed one, which is what could make the region pick
  // up a foreign signal.
  await apply('Rectify', dataset.signals.recorded[1]);
  expect(region.signalSet.names).toEqual([]);
});

test('what is calculated into a lane changes no region, nor does its undo', async () => {
  const { apply, channels, dataset, history } = await openWithFilter();
  const regions = getDatasetRegions(dataset);
  const [start, end] = [100, 200].map(offsetInBlock => ({ blockIndex: 0, offsetInBlock }));
  const [source] = dataset.signals.recorded;
  // The ids are copied, so the region holds the signals that the lane has now and not those that
  // are added later.
  regions.createRegion('lane', start!, end!, SignalSet.create(dataset, [...channels.all[0]!.signalIds]));
  regions.createRegion('source', start!, end!, SignalSet.create(dataset, [source!.id]));
  const names = () => regions.items.map(({ signalSet }) => signalSet.names);
  const before = [['ECG', 'ECG low-pass'], ['ECG']];
  await apply('Derivative');
  expect(names()).toEqual(before);
  await history.undo();
  await engine.settle();
  expect(names()).toEqual(before);
});

test('a lane has its scale back when the signal goes to which it has fitted itself', async () => {
  const { history, main, apply } = await openWithFilter();
  const [lane] = main.lanes;
  // Both the lane's own transform and the keys of its per-signal transforms, since a fit could
  // leave either behind.
  const scale = () => [lane!.channelViewYState.transform, [...lane!.channelViewYState.signalTransforms.keys()]];
  lane!.setYRange(new LinearScaling(0.5, 0.1));
  const before = scale();
  await apply('Derivative');
  expect(lane!.getUnitName(0)).toBe('mixed units');
  lane!.autoScale(); // as it does when the values have come
  await lane!.fitting;
  // Proves that the fit has changed something, without which the comparison after the undo would
  // say nothing.
  expect(scale()).not.toEqual(before);
  await history.undo();
  expect(scale()).toEqual(before);
});

test('a calculation is applied to a channel and removed with its signals, each in one step', async () => {
  const { dataset, history, names, applied, calculation, channels } = await openWithFilter();
  const before = names();
  expect(before[0]).toEqual(['ECG', 'ECG low-pass']);
  const [filtered] = dataset.signals.calculated;
  // Finds the signal at each call, because removal and undo replace it. With none left, an empty
  // id is passed.
  const valueAt = () => dataset.datasetSys.getSignalValue(0, dataset.signals.calculated[0]?.id.zorbelId ?? '', 0, 1500);
  const value = valueAt();
  // The colour at the time of applying, needed for the last comparison. The 5 set next has to come
  // back with the first undo instead.
  const { colorIndex } = filtered!;
  filtered!.setColorIndex(5);
  // Shows the filter and its source in a second lane too, so that the undo has more than one lane
  // and an order to restore.
  channels.all[1]!.replaceSignals([], [filtered!.id, dataset.signals.recorded[0]!.id]);
  const regions = getDatasetRegions(dataset);
  const at = (offsetInBlock: number) => ({ blockIndex: 0, offsetInBlock });
  regions.createRegion('own', at(100), at(200), SignalSet.create(dataset, [filtered!.id]));
  // Without a list of ids the set stands for all signals, so this region must outlive the removal.
  regions.createRegion('all', at(100), at(300), SignalSet.create(dataset));

  await applied.uaRemoveSignalCalculation(calculation);
  await engine.settle();
  // The filter has left both lanes. In the second, the source that was added by hand remains.
  expect(names()).toEqual(before.map((signals, i) => (i === 0 ? ['ECG'] : i === 1 ? [...signals, 'ECG'] : signals)));
  // The region 'own' goes with its one signal, and the calculation is no longer listed as applied.
  expect([regions.items.map(({ id }) => id), applied.appliedCalculations]).toEqual([['all'], []]);
  await history.undo();
  await engine.settle();
  // The filter must stand before the source again in the second lane, so adding it at the end
  // would not do.
  expect(names().slice(0, 2)).toEqual([before[0], [...before[1]!, 'ECG low-pass', 'ECG']]);
  // Takes the hand-placed source out, so that the lanes can be compared with their first state
  // below.
  channels.all[1]!.remove(dataset.signals.recorded[0]!.id);
  expect([valueAt(), dataset.signals.calculated[0]?.colorIndex]).toEqual([value, 5]);
  expect(regions.getRegion('own')?.signalSet.names).toEqual(['ECG low-pass']);
  expect(regions.getRegion('all')?.signalSet.isAll).toBe(true);

  // The second undo takes back the application itself, so no calculated signal is left.
  await history.undo();
  await engine.settle();
  expect([names(), dataset.signals.calculated]).toEqual([before.map((s, i) => (i === 0 ? ['ECG'] : s)), []]);
  dataset.signals.recorded[0]!.setColorIndex(colorIndex); // so that a new signal would get another one
  await history.redo();
  await engine.settle();
  // The redo leads to the state just after applying, hence the first colour and not 5.
  expect([names(), valueAt(), dataset.signals.calculated[0]?.colorIndex]).toEqual([before, value, colorIndex]);
});

test('undo brings back the signal of a calculation whose function is away, which gives values again with it', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { dataset, history, applied, apply, channels, names } = await openWithFilter();
  const functions = getCalculationFunctionsCollection();
  // A built-in calculation is turned into source text and read back as a function, which gives one
  // under the name 'Brought' that can be added and removed at will.
  const { definition } = defineSignalCalculation().simple('Rectify', [dataset.signals.recorded[0]!]);
  const brought = VarnCalculationFunction.fromString(definition.toFunction('Brought').functionJs, false);
  functions.add(brought);
  const calculation = await apply('Brought');
  // A name given by hand cannot be derived again from the calculation, so the undo has to restore
  // it.
  calculation.outputSignals[0]!.setName('Mine');
  await engine.settle();
  // Gone before the removal, so the undo cannot compute the signal and still has to show it.
  functions.remove('Brought');
  const before = names();
  expect(before[0]).toEqual(['ECG', 'ECG low-pass', 'Mine']);

  await applied.uaRemoveSignalCalculation(calculation);
  expect(names()[0]).toEqual(['ECG', 'ECG low-pass']);
  await history.undo();
  await engine.settle();
  // The third signal of the first lane must belong to a calculation with the same id as before.
  expect([names(), channels.all[0]!.signals(dataset)[2]!.calculation?.id]).toEqual([before, calculation.id]);

  functions.add(brought);
  // The return of the function is followed by an explicit update, after which values are expected
  // again.
  await getSignalCalculations(dataset).get(calculation.id)!.checkAndUpdate();
  await engine.settle();
  functions.remove('Brought');
  const value = (name: string) => {
    const signal = dataset.signals.all.find(({ displayName }) => displayName === name);
    return dataset.datasetSys.getSignalValue(0, signal?.id.zorbelId ?? '', 0, 1500);
  };
  // The function rectifies, so the expected value is the magnitude of the source at the same
  // place.
  expect([names(), value('Mine')]).toEqual([before, Math.abs(value('ECG'))]);
});

test('undo and redo give every signal its name back, whatever it is made from and whether it can be made now', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { dataset, history, apply, names, channels } = await openWithFilter();
  const functions = getCalculationFunctionsCollection();
  const { definition } = defineSignalCalculation().simple('Scale', [dataset.signals.recorded[0]!]);
  functions.add(VarnCalculationFunction.fromString(definition.toFunction('Brought').functionJs, false));
  // Two alike calculations force a numbered name, the third builds on the second's signal, and
  // 'Brought' scales as well and so gets the next number, 'ECG scaled2'.
  const first = await apply('Scale');
  await apply('Scale');
  await apply('Rectify', dataset.signals.calculated.at(-1));
  await apply('Brought');
  // Collects the names after each step: after applying, after the new definition and after the
  // renaming of the source.
  const states = [names()];
  const added = ['ECG scaled', 'ECG scaled1', 'ECG scaled1 rectified', 'ECG scaled2'];
  expect(states[0]![0]).toEqual(['ECG', 'ECG low-pass', ...added]);
  const settle = async (step: unknown) => {
    await step;
    await engine.settle();
    return names();
  };
  const { definition: other } = defineSignalCalculation().simple('Rectify', dataset.signals.recorded);
  states.push(await settle(first.uaUseCalculationDefinition(other)));
  states.push(await settle(dataset.signals.recorded[0]!.uaSetSignalName('Heart')));
  expect(await settle(history.undo())).toEqual(states[1]);
  expect(await settle(history.undo())).toEqual(states[0]);
  // The third undo goes beyond the collected states and takes back the last application, so that
  // the redo has to make that signal again.
  expect(await settle(history.undo())).not.toEqual(states[0]);
  // From here on 'Brought' cannot be computed, yet each of the three redos must give exactly the
  // names collected.
  functions.remove('Brought');
  for (const state of states) expect(await settle(history.redo())).toEqual(state);
  expect(channels.all[0]!.signals(dataset).at(-1)?.calculation).toBeDefined();
});

test('an undo gives a signal the name back that a former version had made, though it would be another one now', async () => {
  const { dataset, calculation } = await openWithFilter();
  const defaultCalcName = 'Low-pass of ECG';
  // Takes the one output and its names. The fallback in the pattern is there for the types and is
  // not meant to be used.
  const [[output = '', { signal }] = ['', { signal: {} }]] = Object.entries(calculation.names);
  // Puts another calculated name in both places that hold one, as if it had been made by other
  // rules.
  const names = { [output]: { signal: { ...signal, _calcName: defaultCalcName }, defaultCalcName } };
  const stored = { before: { ...dataset.names, calculated: { [calculation.id]: names } } };
  // The record has names from before the action and none from after it, which the schema has to
  // accept. It is undone directly, without the history.
  await new NamesAroundAction(NamesAroundActionSchema.parse(stored)).undo(dataset, () => {});
  await engine.settle();
  expect(dataset.signals.calculated.map(({ displayName }) => displayName)).toEqual([defaultCalcName]);
});

test('the undo of several new names on end gives all signals the names back that they had before the first', async () => {
  const { dataset, history, names } = await openWithFilter();
  const [source] = dataset.signals.recorded;
  const [filtered] = dataset.signals.calculated;
  const settle = async (step: unknown) => {
    await step;
    await engine.settle();
    return names()[0];
  };
  await settle(source!.uaSetSignalName('Mine'));
  const before = await settle(filtered!.uaSetSignalName('Mine'));
  // Two signals with the same wish: the later one gets a number, and this is the state that has to
  // return.
  expect(before).toEqual(['Mine', 'Mine (1)']);
  // Two names in a row for the same signal. A single undo must lead past 'A' to the state before
  // both, and a single redo straight to 'B'.
  await settle(source!.uaSetSignalName('A'));
  const after = await settle(source!.uaSetSignalName('B'));
  expect(await settle(history.undo())).toEqual(before);
  expect(await settle(history.redo())).toEqual(after);
  expect(await settle(history.undo())).toEqual(before);
});

test('steps of the history find their calculation, also when another has had its id since', async () => {
  const { dataset, history, applied, apply, calculation } = await openWithFilter();
  const { id } = calculation;
  await applied.uaRemoveSignalCalculation(calculation);
  await engine.settle();
  const next = await apply('Rectify');
  // The id is free after the removal and is given out again, so the history cannot rely on the id
  // alone.
  expect(next.id).toBe(id);
  await next.uaUseCalculationDefinition(defineSignalCalculation().simple('Scale', dataset.signals.recorded).definition);
  await engine.settle();
  const shown = () => dataset.signals.calculated.map(({ displayName }) => displayName);
  // From newest to oldest: redefined, applied, nothing after the removal, the first filter, and
  // nothing before it. Four undos lead down this list.
  const states = [['ECG scaled'], ['ECG rectified'], [], ['ECG low-pass'], []];
  expect(shown()).toEqual(states[0]);
  for (const state of states.slice(1)) {
    await history.undo();
    await engine.settle();
    expect(shown()).toEqual(state);
  }
  // The redos go back up. The last entry is where the undos ended, so it is left out: low-pass,
  // none, rectified, scaled.
  for (const state of states.slice(0, -1).reverse()) {
    await history.redo();
    await engine.settle();
    expect(shown()).toEqual(state);
  }
});

test('a calculation that others are made from stays', async () => {
  const { apply, dataset, applied, calculation, names } = await openWithFilter();
  await apply('Scale', dataset.signals.calculated[0]);
  const before = names();
  // Refused by throwing at once, and before any lane has lost a signal, as the names below show.
  expect(() => applied.removeAppliedSignalCalculation(calculation)).toThrow(
    'Could not remove calculation:LowPasscalculation has dependent signals',
  );
  expect(names()).toEqual(before);
});

test('undo gives each of two alike signals its own name back, whatever changes before them', async () => {
  const { apply, dataset, applied, history } = await openWithFilter();
  const [filtered] = dataset.signals.calculated;
  const first = await apply('SmoothSeconds', filtered);
  const second = await apply('SmoothSeconds', filtered);
  // Pairs each local id with its name, so that two signals which had swapped names would be
  // noticed.
  const names = () => dataset.signals.calculated.map(({ id, displayName }) => `${id.localId} ${displayName}`);
  const before = names();
  expect([first, second].map(({ outputSignals }) => outputSignals[0]?.displayName)).toEqual([
    'ECG low-pass smoothed',
    'ECG low-pass smoothed1',
  ]);
  // With the first gone, the second has no namesake, and the undo still must not exchange or
  // renumber the two.
  await applied.uaRemoveSignalCalculation(first);
  await engine.settle();
  await history.undo();
  await engine.settle();
  expect(names()).toEqual(before);
  const { definition } = defineSignalCalculation().simple('HighPass', dataset.signals.recorded);
  // Changes the filter that both are made from, so their derived names change with it.
  await getSignalCalculations(dataset).all[0]!.uaUseCalculationDefinition(definition);
  await engine.settle();
  // Matched at the end only, because the text starts with the local id.
  expect(names()[1]).toMatch(/ECG high-pass smoothed$/);
  await history.undo();
  await engine.settle();
  expect(names()).toEqual(before);
});

test('a signal that an update removed comes back to its lane and its regions, in its colour', async () => {
  const { dataset, history, channels, calculation, names } = await openWithFilter();
  const { definition } = defineSignalCalculation().simple('LowPass', dataset.signals.recorded);
  // A second output from the same function, which a definition with a single output will drop
  // later.
  definition.connect(definition.graph.functionNodes[0]!, 0, definition.addOutput('Second'), 0);
  await calculation.uaUseCalculationDefinition(definition);
  await engine.settle();
  const second = dataset.signals.calculated.at(-1)!;
  // Moved to the second lane and given a colour by hand, so that a plain return to the
  // calculation's own lane in a default colour would fail.
  channels.all[0]!.remove(second.id);
  channels.all[1]!.replaceSignals([], [second.id]);
  second.setColorIndex(5);
  const regions = getDatasetRegions(dataset);
  const at = (offsetInBlock: number) => ({ blockIndex: 0, offsetInBlock });
  regions.createRegion('own', at(100), at(200), SignalSet.create(dataset, [second.id]));
  regions.createRegion(
    'both',
    at(100),
    at(300),
    SignalSet.create(
      dataset,
      dataset.signals.calculated.map(({ id }) => id),
    ),
  );
  // Counts the signals that each region names, which shows whether a region has shrunk or gone.
  const shownRegions = () => regions.items.map(({ id, signalSet }) => [id, signalSet.specificIds?.length]);
  const before = names();
  await calculation.uaUseCalculationDefinition(
    defineSignalCalculation().simple('Scale', dataset.signals.recorded).definition,
  );
  await engine.settle();
  // One output is left. The region with just the second signal is gone, and the one with both has
  // shrunk to one.
  expect([dataset.signals.calculated.length, shownRegions()]).toEqual([1, [['both', 1]]]);
  await history.undo();
  await engine.settle();
  expect([names(), dataset.signals.calculated.at(-1)?.colorIndex]).toEqual([before, 5]);
  expect(shownRegions()).toEqual([
    ['own', 1],
    ['both', 2],
  ]);
});

test('undo takes a calculation back whose signal a readout shows', async () => {
  const { dataset, history } = await openWithFilter();
  const { id } = dataset.signals.calculated[0]!;
  await createSimpleCalculation(getCalculationFunctionsCollection(), 'SmoothSeconds', id, dataset, []);
  // The action is finished when its promise resolves, and the signals are checked without settling
  // the engine.
  await history.undo();
  expect(dataset.signals.calculated).toEqual([]);
});

test('a calculation follows its channel, and has none once that is gone', async () => {
  const { channels, applied, calculation, history } = await openWithFilter();
  // The channel id as stored, which is a place in the list written as text.
  const place = () => applied.appliedCalculations[0]?.persistedOperation.channelDescriptorId;
  // Added in front, so the calculation's channel moves from 0 to 1. The next two come behind it
  // and change nothing.
  channels.addEmpty(0);
  expect(place()).toBe('1');
  channels.addEmpty(2);
  channels.addEmpty();
  expect(place()).toBe('1');
  // The one in front goes, so the place falls back to 0. The second removal is behind the channel
  // and has no effect.
  channels.removeAt(0);
  channels.removeAt(1);
  expect(place()).toBe('0');
  await channels.uaRemoveAt(channels.all[0]!, 0);
  // The link is cleared, but the calculation keeps its output in the dataset.
  expect([place(), calculation.outputSignals.length]).toEqual([undefined, 1]);
  // A renewed calculation must not put its results into the channel that has moved up to the old
  // place.
  await calculation.checkAndUpdate();
  expect(channels.all.some(channel => channel.has(calculation.outputSignals[0]!.id))).toBe(false);
  await history.undo();
  // The lane comes back with its signal in it, by which the calculation finds its channel again.
  expect(place()).toBe('0');
});

test('stored channels know their calculations again, also those that do not name the channel', async () => {
  const { channels, recording, calculation } = await openWithFilter();
  // Goes through text, so that what is read is plain data, as it would be from storage.
  const record = JSON.parse(JSON.stringify(channels.write(createSerialize(new PersistenceContextImpl()))));
  const [stored] = record._persisted[kChannelSignalCalculationsExtension].appliedCalculations;
  // Emptied to stand for a record that does not say which channel it was.
  stored.persistedOperation = {};
  const again = ChannelDescriptors.read(recording, record, createDeserialize(new PersistenceContextImpl()));
  again.onLoad(recording);
  const [applied] = appliedTo(again).findAll(calculation);
  // The place is found from the filter shown in the first lane, and both the channel and the
  // stored id must agree.
  expect([applied?.channel, applied?.persistedOperation.channelDescriptorId]).toEqual([again.all[0], '0']);
});
