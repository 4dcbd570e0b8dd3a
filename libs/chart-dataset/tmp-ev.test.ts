/*
 * Prints the events that a cyclic measurement finds in a recorded sine, and how they are drawn
 * into a texture; nothing is asserted. A new engine with blocks of 1000 and 500 ticks is set up
 * before each test. The calculation's output is added as a signal, its events are read over both
 * blocks, and the same range is then drawn for three lanes and printed as rows of characters.
 */
import { CalculationsSysImpl } from 'engine/objects/zorbel';
import { recordBlock, beginBlock, appendUpTo } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, test } from 'vitest';
import { Dataset } from './dataset';
import { SignalId } from './signal-id';
import { eventDataInRange, eventDataForSignalsInRange, eventTextureForSignalsInRange } from './signal-events';
import { makeDatasetSys } from './testing/recorded-dataset';
import { fetchAll, cachedItems } from './testing/fetch-samples';

let engine: TestEngine;
let dataset: Dataset;
const kSine = [{ value: (s: number) => Math.sin(s / 50 * Math.PI * 2) * 5 }, { value: (s: number) => s }];
beforeEach(async () => {
  engine = startEngine();
  const sys = await makeDatasetSys(engine);
  await recordBlock(engine, sys, kSine, 1000);
  await recordBlock(engine, sys, kSine, 500);
  dataset = Dataset.fromSys(sys);
});
afterEach(() => engine.stop());

const catalogue = new CalculationsSysImpl();
async function apply(body: string, source: string, name = 'Out') {
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { ${body} } }\nnew A;`;
  const sys = dataset.datasetSys;
  return new Promise<any>((resolve, reject) => sys.applySignalCalculation(text, catalogue, [sys.getCalculationsSys().createCalcSource(source)], new Map([[name, { id: '', _userName: '', _calcName: '' }]]), (e, r) => r ? resolve(r) : reject(e)));
}

test('events', async () => {
  const { signals } = dataset;
  const [a] = signals.ids as [SignalId, SignalId];
  // A calculation that fails is printed and gives undefined, so the test ends early at the next
  // line instead of failing.
  const r = await apply(`const a = params[0]; const b = Calculations.CyclicMeasurement(a, 'Period'); return { Out: b };`, '0').catch(e => (console.log('err', String(e)), undefined));
  if (!r) return;
  const out = r.outputSignalIdOutputNames[0];
  const id = SignalId.fromNewCalcOutput('Out', 'calc-1', 'x');
  const signal = signals.addSignal(id, undefined, true);
  signal.onCalculationApplied(out);
  await engine.settle();
  // From the start of the first block to an offset no block reaches, so that the second is covered
  // to its end. `as const` makes it a tuple, without which TypeScript would not accept it spread
  // into the arguments.
  const whole = [{ blockIndex: 0, offsetInBlock: 0 }, { blockIndex: 1, offsetInBlock: 2 ** 53 - 1 }] as const;
  const events = await eventDataInRange(dataset, id, ...whole);
  console.log(signal.displayName, events.length, JSON.stringify(events.slice(0, 3)), JSON.stringify(events.at(-1)));
  console.log('recorded', (await eventDataInRange(dataset, a, ...whole)).length, 'visible', (await eventDataForSignalsInRange(dataset, signals.ids, ...whole)).length);
  // Just enough of a view: the first lane takes the new signal, the second every signal, the third
  // none. At 10 ticks per pixel the first block covers pixels 0 to 99; the second starts at 105,
  // after a gap of 5, and its 500 ticks end before 155, within the width of 160.
  const lanes = { lanes: [{ hasSignalId: (x: SignalId) => x.equals(id) }, { hasSignalId: () => true }, { hasSignalId: () => false }], blocksView: { blockPixelMap: { ticksPerPixel: 10, getBlockDataStartPix: (b: number) => b * 105 } } };
  // Filled with 7 so that bytes left untouched can be told from cleared ones: below, 7 prints as
  // '?', 0 as '.' and 255 as '|'.
  const texture = new Uint8Array(3 * 160).fill(7);
  await eventTextureForSignalsInRange(dataset, lanes, signals.ids, whole[0], whole[1], 160, texture);
  // Each lane is one row of 160 bytes, so lane 2 starts at byte 320.
  for (let l = 0; l < 3; l++) console.log([...texture.subarray(l * 160, l * 160 + 160)].map(x => x === 255 ? '|' : x ? '?' : '.').join(''));
});
