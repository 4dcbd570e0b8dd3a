/*
 * Runs a real engine against two test devices and measures the age of calculated samples as they
 * arrive. A calculation is applied to each of 16 inputs, and its output ids are gathered before
 * sampling starts, since the event handler needs them all. The handler then collects one delay per
 * sampling update for ten seconds, and the median of these becomes the figure.
 */
import path from 'node:path';
import { pathToFileURL } from 'node:url';
import { CalculationsSysImpl } from 'engine/objects/zorbel';
import { SysEventType, SysTimeMode } from 'engine/protocol/enums';
import { startEngine } from 'engine/testing/start-engine';
import { findDevices, openTestRecording } from 'engine/testing/test-recording';
import { type Figure, median } from './figure';

const kRate = 10_000;
const kChannels = 16;
const kSeconds = 10;
const kText = `class A { constructor() { this.name = 'A'; this.inputs = []; }
  apply(params, Calculations) { const a = params[0]; const b = Calculations.LowPass(a, 50); return { Out: b }; } }
new A;`;

/**
 * Sixteen filtered channels while sixteen inputs are recorded: how old their newest sample is when the page is told that it
 * can fetch it. Devices deliver every 50 ms, which is in the figure.
 */
export default async function measure(): Promise<Figure[]> {
  const engine = startEngine({
    speed: 1,
    workerScript: pathToFileURL(path.resolve('dist/current/node/engine-worker.js')),
  });
  await findDevices(engine);
  const run = await openTestRecording(engine, ['Q8-0001', 'Q8-0002']);
  run.devices.setAllChannelsSamplesPerSec(kRate);
  const ids = await Promise.all(
    Array.from({ length: kChannels }, async (_, input) => {
      const source = run.dataset.getCalculationsSys().createCalcSource(String(input));
      return new Promise<string>((resolve, reject) =>
        run.dataset.applySignalCalculation(
          kText,
          new CalculationsSysImpl(),
          [source],
          new Map([['Out', { id: '', _userName: '', _calcName: '' }]]),
          (error, applied) => {
            // The callback's first output carries the id by which the handler below finds the
            // channel. Without one the promise is rejected, and the whole measurement fails.
            const made = applied?.outputSignalIdOutputNames[0];
            if (made) resolve(made.id);
            else reject(error);
          },
        ),
      );
    }),
  );

  const delays: number[] = [];
  run.onEvent = type => {
    // The channel that lags most decides. A channel without a block yet counts as 0, which keeps
    // the minimum below the threshold, so no delay is taken until all 16 have 10,000 samples.
    const samples = ids.map(id => run.dataset.getBlockChannelSys(0, id)?.numberOfSamples() ?? 0);
    const newest = Math.min(...samples);
    if (type !== SysEventType.kOnSamplingUpdate || newest < kRate) return;
    const madeAt = run.dataset.QelPositionToSeconds(0, newest, SysTimeMode.kTimeOfDay | SysTimeMode.kAsUTC);
    // The clock is in milliseconds and madeAt in seconds, hence the factor 1000.
    delays.push(engine.clock.utc() - 1000 * madeAt);
  };
  await run.sample(true);
  await new Promise(resolve => setTimeout(resolve, 1000 * kSeconds));
  run.onEvent = () => {};
  await run.sample(false);
  run.close();
  await engine.stop();
  return [{ name: 'live', value: median(delays), unit: 'ms', budget: 100 }];
}
