import { App } from '../e2e/app';
import { type Figure, median } from './figure';

/** A call of the page that has its answer when it returns: hundreds of them are made while a project opens. */
export default async function measure(): Promise<Figure[]> {
  const app = new App();
  try {
    await app.start();
    const times = (await app.page.evaluate(`(async () => {
      const { host } = __varnelMainWindow.shell;
      const times = [];
      for (let call = 0; call < 600; call++) {
        const begun = performance.now();
        host.exists(host.facts.documents);
        times.push(performance.now() - begun);
        if (call % 20 === 0) await new Promise(resolve => setTimeout(resolve));
      }
      return times.slice(100);
    })()`)) as number[];
    return [{ name: 'host-call', value: median(times), unit: 'ms', budget: 0.5 }];
  } finally {
    await app.dispose();
  }
}
