import { openLongRecording } from 'engine/testing/long-recording';
import { type Figure, median } from './figure';

/** A clone of a day's recording, as every preview of a setting makes one. */
export default async function measure(): Promise<Figure[]> {
  const { engine, open } = await openLongRecording();
  const dataset = open();
  const times = Array.from({ length: 50 }, () => {
    const since = performance.now();
    dataset.cloneSys(true)?.release();
    return performance.now() - since;
  });
  await engine.stop();
  return [{ name: 'clone-dataset', value: median(times), unit: 'ms', budget: 1 }];
}
