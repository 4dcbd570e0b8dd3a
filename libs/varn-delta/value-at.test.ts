/*
 * Checks getValueAt and getAnchor against a running engine, on one dataset whose three blocks hold
 * the same samples in different units.
 */
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { makeDatasetSys } from 'libs/chart-dataset/testing/recorded-dataset';
import { UnitPrefix } from 'libs/zorbel/index';
import { afterAll, expect, test } from 'vitest';
import { getAnchor, getValueAt } from './value-at';

const engine = startEngine();
afterAll(() => engine.stop());

test('values count from the last sample before the reference, in the unit of their own block', async () => {
  const sys = await makeDatasetSys(engine);
  const units = [
    { baseUnit: 'V', basePrefix: UnitPrefix.kMilli },
    { baseUnit: 'V', basePrefix: UnitPrefix.kNoPrefix },
    { baseUnit: 'Pa', basePrefix: UnitPrefix.kMilli },
  ];
  for (const setup of units) {
    const slow = { samplesPerTick: 0.1, value: (sample: number) => sample / 8, setup };
    await recordBlock(engine, sys, [{ value: () => 0 }, slow], 100);
  }
  const signal = Dataset.fromSys(sys).signals.all[1]!;
  // The second signal has a sample every 10 ticks, so tick 29 falls to sample 2, from tick 20: 2 /
  // 8 = 0.25 V, shown as 250 mV. Block 1 shows plain volts, hence 0.25, and block 2 has pascals,
  // which cannot be counted from volts.
  const reference = { blockIndex: 0, offsetInBlock: 29 };
  expect(getValueAt(signal, reference)).toBe(250);
  expect([0, 1, 2].map(block => getAnchor(signal, reference, block))).toEqual([250, 0.25, undefined]);
});
