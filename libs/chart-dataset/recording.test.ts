// A recording from its first sample to deletions and their undo: what views can draw is at each moment what was sampled.
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { cachedItems, fetchAll, itemsOf, kZooms, plainSamples } from './testing/fetch-samples';
import { openDataset, type RecordedDataset } from './testing/recorded-dataset';

let engine: TestEngine;
let recorded: RecordedDataset;
beforeEach(async () => {
  engine = startEngine();
  recorded = await openDataset(engine);
});
afterEach(() => engine.stop());

async function expectAllLevelsToBeRight(): Promise<void> {
  const { dataset } = recorded;
  // Blocks that were cut get exact coarse levels when somebody asks for them, and are fetched again then.
  for (const { ticksPerPixel } of kZooms) await fetchAll(engine, dataset, ticksPerPixel);
  await engine.settle();
  for (const { level, ticksPerPixel } of kZooms) {
    await fetchAll(engine, dataset, ticksPerPixel);
    for (const { blockIndex, isFilling } of dataset.blocks) {
      for (const [place, { id }] of dataset.signals.all.entries()) {
        const samples = await plainSamples(dataset.datasetSys, blockIndex, id.zorbelId ?? '');
        const { items, level: shown = level } = cachedItems(dataset, blockIndex, place, ticksPerPixel);
        const expected = itemsOf(samples, shown, isFilling);
        // Compared as a whole: an assertion for each of the numbers would take minutes.
        const isRight = items.length === expected.length && items.every((item, i) => item === expected[i]);
        const what = `block ${blockIndex}, signal ${place}, level ${level}: ${items.length} of ${expected.length} items`;
        expect([what, isRight]).toEqual([what, true]);
      }
    }
  }
}

test('every level shows what was sampled, while it grows, at its end, after a deletion and its undo', async () => {
  const { dataset, run } = recorded;
  await run.sample(true);
  for (const seconds of [0.5, 15.5, 25]) {
    await engine.clock.advance(seconds);
    await expectAllLevelsToBeRight();
  }
  await run.sample(false);
  expect(dataset.blocks.map(({ isFilling }) => isFilling)).toEqual([false]);
  await expectAllLevelsToBeRight();

  const length = dataset.blockLengths[0] as number;
  const [left, right] = [
    { blockIndex: 0, offsetInBlock: 5003 },
    { blockIndex: 0, offsetInBlock: 22_222 },
  ];
  run.dataset.deleteDataSys('a deletion', 0, left.offsetInBlock, 0, right.offsetInBlock);
  const regions = dataset.postDeleteData(left, right);
  await engine.settle();
  expect([...dataset.blockLengths]).toEqual([5003, length - 22_222]);
  await expectAllLevelsToBeRight();

  run.dataset.undoDeleteDataSys('a deletion');
  dataset.postUndoDeleteData(left, regions);
  expect([...dataset.blockLengths]).toEqual([length]);
  await expectAllLevelsToBeRight();
});
