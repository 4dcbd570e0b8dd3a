import fs from 'node:fs';
import { setTimeout as wait } from 'node:timers/promises';
import { App } from '../e2e/app';
import { type Figure, median } from './figure';

const kWarmUpMs = 3000;
const kRecordedMs = 10_000;
const kFrames = 120;
const kRate = 20_000;
const kChannels = 32;
const kView = `__varn.project.getProjectModelById('Chart').chartView`;

/** The whole program, its chart 1600 pixels wide: 32 channels are recorded, then 16 lanes of them scrolled and zoomed. */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ isMeasured: true });
  try {
    await app.start();
    await app.page.setViewport({ width: 1900, height: 1000 });
    await app.page.waitForFunction(`${kView}?.recording.canSample`);
    await addChannels(app, kChannels);
    const recorded = await record(app);
    await showLanes(app, 16);
    const scroll = await frames(app, 'scroll');
    const zoom = await frames(app, 'zoom');
    return [
      ...recorded,
      { name: 'chart-scroll-frame', value: median(scroll), unit: 'ms', budget: 17 },
      { name: 'chart-scroll-slowest', value: Math.max(...scroll), unit: 'ms', budget: 33 },
      { name: 'chart-zoom-frame', value: median(zoom), unit: 'ms', budget: 17 },
      { name: 'chart-zoom-slowest', value: Math.max(...zoom), unit: 'ms', budget: 33 },
    ];
  } finally {
    await app.dispose();
  }
}

async function addChannels(app: App, count: number): Promise<void> {
  await app.page.evaluate(`(async () => {
    const { recording } = ${kView};
    const devices = recording.deviceManager;
    const signals = () => recording.dataset.signals.recorded.length;
    for (const unit of [...devices.unusedPhysicalDevices]) {
      if (signals() >= ${count}) break;
      await devices.uaAddDevices([unit]);
    }
    devices.applyAllSignalSamplingRate(${kRate});
  })()`);
  await wait(2000);
}

async function record(app: App): Promise<Figure[]> {
  await app.page.evaluate(`${kView}.recording.setSampling(true)`);
  await wait(kWarmUpMs);
  const before = processorSeconds(app);
  const begun = performance.now();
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
  const seconds = (performance.now() - begun) / 1000;
  const used = processorSeconds(app) - before;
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
  await app.page.evaluate(`(async () => {
    const { channelDescriptors } = ${kView};
    while (channelDescriptors.all.length > ${count}) {
      await channelDescriptors.uaRemoveAt(channelDescriptors.all.at(-1), channelDescriptors.all.length - 1);
    }
  })()`);
  await wait(1000);
}

/** From frame to frame, in milliseconds. The first run fetches. */
async function frames(app: App, step: 'scroll' | 'zoom'): Promise<number[]> {
  const run = `(async () => {
    const { scrollable } = ${kView}.main;
    const frame = () => new Promise(requestAnimationFrame);
    const intervals = [];
    scrollable.zoomTo(100);
    scrollable.setLeftEdge(0);
    let last = await frame();
    for (let i = 0; i < ${kFrames}; i++) {
      if (${step === 'scroll'}) scrollable.setLeftEdge(i * 3);
      else scrollable.zoomTo(100 * 0.98 ** i);
      const now = await frame();
      intervals.push(now - last);
      last = now;
    }
    return intervals;
  })()`;
  await app.page.evaluate(run);
  return (await app.page.evaluate(run)) as number[];
}

/** Of the program and all processes that it has started, the browser's among them. */
function processorSeconds(app: App): number {
  const ticksPerSecond = 100;
  const processes = fs.readdirSync('/proc').flatMap(name => {
    const text = /^\d+$/.test(name) && readIfThere(`/proc/${name}/stat`);
    if (!text) return [];
    const [, parent, ...rest] = text.slice(text.lastIndexOf(')') + 2).split(' ');
    return [{ id: Number(name), parent: Number(parent), ticks: Number(rest[9]) + Number(rest[10]) }];
  });
  const ours = new Set([app.process.pid]);
  for (let size = 0; size < ours.size; ) {
    size = ours.size;
    for (const { id, parent } of processes) if (ours.has(parent)) ours.add(id);
  }
  return processes.reduce((sum, { id, ticks }) => sum + (ours.has(id) ? ticks : 0), 0) / ticksPerSecond;
}

function readIfThere(file: string): string | undefined {
  try {
    return fs.readFileSync(file, 'latin1');
  } catch {
    return undefined; // it has ended
  }
}
