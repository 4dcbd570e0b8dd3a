/*
 * Records three minutes of the engine's clock at a slow and a fast rate, and divides the bytes
 * written to the disk by the bytes of the samples. Each rate has an engine of its own, which is
 * stopped even when the recording fails.
 */
import { startEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording } from 'engine/testing/test-recording';
import type { Figure } from './figure';

const kSeconds = 180;

/** What the disk has to take for each byte of samples: it wears out by that, and others wait for it. */
export default async function measure(): Promise<Figure[]> {
  return [
    { name: 'written-slow', value: await record(1000, ['Q8-0001', 'Q8-0002']), unit: 'bytes for each byte', budget: 5 },
    {
      name: 'written-fast',
      value: await record(20_000, ['Q8-0001', 'Q8-0002']),
      unit: 'bytes for each byte',
      budget: 2.5,
    },
  ];
}

async function record(rate: number, serials: string[]): Promise<number> {
  const engine = startEngine();
  try {
    await findDevices(engine);
    const run = await openTestRecording(engine, serials);
    run.devices.setAllChannelsSamplesPerSec(rate);
    // The count covers the whole process since it began, so only the difference belongs to this
    // recording.
    const before = process.resourceUsage().fsWrite;
    void run.sample(true);
    await engine.clock.advance(kSeconds);
    await run.sample(false);
    const written = 512 * (process.resourceUsage().fsWrite - before);
    let samples = 0;
    // Channels are numbered from 0 without gaps; the first that has no block ends the sum.
    for (let channel = 0; run.dataset.getBlockChannelSys(0, String(channel)); channel++) {
      samples += run.dataset.getBlockChannelSys(0, String(channel))?.numberOfSamples() ?? 0;
    }
    run.close();
    // A sample counts as 4 bytes: 8000 bytes written for 1000 samples give 2.
    return written / (4 * samples);
  } finally {
    await engine.stop();
  }
}
