// @vitest-environment jsdom
import { SysEventType } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { setWebGlFactory } from 'libs/chart-dataset/web-gl-factory';
import { Canvas } from 'libs/varn-canvas/canvas';
import { LanesDataImpl, type LanesDataSource } from 'libs/varn-channels/data-driver/lanes-data';
import { openSmallChart } from 'libs/varn-channels/testing/small-chart';
import { expect, onTestFinished, test, vi } from 'vitest';
import { createTraceDrawer } from './trace-drawer';
import { WebGlContextImpl } from './web-gl-context';

/** Takes everything and draws nothing. */
const gl = new Proxy({} as Record<string, unknown>, {
  get: (_, name) => {
    if (name === 'isContextLost') return () => false;
    if (name === 'getParameter') return (what: string) => (what === 'MAX_VIEWPORT_DIMS' ? [8192, 8192] : 8192);
    return /^[A-Z]/.test(String(name)) ? name : () => ({});
  },
});

class SilentCanvas extends Canvas {
  override getContext(): never {
    return gl as never;
  }
}

test('a recording is drawn up to its newest data while it goes on, and whole when it has ended', async () => {
  const engine = startEngine();
  onTestFinished(() => engine.stop());
  let drawnItems = 0;
  const format = {
    setContextToUseProgram: () => {},
    getProgramInfo: () => ({}),
    // Counts what would reach the card, the only trace that drawing leaves here.
    drawItems: (_: number, count: number) => {
      drawnItems += count;
    },
  };
  onTestFinished(setWebGlFactory({ createWebGlFormats: () => [format] }));
  const frames: (() => void)[] = [];
  // `push` answers the new length, which serves as the id: the first callback gets 1 and lies at
  // index 0, hence `id - 1` below. A cancelled one is replaced, not removed, so that those behind
  // it keep their places.
  vi.stubGlobal('requestAnimationFrame', (callback: () => void) => frames.push(callback));
  vi.stubGlobal('cancelAnimationFrame', (id: number) => {
    frames[id - 1] = () => {};
  });
  // A plain function, since an arrow function cannot be called with `new`.
  vi.stubGlobal('ImageData', function (this: { data: unknown }, width: number, height: number) {
    this.data = new Uint8ClampedArray(4 * width * height);
  });
  onTestFinished(() => void vi.unstubAllGlobals());

  const { dataset, run, main } = await openSmallChart(engine);
  Object.assign(main.layoutInteractivity, { channelsHeightPixels: 400 });
  const utility = { setUniforms: () => {}, setBuffersAndAttributes: () => {} } as never;
  const context = new WebGlContextImpl(new SilentCanvas(), utility);
  const data = new LanesDataImpl(main as LanesDataSource, {
    getInstance: () => context,
    createTraceDrawer: (lane, index, dataAccess) => createTraceDrawer(lane, index, dataAccess, context),
  });
  data.init();
  onTestFinished(() => data.dispose());
  // The view scrolls by the page's clock, which has to go as fast as that of the devices.
  let now = 0;
  vi.spyOn(performance, 'now').mockImplementation(() => now);
  onTestFinished(() => void vi.restoreAllMocks());
  const nextFrame = async () => {
    // The page counts in milliseconds and the engine in seconds, so both move on by the same 50
    // ms.
    now += 50;
    await engine.clock.advance(0.05);
    if (main.blocksView.recording) main.onRecordingUpdate();
    // `splice(0)` empties the list before the callbacks run, so a frame requested by one of them
    // waits for the next round.
    for (const callback of frames.splice(0)) callback();
    await engine.settle();
  };
  data.initCanvas(data.makeLanesCanvas(new SilentCanvas()));

  dataset.registerSysEventObserver((_error, type) => {
    if (type === SysEventType.kOnRecordStart) main.onRecordingStarted();
    if (type === SysEventType.kOnRecordEnd) main.onRecordEnd();
  });
  await run.sample(true);
  await engine.settle();
  // Two seconds of recording, at 50 ms a frame.
  for (let i = 0; i < 40; i++) await nextFrame();
  const { blockPixelMap } = main.blocksView;
  const end = blockPixelMap.getWorldLengthInVirtualPixels() - (main.blocksView.scrollable?.leftEdgeVirtualPixel ?? 0);
  // Keeps `end - 20` above zero, so that a lane still undrawn from pixel 0 fails below.
  expect(end).toBeGreaterThan(20);
  expect(drawnItems).toBeGreaterThan(100);
  for (const lane of main.lanes) {
    const { left, right } = lane.data.dirtyRangeClientPix;
    // An empty range means that nothing is left to draw. Otherwise only the newest 20 pixels may
    // be missing: with `end` at 100, `left` has to be above 80.
    if (right > left) expect(left).toBeGreaterThan(end - 20);
  }

  await run.sample(false);
  await engine.settle();
  main.onRecordingStopped();
  for (let i = 0; i < 20; i++) await nextFrame();
  expect(main.lanes.map(({ data: { dirtyRangeClientPix: dirty } }) => dirty.right > dirty.left)).not.toContain(true);
  // Without a fetcher this is undefined and fails too.
  expect(data.fetcher?.isFinished()).toBe(true);
});
