/*
 * Measures the program against a plain window that stays open throughout and does the same
 * drawing. Two programs run one after the other, since the first is disposed before the second
 * starts. The work is sent into the pages as script text, `frames` reduces each run to costs per
 * frame, and `against` makes ratios of them. In the first program the recording has to precede the
 * scrolling: it leaves the data that is scrolled, and it needs the channels that `showLanes` then
 * removes.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { App } from '../e2e/app';
import { against, type Figure, median } from './figure';
import { drawPlainly, emptyWindow, endWindow, processorSeconds } from './window';

const kWarmUpMs = 3000;
const kRecordedMs = 10_000;
const kFrames = 120;
const kRate = 20_000;
const kChannels = 32;
const kRounds = 3;
/**
 * An expression as text, pasted into the scripts and evaluated in the page; nothing of the view is
 * held on this side.
 */
const kView = `__varn.project.getProjectModelById('Chart').chartView`;

interface Cost {
  frame: number;
  slowest: number;
  /** Milliseconds of all processes for each frame */
  processor: number;
}

/**
 * The whole program, its chart 1600 pixels wide: 32 channels are recorded, then 16 lanes of them scrolled and zoomed, and eight
 * lanes follow a recording. The limit is a window that draws as many lanes and does nothing else.
 */
export default async function measure(): Promise<Figure[]> {
  const plain = emptyWindow();
  try {
    await plain.start();
    await plain.page.setViewport({ width: 1900, height: 1000 });
    return [...(await inProgram(app => recordAndScroll(app, plain))), await inProgram(app => follow(app, plain))];
  } finally {
    await endWindow(plain);
  }
}

async function inProgram<T>(work: (app: App) => Promise<T>): Promise<T> {
  const app = new App({ isMeasured: true });
  try {
    await app.start();
    await app.page.setViewport({ width: 1900, height: 1000 });
    await app.page.waitForFunction(`${kView}?.recording.canSample`);
    return await work(app);
  } finally {
    await app.dispose();
  }
}

async function recordAndScroll(app: App, plain: App): Promise<Figure[]> {
  await addChannels(app, kChannels, kRate);
  const figures = await record(app);
  await showLanes(app, 16);
  await drawPlainly(plain, 16);
  for (const [step, ours, limit] of [
    ['scroll', 'scrollable.setLeftEdge(i * 3)', 'draw(i * 6, 1)'],
    ['zoom', 'scrollable.zoomTo(100 * 0.98 ** i)', 'draw(0, 100 * 0.98 ** i)'],
  ] as const) {
    // Declared in the same script as the step, so `scrollable` is in scope there. It also resets
    // zoom and left edge, without which a round of zooming would begin where the last one ended,
    // at about 9 (100 * 0.98 ** 119).
    const begin = `const { scrollable } = ${kView}.main; scrollable.zoomTo(100); scrollable.setLeftEdge(0);`;
    const rounds: { ours: Cost; limit: Cost }[] = [];
    // The first round fetches.
    for (let round = 0; round <= kRounds; round++) {
      rounds.push({ ours: await frames(app, ours, begin), limit: await frames(plain, limit) });
    }
    for (const part of ['frame', 'slowest', 'processor'] as const) {
      // Four rounds were run and three remain. `against` picks the one with the middle ratio,
      // separately for each part.
      const both = rounds.slice(1).map(({ ours, limit }) => ({ ours: ours[part], limit: limit[part] }));
      figures.push(against('plain drawing', `${step}-${part}`, 'ms', both));
    }
  }
  return figures;
}

/** Both draw in each frame. */
async function follow(app: App, plain: App): Promise<Figure> {
  await addChannels(app, 8, 1000);
  await showLanes(app, 8);
  await drawPlainly(plain, 8);
  await app.page.evaluate(`${kView}.recording.setSampling(true)`);
  await wait(kWarmUpMs);
  const rounds: { ours: number; limit: number }[] = [];
  for (let round = 0; round < kRounds; round++) {
    // With an empty step the program draws just what the recording brings, while the plain window
    // must be told to draw.
    rounds.push({ ours: (await frames(app, '')).processor, limit: (await frames(plain, 'draw(i * 6, 1)')).processor });
  }
  return against('plain drawing', 'follow-processor', 'ms', rounds);
}

async function addChannels(app: App, count: number, rate: number): Promise<void> {
  // The list is copied because adding a device may change it during the loop. Signals are counted
  // between devices, so one with several signals can carry the total past `count`; `showLanes`
  // trims the lanes later.
  await app.page.evaluate(`(async () => {
    const { recording } = ${kView};
    const devices = recording.deviceManager;
    const signals = () => recording.dataset.signals.recorded.length;
    for (const unit of [...devices.unusedPhysicalDevices]) {
      if (signals() >= ${count}) break;
      await devices.uaAddDevices([unit]);
    }
    devices.applyAllSignalSamplingRate(${rate});
  })()`);
  await wait(2000);
}

async function record(app: App): Promise<Figure[]> {
  await app.page.evaluate(`${kView}.recording.setSampling(true)`);
  await wait(kWarmUpMs);
  const before = processorSeconds(app);
  const begun = performance.now();
  // About every 100 ms this finds the leftmost pixel that some lane still has to draw, and
  // subtracts the time at that place from the clock. With a view 1600 wide, one lane missing from
  // 1500 on and the others complete, the place is 1500. An empty dirty range counts as the full
  // width, so complete lanes do not lower the minimum.
  const delays = (await app.page.evaluate(`(async () => {
    const delays = [];
    for (const end = performance.now() + ${kRecordedMs}; performance.now() < end; ) {
      await new Promise(done => setTimeout(done, 100));
      const { main, recording: { dataset } } = ${kView};
      const drawn = Math.min(...main.lanes.map(({ data: { dirtyRangeClientPix: dirty } }) =>
        dirty.left < dirty.right ? dirty.left : main.blocksView.width));
      const { offsetInBlock } = main.blocksView.clientPixToTickPos(drawn);
      delays.push(Date.now() - 1000 * dataset.datasetSys.QelPositionToSeconds(0, offsetInBlock, 17));
    }
    return delays;
  })()`)) as number[];
  // Taken from the clock, because the last turn of the loop can run past the ten seconds. 5 s of
  // processor time in 10 s make 50 %, and work on several cores can exceed 100 %.
  const seconds = (performance.now() - begun) / 1000;
  const used = processorSeconds(app) - before;
  // Sampling ends first, so that the counts no longer grow while they are read. Each channel is
  // compared with the fullest: 1000, 1000 and 990 samples give 10.
  const lost = (await app.page.evaluate(`(async () => {
    const { recording } = ${kView};
    await recording.setSampling(false);
    const { dataset } = recording;
    const counts = [...dataset.signals.recorded].map(({ id }) => dataset.getBlockChannel(0, id).blockChannelSys.numberOfSamples());
    return counts.reduce((sum, count) => sum + Math.max(...counts) - count, 0);
  })()`)) as number;
  return [
    { name: 'chart-sampling-lost', value: lost, unit: 'samples', budget: 0 },
    { name: 'chart-sampling-processor', value: (100 * used) / seconds, unit: '% of a core', budget: 100 },
    { name: 'chart-sampling-delay', value: median(delays), unit: 'ms', budget: 200 },
  ];
}

async function showLanes(app: App, count: number): Promise<void> {
  // Removes from the end and reads the length again after each removal. It never adds lanes, so
  // enough channels must exist before.
  await app.page.evaluate(`(async () => {
    const { channelDescriptors } = ${kView};
    while (channelDescriptors.all.length > ${count}) {
      await channelDescriptors.uaRemoveAt(channelDescriptors.all.at(-1), channelDescriptors.all.length - 1);
    }
  })()`);
  await wait(1000);
}

/** Does a step, which may depend on `i`, in each frame. */
async function frames(app: App, step: string, begin = ''): Promise<Cost> {
  const before = processorSeconds(app);
  // The promise resolves with the timestamp of the frame. A step runs right after one frame, so
  // its cost falls into the interval up to the next.
  const intervals = (await app.page.evaluate(`(async () => {
    ${begin}
    const frame = () => new Promise(requestAnimationFrame);
    const intervals = [];
    let last = await frame();
    for (let i = 0; i < ${kFrames}; i++) {
      ${step};
      const now = await frame();
      intervals.push(now - last);
      last = now;
    }
    return intervals;
  })()`)) as number[];
  // From seconds to milliseconds per frame: 0.6 s over 120 frames make 5 ms. What `begin` costs is
  // included.
  const processor = (1000 * (processorSeconds(app) - before)) / kFrames;
  return { frame: median(intervals), slowest: Math.max(...intervals), processor };
}
