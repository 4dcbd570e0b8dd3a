import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { CalculationsSysImpl, SysEventType, TRecordIndexConsts, UnitPrefix, UnitSysImpl } from 'engine/objects/zorbel';
import { QelFindYRangeFlags, TTickIndexConsts } from 'engine/protocol/enums';
import type { CalculationSys, ChannelIdRecord, DatasetSys } from 'engine/protocol/types';
import { appendUpTo, beginBlock, recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test } from 'vitest';

let engine: TestEngine;
let dataset: DatasetSys;
beforeEach(async () => {
  engine = startEngine();
  dataset = (await createRecording(engine)).recording!.getDatasetSys()!;
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }, { samplesPerTick: 0.1, value: (sample: number) => -sample }];
const catalogue = new CalculationsSysImpl();

interface Applied {
  outputs: (ChannelIdRecord & { outputName: string })[];
  calculation: CalculationSys;
}

/** Applies `apply`'s body to signals; the outputs are named "Out", "Out2", … as the record of wanted ids says. */
function apply(
  body: string,
  sources: string[],
  wanted: Record<string, Partial<ChannelIdRecord>> = { Out: {} },
  of = dataset,
): Promise<Applied> {
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { ${body} } }\nnew A;`;
  const inputs = sources.map(id => of.getCalculationsSys().createCalcSource(id));
  const records = Object.entries(wanted).map(([name, record]): [string, ChannelIdRecord] => [
    name,
    { id: '', _userName: '', _calcName: '', ...record },
  ]);
  return new Promise((resolve, reject) =>
    of.applySignalCalculation(text, catalogue, inputs, new Map(records), (error, result) =>
      result
        ? resolve({ outputs: result.outputSignalIdOutputNames, calculation: result.calculationSys })
        : reject(error),
    ),
  );
}
const scale = (factor: number) => `const a = params[0]; const b = Calculations.Scale(a, ${factor}); return { Out: b };`;
const value = (id: string, offset: number, block = 0, of = dataset) => of.getSignalValue(0, id, block, offset);

function pixels(block: number, id: string, first: number, count: number, level: 1 | 10 = 1) {
  const floats = new Float32Array(count);
  return new Promise<{ items: number[]; filling: number; samples: number }>((resolve, reject) =>
    dataset.getPixelsDataSys(block, id, first, count, level, new Uint8Array(floats.buffer), (error, answer) => {
      if (!answer) return reject(error);
      const { itemsReturned, blockChannelIsFilling: filling, samplesInBlockChannel: samples } = answer;
      resolve({ items: [...floats.subarray(0, itemsReturned)], filling, samples });
    }),
  );
}

test('a calculated channel is there at once, its samples follow, and each event says what has changed', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const events: unknown[] = [];
  dataset.setEventHandler((_, type, data) => events.push([SysEventType[type], data]));
  const { outputs } = await apply(scale(2), ['0']);
  expect(outputs).toEqual([{ outputName: 'Out', id: 'c1', _userName: '', _calcName: 'Input 1 scaled' }]);
  expect(dataset.getBlockChannelSys(0, 'c1')?.numberOfSamples()).toBe(100);
  expect(() => value('c1', 5)).toThrow('Input 1 scaled is still being calculated.');
  expect(await pixels(0, 'c1', 0, 3)).toMatchObject({ filling: 0, samples: 100 });

  await engine.settle();
  expect(events).toEqual([['kOnUpdateChannels', { type: 'signals data', channelIds: ['c1'], appended: true }]]);
  expect(value('c1', 5)).toBe(10);
  expect(await pixels(0, 'c1', 98, 9)).toEqual({ items: [196, 198], filling: 1, samples: 100 });
  expect((await pixels(0, 'c1', 0, 9, 10)).items.slice(0, 4)).toEqual([0, 38, 40, 78]);
  expect(dataset.getSignalSettingsInfo('c1', 0, true)).toBe('Rate = 1 k/s');
});

test('it follows a recording, block by block, with the same results as computed at the end', async () => {
  const smooth = `const a = Calculations.SmoothSeconds(params[0], 0.021); return { Out: a };`.replace('params[0]', 'x');
  const body = smooth.replace('const a', 'const x = params[0]; const a');
  await apply(body, ['0']);
  const writer = beginBlock(engine, dataset, kRamp);
  for (let tick = 50; tick <= 400; tick += 50) {
    appendUpTo(writer, kRamp, tick);
    await engine.settle();
    // It looks ahead by ten samples, and publishes only what is certain.
    expect(dataset.getBlockChannelSys(0, 'c1')?.numberOfSamples()).toBe(tick - 10);
  }
  expect(value('c1', 0x7fffffff)).toBe(389);
  writer.end();
  await engine.settle();
  await apply(body, ['0']);
  await engine.settle();
  const [live, later] = [await pixels(0, 'c1', 0, 500), await pixels(0, 'c2', 0, 500)];
  expect(live).toEqual(later);
  expect(live).toMatchObject({ filling: 1, samples: 400 });
});

test('units and prefixes are those that the user sees; a change of a unit computes everything behind it anew', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await apply(scale(2), ['0']);
  await apply(`const a = params[0]; const b = Calculations.Multiply(a, a); return { Out: b };`, ['c1']);
  await engine.settle();
  expect([value('c2', 5), dataset.getUnit('c2', 0).getTwoPointConversionValues().unprefixedBaseUnitName]).toEqual([
    100,
    'V²',
  ]);

  const events: unknown[] = [];
  dataset.setEventHandler((_, type, data) => events.push([SysEventType[type], data]));
  const unit = new UnitSysImpl();
  unit.setTwoPointConversionValues('0', '0', '1', '1000', 'V', 1, true, 'N', UnitPrefix.kMilli, 3);
  dataset.setUnitSys('0', 0, TRecordIndexConsts.kPrototypeRecord, unit);
  await engine.settle();
  expect(events[1]).toEqual(['kOnUpdateChannels', { type: 'signals data', channelIds: ['0', 'c1', 'c2'] }]);
  expect(dataset.getUnit('c1', 0).getTwoPointConversionValues()).toMatchObject({
    unprefixedBaseUnitName: 'N',
    baseUnitPrefix: UnitPrefix.kMilli,
  });
  expect(value('c1', 5)).toBe(10);
});

test('in a block in which its source was off it has gaps, and its unit', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await recordBlock(engine, dataset, kRamp.slice(0, 1), 100);
  await apply(scale(2), ['1']);
  await engine.settle();
  expect(value('c1', 5, 1)).toBeNaN();
  expect(
    [0, 1].map(block => dataset.getUnit('c1', block).getTwoPointConversionValues().unprefixedBaseUnitName),
  ).toEqual(['V', 'V']);
});

test('in a block in which one of its two sources was off it has the unit of elsewhere', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await recordBlock(engine, dataset, kRamp.slice(0, 1), 100);
  const quotient = `const a = params[0]; const b = params[1]; const c = Calculations.Divide(a, b); return { Out: c };`;
  await apply(quotient, ['0', '1']);
  await apply(scale(2), ['1']);
  await apply(quotient, ['0', 'c2']);
  await engine.settle();
  expect([value('c1', 5, 1), value('c3', 5, 1)]).toEqual([Number.NaN, Number.NaN]);
  const unitOf = (id: string, block: number) =>
    dataset.getUnit(id, block).getTwoPointConversionValues().unprefixedBaseUnitName;
  for (const id of ['c1', 'c3']) expect(unitOf(id, 1)).toBe(unitOf(id, 0));
});

test('where its source was always off, it has the unit of the device that is found later', async () => {
  const unitsOf = (...ids: string[]) =>
    ids.map(id => dataset.getUnit(id, 0).getTwoPointConversionValues().unprefixedBaseUnitName);
  await recordBlock(engine, dataset, kRamp.slice(0, 1), 100);
  await apply(scale(2), ['1']);
  await apply(scale(2), ['c1']);
  await engine.settle();
  expect(unitsOf('c1', 'c2')).toEqual(['', '']);
  const events: unknown[] = [];
  dataset.setEventHandler((_, type, data) => events.push([SysEventType[type], data]));
  const input = { samplesPerTick: 1, fullScale: 10, basePrefix: 1, willSample: true, isHardwareMissing: false };
  const settings = { samplesPerSec: 1000 };
  sampledDatasetOf(dataset)?.setInputs(
    ['V', 'mmHg'].map((baseUnit, i) => ({ ...input, id: `${i}`, defaultName: `${i}`, baseUnit, settings })),
  );
  expect(unitsOf('c1', 'c2')).toEqual(['mmHg', 'mmHg']);
  await engine.settle();
  expect(events).toContainEqual(['kOnUpdateChannels', { type: 'signals data', channelIds: ['c1', 'c2'] }]);
});

test('a released calculation keeps its channels for the next one of the same turn, and frees them otherwise', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const first = await apply(scale(2), ['0']);
  const second = await apply(scale(3), ['c1'], { Out: { _userName: 'Mine' } });
  expect(second.outputs).toMatchObject([{ id: 'c2', _userName: 'Mine', _calcName: 'Input 1 scaled scaled' }]);
  expect(first.calculation.getDependentSignals()).toEqual(['c2']);
  first.calculation.release();
  const again = await apply(scale(5), ['0'], { Out: { id: 'c1', _calcName: 'Input 1 scaled' } });
  await engine.settle();
  expect(again.outputs).toMatchObject([{ id: 'c1', _calcName: 'Input 1 scaled' }]);
  expect([value('c1', 2), value('c2', 2)]).toEqual([10, 30]);

  again.calculation.release();
  await engine.settle();
  expect([dataset.channelExists('c1'), dataset.channelExists('c2')]).toEqual([false, true]);
  expect(value('c2', 2)).toBeNaN();
  // After loading, signals come with the ids that they had.
  await apply(scale(1), ['0'], { Out: { id: 'c7' } });
  const last = await apply(scale(1), ['0']);
  expect(last.outputs[0]?.id).toBe('c8');
  last.calculation.release();
  expect((await apply(scale(1), ['0'])).outputs[0]?._calcName).toBe(last.outputs[0]?._calcName);
});

test.each([
  ['a text that reaches for the window', 'const a = window; return { Out: a };', "'window' is not allowed"],
  [
    'a parameter out of its range',
    scale(1).replace('Scale(a, 1)', 'SmoothSeconds(a, -1)'),
    'must be between 0 and 3600',
  ],
  ['a number for a signal', 'const b = Calculations.Rectify(5); return { Out: b };', "'Source' needs a signal."],
])('%s changes nothing and says why', async (_what, body, message) => {
  await recordBlock(engine, dataset, kRamp, 10);
  await expect(apply(body, ['0'], { Other: {}, Out: {} })).rejects.toThrow(message);
  expect(dataset.channelExists('c1')).toBe(false);
});

test('an output without a connection, a missing source and a slower one', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const body = `const a = params[0]; const b = params[1]; const c = Calculations.Add(a, b); return { Sum: c, Through: b };`;
  const { outputs } = await apply(body, ['0', '1'], { Sum: {}, Through: {}, Nothing: { _calcName: 'Nothing' } });
  expect(outputs.map(({ _calcName }) => _calcName)).toEqual(['Input 1 + Input 2', 'Input 2 (1)', 'Nothing']);
  await apply(scale(1), ['c9']);
  await engine.settle();
  expect([value('c1', 15), value('c2', 20), value('c3', 5), value('c4', 5)]).toEqual([
    13.5,
    -2,
    Number.NaN,
    Number.NaN,
  ]);
  expect(dataset.getBlockChannelSys(0, 'c2')?.getTickToSample().samplesPerTick).toBe(0.1);
  expect(await pixels(0, 'c3', 98, 5)).toEqual({ items: [Number.NaN, Number.NaN], filling: 1, samples: 100 });
});

test('deleting data leaves the calculation of the remainders, each as if it were alone', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  const body = `const a = params[0]; const b = Calculations.Integral(a); return { Out: b };`;
  await apply(body, ['0']);
  await engine.settle();
  dataset.deleteDataSys('d', 0, 20, 0, 50);
  await engine.settle();
  expect([value('c1', 19), value('c1', 0, 1), value('c1', 1, 1)]).toEqual([
    Math.fround(0.1805),
    0,
    Math.fround(0.0505),
  ]);
  dataset.undoDeleteDataSys('d');
  await engine.settle();
  expect([dataset.numberOfBlocksSys, value('c1', 99)]).toEqual([1, Math.fround(4.9005)]);
});

test('a clone has no calculated channels, and gives them their ids when they are made there', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await apply(scale(2), ['0']);
  await apply(scale(3), ['1']);
  const clone = dataset.cloneSys(true)!;
  expect(clone.channelExists('c2')).toBe(false);
  expect((await apply(scale(3), ['1'], { Out: {} }, clone)).outputs[0]?.id).toBe('c2');
  expect((await apply(scale(4), ['1'], { Out: {} }, clone)).outputs[0]?.id).toBe('c3');
  await engine.settle();
  expect([value('c2', 20, 0, clone), value('c3', 20, 0, clone), value('c2', 20)]).toEqual([-6, -8, -6]);
});

test('events of a calculated channel are listed, drawn, and found again by other calculations', async () => {
  const triangle = [{ value: (k: number) => Math.min(k % 12, 12 - (k % 12)) }];
  await recordBlock(engine, dataset, triangle, 60, { secsPerTick: 0.1 });
  const cycles = `const a = params[0]; const b = Calculations.CyclicMeasurement(a, 'Period'); return { Out: b };`;
  await apply(cycles, ['0']);
  await apply(`const a = params[0]; const b = Calculations.EventRate(a, 2.4); return { Out: b };`, ['c1']);
  await engine.settle();
  expect([dataset.signalHasEvents('c1'), dataset.signalHasEvents('c2')]).toEqual([true, false]);
  expect([value('c1', 20), value('c2', 30)]).toEqual([Math.fround(1.2), Math.fround(1.2)]);

  const events = await new Promise<number[]>(done =>
    dataset.getEventDataSys('c1', 0, 18, 42, (_, answer) =>
      done(answer?.events.map(({ position }) => position.offsetInBlock) ?? []),
    ),
  );
  expect(events).toEqual([18, 30, 42]);
  const row = new Uint8Array(10).fill(1);
  await new Promise<unknown>(done => dataset.getEventTextureSys('c1', true, 0, 0, 0.25, 0.5, 0, 60, row, done));
  expect([...row]).toEqual([0, 255, 0, 0, 255, 0, 0, 255, 0, 0]);
});

test('a rate ends some seconds after the last beat, also behind a mean; a count stays', async () => {
  const isFlat = (second: number) => second >= 10 && second < 30;
  const beats = [{ value: (k: number) => (!isFlat(k / 100) && k % 100 < 10 ? 5 : 0) }];
  const measure = (what: string) =>
    `const x = params[0]; const a = Calculations.CyclicMeasurement(x, '${what}', 'General - Simple threshold', 2); return { Out: a };`;
  await apply(measure('Rate'), ['0']);
  await apply(`const x = params[0]; const a = Calculations.SmoothSeconds(x, 0.5); return { Out: a };`, ['c1']);
  await apply(measure('Count'), ['0']);
  const writer = beginBlock(engine, dataset, beats, { secsPerTick: 0.01 });
  const look = () => ['c1', 'c2', 'c3'].map(id => value(id, TTickIndexConsts.kRecordEndOffset));
  const seen = new Map<number, string>();
  for (let second = 0.5; second < 34; second += 0.5) {
    appendUpTo(writer, beats, second * 100);
    await engine.settle();
    seen.set(second, look().join());
  }
  const now = '60,60';
  const none = 'NaN,NaN';
  expect([9.5, 13, 14, 30, 33].map(second => seen.get(second))).toEqual([
    `${now},8`,
    `${now},8`,
    `${none},8`,
    `${none},8`,
    `${now},11`,
  ]);
});

test('what is looked at comes before all that is to be computed up to there', async () => {
  await recordBlock(engine, dataset, kRamp, 3_000_000);
  for (const factor of [6, 5, 4, 3, 2]) await apply(scale(factor), ['0']);
  const look = async (first: number, level: 1 | 10) => {
    for (;;) {
      const { items, filling } = await pixels(0, 'c5', first, 4, level);
      if (items.length > 0) return [items, filling];
    }
  };
  const isFilling = 0;
  expect(await look(2_900_000, 1)).toEqual([[5_800_000, 5_800_002, 5_800_004, 5_800_006], isFilling]);
  expect(await look(290_000, 10)).toEqual([[5_800_000, 5_800_038, 5_800_040, 5_800_078], isFilling]);
  await engine.settle();
  expect(await pixels(0, 'c5', 2_999_998, 4)).toMatchObject({ items: [5_999_996, 5_999_998], filling: 1 });
});

test('a new service computes again what the lost one knew', async () => {
  await recordBlock(engine, dataset, kRamp, 100);
  await apply(scale(2), ['0']);
  await engine.settle();
  engine.service.die();
  await engine.settle();
  expect(await pixels(0, 'c1', 4, 1)).toMatchObject({ items: [8], filling: 1 });
});

test('a number that leads nowhere gives gaps, not a calculation that never ends', async () => {
  await recordBlock(engine, dataset, kRamp, 10);
  await apply(scale(Number.POSITIVE_INFINITY), ['0']);
  await engine.settle();
  expect(value('c1', 5)).toBeNaN();
  expect(await pixels(0, 'c1', 0, 10)).toMatchObject({ filling: 1, samples: 10 });
});

test('an autoscale shows the values of a result, however small their unit, and not the noise of a flat input', async () => {
  const skin = { value: (k: number) => (k < 50 ? 5e-6 : 5.001e-6), setup: { fullScale: 20e-6 } };
  await recordBlock(engine, dataset, [skin], 100);
  const heights: [result: string, source: string, height: number][] = [
    ['SmoothSeconds(a, 0.003)', '0', 40e-9],
    ['Scale(a, -0.001)', '0', 40e-12],
    ['Integral(a)', '0', 495e-9],
    ['SmoothSeconds(a, 0.001)', 'c3', 495e-9],
    ['Derivative(a)', '0', 0.5e-6],
    ['Multiply(a, a)', '0', 10e-15],
    ['Divide(a, a)', '0', 10e-6],
    ['Subtract(a, a)', '0', 40e-9],
    ['Derivative(a)', 'c8', 2],
  ];
  for (const [result, source, height] of heights) {
    const { outputs } = await apply(`const a = params[0]; const b = Calculations.${result}; return { Out: b };`, [
      source,
    ]);
    await engine.settle();
    const flags = QelFindYRangeFlags.kQelYRangeAutoscaleNoiseLimit;
    const { min, max } = await new Promise<{ min: number; max: number }>((resolve, reject) =>
      dataset.findYDataRangeSys(outputs[0]!.id, 0, 0, 0, 100, flags, (error, range) =>
        range ? resolve(range) : reject(error),
      ),
    );
    expect((max - min) / height, result).toBeCloseTo(1, 2);
  }
});
