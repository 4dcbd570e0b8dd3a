import { expect, test, vi } from 'vitest';
import { ChartSampling } from './chart-sampling';

const frames = (count: number) => vi.advanceTimersByTime(count * 16);

test('each frame is told once while blocks fill, also after a stop that came before the first block', async () => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16));
  const recording = { isSampling: false, setSamplingAsync: vi.fn(async () => {}) };
  const target = { onRecordingUpdate: vi.fn(), onRecordingUpdateSlow: vi.fn(), onRecordingUpdateVerySlow: vi.fn() };
  const sampling = new ChartSampling(recording, target);
  expect(await sampling.stopAsync()).toEqual({ type: 'RECORDING_STOPPED' });
  recording.isSampling = true;
  await sampling.stopAsync();
  expect(recording.setSamplingAsync.mock.calls).toEqual([[false]]);

  sampling.onRecordingStarted();
  sampling.onRecordingStarted();
  frames(63);
  expect(target.onRecordingUpdate).toHaveBeenCalledTimes(63);
  expect(target.onRecordingUpdateSlow).toHaveBeenCalledTimes(15);
  expect(target.onRecordingUpdateVerySlow).toHaveBeenCalledOnce();
  sampling.onRecordingStopped();
  frames(10);
  expect(target.onRecordingUpdate).toHaveBeenCalledTimes(63);
  vi.unstubAllGlobals();
  vi.useRealTimers();
});

test.each([
  ['each frame is drawn while it takes no longer than it has', 12, 75, 75],
  ['where frames take long, most of the time is left to the data', 40, 5, 12],
])('%s', (_, frameMs, fewest, most) => {
  vi.useFakeTimers();
  vi.stubGlobal('requestAnimationFrame', (draw: () => void) => setTimeout(draw, 16));
  const onRecordingUpdate = vi.fn();
  const sampling = new ChartSampling({ isSampling: true, setSamplingAsync: async () => {} }, { onRecordingUpdate });
  const { now } = performance;
  let spent = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now.call(performance) + spent);
  onRecordingUpdate.mockImplementation(() => {
    spent += frameMs;
  });
  sampling.onRecordingStarted();
  vi.advanceTimersByTime(1200);
  expect(onRecordingUpdate.mock.calls.length).toBeGreaterThanOrEqual(fewest);
  expect(onRecordingUpdate.mock.calls.length).toBeLessThanOrEqual(most);
  sampling.onRecordingStopped();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  vi.useRealTimers();
});
