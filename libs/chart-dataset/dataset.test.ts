import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { openDataset, type RecordedDataset } from './testing/recorded-dataset';

let engine: TestEngine;
let recorded: RecordedDataset;
beforeEach(async () => {
  engine = startEngine();
  recorded = await openDataset(engine);
});
afterEach(() => engine.stop());

test('smoke', async () => {
  const { dataset, run } = recorded;
  expect(dataset.signals.all.map(s => [s.displayName, s.colorIndex, s.id.zorbelId, s.inputIndex])).toEqual([]);
});
