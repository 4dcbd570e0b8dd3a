import { App } from '../e2e/app';
import { type Figure, median } from './figure';

/** From a click on the window's close button until the window is gone, and until the program has ended with all it saved. */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ words: ['--suppress-device-search'] });
  const gone: number[] = [];
  const ended: number[] = [];
  try {
    for (let run = 0; run < 6; run++) {
      await app.start();
      const target = app.page.target();
      const begun = performance.now();
      const windowGone = new Promise<void>(done => {
        app.browser.on('targetdestroyed', destroyed => destroyed === target && done());
        app.browser.on('disconnected', () => done());
      }).then(() => performance.now() - begun);
      await app.clickClose();
      await app.ended();
      const end = performance.now() - begun;
      if (run > 0) {
        gone.push(await windowGone);
        ended.push(end);
      }
    }
  } finally {
    await app.dispose();
  }
  return [
    { name: 'close-window', value: median(gone), unit: 'ms', budget: 1000 },
    { name: 'close', value: median(ended), unit: 'ms', budget: 1000 },
  ];
}
