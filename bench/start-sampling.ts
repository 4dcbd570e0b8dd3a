/*
 * Starts and stops one recording fifteen times on one engine and gives the median time of each in
 * milliseconds. All runs share the recording, so every run adds a block to the same dataset.
 */
import { SysEventType } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { DevicesImpl } from 'libs/varn-devices/devices';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { type Figure, median } from './figure';

const kRuns = 15;

/** From the click on Start, in a new recording with the best device, to the first samples; and from Stop to the last on the disk. */
export default async function measure(): Promise<Figure[]> {
  openTestShell();
  const engine = startEngine({ speed: 1 });
  const devices = new DevicesImpl();
  await devices.searchForDevices();
  const recording = await newRecording(engine, devices);
  const { dataset } = recording;

  const starts: number[] = [];
  const stops: number[] = [];
  for (let run = 0; run < kRuns; run++) {
    const clicked = performance.now();
    // Asked for before sampling is switched on, so that an update which comes while the start is
    // still pending also counts.
    const arrived = dataset.completeEffects(SysEventType.kOnSamplingUpdate);
    await recording.setSampling(true);
    await arrived;
    starts.push(performance.now() - clicked);
    await new Promise(resolve => setTimeout(resolve, 100));
    const stopped = performance.now();
    await recording.setSampling(false);
    stops.push(performance.now() - stopped);
    // The new recording begins without blocks, so run 0 must leave one and run 14 fifteen; a run
    // that stored nothing would give a worthless time.
    if (dataset.blockLengths.length !== run + 1) throw new Error('A block was lost');
  }
  await recording.dispose();
  await engine.stop();
  return [
    { name: 'start-sampling', value: median(starts), unit: 'ms', budget: 200 },
    { name: 'stop-sampling', value: median(stops), unit: 'ms', budget: 200 },
  ];
}
