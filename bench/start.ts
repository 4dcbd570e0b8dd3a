import { App } from '../e2e/app';
import { type Figure, median } from './figure';

/** From the command to a window that can be used, as at every start but the first. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  const times: number[] = [];
  try {
    for (let run = 0; run < 6; run++) {
      const begun = performance.now();
      await app.start();
      if (run > 0) times.push(performance.now() - begun);
      await app.stop();
    }
  } finally {
    await app.dispose();
  }
  return [{ name: 'start', value: median(times), unit: 'ms', budget: 1500 }];
}
