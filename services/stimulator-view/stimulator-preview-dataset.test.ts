/*
 * Checks against a test engine that the preview dataset makes as many samples as asked for, keeps
 * its length when the waveform is set again, and returns to the initial length on a refresh. The
 * steps of the test build on each other's samples, so their order matters.
 */
import { UnitPrefix } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { makeWaveformCalculation } from './stimulator-calculation';
import { kInitialStimPreviewTicks, StimulatorPreviewDataset } from './stimulator-preview-dataset';
import { loadShippedWaveformsHere } from './testing/load-waveforms';

let engine: TestEngine;
beforeAll(() => {
  loadShippedWaveformsHere();
  engine = startEngine();
});
afterAll(() => engine.stop());

test('shows what a protocol plays, for as long as it was looked at', async () => {
  const calculation = makeWaveformCalculation('Pulse')!;
  const range = { min: -2, max: 2, units: 'V', suggestedPrefix: UnitPrefix.kMilli, resolution: 0.001 };
  calculation.setOutputRange(range);
  const protocol = {
    id: '0',
    waveformCalculationFunction: calculation,
    unitName: 'V',
    unitPrefix: UnitPrefix.kMilli,
  };
  const preview = new StimulatorPreviewDataset(protocol);
  const value = (tick: number) => preview.datasetSys.getSignalValue(0, '0', 0, tick);
  expect(preview.id).toMatch(/^StimulatorPreviewDataset/);
  expect(() => preview.samplingUpdate(1)).toThrow('was not sampling');
  preview.startSampling(1000);
  // Part of a tick is rounded up to one sample, and the next call adds 2999 to it, which makes
  // 3000.
  preview.samplingUpdate(0.4);
  preview.samplingUpdate(2999);
  await engine.settle();
  expect([preview.blockLengths, value(0), value(1), preview.hasBadCalculation]).toEqual([[3000], 1, 0, false]);
  const signalChanges = vi.fn();
  preview.register(event => event.type === 'recorded signals changed' && signalChanges());

  const changes: string[] = [];
  preview.register(async ({ type }) => {
    changes.push(type);
  });
  // More than the output can give.
  calculation.setInputDefaultValues([
    ['amplitude', 5],
    ['pulseWidth', 0.01],
  ]);
  await preview.setProtocol(protocol);
  // The amplitude of 5 is cut to the range's maximum of 2. A width of 0.01 s at 1000 samples a
  // second is 10 ticks, so tick 9 is still high and tick 10 is not. The 3000 samples from before
  // grow to the initial length, the least that is made.
  expect([preview.blockLengths, value(0), value(9), value(10)]).toEqual([[kInitialStimPreviewTicks], 2, 2, 0]);
  preview.samplingUpdate(kInitialStimPreviewTicks);
  await preview.setProtocol(protocol);
  expect(preview.blockLengths).toEqual([2 * kInitialStimPreviewTicks]);
  // With `refresh` the doubled length is dropped.
  await preview.setProtocol(protocol, true);
  expect(preview.blockLengths).toEqual([kInitialStimPreviewTicks]);
  // Lanes would lose their signal.
  expect(changes).not.toContain('recorded signals changed');
  expect(preview.signals.all.map(({ id }) => preview.signals.get(id)?.isCalculated)).toEqual([true]);
  expect(signalChanges, 'the lane would lose its signal').not.toHaveBeenCalled();
  await preview.dispose();
});
