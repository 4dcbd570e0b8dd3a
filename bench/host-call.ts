import fs from 'node:fs';
import path from 'node:path';
import { App } from '../e2e/app';
import { type Figure, median } from './figure';

/** A call of the page that has its answer when it returns: hundreds of them are made while a project opens. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  try {
    await app.start();
    const results = path.join(app.documents, 'times.json');
    await app.page.evaluate(`void setTimeout(async () => {
      const { host } = __varnelMainWindow.shell;
      const times = [];
      for (let call = 0; call < 600; call++) {
        const begun = performance.now();
        host.exists(host.facts.documents);
        times.push(performance.now() - begun);
        if (call % 20 === 0) await new Promise(resolve => setTimeout(resolve));
      }
      host.writeText('${results}.new', JSON.stringify(times.slice(100)));
      host.rename('${results}.new', '${results}');
    }, 1000)`);
    // Whoever looks on gets a copy of every message, and the calls wait for it.
    await app.browser.disconnect();
    await app.until(() => fs.existsSync(results), 'the times');
    const times: number[] = JSON.parse(fs.readFileSync(results, 'utf8'));
    return [{ name: 'host-call', value: median(times), unit: 'ms', budget: 0.5 }];
  } finally {
    await app.dispose();
  }
}
