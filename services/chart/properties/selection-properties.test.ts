/*
 * Runs the selection models against a test engine with one recorded block, and single calculations
 * against a bare pair of mocks. Before each test the block is recorded and wrapped in a dataset,
 * on which Lanes then makes selections. A new selection sets off the reactions of a model that has
 * been shown, the engine is left to settle, and the texts that the calculations hold are compared.
 * Tests about the spinner also move a mocked clock and show frames by hand, since nothing is
 * marked as late until a frame finds the time over.
 */
import { RangeCalcCallbackFlags } from 'engine/protocol/enums';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { makeDatasetSys } from 'libs/chart-dataset/testing/recorded-dataset';
import { TickPosition, TickPositionRange } from 'libs/chart-dataset/types';
import { UnitCreator } from 'libs/chart-dataset/unit-creator';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import type { FullProject } from 'libs/varn-project/project-interfaces';
import { Selection } from 'libs/varn-selection/selection';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { observable, observableRef, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { validateValues } from './chart-properties-model';
import { SelectionCalcDropdownModel } from './selection-calc-dropdown-model';
import { SelectionCalculation } from './selection-calculation';
import { SelectionPropertiesModel } from './selection-properties-model';
import { SelectionPropertiesConfigurableModel } from './selection-table-model';

class Lanes {
  @observableRef accessor selection: Selection | undefined;
  constructor(readonly dataset: Dataset) {}
  /**
   * The table model reads this name and SelectionPropertiesModel reads `selection`, so one object
   * serves both.
   */
  get shownSelection(): Selection | undefined {
    return this.selection;
  }
  select(start: number, end: number, ...signals: number[]): void {
    // One channel for each signal, with its index as the id, so that `get` finds it again by
    // turning the id into a number.
    const all = this.dataset.signals.all.map(({ id }, index) => ({ id: String(index), signalIds: [id] }));
    const channels = { all, get: (id: string) => all[Number(id)] };
    const chosen = signals.map(index => all[index]!);
    // A new object each time, which is enough to set off followSelection even when the ticks are
    // the same.
    this.selection = new Selection(
      this.dataset,
      channels,
      new TickPosition(0, start),
      new TickPosition(0, end),
      chosen,
    );
  }
}

let engine: TestEngine;
let lanes: Lanes;
let frames: TestFrames;
beforeEach(async () => {
  frames = new TestFrames();
  engine = startEngine();
  const sys = await makeDatasetSys(engine);
  // A ramp whose value is the sample's index, and a constant 5, so the expected results can be
  // worked out by hand.
  const channels = [{ value: (sample: number) => sample }, { value: () => 5 }];
  await recordBlock(engine, sys, channels, 1000, { startUtc: 0 });
  // Made after the recording, so the dataset has its block and signals from the start.
  lanes = new Lanes(Dataset.fromSys(sys));
});
afterEach(() => engine.stop());

test('the table follows the selection and the chosen calculations', async () => {
  const chosen = observable.array(['Mean', 'Maximum']);
  const project = partialImpl<FullProject>({ selectionCalculationClassNames: chosen });
  const model = new SelectionPropertiesConfigurableModel(() => lanes, project);
  // One text for each signal of the dataset, its values joined in the order of the columns; a
  // signal without calculations gives an empty text. The timer of zero lets requests that were put
  // off by a changed-data callback go out before the values are read.
  const shown = async () => {
    await engine.settle();
    await new Promise(resolve => setTimeout(resolve, 0));
    return lanes.dataset.signals.all.map(({ id }) =>
      [...(model.getCalcValue(id.zorbelId ?? '')?.values() ?? [])].map(({ value }) => value).join(),
    );
  };
  model.onDidFirstShow();
  expect(await shown()).toEqual(['', '']);
  // The end is exclusive: samples 0 to 100 of the ramp have a mean of 50 and a maximum of 100.
  lanes.select(0, 101, 0, 1);
  expect(await shown()).toEqual(['50.00,100.0', '5.000,5.000']);
  // The second signal leaves the selection, so its calculations are released and its text is
  // empty, while the first moves on to samples 200 to 300.
  lanes.select(200, 301, 0);
  expect(await shown()).toEqual(['250.0,300.0', '']);
  // Another choice replaces all the calculations, although the selection is the same.
  runInAction(() => chosen.replace(['Minimum']));
  expect([await shown(), model.displayNames.map(({ name }) => name)]).toEqual([['200.0', ''], ['Minimum']]);

  // As a redo brings it back.
  const [signal] = lanes.dataset.signals.all;
  const { zorbelId } = signal!.id;
  // The selection object and its ticks do not change here. Only the joined engine ids do, and they
  // alone must make the model drop the calculation and later make it again.
  signal!.id.id = undefined;
  expect(await shown()).toEqual(['', '']);
  signal!.id.id = zorbelId;
  expect(await shown()).toEqual(['200.0', '']);
  lanes.selection = undefined;
  expect(await shown()).toEqual(['', '']);
  model.dispose();
});

test('a value in a unit that the user has made has its decimals', async () => {
  const [signal] = lanes.dataset.signals.all;
  const creator = new UnitCreator(signal!.getUnit(0).unwrap().createUnitSys());
  // Two points fix the conversion: 0 stays 0 and 1 becomes 100, so the mean of 50 is to read 5000.
  const points = { BaseValue1: 0, UnitValue1: 0, BaseValue2: 1, UnitValue2: 100 };
  for (const [name, value] of Object.entries(points)) creator[`set${name as keyof typeof points}`](value);
  creator.setUnprefixedUnitName('mmHg');
  creator.setDecimalPlaces(1);
  const model = new SelectionPropertiesModel(() => lanes);
  lanes.select(0, 101, 0);
  model.onDidFirstShow();
  // Settles twice, because a change of units can make the calculation ask again from a timer, and
  // that request has to be answered too.
  const text = async () => {
    await engine.settle();
    await new Promise(resolve => setTimeout(resolve));
    await engine.settle();
    return [...model.signalValues.values()][0]?.textFor(signal!.getUnit(0).unwrap());
  };
  // The unit is not on yet, so textFor gives the calculation's own text and ignores the one
  // decimal place.
  expect(await text()).toBe('50.00');
  creator.setIsOn(true);
  lanes.dataset.setUnit(signal!.id, 0, 0, creator.createUnit());
  expect(await text()).toBe('5000.0');
  model.dispose();
});

test('the means of a selection are kept while it gains signals, and say only after a while that they are at work', async () => {
  const model = new SelectionPropertiesModel(() => lanes);
  lanes.select(0, 101, 1);
  model.onDidFirstShow();
  const [first] = model.signalValues.values();
  expect(first!.isCalculating).toBe(false);
  const now = performance.now();
  // 300 ms is short of kSendRequestTimeoutMs, which is 400, and 500 ms is past it. The engine has
  // not been settled, so there is no value to show instead.
  const clock = vi.spyOn(performance, 'now').mockReturnValue(now + 300);
  frames.show();
  expect(first!.isCalculating).toBe(false);
  clock.mockReturnValue(now + 500);
  frames.show();
  expect(first!.isCalculating).toBe(true);
  clock.mockRestore();
  // Two signals are not fewer than the one calculation there is, so nothing is released. The map
  // keeps the order of insertion, hence the constant's 5.000 before the ramp's 50.00.
  lanes.select(0, 101, 0, 1);
  expect([model.signalValues.size, [...model.signalValues.values()][0]]).toEqual([2, first]);
  await engine.settle();
  expect([...model.signalValues.values()].map(({ value }) => value)).toEqual(['5.000', '50.00']);
  // One signal is fewer than two calculations, so all are released and the one still needed is
  // made anew.
  lanes.select(0, 101, 0);
  expect([...model.signalValues.values()]).not.toContain(first);
  model.dispose();
});

test('a value stays while it is worked out again, and gives way for another range only', async () => {
  const { kRangeCalcClearAll } = RangeCalcCallbackFlags;
  const model = new SelectionPropertiesModel(() => lanes);
  const clock = vi.spyOn(performance, 'now');
  // Each call goes 500 ms beyond the time mocked last, so a timer started in between is over as
  // well.
  const wait = () => {
    clock.mockReturnValue(performance.now() + 500);
    frames.show();
  };
  lanes.select(0, 101, 0);
  model.onDidFirstShow();
  const [mean] = model.signalValues.values();
  wait();
  expect(mean!.isCalculating).toBe(true);
  await engine.settle();
  // Sets mIsCalculating but leaves the text alone. The spinner also needs timedOut, which the
  // answer has reset.
  mean!.onCallback('working', '', kRangeCalcClearAll); // as while the block is recorded
  expect([mean!.isCalculating, mean!.value]).toEqual([false, '50.00']);
  // The value now belongs to an earlier range, so hasValue is false and the timer may mark the
  // calculation as late.
  lanes.select(200, 301, 0);
  wait();
  expect(mean!.isCalculating).toBe(true);
  await engine.settle();
  mean!.onCallback('working', '', kRangeCalcClearAll);
  // Waiting brings no spinner this time, as the value is that of the range asked last.
  wait();
  expect([mean!.isCalculating, mean!.value]).toEqual([false, '250.0']);
  clock.mockRestore();
  model.dispose();
});

test('a calculation asks again once for a burst of changes, and settles whoever waits when it is released', async () => {
  const setRange = vi.fn();
  const release = vi.fn();
  const sys = partialImpl<ConstructorParameters<typeof SelectionCalculation>[0]>({
    createRangeCalculation: () => ({ setRange, release }),
  });
  const range = new TickPositionRange(new TickPosition(0, 1), new TickPosition(0, 2));
  const calculation = new SelectionCalculation(sys, 'Mean', 'c1', 'c1', '', range);
  const [waiting] = calculation.promises;
  const { kRangeCalcChangedData, kRangeCalcUnitsChange } = RangeCalcCallbackFlags;
  // The second callback clears the timer of the first, so one request goes out, and only after
  // both calls have returned.
  for (const flags of [kRangeCalcChangedData, kRangeCalcUnitsChange]) calculation.onCallback('working', '', flags);
  expect(setRange).not.toHaveBeenCalled();
  await vi.waitFor(() => expect(setRange.mock.calls).toEqual([[0, 1, 0, 2]]));

  // Called directly, this fills in what is shown without answering `waiting`, which stays open
  // until the release. The units lose the first two characters and the last: 'Δ(mV)' becomes 'mV'.
  calculation.receivedValue(-0.25, 'Δ(mV)', 0);
  const { value, isDelta, absoluteUnits } = calculation;
  expect([value, isDelta, absoluteUnits]).toEqual(['-0.2500', true, 'mV']);
  calculation.releaseCalc();
  expect(await waiting).toMatchObject({ id: 'c1', result: '' });
  expect(release).toHaveBeenCalledOnce();
});

test('no more calculations can be chosen than there is room for', () => {
  // As many as the limit allows, in the order in which the group offers them, because the
  // comparison below depends on order.
  const names = ['Mean', 'Median', 'Maximum', 'Minimum', 'RMS'];
  const model = new SelectionCalcDropdownModel({
    selectionCalculationClassNames: names,
    setSelectionPropertiesCalc() {},
  });
  const { items } = model.list;
  expect(items.filter(({ disabled }) => !disabled).map(({ id }) => id)).toEqual(names);
  // Proves that something was disabled; otherwise the check above would hold for a list of just
  // these five.
  expect(items.length).toBeGreaterThan(names.length);
});

test('a number of channels is whole and within limits', () => {
  // Both ends are tried from either side: 1 and 500 pass, 0 and 501 do not. Blanks around a number
  // are accepted, a fraction is not.
  const isValid = (text: string) => validateValues(text).isValid;
  expect(['1', ' 42 ', '500'].filter(isValid)).toEqual(['1', ' 42 ', '500']);
  expect(['', '0', '2.5', 'abc', '501'].filter(isValid)).toEqual([]);
});
