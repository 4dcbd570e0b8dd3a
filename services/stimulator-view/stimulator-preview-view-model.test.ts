/*
 * Runs the preview's view model on a real protocol: how far data are made for the view, how
 * playing adds to them, what a change or restart does, and where the speed stops. Both tests share
 * the protocol set up before them, but each makes and disposes its own view model.
 */
import 'libs/varn-recordings/all-recording-parts';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { kInitialStimPreviewTicks } from './stimulator-preview-dataset';
import { StimulatorPreviewViewModel } from './stimulator-preview-view-model';
import type { StimulatorProtocol } from './stimulator-protocol';
import { openStimulator, type TestStimulator } from './testing/protocols';

let stimulator: TestStimulator;
let protocol: StimulatorProtocol;
new TestFrames(); // nothing is drawn here
beforeAll(async () => {
  // Lets code that reads `window` run without a browser; an existing one is kept.
  (globalThis as { window?: unknown }).window ??= globalThis;
  stimulator = await openStimulator();
  await stimulator.model.uaCreateNewProtocol();
  protocol = stimulator.model.protocols[0]!;
});
afterAll(() => stimulator.dispose());

/**
 * Asked of the engine directly, since the dataset's cached lengths lag behind.
 */
const lengthOf = ({ dataset }: StimulatorPreviewViewModel) => dataset.datasetSys.getBlockLengthTicks(0);

test('is made as far as the view shows it, and played from there in steps', async () => {
  const viewModel = new StimulatorPreviewViewModel(protocol);
  // Has no effect yet, because the data are not ready.
  viewModel.start();
  expect([viewModel.isPlaying, viewModel.datasetReady]).toEqual([false, false]);
  await vi.waitFor(() => expect(viewModel.datasetReady).toBe(true));
  expect(lengthOf(viewModel)).toBe(kInitialStimPreviewTicks);

  // The view needs a width before it can zoom to all the data.
  viewModel.preview.resize(400, 200);
  const { width, blockPixelMap } = viewModel.scrollable!;
  await vi.waitFor(() => expect(blockPixelMap.ticksPerPixel * width).toBeGreaterThan(kInitialStimPreviewTicks * 0.9));
  const shown = lengthOf(viewModel);
  // Moves the view past the end of the data. The missing samples are made in the same call, so the
  // next line need not wait.
  viewModel.scrollable!.setLeftEdge(100);
  expect(lengthOf(viewModel)).toBeGreaterThan(shown);

  const before = lengthOf(viewModel);
  viewModel.start();
  expect([viewModel.isPlaying, protocol.waveformCalculationFunction.isOutputSampling]).toEqual([true, true]);
  await vi.waitFor(() => expect(lengthOf(viewModel)).toBeGreaterThan(before));
  // Two changes at once are one, after which it plays on.
  void viewModel.onWaveformCalculationChange();
  // Finds the first request still waiting and shares its promise.
  await viewModel.onWaveformCalculationChange();
  expect([viewModel.datasetReady, viewModel.isPlaying]).toEqual([true, true]);
  expect(viewModel.preview.main?.lanes[0]?.signals).toHaveLength(1);
  // Only asks for the end: playback finishes its current step first, hence the wait.
  viewModel.stop();
  await vi.waitFor(() => expect(viewModel.isPlaying).toBe(false));
  await viewModel.restart();
  expect([viewModel.isPlaying, protocol.waveformCalculationFunction.isOutputSampling]).toEqual([false, false]);
  await viewModel.dispose();
});

test('its speed stays between a sixteenth and sixteen times that of the clock', async () => {
  const viewModel = new StimulatorPreviewViewModel(protocol);
  const speeds = (step: () => void) =>
    Array.from({ length: 5 }, () => {
      step();
      return viewModel.formattedPlaybackSpeed;
    });
  // The exponent goes from 0 down to -4 and stays there, so the fifth step repeats "1/16".
  expect(speeds(() => viewModel.slower())).toEqual(['1/2', '1/4', '1/8', '1/16', '1/16']);
  expect(viewModel.atMinSpeed).toBe(true);
  // Four steps bring the exponent from -4 back to 0, so the next one gives "2".
  for (let i = 0; i < 4; i++) viewModel.faster();
  expect(speeds(() => viewModel.faster())).toEqual(['2', '4', '8', '16', '16']);
  expect(viewModel.atMaxSpeed).toBe(true);
  await viewModel.dispose();
});
