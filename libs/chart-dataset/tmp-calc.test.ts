/*
 * Prints what calculations on selections and on whole signals give, for reading by eye, since
 * nothing is asserted. Before each test a new engine records two blocks, of 1000 and 500 ticks,
 * and a dataset is opened over them. One test asks for means and other measures, with odd
 * arguments among them, and then applies a calculation whose output becomes a further signal. The
 * other compares requests that are open while the dataset is disposed of with requests made
 * afterwards. Promises go through `settled`, so that one which stays open or rejects is shown as a
 * value.
 */
import { CalculationsSysImpl } from 'engine/objects/zorbel';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, test } from 'vitest';
import { Dataset } from './dataset';
import { SignalId } from './signal-id';
import { eventDataInRange, eventDataForSignalsInRange, eventTextureForSignalsInRange } from './signal-events';
import { makeDatasetSys } from './testing/recorded-dataset';
import { fetchAll, cachedItems } from './testing/fetch-samples';

let engine: TestEngine;
let dataset: Dataset;
/**
 * The first signal is a sine of amplitude 5 that repeats every 50 steps. The second returns its
 * own argument, so a mean is easy to check by hand: 0 to 11 with both ends gives 5.5, without the
 * last 5.
 */
const kSine = [{ value: (s: number) => Math.sin(s / 50 * Math.PI * 2) * 5 }, { value: (s: number) => s }];
beforeEach(async () => {
  engine = startEngine();
  const sys = await makeDatasetSys(engine);
  await recordBlock(engine, sys, kSine, 1000);
  await recordBlock(engine, sys, kSine, 500);
  dataset = Dataset.fromSys(sys);
});
// Returned, so that the runner waits for the engine to stop before the next test starts another.
afterEach(() => engine.stop());

const catalogue = new CalculationsSysImpl();
/**
 * Wraps `body` as the `apply` method of a class given as source text, whose last expression is the
 * instance. `source` names the one input, `params[0]`. The key in the map of outputs is `name`,
 * the same one under which the body used here returns its result. Rejects when the callback brings
 * no result.
 */
async function apply(body: string, source: string, name = 'Out') {
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { ${body} } }\nnew A;`;
  const sys = dataset.datasetSys;
  return new Promise<any>((resolve, reject) => sys.applySignalCalculation(text, catalogue, [sys.getCalculationsSys().createCalcSource(source)], new Map([[name, { id: '', _userName: '', _calcName: '' }]]), (e, r) => r ? resolve(r) : reject(e)));
}
/**
 * Does not reject for a failing `p`: gives { v } for a value, { e } for an error, and 'pending' if
 * neither has come once the engine has settled and 5 ms have passed. A promise that stays open
 * therefore cannot stall the test.
 */
async function settled<T>(p: Promise<T>) { let out: any = 'pending'; p.then(v => (out = { v }), e => (out = { e: String(e) })); await engine.settle(); await new Promise(r => setTimeout(r, 5)); return out; }

test('calcs', async () => {
  const { dataAccess, signals } = dataset;
  const [a, b] = signals.ids as [SignalId, SignalId];
  console.log('mean', await settled(dataAccess.calculateMeanOfSelection(b, 0, 0, 0, 11)));
  // The selection starts at 999 in the first block and ends at 1 in the second, so it crosses the
  // boundary.
  console.log('mean over blocks', await settled(dataAccess.calculateMeanOfSelection(b, 0, 999, 1, 1)));
  // The end is the largest safe integer, far beyond the 500 ticks recorded in the second block.
  console.log('mean prefixed?', await settled(dataAccess.calculateMeanOfSelection(b, 0, 0, 1, 2 ** 53 - 1)));
  // The `try` is for errors thrown at once: those arise while the argument is evaluated, before
  // `settled` has a promise to watch.
  for (const id of ['Mean', 'Maximum', 'Minimum', 'SD', 'nonsense', 'Comments'])
    try { console.log(id, await settled(dataAccess.applyDataCalculationAndWaitForFirstResult(id, '1', '1', '', 0, 0, 0, 11))); } catch (e) { console.log(id, 'THROWS', e); }
  console.log('unknown channel', await settled(dataAccess.applyDataCalculationAndWaitForFirstResult('Mean', '77', '77', '', 0, 0, 0, 11)));
  console.log('by name', await settled(dataAccess.applyDataCalculationAndWaitForFirstResult('Mean', undefined, signals.at(1)!.displayName, '', 0, 0, 0, 11)));
  console.log('defaults', dataAccess.getBlockChannelDefaultYRangePublic(0, a), dataAccess.secsPerTick(0), dataAccess.secsPerTick(0x7ffffffe));

  // The signal has to be added under its new id before `onCalculationApplied` can hand it the
  // output that the engine made.
  const r = await apply(`const a = params[0]; const b = Calculations.Scale(a, 2); return { Out: b };`, '1');
  const out = r.outputSignalIdOutputNames[0];
  const id = SignalId.fromNewCalcOutput('Out', 'calc-1', 'x');
  const signal = signals.addSignal(id, undefined, true);
  signal.onCalculationApplied(out);
  console.log('calc channel', signal.displayName, signal.id.zorbelId, dataset.getBlockChannel(0, id)?.numberOfSamples);
  const fetching = fetchAll(engine, dataset, 1);
  await fetching;
  console.log('items', cachedItems(dataset, 0, 2, 1).slice(0, 4), cachedItems(dataset, 0, 2, 1).length, dataset.getBlockChannel(0, id)?.getIsFilling());
  await engine.settle();
  await fetchAll(engine, dataset, 1);
  console.log('items', cachedItems(dataset, 0, 2, 1).slice(0, 4), cachedItems(dataset, 0, 2, 1).length, dataset.getBlockChannel(0, id)?.getIsFilling());
  console.log(Object.getOwnPropertyNames(Object.getPrototypeOf(catalogue)).join(' ').slice(0, 1000));
});
test('after dispose', async () => {
  const { dataAccess, signals } = dataset;
  const [a, b] = signals.ids as [SignalId, SignalId];
  // All four are started, and wrapped by `settled`, in the same turn as the `dispose` below, so no
  // answer can be handled in between. The wrapping also keeps `Promise.all` from ending at the
  // first rejection.
  const p = [
    dataAccess.getEventDataImpl(a, 0, 0, 100), dataAccess.getEventTextureImpl(a, true, 0, 0, 1, 0, 0, 10, new Uint8Array(10)),
    dataAccess.calculateMeanOfSelection(b, 0, 0, 0, 11), dataAccess.applyDataCalculationAndWaitForFirstResult('Mean', '1', '1', '', 0, 0, 0, 11)].map(x => settled(x as Promise<any>));
  dataset.dispose();
  console.log('during dispose', await Promise.all(p));
  console.log('event data after', await settled(dataAccess.getEventDataImpl(a, 0, 0, 100)));
  console.log('texture after', await settled(dataAccess.getEventTextureImpl(a, true, 0, 0, 1, 0, 0, 10, new Uint8Array(10))));
  console.log('mean after', await settled(dataAccess.calculateMeanOfSelection(b, 0, 0, 0, 11)));
});
