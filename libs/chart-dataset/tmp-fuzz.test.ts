/*
 * Runs random actions on a dataset and up to two clones of it, and compares what their caches hold
 * with items computed afresh from the engine's samples. Each of the 40 seeds gets its own engine
 * and up to 60 steps: fetching, cancelling, deleting and undoing, cloning, recording, changing
 * units, applying a calculation and reclaiming chunks. Fetches are not awaited, so they overlap
 * with later steps. Complaints gather in `out` and are printed at the end rather than asserted, so
 * the output has to be read.
 */
import { appendUpTo, beginBlock, recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { test, vi } from 'vitest';
import { chunkDataDiscarder, NUMBER_OF_ITEMS_PER_CHUNK as N } from './chunk';
import { Dataset } from './dataset';
import { itemsOf, plainSamples } from './testing/fetch-samples';
import { makeDatasetSys } from './testing/recorded-dataset';

import { CalculationsSysImpl } from 'engine/objects/zorbel';
import { SignalId } from './signal-id';
import { Unit } from './unit';
const catalogue = new CalculationsSysImpl();
/**
 * `factor` is written into the source text itself. The output is given the same id, 'c1', each
 * time, so repeated calls apply anew to one output.
 */
async function applyCalc(dataset: Dataset, factor: number) {
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { const a = params[0]; const b = Calculations.Scale(a, ${factor}); return { Out: b }; } }\nnew A;`;
  const sys = dataset.datasetSys;
  return new Promise<any>((resolve, reject) => sys.applySignalCalculation(text, catalogue, [sys.getCalculationsSys().createCalcSource('0')], new Map([['Out', { id: 'c1', _userName: '', _calcName: '' }]]), (e, r) => r ? resolve(r) : reject(e)));
}
/**
 * Samples per item, matched by place with the ticks per pixel below. Two items, the extremes,
 * stand for a run of 2 * level samples, hence 20 for level 10 and 400 for level 200.
 */
const kLevels = [1, 10, 200, 8000] as const;
const kZoom = [1, 20, 400, 16000];
/**
 * The same seed gives the same numbers, so the choices of a reported run can be drawn again. The
 * mask keeps the state within 31 bits and not negative.
 */
function rng(seed: number) { return () => { seed = (seed * 1103515245 + 12345) & 0x7fffffff; return seed / 0x7fffffff; }; }

/**
 * Reads only what is cached and fetches nothing. A chunk that is partly loaded passes if the items
 * it has are right; one that calls itself full must also have them all.
 */
async function check(dataset: Dataset, what: string, complain: (t: string) => void) {
  let cached = 0;
  for (const { blockIndex, isFilling } of dataset.blocks) {
    for (const [place, { id }] of dataset.signals.all.entries()) {
      const samples = await plainSamples(dataset.datasetSys, blockIndex, id.zorbelId ?? '');
      const channel = dataset.getBlockChannel(blockIndex, id)!;
      for (const level of kLevels) {
        const expected = itemsOf(samples, level, isFilling);
        const cache = channel.getOrCreateCacheSamplesPerItem(level);
        for (let c = 0; c < cache.getNumberOfChunks(); c++) {
          // A chunk that is not there counts as empty, and so has nothing to compare.
          const got = cache.chunkAt(c)?.get() ?? new Float32Array();
          cached += got.length;
          // The items that belong in this chunk: for chunk 2 those from 2 * N up to, but not
          // including, 3 * N. The last chunk may get fewer.
          const want = expected.slice(c * N, c * N + N);
          // Stops at the first wrong item, so a bad chunk gives one complaint and not thousands.
          for (let i = 0; i < got.length; i++) if (got[i] !== want[i]) { complain(`${what}: block ${blockIndex} signal ${place} level ${level} chunk ${c} item ${i}/${got.length}: ${got[i]} for ${want[i]} (full ${cache.chunkAt(c)?.getIsFull()})`); break; }
          if (cache.chunkAt(c)?.getIsFull() && got.length !== want.length) complain(`${what}: full but ${got.length} of ${want.length}: block ${blockIndex} level ${level} chunk ${c}`);
        }
      }
    }
  }
  return cached;
}

test('fuzz', async () => {
  const warnings = new Map<string, number>();
  // Counted by their first 150 characters instead of printed, so that repeated messages show up
  // once, with their number, at the end.
  for (const m of ['warn', 'error', 'trace'] as const) vi.spyOn(console, m).mockImplementation((...a) => { const k = `${m} ${a.map(String).join(' ').slice(0, 150)}`; warnings.set(k, (warnings.get(k) ?? 0) + 1); });
  const out: string[] = [];
  for (let seed = 1; seed <= 40; seed++) {
    const random = rng(seed * 7919);
    const pick = (n: number) => Math.floor(random() * n);
    const engine = startEngine();
    // `Math.fround` gives the value as a 32-bit float holds it. The second signal has one sample
    // for every two ticks, so the two differ in length within the same block.
    const channels = [{ value: (s: number) => Math.fround(Math.sin(s / 37) * 1000 + s) }, { samplesPerTick: 0.5, value: (s: number) => -s }];
    const sys = await makeDatasetSys(engine);
    // Not a multiple of the longer runs, so the last one is incomplete: at level 200, 33,333
    // samples are 83 runs of 400 and 133 left over.
    await recordBlock(engine, sys, channels, 33_333);
    await recordBlock(engine, sys, channels, 16_000);
    const dataset = Dataset.fromSys(sys);
    const clones: Dataset[] = [];
    // Set only while a block is being recorded. Deleting, undoing and cloning wait until it is
    // undefined again.
    let writer: ReturnType<typeof beginBlock> | undefined;
    let deletions: { id: string; left: any }[] = [];
    let tick = 0;
    const log: string[] = [];
    const all = () => [dataset, ...clones];
    const pending: Promise<unknown>[] = [];
    for (let step = 0; step < 60 && out.length < 12; step++) {
      const of = all()[pick(all().length)]!;
      // An action whose condition does not hold, such as 8 without a clone, falls through to the
      // last branch and merely lets the event loop turn once. The numbers 0 to 3 all fetch, which
      // makes fetching the most frequent.
      const action = pick(15);
      log.push(String(action));
      try {
      // The block may be one past the last. The first unit value is at most 4 and the second at
      // least 10, so the two points of the scale never coincide.
      if (action === 12) { const b = pick(of.blocks.length + 1); const u = new Unit(of.datasetSys.getUnit('0', 0)); Object.assign(u, { isOn: pick(2) === 1, unprefixedUserUnitName: 'x', baseValue1: 0, unitValue1: pick(5), baseValue2: 1, unitValue2: 10 + pick(9) }); of.setUnit(of.signals.ids[0]!, 0, b, u); }
      else if (action === 13) { const r = await applyCalc(dataset, 2 + pick(3)); const id = SignalId.fromNewCalcOutput('Out', 'calc-1', 'x'); const had = dataset.signals.get(id); const signal = had ?? dataset.signals.addSignal(id, undefined, true); signal.onCalculationApplied(r.outputSignalIdOutputNames[0]); (globalThis as any).held = r; }
      else if (action <= 3 && of.blocks.length) {
        const zoom = kZoom[pick(4)]!;
        const block = pick(of.blocks.length);
        const start = pick((of.blockLengths[block] ?? 0) / zoom);
        let n = 0;
        // For a filling block, a width of -1 asks without an end about half of the time. The plan
        // may then go on for ever, so the loop leaves it after nine chunks.
        for (const chunk of of.dataAccess.getChunksToFetchInBlock(block, of.signals.ids, start, of.blocks[block]!.isFilling && pick(2) ? -1 : pick(40000 / zoom), zoom)) {
          // Gives nothing when there is no fetch to wait for. The handler is attached at once, so
          // a rejection is reported with its seed and does not surface as unhandled.
          const p = of.dataAccess.getDataChunk(chunk);
          if (p) pending.push(p.catch(e => void out.push(`seed ${seed} fetch rejected ${String(e)}`)));
          if (++n > 8) break;
        }
      } else if (action === 4) of.dataAccess.cancelAllOutstandingFetches();
      else if (action === 5 && !writer && dataset.blocks.length) {
        const block = pick(dataset.blocks.length), length = dataset.blockLengths[block]!;
        // At least one tick and never past the end: with length 16,000, from 15,000 and a pick of
        // 4,999, the sum of 20,000 is cut to 16,000.
        const from = pick(length), to = Math.min(length, from + pick(length) + 1);
        const left = { blockIndex: block, offsetInBlock: from }, right = { blockIndex: block, offsetInBlock: to };
        const id = `d${step}`;
        // The engine deletes first; the dataset is told afterwards, since its caches must follow
        // what the engine then has.
        dataset.datasetSys.deleteDataSys(id, block, from, block, to);
        dataset.postDeleteData(left, right);
        deletions.push({ id, left });
      } else if (action === 6 && !writer && deletions.length) {
        // The latest first, so that each undo meets the data as its own deletion left them.
        const { id, left } = deletions.pop()!;
        dataset.datasetSys.undoDeleteDataSys(id);
        dataset.postUndoDeleteData(left, []);
      } else if (action === 7 && clones.length < 2 && !writer) clones.push(dataset.clone({ copyData: true }));
      else if (action === 8 && clones.length) clones.pop()!.dispose();
      else if (action === 9) {
        // Recording a new block forgets the earlier deletions, so none of them is undone after it.
        if (!writer) { deletions = []; writer = beginBlock(engine, sys, channels); tick = 0; }
        else if (pick(4) === 0) { writer.end(); await engine.settle(); writer = undefined; }
        else { tick += pick(12000); appendUpTo(writer, channels, tick); }
      } else if (action === 10) chunkDataDiscarder.reclaimBlocksForTesting();
      else if (action === 11) { await engine.settle(); }
      else await new Promise(r => setImmediate(r));
      } catch (e) { out.push(`seed ${seed} step ${step} action ${action} threw ${(e as Error).stack?.split('\n').slice(0, 4).join(' | ')}`); break; }
      // About every fifth step. The engine settles first, and the list of actions so far goes into
      // each complaint.
      if (pick(5) === 0) { await engine.settle(); for (const d of all()) await check(d, `seed ${seed} step ${step} [${log.join(' ')}] ${d === dataset ? 'origin' : 'clone'}`, t => out.push(t)); }
    }
    // Also reached after a step threw, since that leaves only the loop over steps. With the engine
    // settled and every fetch done, a count of open fetches other than zero is a complaint.
    await engine.settle();
    await Promise.all(pending);
    for (const d of all()) { if (d.dataAccess.getOutstandingFetches()) out.push(`seed ${seed}: ${d.dataAccess.getOutstandingFetches()} open`); }
    // A block may still be recording here. It is ended before the datasets are disposed of, and
    // the engine stops last.
    writer?.end();
    await engine.settle();
    for (const d of all()) d.dispose();
    await engine.stop();
  }
  console.log(out.slice(0, 12).join('\n') || 'ALL RIGHT');
  console.log([...warnings].slice(0, 20).map(([k, n]) => `${n}x ${k}`).join('\n'));
}, 300000);
