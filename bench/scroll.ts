/*
 * Opens a page of its own for scrolling and another for zooming, and reports the frame times and
 * script times that the page returns. Each movement runs twice, and only the second run is
 * measured.
 */
import type { TracesPage } from '../e2e/traces/traces';
import { startTracesBrowser } from '../e2e/traces/traces-page';
import { type Figure, median } from './figure';

const kFrames = 120;

/**
 * Exists only inside the browser page; here it merely gives the callback below its types.
 */
declare const traces: TracesPage;

/** Traces alone, without the rest of the window, where there is no graphics card. */
export default async function measure(): Promise<Figure[]> {
  const browser = await startTracesBrowser();
  try {
    const page = await browser.open();
    const figures: Figure[] = [];
    for (const step of ['scroll', 'zoom'] as const) {
      // The callback runs in the page and cannot see this module's variables, so step and kFrames
      // are passed as arguments.
      const { frames, script } = await page.evaluate(
        async (kind, count) => {
          const lanes = Array.from({ length: 16 }, () => ['noise' as const]);
          await traces.open({ width: 1600, laneHeight: 50, lanes, samples: 1_000_000, ticksPerPixel: 100 });
          await traces.frames(count, kind); // fetches, and compiles
          return traces.frames(count, kind);
        },
        step,
        kFrames,
      );
      figures.push(
        { name: `${step}-frame`, value: median(frames), unit: 'ms', budget: 17 },
        { name: `${step}-slowest-frame`, value: Math.max(...frames), unit: 'ms', budget: 33 },
        { name: `${step}-script`, value: median(script), unit: 'ms', budget: 8 },
      );
    }
    return figures;
  } finally {
    await browser.dispose();
  }
}
