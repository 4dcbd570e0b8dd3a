import { openLongRecording } from 'engine/testing/long-recording';
import { type Figure, median } from './figure';

/** Opening a day's recording, up to a dataset whose structure can be read. */
export default async function measure(): Promise<Figure[]> {
  const times: number[] = [];
  for (let run = 0; run < 7; run++) {
    const { engine, open } = await openLongRecording();
    const since = performance.now();
    open().getBlockLengthTicks(0);
    times.push(performance.now() - since);
    await engine.stop();
  }
  return [{ name: 'open-recording', value: median(times), unit: 'ms', budget: 100 }];
}
