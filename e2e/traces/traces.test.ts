/*
 * Checks the pixels of drawn traces and event marks in a real browser, with and without WebGL and
 * at several pixel ratios. One browser serves all tests, while each test opens a page of its own
 * and steers it through the global `traces`. The usual path is to open lanes with known signals,
 * move the view, let it settle, and then read columns or whole pictures. Most expectations are
 * worked out from the signals; others compare two pictures that should agree.
 */
import type { Page } from 'puppeteer-core';
import { afterAll, beforeAll, expect, test } from 'vitest';
import type { SignalName, TracesPage } from './traces';
import { startTracesBrowser, type TracesBrowser } from './traces-page';

let browser: TracesBrowser;
beforeAll(async () => {
  browser = await startTracesBrowser();
});
// The `?.` is for a start that failed, after which there is nothing to dispose of.
afterAll(() => browser?.dispose());

/**
 * Exists only for the type checker: the functions given to `page.evaluate` run in the browser,
 * where the page has set this global. They cannot see variables of the test either, which is why
 * `way` is handed over as an argument.
 */
declare const traces: TracesPage;
type Lanes = SignalName[][];

/**
 * The list goes on filling while the page lives, so tests look at it last. It starts once the page
 * has loaded.
 */
async function openPage(ratio = 1, withoutWebGl = false): Promise<{ page: Page; errors: string[] }> {
  const page = await browser.open(ratio, withoutWebGl);
  const errors: string[] = [];
  page.on('pageerror', error => errors.push(String(error)));
  page.on('console', message => message.type() === 'error' && errors.push(message.text()));
  return { page, errors };
}

/** Where the covered pixels of a column have their middle, and how many there are in all. */
function stroke(column: number[]): { middle: number; width: number } {
  // Partly covered pixels count by their share, and each pixel has its middle at y + 0.5. Full
  // coverage at y = 24 and y = 25 gives a width of 2 and a middle of 25. An empty column gives
  // NaN, which no expectation below accepts.
  const width = column.reduce((sum, covered) => sum + covered / 255, 0);
  return { middle: column.reduce((sum, covered, y) => sum + (covered / 255) * (y + 0.5), 0) / width, width };
}

/**
 * Sorted by ratio: the first four entries, which one test picks out, are the ratios 1 and 1.5.
 */
const kWays = [1, 1.5, 2].flatMap(ratio => [
  { ratio, withWebGl: true },
  { ratio, withWebGl: false },
]);

test.each(kWays)('values stand at their height, as thin lines: $ratio, WebGL $withWebGl', async way => {
  const { ratio } = way;
  const { page, errors } = await openPage(ratio);
  const columns = await page.evaluate(async ({ withWebGl }) => {
    await traces.open({ width: 400, laneHeight: 100, lanes: [['half'], ['zero']], samples: 300, withWebGl });
    // One column near the start, one just before the end of the 300 samples and one beyond them.
    // Columns count pixels of the display, so at a ratio of 2 they are 20, 596 and 620.
    return [traces.column(20), traces.column(299 * devicePixelRatio - 2), traces.column(310 * devicePixelRatio)];
  }, way);
  for (const column of columns.slice(0, 2)) {
    const upper = stroke(column.slice(0, 100 * ratio));
    const lower = stroke(column.slice(100 * ratio));
    // A lane of 100 pixels spans the values from 1 at its top to -1 at its bottom, so 0.5 lies at
    // 25 and 0 at 50, each times the ratio. The precision of 0 digits allows half a pixel.
    expect(upper.middle).toBeCloseTo(25 * ratio, 0);
    expect(lower.middle).toBeCloseTo(50 * ratio, 0);
    expect(upper.width).toBeGreaterThan(ratio);
    expect(upper.width).toBeLessThan(1.6 * ratio);
  }
  expect(Math.max(...(columns[2] as number[]))).toBe(0); // behind the data
  expect(errors).toEqual([]);
});

test.each(kWays.slice(0, 4))(
  'a view that has moved shows what a new drawing shows: $ratio, WebGL $withWebGl',
  async way => {
    const { page } = await openPage(way.ratio);
    const differences = await page.evaluate(async ({ withWebGl }) => {
      const lanes: Lanes = [['wave'], ['noise', 'half']];
      await traces.open({ width: 500, laneHeight: 100, lanes, samples: 100_000, withWebGl });
      const found: number[] = [];
      for (const [start, end, ticksPerPixel] of [
        [0, 61, 1],
        [300, 257, 7],
        [100, 133, 50],
      ] as [number, number, number][]) {
        traces.show(start, ticksPerPixel);
        await traces.settle();
        // Moves pixel by pixel without waiting in between, in either direction: 0 to 61 goes
        // right, 300 to 257 goes left. The loop stops short of `end`, which the next line shows.
        for (let left = start; left !== end; left += Math.sign(end - start)) traces.show(left, ticksPerPixel);
        traces.show(end, ticksPerPixel);
        await traces.settle();
        // Has to be taken before `redraw`, which replaces what the moving has left on the canvas.
        const moved = traces.picture();
        traces.redraw();
        await traces.settle();
        found.push(traces.differences(moved, traces.picture()));
      }
      return found;
    }, way);
    expect(Math.max(...differences)).toBeLessThan(50); // rounding: a seam would give hundreds
  },
);

test.each(kWays)(
  'a short pulse is as high as it is, and nothing beside it is lower: $ratio, WebGL $withWebGl',
  async way => {
    const { page } = await openPage(way.ratio);
    const heights = await page.evaluate(async ({ withWebGl }) => {
      await traces.open({ width: 600, laneHeight: 100, lanes: [['pulses']], samples: 100_000, withWebGl });
      const found = new Set<number>();
      // Even at 150 ticks per pixel, 600 pixels need 90,000 of the 100,000 samples, so the view
      // never runs past the data.
      for (const ticksPerPixel of [2.1, 2.7, 5, 10, 33, 100, 150]) {
        traces.show(0, ticksPerPixel);
        await traces.settle();
        for (let x = 0; x < 600 * devicePixelRatio; x++) {
          // The topmost covered pixel. A column without any gives -1, which ends up far from both
          // allowed heights and so fails the test.
          const top = traces.column(x).findIndex(covered => covered > 50);
          found.add(Math.round(top / devicePixelRatio));
        }
      }
      return [...found].sort((a, b) => a - b);
    }, way);
    // The signal knows only 0.5 and -0.5, which lie at 25 and 75 pixels. Anything in between would
    // be a pulse that was cut down.
    for (const height of heights) expect(Math.min(Math.abs(height - 25), Math.abs(height - 75))).toBeLessThanOrEqual(1);
    expect(heights.length).toBeGreaterThan(1);
  },
);

test.each(kWays)('a single sample between gaps is seen at every zoom: $ratio, WebGL $withWebGl', async way => {
  const { page } = await openPage(way.ratio);
  const zooms = [0.9, 1.5, 3, 7, 30, 60];
  const dots = await page.evaluate(
    async ({ withWebGl }, zooms) => {
      await traces.open({ width: 300, laneHeight: 100, lanes: [['dots']], samples: 100_000, withWebGl });
      const found: number[] = [];
      for (const ticksPerPixel of zooms) {
        traces.show(0, ticksPerPixel);
        await traces.settle();
        const columns = Array.from({ length: 300 * devicePixelRatio }, (_, x) => Math.max(...traces.column(x)) > 50);
        // Counts runs of covered columns, not columns, as a dot may be wider than one. Before the
        // first column there is `undefined`, so a dot at the very edge counts too.
        found.push(columns.filter((isCovered, x) => isCovered && !columns[x - 1]).length);
      }
      return found;
    },
    way,
    zooms,
  );
  // Dots stand at samples 250, 750, 1250 and so on. At 3 ticks per pixel 900 samples are in view,
  // and (900 - 250) / 500 = 1.3 is rounded up to 2 dots.
  expect(dots).toEqual(zooms.map(ticksPerPixel => Math.ceil((300 * ticksPerPixel - 250) / 500)));
});

test('everything comes back after the graphics card was lost', async () => {
  const { page, errors } = await openPage();
  const differences = await page.evaluate(async () => {
    await traces.open({ width: 500, laneHeight: 100, lanes: [['wave'], ['noise']], samples: 100_000, withWebGl: true });
    const before = traces.picture();
    await traces.loseContext();
    await traces.settle();
    traces.show(10, 1);
    traces.show(0, 1);
    // The second value guards the first: two empty pictures would not differ either.
    return [traces.differences(before, traces.picture()), before.filter(value => value > 0).length > 500];
  });
  expect(differences).toEqual([0, true]);
  expect(errors).toEqual([]);
});

test.each([1, 2])('without WebGL traces look no different, at %s pixels of the display', async ratio => {
  const { page } = await openPage(ratio);
  const differences = await page.evaluate(async () => {
    const found: number[] = [];
    // From a tenth of a sample per pixel to 2500; the widest view takes 750,000 of the million
    // samples.
    for (const ticksPerPixel of [0.1, 1, 2, 3, 7, 25, 60, 450, 2500]) {
      const pictures: Uint8ClampedArray[] = [];
      for (const withWebGl of [true, false]) {
        const lanes: Lanes = [['wave', 'half'], ['noise'], ['step']];
        await traces.open({ width: 300, laneHeight: 100, lanes, samples: 1_000_000, ticksPerPixel, withWebGl });
        pictures.push(traces.picture());
      }
      found.push(traces.meanDifference(pictures[0] as Uint8ClampedArray, pictures[1] as Uint8ClampedArray));
    }
    return found;
  });
  // Of 255, over the pixels that either of them touches: rounding puts a few into other columns.
  expect(Math.max(...differences)).toBeLessThan(4);
});

test('where there is no WebGL at all, traces are drawn too', async () => {
  const { page, errors } = await openPage(1, true);
  const isEmpty = await page.evaluate(async () => {
    await traces.open({ width: 200, laneHeight: 100, lanes: [['wave']], samples: 1000 });
    return traces.picture().every(value => value === 0);
  });
  expect([isEmpty, errors]).toEqual([false, []]);
});

const kEventWays = [true, false];
test.each(kEventWays)(
  'events are dashed lines with a ring above, and stand out under the pointer: WebGL %s',
  async way => {
    const { page, errors } = await openPage();
    const alphas = await page.evaluate(withWebGl => {
      // The expectations below pick the results by their index here, so the order matters.
      const places: [number, number][] = [
        [20, 12], // a dash
        [20, 13], // a gap
        [21, 12],
        [60, 12],
        [20, 2], // on the ring, whose middle lies 4.5 pixels above the data
        [20, 5], // in it
        [20, 52], // the other lane
      ];
      const alphaOf = (pixels: number[][]) => pixels.map(pixel => pixel[3]);
      return [
        alphaOf(traces.events([-1000, -1000], 0, places, withWebGl)),
        alphaOf(traces.events([21, 5], 0, [places[0] as [number, number]], withWebGl)),
        alphaOf(
          traces.events(
            [-1000, -1000],
            5,
            [
              [15, 12],
              [97, 12],
            ],
            withWebGl,
          ),
        ),
      ];
    }, way);
    // An opacity of 0.7 is 178.5 of 255, which WebGL is expected to store as 178 and the 2D canvas
    // as 179.
    const marker = way ? Math.floor(0.7 * 255) : Math.round(0.7 * 255);
    const [marks, focused, scrolled] = alphas as [number[], number[], number[]];
    expect([marks[0], marks[1], marks[2], marks[6]]).toEqual([marker, 0, 0, 0]);
    // The weak mark has the strength 128 of 255 and so about half the opacity, some 89; the
    // precision of -1 allows a difference of 5.
    expect(marks[3]).toBeCloseTo(marker / 2, -1);
    expect(marks[4]).toBeGreaterThan(marks[5] as number);
    // With an offset of 5, the mark of column 20 is found at 15.
    expect([focused, scrolled]).toEqual([[255], [marker, 0]]);
    expect(errors).toEqual([]);
  },
);
