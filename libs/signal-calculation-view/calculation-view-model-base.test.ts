/*
 * Runs the calculation editor's view model on a test engine with a small chart, and counts how
 * often its preview is fitted. The editor begins without a size, gets one by a resize, and then
 * sees changes of a parameter with one change of the graph between them.
 */
import 'libs/varn-recordings/all-recording-parts';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { defineSignalCalculation } from 'libs/signal-calculation-api/signal-calculation-builder';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { CalculationViewModelBase } from './calculation-view-model-base';

// Only fills in a window where the environment has none.
(globalThis as { window?: unknown }).window ??= globalThis;
let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
  new TestFrames();
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

test('the preview begins with what the chart shows, and fits its data once for each new function', async () => {
  const chart = await openSmallChart(engine);
  await chart.run.sample(true);
  await engine.clock.advance(5);
  await chart.run.sample(false);
  // The range that the preview has to take over, looked at after the resize below.
  chart.main.blocksView.scrollable?.zoomAndScrollToRange(
    { blockIndex: 0, offsetInBlock: 1000 },
    { blockIndex: 0, offsetInBlock: 2000 },
    0,
  );
  const { dataset } = chart;
  const { lastCalc } = await defineSignalCalculation()
    .simple('Scale', [dataset.signals.recorded[0]!], [100])
    .build(dataset)
    .commit();
  await engine.settle();
  const descriptors = new DatasetChannelDescriptors(dataset, lastCalc.outputSignals);
  descriptors.onCreate();
  const editor = new CalculationViewModelBase({
    calculation: lastCalc,
    definitionView: { onShow: vi.fn() },
    descriptors,
    options: { autoscale: true },
    blocksViewFromChart: chart.main.blocksView,
  });
  const lane = editor.mainChannel!;
  // In place before the resize, since the first fit comes with it.
  const fit = vi.spyOn(lane, 'autoScale').mockImplementation(() => {});
  // The constructor has shown the definition view, but without a size there is nothing to fit yet.
  expect([editor.definitionView.onShow, fit].map(spy => vi.mocked(spy).mock.calls.length)).toEqual([1, 0]);
  // Now width and height are above zero, and the waiting onViewReady runs before this returns.
  editor.preview.resize(600, 200);
  const { leftTickPos, rightTickPos } = editor.preview.main!.blocksView.scrollable!;
  expect([leftTickPos.offsetInBlock, rightTickPos.offsetInBlock].map(Math.round)).toEqual([1000, 2000]);
  expect(fit).toHaveBeenCalledOnce();

  // Waits for the commit, so that the event that may lead to a fit has come before the calls are
  // counted.
  const change = async (value: number) => {
    const [node] = editor.definition.graph.functionNodes;
    editor.definition.setFunctionParameterValue(node!.state, 'Factor', value);
    await editor.calculation.completeEffects();
  };
  await change(3);
  expect(fit).toHaveBeenCalledOnce();
  editor.autoscaler?.onGraphChangedSignificantly();
  // The value 4 uses up the fit that the graph change asked for, and 5 finds none left: 1 + 1 = 2.
  await change(4);
  await change(5);
  expect(fit).toHaveBeenCalledTimes(2);
  editor.dispose();
});
