import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording } from 'engine/testing/test-recording';
import type { Figure } from './figure';

const kRate = 20_000;
const kSerials = ['Q8-0001', 'Q8-0002', 'RSER-0002', 'Q4-0001', 'Q4-0002'];
const kChannels = 32;
const kSimulatedSeconds = 60;
const kRealSeconds = 10;

/** A full load into a file: a minute on a clock that runs as fast as it can, then real time. Both halves take part. */
export default async function measure(): Promise<Figure[]> {
  const simulated = await record(0, engine => engine.clock.advance(kSimulatedSeconds));
  const real = await record(1, () => new Promise(resolve => setTimeout(resolve, 1000 * kRealSeconds)));
  const megabytes = (kSimulatedSeconds * kRate * kChannels * 4) / 1e6;
  return [
    { name: 'record-lost', value: simulated.lost + real.lost, unit: 'samples', budget: 0 },
    { name: 'record-processor', value: (100 * real.processor) / real.seconds, unit: '% of a core', budget: 100 },
    {
      name: 'record-throughput',
      value: megabytes / simulated.seconds,
      unit: 'MB/s',
      budget: (kRate * kChannels * 4) / 1e6,
      isMinimum: true,
    },
  ];
}

async function record(speed: number, wait: (engine: TestEngine) => Promise<void>) {
  const engine = startEngine({ speed });
  try {
    if (speed === 0) await findDevices(engine);
    else await findInRealTime(engine);
    const run = await openTestRecording(engine, kSerials);
    run.devices.setAllChannelsSamplesPerSec(kRate);
    const used = process.cpuUsage();
    const begun = performance.now();
    const started = engine.clock.now();
    void run.sample(true);
    await wait(engine);
    const ticks = Math.floor(((engine.clock.now() - started) / 1000) * kRate);
    await run.sample(false);
    const seconds = (performance.now() - begun) / 1000;
    const { user, system } = process.cpuUsage(used);

    // The devices begin a few turns after the request; whatever is missing beyond that was lost.
    const least = speed === 0 ? ticks : ticks - 0.1 * kRate;
    let lost = 0;
    for (let channel = 0; channel < kChannels; channel++) {
      const there = run.dataset.getBlockChannelSys(0, String(channel))?.numberOfSamples() ?? 0;
      lost += Math.max(0, least - there);
    }
    run.close();
    return { lost, seconds, processor: (user + system) / 1e6 };
  } finally {
    await engine.stop();
  }
}

async function findInRealTime(engine: TestEngine): Promise<void> {
  const found = findDevices(engine);
  await new Promise(resolve => setTimeout(resolve, 700));
  await found;
}
