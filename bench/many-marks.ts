/*
 * Drives the app in a browser page and measures there. The script in record is evaluated first: it
 * records a block and leaves addMark, addRegion and many on the page's global object, which all
 * later evaluate calls rely on. For each kind and count, measure fills up to the count, times
 * frames in which nothing is added, then times as many frames with one addition every second
 * frame. The difference is the cost of the additions alone.
 */
import { App } from '../e2e/app';
import type { Figure } from './figure';

/**
 * Must ascend, each by more than kMore, because the page keeps what earlier counts have made and
 * fill adds only the difference.
 */
const kCounts = [100, 1000, 10_000];
/** So many more are made one by one, each in a frame of its own. */
const kMore = 60;
/**
 * Source text for the page, not a value: it is pasted into other scripts and evaluated afresh each
 * time, so it follows whichever recording is active then.
 */
const kRecording = '__varn.project.getActiveRecording()';

/**
 * What one more annotation of a stimulus, and one more region, cost the window when so many are there: processor time of its
 * script thread, with all that is drawn anew. The chart and its overview show them.
 */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ isMeasured: true });
  try {
    await app.start();
    await app.page.setViewport({ width: 1600, height: 1000 });
    await app.page.waitForFunction(`${kRecording}?.canSample`);
    await app.page.evaluate(record);
    const session = await app.page.createCDPSession();
    // With thread ticks, durations count the time for which the thread ran, so waiting for frames
    // does not add to them.
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    // TaskDuration is a running total in seconds, so only differences of two readings mean
    // anything. A missing metric gives NaN rather than a plausible zero.
    const busySeconds = async () => {
      const { metrics } = await session.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
    };
    const figures: Figure[] = [];
    // Marks have to come first: makeRegion clones the tick position of the first annotation, and
    // the marks left by the first pass ensure that there is one.
    for (const [name, make] of [
      ['mark', 'addMark'],
      ['region', 'addRegion'],
    ]) {
      let present = 0;
      // Resets only the position counter and removes nothing. Five items share a tick, so the last
      // of 10,060 lies at tick 2011, and a region from there ends at 2111, well within the more
      // than 5000 ticks recorded.
      await app.page.evaluate('many.restart()');
      for (const count of kCounts) {
        // The name in make is pasted in as an identifier and so passes the page's function itself.
        // With 160 present, a count of 1000 adds 840. The second that fill waits keeps the drawing
        // of the bulk out of the readings below.
        await app.page.evaluate(`many.fill(${make}, ${present}, ${count})`);
        const begun = await busySeconds();
        await app.page.evaluate(`many.oneByOne(() => {}, ${kMore})`);
        const idle = (await busySeconds()) - begun;
        await app.page.evaluate(`many.oneByOne(${make}, ${kMore})`);
        // Total readings of 10.0, 10.3 and 10.9 s give idle 0.3 and busy 0.6, so each of the 60
        // additions costs 1000 * 0.3 / 60 = 5 ms.
        const busy = (await busySeconds()) - begun - idle;
        present = count + kMore;
        const value = (1000 * (busy - idle)) / kMore;
        figures.push({ name: `${name}-of-${count}`, value, unit: 'ms of processor time', budget: 8 });
      }
    }
    return figures;
  } finally {
    await app.dispose();
  }
}

/** Some seconds, and what adds to them. */
const record = `(async () => {
  const recording = ${kRecording};
  const { dataset } = recording;
  const { datasetSys } = dataset;
  const wait = milliseconds => new Promise(done => setTimeout(done, milliseconds));
  await recording.setSampling(true);
  while (!(dataset.blockLengths[0] > 5000)) await wait(100);
  await recording.setSampling(false);
  // One after the other, as they come while somebody records.
  let made = 0;
  const next = () => Math.floor(made++ / 5);

  globalThis.addMark = (count = 1) => {
    for (let i = 0; i < count; i++) makeMark();
  };
  const makeMark = () => {
    const id = datasetSys.getNextAnnotationId();
    const properties = { tags: [], colorIndex: 1, source: 'stimulator' };
    const place = { blockIndex: 0, offsetInBlock: next(), channelId: 'ALL' };
    datasetSys.addAnnotation({ id, ...place, name: 'Stimulus', flags: 1, properties }, id);
    const kOnAnnotationEvent = 10;
    dataset.onSysEvent(null, kOnAnnotationEvent, { annotationSys: datasetSys.getAnnotation(id) });
  };
  let regions = 0;
  const makeRegion = () => {
    const [{ tickPos, signalSet }] = dataset.annotations.unwrap().items.values();
    const [leftTickPos, rightTickPos] = [tickPos.clone(), tickPos.clone()];
    leftTickPos.offsetInBlock = next();
    rightTickPos.offsetInBlock = leftTickPos.offsetInBlock + 100;
    const id = 'region ' + ++regions;
    const region = dataset.regions.makeRegion(id, { leftTickPos, rightTickPos, signalSet });
    region.setDependencies(dataset);
    return [id, region];
  };
  globalThis.addRegion = (count = 1) => dataset.regions.addRegions(Array.from({ length: count }, makeRegion));
  const frame = () => new Promise(requestAnimationFrame);
  globalThis.many = {
    restart() {
      made = 0;
    },
    async fill(add, from, to) {
      add(to - from);
      await frame();
      await wait(1000);
    },
    async oneByOne(add, count) {
      for (let i = 0; i < count; i++) {
        add();
        await frame();
        await frame();
      }
    },
  };
})()`;
