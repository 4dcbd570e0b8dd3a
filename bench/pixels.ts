import { kLongChannels, kLongTicks, openLongRecording } from 'engine/testing/long-recording';
import { type Figure, median } from './figure';

const kWidth = 1600;

/** The first drawing of a view of a day's recording with 16 channels, at the coarsest level that the view allows. */
export default async function measure(): Promise<Figure[]> {
  const views = [
    { name: 'pixels-whole-day', ticks: kLongTicks },
    { name: 'pixels-one-second', ticks: 1000 },
    // Just before the next coarser level would do.
    { name: 'pixels-worst', ticks: 15_999 * kWidth },
  ];
  const figures: Figure[] = [];
  for (const { name, ticks } of views) {
    const times: number[] = [];
    for (let run = 0; run < 5; run++) {
      // Opened anew, so that nothing is known yet.
      const { engine, open } = await openLongRecording();
      const dataset = open();
      const start = Math.floor((kLongTicks - ticks) * (run / 5));
      const level = ticks < 20 * kWidth ? 1 : ticks < 400 * kWidth ? 10 : ticks < 16_000 * kWidth ? 200 : 8000;
      const since = performance.now();
      await Promise.all(
        Array.from({ length: kLongChannels }, (_, channel) => {
          const count = Math.ceil(ticks / level) + 1;
          const bytes = new Uint8Array(4 * count);
          return new Promise<void>((done, fail) =>
            dataset.getPixelsDataSys(0, String(channel), Math.floor(start / level), count, level, bytes, error =>
              error ? fail(error) : done(),
            ),
          );
        }),
      );
      times.push(performance.now() - since);
      await engine.stop();
    }
    figures.push({ name, value: median(times), unit: 'ms', budget: 100 });
  }
  return figures;
}
