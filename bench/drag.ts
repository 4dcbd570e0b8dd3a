import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { ProjectSys } from 'engine/objects/zorbel';
import { beginBlock, needRecorded } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { App } from '../e2e/app';
import { against, type Figure, median } from './figure';
import { drawPlainly, emptyWindow, endWindow, memoryOf } from './window';

const kSignals = 8;
const kMinutes = 60;
const kSteps = 12;
const kTurns = 5;
/** So few that no turn comes near the places of another one: what was fetched there would count as drawn. */
const kDragTurns = 3;
const kView = `__varn.project.getProjectModelById('Chart').chartView`;

/**
 * How much of the lanes is drawn while the scrollbar is dragged to places that were not seen before, how long the picture of a
 * place takes, and the memory of it all.
 */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ isMeasured: true });
  const plain = emptyWindow();
  try {
    await plain.start();
    await app.start();
    await app.page.waitForFunction(`${kView}?.recording.canSample`);
    await app.stop();
    await record(path.join(app.documents, 'Varnel Tarvix', 'Projects', 'Untitled project 1'));
    await app.start();
    await app.page.setViewport({ width: 1900, height: 1000 });
    await app.page.waitForFunction(`${kView}?.recording.dataset.blockLengths[0] > 1e6`, { timeout: 20_000 });
    // The whole recording is drawn above the lanes.
    await wait(3000);
    const [ours, limit] = [memoryOf(app), memoryOf(plain)];
    const figures = (['page', 'all'] as const).map(part =>
      against('empty window', `window-memory-${part}`, 'MB', [{ ours: ours[part], limit: limit[part] }]),
    );
    for (const seconds of [10, 60]) {
      const turns: number[] = [];
      for (let turn = 0; turn < kDragTurns; turn++)
        turns.push((await app.page.evaluate(drag(seconds, turn))) as number);
      figures.push({
        name: `drag-${seconds}-s`,
        value: 100 * median(turns),
        unit: '% of the lanes drawn',
        budget: 1,
        isMinimum: true,
      });
    }
    await drawPlainly(plain, kSignals);
    const visits: Record<string, { ours: number; limit: number }[]> = { 'new-place': [], 'seen-place': [] };
    for (let turn = 0; turn < kTurns; turn++) {
      for (const rounds of Object.values(visits)) {
        const ours = (await app.page.evaluate(visit(10, turn / kTurns))) as number[];
        rounds.push({ ours: median(ours), limit: median((await plain.page.evaluate(visitPlainly)) as number[]) });
      }
    }
    for (const [name, rounds] of Object.entries(visits)) figures.push(against('plain drawing', name, 'ms', rounds));
    return figures;
  } finally {
    await app.dispose();
    await endWindow(plain);
  }
}

/** Into the recording with which the project begins. */
async function record(folder: string): Promise<void> {
  const engine = startEngine({ folder });
  const { recording, errorMessage } = new ProjectSys(folder).openRecordingSync('Recordings/Recording 1.vtxrec');
  const dataset = recording?.getDatasetSys();
  if (!dataset) throw new Error(errorMessage);
  const channels = Array.from({ length: kSignals }, () => ({ value: () => 0 }));
  const writer = beginBlock(engine, dataset, channels);
  const minute = Float32Array.from({ length: 60_000 }, (_, i) => Math.sin(i / 159) + (i % 7) / 50);
  for (let i = 0; i < kMinutes; i++) {
    for (let signal = 0; signal < kSignals; signal++) writer.append(signal, minute);
    if (i % 10 === 9) engine.parts.files.writeSamples();
  }
  writer.end();
  await engine.settle();
  needRecorded(dataset, kMinutes * 60_000, tick => minute[tick % 60_000]);
  await engine.stop();
}

/** `part` of a step from its beginning. */
const goTo = (seconds: number, part: number) => `
  const { main } = ${kView};
  const { scrollable, blocksView } = main;
  scrollable.zoomTo(${seconds * 1000} / blocksView.width);
  const frame = () => new Promise(requestAnimationFrame);
  const last = ${kMinutes * 60} / ${seconds} * blocksView.width;
  const goTo = step => scrollable.setLeftEdge(Math.floor((step + ${part}) / ${kSteps} * (last - blocksView.width)));`;

/** A step with each frame: the view goes on at once, so that few places are drawn whole. */
const drag = (seconds: number, turn: number) => `(async () => {
  ${goTo(seconds, (turn + 0.5) / kDragTurns)}
  let drawn = 0;
  for (let step = 0; step < ${kSteps}; step++) {
    goTo(step);
    await frame();
    for (const { data: { dirtyRangeClientPix: { left, right } } } of main.lanes) {
      drawn += 1 - Math.max(0, Math.min(right, blocksView.width) - Math.max(left, 0)) / blocksView.width;
    }
  }
  return drawn / ${kSteps} / main.lanes.length;
})()`;

/** Place by place from one frame, as the browser hands out moves of the pointer, to that in which nothing is missing. */
const visit = (seconds: number, part: number) => `(async () => {
  ${goTo(seconds, part)}
  const times = [];
  for (let step = 1; step < ${kSteps}; step++) {
    await new Promise(done => setTimeout(done, 100));
    const begun = await frame();
    goTo(step);
    let now;
    do now = await frame(); while (main.lanes.some(({ data }) => data.isDirty()));
    times.push(now - begun);
  }
  return times;
})()`;

const visitPlainly = `(async () => {
  const frame = () => new Promise(requestAnimationFrame);
  const times = [];
  for (let step = 1; step < ${kSteps}; step++) {
    await new Promise(done => setTimeout(done, 100));
    const begun = await frame();
    draw(1000 * step, 1);
    times.push((await frame()) - begun);
  }
  return times;
})()`;
