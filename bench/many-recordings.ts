/*
 * Fills a project in the app's page with short recordings and takes two figures at each count. In
 * every round it records a block, makes the next recording by keyboard and waits until that one
 * can sample. The growth in unseen page nodes is divided by the recordings added since the last
 * count, whereas the processor time of showing the table is divided by all of them.
 */
import { setTimeout as wait } from 'node:timers/promises';
import { App } from '../e2e/app';
import type { Figure } from './figure';

/**
 * Must ascend, as recordings pile up: the second count adds only 30 to the 10 already there.
 */
const kCounts = [10, 40];
const kRecording = '__varn.project.getActiveRecording()';
const kModel = (id: string) => `__varn.project.getProjectModelById('${id}')`;

/**
 * What recordings that were shown once leave in the window: elements of the page that are alive and nowhere to be seen. And
 * what each of them costs the table when it is opened, in processor time of the window's script thread.
 */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ isMeasured: true });
  try {
    await app.start();
    await app.page.setViewport({ width: 1600, height: 1000 });
    await app.page.waitForFunction(`${kRecording}?.canSample`);
    const session = await app.page.createCDPSession();
    await session.send('Performance.enable', { timeDomain: 'threadTicks' });
    const busySeconds = async () => {
      const { metrics } = await session.send('Performance.getMetrics');
      return metrics.find(({ name }) => name === 'TaskDuration')?.value ?? Number.NaN;
    };
    // Garbage is collected first, so that only nodes which something still holds are counted. If
    // 9000 nodes are alive and the iterator reaches 6500 in the document, 2500 are hidden.
    const hiddenElements = async () => {
      for (let i = 0; i < 3; i++) await session.send('HeapProfiler.collectGarbage');
      const { nodes } = await session.send('Memory.getDOMCounters');
      // The block's last expression statement, count, is the value that evaluate returns.
      const shown = await app.page.evaluate(
        `{ const all = document.createNodeIterator(document); let count = 0; while (all.nextNode()) count++; count; }`,
      );
      return nodes - Number(shown);
    };
    const figures: Figure[] = [];
    let present = 0;
    let hidden = await hiddenElements();
    for (const count of kCounts) {
      // Taken before the loop, which raises present to count.
      const more = count - present;
      for (; present < count; present++) {
        await app.page.evaluate(record);
        if (present === 0) await app.page.evaluate(chooseCalculations);
        // Read before the key is pressed; read afterwards, it might already include the new
        // recording, and the wait would never end.
        const recordings = await app.page.evaluate('__varn.project.recordings.allRecordings.length');
        await app.press('Control+KeyN');
        await app.page.waitForFunction(`__varn.project.recordings.allRecordings.length > ${recordings}`);
        // The next round's record script samples into the active recording, so that has to be
        // ready first.
        await app.page.waitForFunction(`${kRecording}?.canSample`);
      }
      await wait(1000);
      const now = await hiddenElements();
      figures.push({ name: `elements-of-${count}`, value: (now - hidden) / more, unit: 'for each more', budget: 20 });
      hidden = now;
      const begun = await busySeconds();
      await app.page.evaluate(`${kModel('Table View')}.setViewVisible(true)`);
      await wait(8000);
      // All that the thread does within the 8 seconds counts, but its idle time does not: 2 busy
      // seconds for 40 recordings are 50 ms each.
      const value = (1000 * ((await busySeconds()) - begun)) / count;
      figures.push({ name: `table-of-${count}`, value, unit: 'ms for each recording', budget: 100 });
      await app.page.evaluate(`${kModel('Table View')}.setViewVisible(false)`);
      await wait(1000);
      // Counted again after the table is hidden, so that nodes the table leaves behind are not
      // charged to the recordings of the next count.
      hidden = await hiddenElements();
    }
    return figures;
  } finally {
    await app.dispose();
  }
}

/** A short block with a region. */
const record = `(async () => {
  const recording = ${kRecording};
  const { dataset } = recording;
  await recording.setSampling(true);
  while (!(dataset.blockLengths[0] > 300)) await new Promise(done => setTimeout(done, 50));
  await recording.setSampling(false);
  const left = ${kModel('Chart')}.chartView.main.blocksView.blockPixelMap.worldEndTickPosition;
  const right = left.clone();
  left.offsetInBlock = 0;
  dataset.regions.createRegionAcrossChannels('region', left, right);
})()`;

/** Three for each signal. */
const chooseCalculations = `for (const signal of ${kRecording}.dataset.signals.recorded) {
  for (const name of ['Mean', 'Minimum', 'Maximum']) {
    const { calcDescriptors } = ${kModel('Table View')}.dataAccess;
    calcDescriptors.doAdd('No type', signal.displayName, signal.getUnprefixedUnitName(0), name);
  }
}`;
