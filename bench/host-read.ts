/*
 * Has the page load a text file six times through its host and reports the median of the last five
 * as a rate. The file is written after the start, into the program's own documents folder.
 */
import fs from 'node:fs';
import path from 'node:path';
import { App } from '../e2e/app';
import { type Figure, median } from './figure';

const megabytes = 32;

/** A large text that the page reads, such as an old project. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  try {
    await app.start();
    const file = path.join(app.documents, 'large.txt');
    fs.writeFileSync(file, 'Rat 1\t0.25\t0.5\n'.repeat((megabytes << 20) / 16));
    // `JSON.stringify` makes the path a valid literal, as the backslashes of a Windows path would
    // otherwise be read as escapes.
    const times = (await app.page.evaluate(`(async () => {
      const times = [];
      for (let run = 0; run < 6; run++) {
        const begun = performance.now();
        await __varnelMainWindow.shell.host.loadText(${JSON.stringify(file)});
        times.push(performance.now() - begun);
      }
      return times.slice(1);
    })()`)) as number[];
    return [
      { name: 'host-read', value: megabytes / (median(times) / 1000), unit: 'MB/s', budget: 50, isMinimum: true },
    ];
  } finally {
    await app.dispose();
  }
}
