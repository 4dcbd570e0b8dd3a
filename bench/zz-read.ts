/*
 * Prints how long the page takes to load text files of three sizes, five times each, with what the
 * program reported.
 */
import fs from 'node:fs';
import path from 'node:path';
import { App } from '../e2e/app';
export default async function measure() {
  const app = new App();
  try {
    await app.start();
    for (const mb of [1, 4, 16]) {
    const file = path.join(app.documents, 'large.txt');
    // For 1 this makes 65,536 lines of 15 bytes, 983,040 bytes in all.
    fs.writeFileSync(file, 'Rat 1\t0.25\t0.5\n'.repeat((mb << 20) / 16));
    const times = await app.page.evaluate(`(async () => {
      const times = [];
      for (let run = 0; run < 5; run++) {
        const begun = performance.now();
        await __varnelMainWindow.shell.host.loadText(${JSON.stringify(file)});
        times.push(Math.round(performance.now() - begun));
      }
      return times;
    })()`);
    console.log(mb, times);
    }
    console.log(app.errors, app.said);
  } finally { await app.dispose(); }
  // The times are only printed, so there are no figures to hand on.
  return [];
}
