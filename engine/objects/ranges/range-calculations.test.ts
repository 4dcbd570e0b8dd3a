/*
 * Drives range calculations through the dataset of a freshly started engine and compares, entry by
 * entry, what their callbacks are told. Samples are recorded first, then `make` creates a
 * calculation whose callback writes shortened entries into the shared `told`, and `takeTold` waits
 * for the engine to settle and empties that list for the next step. The engine, the dataset and
 * `told` are new for each test, so nothing carries over. Expected numbers follow from simple
 * signals, mostly a ramp, so that a wrong range shows up as a wrong value.
 */
import {
  CalculationsSysImpl,
  QelRangeCalcFlags,
  RangeCalcCreateFlags,
  RangeCalcCallbackFlags as Reason,
  SysEventType,
  TRecordIndexConsts,
  UnitPrefix,
  UnitSysImpl,
} from 'engine/objects/zorbel';
import type { DatasetSys, RangeCalcSys } from 'engine/protocol/types';
import { appendUpTo, beginBlock, recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

const kSelection = 0;
/**
 * The manager decides how a calculation reports: for a table, notices also carry
 * kRangeCalcClearColumn and numbers come unscaled, while a selection gets them divided by the
 * value of the prefix.
 */
const kTable = 1;
/**
 * Each sample has its own index as value, and the end of a range is exclusive: from 0 to 11 the
 * samples are 0 to 10, with the mean 5 and the maximum 10.
 */
const kRamp = [{ value: (sample: number) => sample }];

let engine: TestEngine;
let dataset: DatasetSys;
let told: unknown[][];
beforeEach(async () => {
  engine = startEngine();
  dataset = (await createRecording(engine)).recording!.getDatasetSys()!;
  told = [];
});
afterEach(() => engine.stop());

interface Options {
  id?: string | undefined;
  shownName?: string;
  rangeFlags?: number;
  createFlags?: number;
  name?: string;
}

/** Without a range of its own at first; what it tells is in `told`. */
function make(manager: number, className: string, options: Options = {}): RangeCalcSys {
  // The default would also replace an `id` that is explicitly undefined. The call below therefore
  // checks with `in` whether the key was given, so that a test can leave the id out and have the
  // channel found by `shownName`.
  const { id = '0', shownName = '', createFlags, rangeFlags = 0, name } = options;
  return dataset.createRangeCalculation(
    manager,
    className,
    (error, result, units, prefix, flags, clientState) => {
      // An error leaves just its message, "working" its flags, and a result four fields. The
      // callback's last argument, the value without the delta reference subtracted, is not kept.
      const entry = error
        ? [error.message]
        : result === 'working'
          ? ['working', flags]
          : [result, units, prefix, flags];
      // A client state is appended only if there is one, so a table's result has five fields and a
      // selection's four. Tests tell them apart by that length, or read the state with `at(-1)`.
      told.push([...(name ? [name] : []), ...entry, ...(clientState === undefined ? [] : [clientState])]);
    },
    'id' in options ? options.id : id,
    shownName,
    '',
    0,
    0,
    0,
    0,
    rangeFlags | QelRangeCalcFlags.kRangeCalcNoInitialSetRange,
    createFlags,
  );
}

async function takeTold(): Promise<unknown[][]> {
  await engine.settle();
  // Takes the entries out of the same array that the callbacks push to, so each call returns just
  // what was told since the last one.
  return told.splice(0);
}

/** Makes the channel c1 of the first input, or changes it. */
const calculate = (result: string) =>
  new Promise(done =>
    dataset.applySignalCalculation(
      `class A { constructor() { this.name = 'A'; this.inputs = []; }
        apply(params, Calculations) { const a = params[0]; const b = Calculations.${result}; return { Out: b }; } }
      new A;`,
      new CalculationsSysImpl(),
      [dataset.getCalculationsSys().createCalcSource('0')],
      new Map([['Out', { id: 'c1', _userName: '', _calcName: '' }]]),
      (error, applied) => done(error ?? applied),
    ),
  );

/**
 * Applying it again under the same id `c1` changes the existing channel instead of adding a second
 * one.
 */
const scale = (factor: number) => calculate(`Scale(a, ${factor})`);

function useMillivolts(): void {
  const unit = new UnitSysImpl();
  unit.setUnitsName('V', UnitPrefix.kMilli, true);
  unit.setIsOn(true);
  dataset.setUnitSys('0', 0, TRecordIndexConsts.kPrototypeRecord, unit);
}

test('the selection hears that work has begun, then its result twice; a range that was replaced stays silent', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const calculation = make(kSelection, '');
  calculation.setRange(0, 0, 0, 11);
  // The callback is never entered from within `setRange`; even "working" waits for the next turn.
  expect(told).toEqual([]);
  expect(await takeTold()).toEqual([
    ['working', Reason.kRangeCalcClearAll],
    [5, 'V', UnitPrefix.kNoPrefix, 0],
    [5, 'V', UnitPrefix.kNoPrefix, 0],
  ]);
  // The second range replaces the first before its turn comes, so the first gets neither "working"
  // nor a result. Samples 0 to 30 have the mean 15; a 10 would belong to the replaced range.
  calculation.setRange(0, 0, 0, 21);
  calculation.setRange(0, 0, 0, 31);
  expect((await takeTold()).map(([result]) => result)).toEqual(['working', 15, 15]);

  useMillivolts();
  // A change of units brings a notice but no new result, since the range was already answered and
  // is no longer open. The caller has to ask again.
  expect(await takeTold()).toEqual([['working', Reason.kRangeCalcUnitsChange]]);
  calculation.setRange(0, 0, 0, 31);
  // For a selection the value is divided by that of the prefix: 15 V becomes 15 000 with the unit
  // mV.
  expect((await takeTold()).at(-1)).toEqual([15_000, 'mV', UnitPrefix.kMilli, 0]);

  // Released in the same turn, it must stay silent altogether: the "working" already planned is
  // dropped as well as the results.
  calculation.setRange(0, 0, 0, 31);
  calculation.release();
  expect(await takeTold()).toEqual([]);
});

test('a table has each request answered once, and anew when something changes before that', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  useMillivolts();
  await engine.settle();
  const calculation = make(kTable, 'Maximum');
  const cells = [{ row: 1 }, { row: 2 }];
  cells.forEach((cell, i) => {
    calculation.queueSetRange(0, 0, 0, 10 * (i + 1), cell);
  });
  const answers = await takeTold();
  // No "working" comes before the answers of a table, and the numbers stay in the base unit
  // although prefix and unit say mV: 9, not 9000.
  expect(answers).toEqual([
    [9, 'mV', UnitPrefix.kMilli, 0, cells[0]],
    [19, 'mV', UnitPrefix.kMilli, 0, cells[1]],
  ]);
  // The client state must come back as the same object, not as an equal copy, which `toEqual`
  // would not notice.
  expect(answers[0]?.at(-1)).toBe(cells[0]);

  // The question is still open when samples 50 to 59 are deleted, so it is put again. The 49 shows
  // that the answer was worked out after the deletion; before it, the maximum was 59.
  calculation.queueSetRange(0, 0, 0, 60, 'open');
  dataset.deleteDataSys('d', 0, 50, 0, 60);
  expect(await takeTold()).toEqual([
    ['working', Reason.kRangeCalcClearColumn | Reason.kRangeCalcChangedData],
    [49, 'mV', UnitPrefix.kMilli, 0, 'open'],
  ]);
});

test('thousands of questions of a table leave room for what is asked after them', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const calculation = make(kTable, 'Maximum');
  for (let i = 0; i < 2000; i++) calculation.queueSetRange(0, 0, 0, 10, i);
  let before = 0;
  // Lets the queued questions get under way before the pixels are asked for. If all 2000 were
  // handed over at once, the pixels would have to wait behind them.
  await new Promise(setImmediate);
  dataset.getPixelsDataSys(0, '0', 0, 1, 1, new Uint8Array(4), () => {
    before = told.length;
  });
  const answers = await takeTold();
  // Counts the answers that came before the pixels: fewer than 200 of 2000 means that the
  // questions go out in portions. Their own order must be kept all the same.
  expect(before).toBeLessThan(200);
  expect(answers.map(answer => answer.at(-1))).toEqual(Array.from({ length: 2000 }, (_, i) => i));
});

test('of columns that ask for the same ranges, one that goes or asks anew takes nothing from the others', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const [gone, changed, other] = ['Mean', 'Minimum', 'Maximum'].map(name => make(kTable, name, { name }));
  for (const calculation of [gone, changed, other]) {
    for (let i = 0; i < 300; i++) calculation!.queueSetRange(0, 10, 0, 20, undefined);
  }
  // Gives the questions a turn to get under way, so that the release and the extra question meet
  // work in progress.
  await new Promise(setImmediate);
  gone!.release();
  changed!.queueSetRange(0, 5, 0, 7, undefined);
  const answers = (await takeTold()).map(([name, value]) => `${name} ${value}`);
  const count = (text: string) => answers.filter(answer => answer === text).length;
  // The released column adds nothing. The others keep their 300 answers each, and the extra range
  // with samples 5 and 6 adds one: 300 + 1 + 300 = 601.
  expect([count('Minimum 10'), count('Minimum 5'), count('Maximum 19'), answers.length]).toEqual([300, 1, 300, 601]);
});

test('questions that went down with the service are answered by the next one, each once', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await engine.clock.advance(1);
  const [table, selection] = [make(kTable, 'Maximum'), make(kSelection, 'Maximum')];
  for (let i = 0; i < 200; i++) table.queueSetRange(0, 0, 0, 10, i);
  selection.setRange(0, 0, 0, 11);
  await new Promise(setImmediate);
  // The questions are still open here. The calculations put them again when the service is
  // replaced, and an answer must neither get lost nor come twice.
  engine.service.die();
  const answers = (await takeTold()).filter(([result]) => result !== 'working');
  expect(answers.filter(answer => answer.length === 5).map(answer => [answer[0], answer[4]])).toEqual(
    Array.from({ length: 200 }, (_, i) => [9, i]),
  );
  // The selection's range has one sample more, hence 10 instead of 9, and it is told each result
  // twice.
  expect(answers.filter(answer => answer.length !== 5).map(([result]) => result)).toEqual([10, 10]);
});

test('what was asked while there was no service is to be asked again when the next one has come', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  await recordBlock(engine, dataset, kRamp, 100);
  await engine.clock.advance(1);
  const [table, selection] = [make(kTable, 'Maximum'), make(kSelection, 'Maximum')];
  const events: unknown[] = [];
  dataset.setEventHandler((_error, type) => events.push(SysEventType[type]));
  // After the second end in a row no new service is there at once; it takes the time that is
  // advanced further down.
  for (const _ of ['the first', 'its successor']) {
    engine.service.die();
    await engine.settle();
  }
  await takeTold();
  // Emptied in place, because the event handler holds on to this very array.
  events.length = 0;
  table.queueSetRange(0, 0, 0, 10, 'cell');
  selection.setRange(0, 0, 0, 10);
  const failed = (await takeTold()).filter(([result]) => result !== 'working');
  // Unlike questions that were open when a service went down, these are answered with an error and
  // are then closed.
  expect(new Set(failed.map(([message]) => message))).toEqual(
    new Set(['The recording engine has ended unexpectedly.']),
  );

  // With the new service both calculations are told that their data changed, but the failed
  // questions are not repeated for them. That is why the selection asks again at the end.
  vi.advanceTimersByTime(10_000);
  vi.useRealTimers();
  expect(await takeTold()).toEqual([
    ['working', Reason.kRangeCalcClearColumn | Reason.kRangeCalcChangedData],
    ['working', Reason.kRangeCalcChangedData],
  ]);
  // Views ask for the samples that they lack.
  expect(events).toEqual(['kOnUpdateChannels']);
  selection.setRange(0, 0, 0, 10);
  expect((await takeTold()).at(-1)?.[0]).toBe(9);
});

test('what is asked about recorded samples does not wait for signals that are still being computed', async () => {
  // So many samples keep the computed signal busy for a while. Its question is asked first and
  // must still be answered last.
  await recordBlock(engine, dataset, kRamp, 1_000_000);
  await scale(2);
  make(kTable, 'Maximum', { id: 'c1' }).queueSetRange(0, 0, 0, 11, 'computed');
  make(kTable, 'Maximum').queueSetRange(0, 0, 0, 11, 'recorded');
  expect((await takeTold()).map(answer => answer.at(-1))).toEqual(['recorded', 'computed']);
});

test('results are relative to the delta reference of their channel, where the class and the caller want it', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const calculations = [
    make(kTable, 'Mean', { name: 'relative' }),
    make(kTable, 'Peak to Peak', { name: 'difference' }),
    make(kTable, 'Mean', { name: 'absolute', rangeFlags: QelRangeCalcFlags.kRangeCalcDontApplyMarkerInCalc }),
  ];
  dataset.setDelta(['0'], 0, 20);
  // Just one of the three hears of the marker: Peak to Peak is not a relative class, and the third
  // was created with the flag that leaves the marker out.
  expect(await takeTold()).toEqual([
    ['relative', 'working', Reason.kRangeCalcClearColumn | Reason.kRangeCalcMarkerChange],
  ]);
  // It stays with its sample.
  dataset.deleteDataSys('d', 0, 0, 0, 10);
  // Discards the notices about the deletion, so that only answers remain to be compared.
  await takeTold();
  // Without the first ten samples the range covers the values 10 to 20. Their mean is 15, and less
  // the reference 20 that gives −5; the difference between the extremes stays 10.
  for (const calculation of calculations) calculation.queueSetRange(0, 0, 0, 11, undefined);
  expect(await takeTold()).toEqual([
    ['relative', -5, '\u0394(V)', UnitPrefix.kNoPrefix, 0],
    ['difference', 10, 'V', UnitPrefix.kNoPrefix, 0],
    ['absolute', 15, 'V', UnitPrefix.kNoPrefix, 0],
  ]);
});

test('texts and errors are results as well, each for its own cell', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await recordBlock(engine, dataset, kRamp, 100);
  // An unknown class fails at once in the constructor, not later through the callback.
  expect(() => make(kTable, 'Nonsense')).toThrow('Nonsense');
  make(kTable, 'Slope').queueSetRange(0, 50, 1, 50, 'two blocks');
  // Offset 100 is the end of the first block, so this range has samples of the second block only
  // and is not discontinuous. The next one likewise stops just before the second block.
  make(kTable, 'Slope').queueSetRange(0, 100, 1, 50, 'from the line between them');
  make(kTable, 'Slope').queueSetRange(0, 50, 1, 0, 'up to the line');
  // A range without length yields the value at its position instead of nothing.
  make(kTable, 'Mean').queueSetRange(0, 50, 0, 50, 'a position');
  // Blocks that do not exist give an empty text, which is a result and not an error.
  make(kTable, 'Mean').queueSetRange(5, 0, 6, 0, 'beyond the end');
  make(kTable, 'Mean', { id: 'c5' }).queueSetRange(0, 0, 0, 10, 'no channel');
  make(kTable, 'Mean', { id: undefined, shownName: 'Input 1' }).queueSetRange(0, 0, 0, 3, 'by its name');
  const answers = await takeTold();
  // Looked up by client state, since the order of answers from different calculations does not
  // matter here.
  expect(new Map(answers.map(answer => [answer.at(-1), answer[0]]))).toEqual(
    new Map<unknown, unknown>([
      ['two blocks', 'Discontinuous'],
      ['from the line between them', expect.any(Number)],
      ['up to the line', expect.any(Number)],
      ['a position', 50],
      ['beyond the end', ''],
      ['no channel', 'The signal does not exist yet.'],
      ['by its name', 1],
    ]),
  );
  const mean = await new Promise(done => dataset.dataCalculation('', '0', 0, 0, 0, 5, (_, value) => done(value)));
  expect(mean).toBe(2);
});

test('a channel that is calculated later is waited for, and a change of its calculation makes results void', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const calculation = make(kSelection, 'Mean', { id: 'c1' });
  calculation.setRange(0, 0, 0, 3);
  // The missing channel is reported as an error, yet the selection keeps its range. That is what
  // lets it be told when the channel appears.
  expect((await takeTold()).at(-1)).toEqual(['The signal does not exist yet.']);
  await scale(2);
  expect(await takeTold()).toEqual([['working', Reason.kRangeCalcChangedChannel]]);
  // Asked before the first value is there.
  await scale(3);
  calculation.setRange(0, 0, 0, 3);
  // The scaled samples 0, 3 and 6 have the mean 3; with the former factor 2 it would be 2.
  expect((await takeTold()).map(([result]) => result)).toEqual(['working', 'working', 3, 3]);
});

test('comments and cycles are found as their settings say', async () => {
  // Rises from 0 to 6 and falls back within 12 samples. At 0.1 s each, one cycle lasts 1.2 s.
  const triangle = [{ value: (k: number) => Math.min(k % 12, 12 - (k % 12)) }];
  await recordBlock(engine, dataset, triangle, 60, { secsPerTick: 0.1 });
  const comments = make(kTable, 'Full Comment Text', { name: 'comments' });
  const period = make(kTable, 'Cycle Period', { name: 'period' });
  const properties = { tags: [], colorIndex: 0 };
  const comment = { id: 0, blockIndex: 0, offsetInBlock: 5, channelId: 'ALL', name: 'here', flags: 0, properties };
  dataset.addAnnotation(comment, 2);
  expect(await takeTold()).toEqual([
    ['comments', 'working', Reason.kRangeCalcClearColumn | Reason.kRangeCalcCommentChange],
  ]);
  comments.queueSetRange(0, 0, 0, 10, undefined);
  period.queueSetRange(0, 0, 0, 60, undefined);
  const [text, seconds] = await takeTold();
  expect(text).toEqual(['comments', 'here', '', UnitPrefix.kNoPrefix, 0]);
  expect(seconds?.[1]).toBeCloseTo(1.2);

  const eventsOf = async (calculation: RangeCalcSys) => {
    const id = calculation.getEventChannel() ?? '';
    await engine.settle();
    return new Promise<number[]>((resolve, reject) =>
      dataset.getEventDataSys(id, 0, 0, 60, (error, answer) =>
        answer ? resolve(answer.events.map(({ position }) => position.offsetInBlock)) : reject(error),
      ),
    );
  };
  // The default preset marks the peaks, which lie at 6 and every 12 samples after it. With the
  // threshold 2.5 the events move to 3, the first sample above it on the rising side.
  expect(await eventsOf(period)).toEqual([6, 18, 30, 42, 54]);
  await new Promise<unknown>(done => period.setCyclicMeasurementsPreset('General - Simple threshold', 2.5, done));
  expect(await eventsOf(period)).toEqual([3, 15, 27, 39, 51]);
  // The channel of the events can be asked for by its id but is not counted among the dataset's
  // channels. It goes when the calculation that uses it is released.
  expect(dataset.numberOfChannelsSys(0, 0)).toBe(1);
  period.release();
  expect(dataset.channelExists('events2')).toBe(false);
});

test('results that a block can still change become void from time to time, or when it has ended', async () => {
  const writer = beginBlock(engine, dataset, kRamp);
  const often = make(kTable, 'Mean', { name: 'often' });
  const once = make(kTable, 'Mean', {
    name: 'once',
    createFlags: RangeCalcCreateFlags.kRangeCalcNoInvalidateIfInSamplingRecord,
  });
  const never = make(kTable, 'Mean', { name: 'never' });
  const notices: unknown[] = [];
  for (let tick = 100; tick <= 2000; tick += 100) {
    appendUpTo(writer, kRamp, tick);
    // An end block of −1 leaves the range open at its end, so each new sample can change the
    // result.
    for (const calculation of [often, once]) calculation.queueSetRange(0, 0, -1, 1e9, tick);
    never.queueSetRange(0, 0, 0, tick, tick); // all of it is there
    // Postponed ranges also tell "working", but with flags 0. Those are skipped here, as they do
    // not make any result void.
    for (const [name, result, flags] of await takeTold()) if (result === 'working' && flags) notices.push([name, tick]);
  }
  writer.end();
  for (const [name, result, flags] of await takeTold()) if (result === 'working') notices.push([name, flags]);
  const ended = Reason.kRangeCalcClearColumn | Reason.kRangeCalcChangedData;
  // The first calculation is told each time half a second more has been recorded, here 500 ticks,
  // and once more at the end. The patient one hears only of the end, and the third nothing,
  // because its ranges were complete when they were answered.
  expect(notices).toEqual([
    ['often', 500],
    ['often', 1000],
    ['often', 1500],
    ['often', 2000],
    ['often', ended],
    ['once', ended],
  ]);
});

test('a table in which nothing passing is wanted gets each value once, as it will be at the end of the block', async () => {
  const breathing = [{ value: (k: number) => Math.sin(k / 700) + Math.sin(k / 110) / 4 }];
  // Smoothing over three seconds needs samples from after a position, so the values of `c1` are
  // final later than the recorded ones.
  await calculate('SmoothSeconds(a, 3)');
  const writer = beginBlock(engine, dataset, breathing);
  const createFlags = RangeCalcCreateFlags.kRangeCalcNoInvalidateIfInSamplingRecord;
  const columns = [
    make(kTable, 'Mean', { name: 'recorded', createFlags }),
    make(kTable, 'Mean', { name: 'calculated', id: 'c1', createFlags }),
    make(kTable, 'Cycle Count', { name: 'cycles', createFlags }),
  ];
  const count = columns[2]!;
  await new Promise<unknown>(done => count.setCyclicMeasurementsPreset('General - Height', 1, done));
  const askFor = (end: number) => {
    for (const column of columns) column.queueSetRange(0, end - 1000, 0, end, end);
  };
  const isValue = (entry: unknown[]) => entry[1] !== 'working';
  const early: unknown[][] = [];
  for (let tick = 250; tick <= 20_000; tick += 250) {
    appendUpTo(writer, breathing, tick);
    await engine.settle();
    // Every other one ends later than what is there.
    if (tick % 2000 === 1000) for (const end of [tick, tick + 1000]) askFor(end);
    early.push(...(await takeTold()).filter(isValue).map(([name, value, , , , end]) => [name, end, value, tick]));
  }
  writer.end();
  const last = (await takeTold()).filter(isValue).map(([name, value, , , , end]) => [name, end, value, 20_000]);
  // Asks for the same ranges once more when the block can no longer change; these answers are what
  // the earlier ones must equal.
  for (let end = 1000; end <= 20_000; end += 1000) askFor(end);
  const final = new Map((await takeTold()).map(([name, value, , , , end]) => [`${name} ${end}`, value]));
  const all = [...early, ...last];
  // Comparing whole sorted lists also catches a value that came twice or not at all.
  expect(all.map(([name, end, value]) => [`${name} ${end}`, value]).sort()).toEqual([...final].sort());
  // The mean over three seconds lags behind by half of them.
  const delays = (wanted: string) =>
    early.flatMap(([name, end, , tick]) => (name === wanted ? Number(tick) - Number(end) : []));
  // Recorded data are answered in the step that completes the range. For the calculated range
  // ending at 1000, the question is repeated at 1500, 2000 and 2500, and the last one succeeds: a
  // delay of 1500 ticks.
  expect([Math.max(...delays('recorded')), Math.max(...delays('calculated'))]).toEqual([0, 1500]);
});

test('numbers that make no sense spoil their own result, not those asked for beside it', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const mean = make(kTable, 'Mean');
  const count = make(kTable, 'Cycle Count');
  await new Promise<unknown>(done => count.setCyclicMeasurementsPreset('General - Height', Number.NaN, done));
  mean.queueSetRange(0, 0, 0, 3, 'good');
  mean.queueSetRange(0, Number.NaN, 0, 3, 'no start');
  mean.queueSetRange(0, 0, 0, Number.POSITIVE_INFINITY, 'no end');
  mean.queueSetRange(0, 50, 0, 10, 'turned round');
  count.queueSetRange(0, 0, 0, 3, 'no height');
  const answers = await takeTold();
  // An infinite end is cut off at the end of the block, giving the mean of 0 to 99, and a range
  // that is turned round gives the value at its start. The good range beside them is still
  // answered with 1.
  expect(Object.fromEntries(answers.map(answer => [answer.at(-1), answer[0]]))).toEqual({
    good: 1,
    'no start': '',
    'no end': 49.5,
    'turned round': 50,
    'no height': 0,
  });
});
