/*
 * Runs unit conversions against a started test engine: small charts are recorded block by block,
 * units are changed through the action or the panel models, and the units that the signal then
 * reports for its blocks are compared with what is expected. The hooks give each test its own
 * engine and frames, and most tests get their chart from `openWithBlocks`. What a step sets off in
 * the engine is settled before the result is read. The tests of measured points and of the popup
 * for new units need no recording and work on the models alone.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import type { Signal } from 'libs/chart-dataset/signal';
import { TickPosition } from 'libs/chart-dataset/types';
import type { Unit } from 'libs/chart-dataset/unit';
import { type MeasuredValue, UnitCreator } from 'libs/chart-dataset/unit-creator';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart, type SmallChart } from 'libs/varn-channels/testing/small-chart';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { Selection } from 'libs/varn-selection/selection';
import { UnitSysImpl } from 'libs/zorbel/index';
import { observable, runInAction } from 'mobx';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { ApplyUnitsConversionAction } from './apply-units-conversion-action';
import { DefineUnitPopupModel } from './define-unit-popup-model';
import { UnitPropertiesModel } from './unit-properties-model';
import { unitConversionSummary } from './unit-summary';
import { SelectionUnitConversionPopupModel } from './with-set-units-from-selection';

const { kNoPrefix, kMilli } = UnitPrefix;
// Vitest lifts this above the imports, so `window` is there when the imported modules are
// evaluated; a plain statement at this place would run after them.
vi.hoisted(() => Object.assign(globalThis, { window: globalThis }));
let engine: TestEngine;
let frames: TestFrames;
beforeEach(() => {
  engine = startEngine();
  frames = new TestFrames();
});
afterEach(async () => {
  await engine.stop();
  // Takes back only what was set with `vi.stubGlobal`; the `window` assigned above stays for the
  // next test.
  vi.unstubAllGlobals();
});

/**
 * Besides the chart, the caller gets `record`, to add further blocks after a conversion, and the
 * first recorded signal. With a count of 0 the loop does not run and the chart has no data yet.
 */
async function openWithBlocks(count: number) {
  const chart = await openSmallChart(engine);
  const record = async (blocks: number) => {
    for (let block = 0; block < blocks; block++) {
      await chart.run.sample(true);
      await engine.clock.advance(1);
      await chart.run.sample(false);
      // Settled within the loop, so that the engine has dealt with one block before sampling
      // starts again, and before the caller looks at it.
      await engine.settle();
    }
  };
  await record(count);
  return { ...chart, record, signal: chart.dataset.signals.recorded[0]! };
}

/**
 * Only the name is changed; the points of the scale stay as the creator starts them. Tests that
 * use this therefore compare names, not values.
 */
function unitNamed(name: string, signal: Signal): Unit {
  const unit = new UnitCreator(signal.getUnit(kPrototypeBlock).unwrap().createUnitSys());
  unit.setIsOn(true);
  unit.setUnprefixedUnitName(name);
  return unit.createUnit();
}

/**
 * Gives one name for each recorded block and, last, that of `kPrototypeBlock`, the unit which new
 * data takes over. Three recorded blocks thus give four names.
 */
const unitsOf = (signal: Signal) => signal.getUnitsForRange(0, kPrototypeBlock).map(({ unitName }) => unitName);

test('a conversion for new data also holds for what was recorded before it was undone', async () => {
  const { recording, signal, record } = await openWithBlocks(2);
  const base = signal.getUnit(0).unwrap().unitName;
  const made = new ApplyUnitsConversionAction({
    recording,
    inputs: {
      signalId: signal.id,
      unit: unitNamed('bar', signal),
      blockStart: kPrototypeBlock,
      blockEndInclusive: kPrototypeBlock,
      originalUnits: [signal.getUnit(kPrototypeBlock).unwrap()],
    },
  });
  // Passes through JSON text, because a stored action has to work from what survives that: class
  // instances and `undefined` do not.
  const stored = JSON.parse(
    JSON.stringify({ ...made.baseWrite(), ...made.write(createSerialize(new PersistenceContextImpl())) }),
  );
  // The action was made for `kPrototypeBlock` alone, but stores 2 as its start: blocks 0 and 1
  // exist, so 2 is the next one to be recorded. This start lets undo find the blocks that were
  // added after the conversion.
  expect([stored.blockStart, stored.blockEndInclusive]).toEqual([2, kPrototypeBlock]);
  const action = new ApplyUnitsConversionAction({
    type: 'read',
    data: stored,
    deserialize: createDeserialize(new PersistenceContextImpl()),
  });
  // An action that was read from data knows no recording; it must be given one before `do`.
  action.setActionSubject(recording);
  action.do();
  await record(1);
  expect(unitsOf(signal)).toEqual([base, base, 'bar', 'bar']);
  expect(unitConversionSummary(signal)).toEqual({ name: 'Multiple units', description: '(no units conversion)' });
  action.undo();
  await engine.settle();
  // Block 2 goes back as well, though it did not exist when the action was made and
  // `originalUnits` held a single unit.
  expect(unitsOf(signal)).toEqual([base, base, base, base]);
  action.do();
  await engine.settle();
  expect(unitsOf(signal)).toEqual([base, base, 'bar', 'bar']);
});

test('each block gets its own unit back, and a later one that of new data', async () => {
  const { dataset, recording, signal, record } = await openWithBlocks(2);
  const base = signal.getUnit(0).unwrap().unitName;
  dataset.setUnit(signal.id, 1, 1, unitNamed('kg', signal));
  await engine.settle();
  // Three units at this time: base for block 0, 'kg' for block 1 and base for the prototype. The
  // block recorded below has none of its own here.
  const originalUnits = signal.getUnitsForRange(0, kPrototypeBlock);
  const inputs = { signalId: signal.id, unit: unitNamed('bar', signal), blockStart: 0, originalUnits };
  const action = new ApplyUnitsConversionAction({
    recording,
    inputs: { ...inputs, blockEndInclusive: kPrototypeBlock },
  });
  action.do();
  await record(1);
  expect(unitsOf(signal)).toEqual(['bar', 'bar', 'bar', 'bar']);
  // Spied on only after `do`, so that the calls of undo alone are counted. The four units to
  // restore, base, 'kg', base, base, form three runs of equal neighbours, and each run takes one
  // call.
  const changes = vi.spyOn(dataset, 'setUnit');
  action.undo();
  await engine.settle();
  expect(unitsOf(signal)).toEqual([base, 'kg', base, base]);
  // All calculations follow each of them: with many blocks the window would stand still.
  expect(changes).toHaveBeenCalledTimes(3);
});

test('a point is taken from the mean of a selection once that is known', async () => {
  const { main, dataset, channelDescriptors } = await openWithBlocks(1);
  const points: MeasuredValue[] = [];
  const popup = new SelectionUnitConversionPopupModel(main, {
    onSetPoint1: value => points.push(value),
    onSetPoint2: value => points.push(value),
  });
  // Nothing is selected yet, so there is no calculation and the callback must not be called.
  popup.onSetPoint1();
  const [first] = channelDescriptors.all;
  main.setSelection(
    new Selection(dataset, channelDescriptors, new TickPosition(0, 100), new TickPosition(0, 300), [first!]),
  );
  // Selected, but the mean is still being calculated: this press is dropped too, and not made up
  // for later. Only the third one, after the wait, yields a point.
  popup.onSetPoint1();
  await engine.settle();
  await vi.waitUntil(() => !popup.isCalculating);
  popup.onSetPoint2();
  const [point] = points;
  expect(points).toHaveLength(1);
  // `parseFloat` reads the number at the start of the text and ignores the unit behind it.
  expect(point!.value).toBeCloseTo(Number.parseFloat(popup.value), 4);
  expect(popup.value).toMatch(/^[-\d.]+ V$/);
  // The point has more characters than the text even with its unit, which shows that the exact
  // value was handed on and not the rounded one.
  expect(String(point!.value).length).toBeGreaterThan(popup.value.length);
  popup.dispose();
});

// `points` lists base 1, unit 1, base 2, unit 2. A value of -500 in milli has to arrive as -0.5 in
// 'V'. `Math.fround(0.1)` is 0.10000000149011612 as a double and has to appear as 0.1. With '%'
// the base unit changes, so the first point, which was given in the former one, is emptied.
test.each([
  {
    name: 'in the prefix of the column',
    value: -0.5,
    prefix: kNoPrefix,
    unit: 'V',
    points: [0, 0, -0.5, 1],
    base: 'V',
  },
  {
    name: 'with the digits of a sample',
    value: Math.fround(0.1),
    prefix: kNoPrefix,
    unit: 'V',
    points: [0, 0, 0.1, 1],
    base: 'V',
  },
  { name: 'in another prefix', value: -500, prefix: kMilli, unit: 'V', points: [0, 0, -0.5, 1], base: 'V' },
  { name: 'in another unit', value: 16.3, prefix: kNoPrefix, unit: '%', points: ['', '', 16.3, 1], base: '%' },
])('a point keeps its meaning, $name', ({ value, prefix, unit: unprefixedUnitName, points, base }) => {
  const unit = new UnitCreator(new UnitSysImpl());
  unit.setMeasuredPoint(2, { value, prefix, unprefixedUnitName });
  const { baseValue1, unitValue1, baseValue2, unitValue2, baseUnitName } = unit;
  // An emptied field is kept as text, since `Number('')` is 0 and would pass for a real point at
  // zero.
  expect([baseValue1, unitValue1, baseValue2, unitValue2].map(text => (text === '' ? text : Number(text)))).toEqual(
    points,
  );
  expect(baseUnitName).toBe(base);
});

test('a selection that ends on the line between two blocks lies in one of them', async () => {
  const { dataset, signal, main, channelDescriptors } = await openWithBlocks(3);
  const project = { zorbelProject: { getAllUnits: () => [], addNewUnit: () => {} } };
  const model = new UnitPropertiesModel(project, { signal, channelView: main.lanes[0]! });
  model.setUnitMode('Selected blocks');
  // The position (0, length) lies behind the last tick of block 0, at the same line as (1, 0). The
  // cases below come to this line from either side.
  const length = dataset.blockLengths[0]!;
  const rangeOf = (left: TickPosition, right: TickPosition) => {
    main.setSelection(new Selection(dataset, channelDescriptors, left, right, [channelDescriptors.all[0]!]));
    return model.blockRange;
  };
  // Block 0 is touched only at its end and block 1 only at its beginning in the next case, so
  // neither counts. An empty selection on the line must still give one block, not a range that
  // starts at 1 and ends at 0. One tick inside is enough to count: from length - 1 in block 0 to
  // tick 1 of block 2 gives 0 to 2.
  expect(rangeOf(new TickPosition(0, length), new TickPosition(1, 100))).toEqual({ start: 1, end: 1 });
  expect(rangeOf(new TickPosition(0, 100), new TickPosition(1, 0))).toEqual({ start: 0, end: 0 });
  expect(rangeOf(new TickPosition(0, length), new TickPosition(0, length))).toEqual({ start: 0, end: 0 });
  expect(rangeOf(new TickPosition(0, length - 1), new TickPosition(2, 1))).toEqual({ start: 0, end: 2 });

  expect(model.problem).toBeUndefined();
  const lanes = vi.spyOn(main, 'lanes', 'get').mockReturnValue([]); // the chart has gone on to another subject
  expect(model.problem).toBe('Select the blocks in the chart first.');
  lanes.mockRestore();
  model.dispose();
});

test('the conversion starts from the unit of the hardware, and is tried in the chosen blocks alone', async () => {
  const { dataset, signal, main, channelDescriptors } = await openWithBlocks(3);
  const base = signal.getUnit(0).unwrap();
  dataset.setUnit(signal.id, 1, 1, unitNamed('kg', signal));
  await engine.settle();
  const project = { zorbelProject: { getAllUnits: () => [], addNewUnit: () => {} } };
  const model = new UnitPropertiesModel(project, { signal, channelView: main.lanes[0]! });
  // Although block 1 has been renamed to 'kg', the creator begins at the base unit with a factor
  // of 1, so that a new conversion is not stacked on an earlier one.
  expect([model.unitCreator.baseUnitName, model.unitCreator.unitValue2]).toEqual([base.baseUnitName, '1']);
  model.onDidFirstShow();
  model.setDisplayPreviewOfConversion(true);
  model.unitCreator.setUnprefixedUnitName('bar');
  const shown = async () => {
    await engine.settle();
    // The preview has a dataset of its own, in which the signal is found by the same id. It is
    // looked up anew at each step, so that a replaced preview is not missed.
    const copy = model.preview!.dataset.signals.get(signal.id)!;
    return [0, 1, 2].map(block => copy.getUnit(block).unwrap().unitName);
  };
  const select = (block: number) => {
    const [left, right] = [new TickPosition(block, 100), new TickPosition(block, 300)];
    main.setSelection(new Selection(dataset, channelDescriptors, left, right, [channelDescriptors.all[0]!]));
  };
  const name = base.unitName;
  const steps = [await shown()];
  // Without a selection the mode converts nothing, so the preview shows the units of the chart
  // again. Choosing block 2 after block 0 must also give block 0 its former unit back, and 'kg' in
  // block 1 is never touched.
  for (const step of [() => model.setUnitMode('Selected blocks'), () => select(0), () => select(2)]) {
    step();
    steps.push(await shown());
  }
  expect(steps).toEqual([
    ['bar', 'bar', 'bar'],
    [name, 'kg', name],
    ['bar', 'kg', name],
    [name, 'kg', 'bar'],
  ]);
  model.dispose();
});

test('a panel that was opened before the first data converts and shows what was recorded since', async () => {
  const { signal, main, recording, record } = await openWithBlocks(0);
  const sampling = observable({ isSampling: false });
  // `get` answers with the same observable object whichever recording is asked for, so that the
  // model follows the `isSampling` that is switched below.
  setGlobalProjectInstance({ recordings: { get: () => Object.assign(sampling, { dataset: recording.dataset }) } });
  const project = { zorbelProject: { getAllUnits: () => [], addNewUnit: () => {} } };
  const model = new UnitPropertiesModel(project, { signal, channelView: main.lanes[0]! });
  model.onDidFirstShow();
  expect(model.blockRange).toEqual({ start: kPrototypeBlock, end: kPrototypeBlock });
  for (const blocks of [1, 2]) {
    runInAction(() => Object.assign(sampling, { isSampling: true }));
    expect(model.preview).toBeUndefined();
    await record(1);
    runInAction(() => Object.assign(sampling, { isSampling: false }));
    // One block after the first pass and two after the second: the preview has to be made afresh
    // after each recording, and there is none while sampling runs.
    expect(model.preview?.dataset.getNumberOfBlocks()).toBe(blocks);
  }
  expect(model.blockRange).toEqual({ start: 0, end: kPrototypeBlock });
  model.dispose();
  setGlobalProjectInstance(undefined);
});

/** What a lane shows of its first signal, in the units of that one. */
const shownIn = (lane: ChannelView) => {
  const { min, max } = lane.channelYRangeInPrefixedUnits(0, lane.signals[0]!).unwrap();
  // Six digits are enough to tell the ranges apart and hide the rounding errors of the conversion.
  return [min, max].map(value => Number(value.toPrecision(6)));
};
/**
 * The second point of the scale gets `slope`, so with -2 a value of 0.1 reads -0.2. It goes
 * through the history instead of calling `do` directly, as the callers undo and redo it there.
 */
async function convert({ recording, history }: SmallChart, signal: Signal, slope: number) {
  const unit = new UnitCreator(signal.getUnit(0).unwrap().createUnitSys());
  unit.setIsOn(true);
  unit.setUnprefixedUnitName('kat');
  unit.setUnitValue2(slope);
  const originalUnits = signal.getUnitsForRange(0, kPrototypeBlock);
  const range = { blockStart: 0, blockEndInclusive: kPrototypeBlock };
  const inputs = { signalId: signal.id, unit: unit.createUnit(), ...range, originalUnits };
  await history.execute(new ApplyUnitsConversionAction({ recording, inputs }));
}

test('a lane goes on showing the same recorded values, whichever way a conversion turns them', async () => {
  const { signal, ...chart } = await openWithBlocks(1);
  const lane = chart.main.lanes[0]!;
  lane.uaSetYRange({ min: 0.1, max: 0.3 });
  const [min = 0, max = 0] = shownIn(lane);
  await convert(chart, signal, -2);
  await engine.settle();
  // A negative slope swaps the ends: 0.1 to 0.3 becomes -0.6 to -0.2, so the new minimum comes
  // from the old maximum.
  expect(shownIn(lane)).toEqual([max * -2, min * -2]);
  // Awaited only after the engine has settled, as the undo may itself be waiting for the engine.
  const undone = chart.history.undo();
  await engine.settle();
  await undone;
  expect(shownIn(lane)).toEqual([min, max]);
});

test('undo and redo of a conversion leave each lane at the scale that it had', async () => {
  const { signal, ...chart } = await openWithBlocks(1);
  const { main, channelDescriptors, dataset, history } = chart;
  const [lane] = main.lanes;
  // The second signal in the same channel is not converted, which gives the lane mixed units and a
  // transform for each signal that undo has to restore.
  channelDescriptors.all[0]?.add(dataset.signals.recorded[1]!.id);
  lane!.uaSetYRange({ min: 0.1, max: 0.3 });
  const look = () => JSON.stringify([lane!.channelViewYState.transform, ...lane!.channelViewYState.signalTransforms]);
  // Settles, waits and shows a frame ten times over, so that changes spread over several frames
  // come to rest. `step` is already running meanwhile and is awaited last, since it may need these
  // rounds to finish.
  const wait = async (step?: Promise<unknown>) => {
    for (let i = 0; i < 10; i++) {
      await engine.settle();
      await new Promise(resolve => setTimeout(resolve, 5));
      frames.show(100);
    }
    await step;
    return look();
  };
  const before = await wait();
  await convert(chart, signal, 2);
  const after = await wait();
  expect([lane!.getUnitName(0), after === before]).toEqual(['mixed units', false]);
  expect(await wait(history.undo())).toBe(before);
  // Looked at once more, to catch a late update that would move the lane after the undo.
  expect(await wait()).toBe(before);
  expect(await wait(history.redo())).toBe(after);
});

test('a prefix alone makes no unit', () => {
  const added = vi.fn();
  const popup = new DefineUnitPopupModel({ onUnitAdded: added, onClosed: vi.fn() });
  expect(popup.canBeAdded).toBe(true);
  popup.prefixChanged('m');
  popup.saveNewUnit();
  popup.setNewUnitName('bar');
  popup.saveNewUnit();
  // The first save had a prefix but no name and reported nothing; the prefix was kept for the
  // second.
  expect(added.mock.calls).toEqual([['m', 'bar']]);
});
