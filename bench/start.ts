import { setTimeout as wait } from 'node:timers/promises';
import { App } from '../e2e/app';
import { type Figure, median } from './figure';

/** From the command to a window that can be used, as at every start but the first ones of a version. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  const times: number[] = [];
  const firstRuns = 2;
  try {
    for (let run = 0; run < 5 + firstRuns; run++) {
      const begun = performance.now();
      await app.start();
      if (run >= firstRuns) times.push(performance.now() - begun);
      // The browser keeps what it has compiled when a page has stood for a moment, at its second load.
      else await wait(3000);
      await app.stop();
    }
  } finally {
    await app.dispose();
  }
  return [{ name: 'start', value: median(times), unit: 'ms', budget: 1500 }];
}
