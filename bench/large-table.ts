/*
 * Builds a large project inside the running program, then traces single user actions on it and
 * keeps the longest task of each. The order matters: one recording is made, its file is imported
 * until the project is full, and `describe` then adds subjects, regions and the generator, along
 * with two global functions that later steps call. Each step changes the state that the next one
 * starts from. The last figure is no trace but the plain time until a running recording has
 * stopped.
 */
import fs from 'node:fs';
import path from 'node:path';
import { setTimeout as wait } from 'node:timers/promises';
import { App } from '../e2e/app';
import type { Figure } from './figure';

const kRecordings = 200;
/** Of regions by hand in each recording, and of generated ones. */
const kRegions = 25;
/**
 * Recordings take the subjects in turn, so with 200 of them S1 to S20 have four each and the
 * others three. Subjects alternate between two groups, which gives the 30 and 30 that `describe`
 * checks.
 */
const kSubjects = 60;
/**
 * Evaluated anew in each script, so it means the recording that is active at that moment, which
 * changes during the run.
 */
const kRecording = '__varn.project.getActiveRecording()';

/**
 * A project of 200 recordings with 60 subjects, 20 signals and 10,000 regions, with the table open: the longest time for which
 * one step holds up the window, in processor time of its script thread, and how soon a recording made into it stops.
 */
export default async function measure(): Promise<Figure[]> {
  const app = new App({ isMeasured: true });
  try {
    await app.start();
    await app.page.setViewport({ width: 1600, height: 1000 });
    await app.page.waitForFunction(`${kRecording}?.canSample`);
    await app.page.evaluate(record);
    await makeCopies(app);
    // Has to come before the steps, since it defines `addRegion` and `changeGenerator` in the
    // page. It throws if regions or subjects are missing, so no small project is measured by
    // mistake.
    await app.page.evaluate(describe);
    await wait(3000);

    const figures: Figure[] = [];
    const step = async (name: string, run: () => Promise<unknown>) => {
      await app.page.tracing.start({ categories: ['toplevel', 'disabled-by-default-devtools.timeline'] });
      await run();
      // Work that the action sets off later still belongs to it, so the trace goes on for five
      // seconds.
      await wait(5000);
      const value = longestTask((await app.page.tracing.stop()) ?? new Uint8Array());
      figures.push({ name: `large-table-${name}`, value, unit: 'ms of processor time at once', budget: 200 });
    };
    /** Until the table is worked out. While something is recorded, the next region may come before that. */
    const change = (name: string, run: () => Promise<unknown>) =>
      step(name, async () => {
        await run();
        await app.page.waitForFunction(`${kTable}.dataAccess.data.chunkLoadState.finished`);
      });
    // `void` drops the result, so that `evaluate` does not wait for it; the table's own state
    // tells when it is done.
    await change('open', () => app.page.evaluate(`void ${kTable}.setViewVisible(true)`));
    await change('generator', () => app.page.evaluate('changeGenerator()'));
    // The key takes back the latest change, so this step has to follow directly on that of the
    // generator.
    await change('undo', () => app.press('Control+KeyZ'));
    await change('region', () => app.page.evaluate(`addRegion(${kRecording}, 1000)`));

    await app.press('Control+KeyN');
    // The count exceeds 200 only when the new recording has been added to the copies.
    await app.page.waitForFunction(`__varn.project.recordings.allRecordings.length > ${kRecordings}`);
    await app.page.waitForFunction(`${kRecording}?.canSample`);
    // Uses `step` and not `change`, as the table need not be finished while samples arrive. The
    // recording is left running, and the key press below stops it.
    await step('recording', async () => {
      await app.press('Control+Space');
      await app.page.waitForFunction(`${kRecording}.dataset.blockLengths[0] > 10000`);
    });
    const clicked = performance.now();
    await app.press('Control+Space');
    // Looks every 10 ms and not with each frame, so the figure is late by about that much at best.
    await app.page.waitForFunction(`!${kRecording}.isSampling`, { polling: 10 });
    figures.push({ name: 'large-table-stop', value: performance.now() - clicked, unit: 'ms until Stop', budget: 500 });
    return figures;
  } finally {
    await app.dispose();
  }
}

/**
 * Declared below its use, which works because `measure` is called only after the whole module has
 * been evaluated.
 */
const kTable = `__varn.project.getProjectModelById('Table View')`;

/** In milliseconds. What else the machine does has no part in it. */
function longestTask(trace: Uint8Array): number {
  const { traceEvents } = JSON.parse(Buffer.from(trace).toString()) as {
    traceEvents: { name: string; pid: number; tid: number; tdur?: number; args: { name?: string } }[];
  };
  // The trace covers all processes, and these entries name the main threads of the pages.
  const ofPages = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain');
  // A thread is matched by process and thread number together, because a thread number alone may
  // occur in several processes.
  const tasks = traceEvents.filter(
    ({ name, pid, tid }) => name === 'RunTask' && ofPages.some(thread => thread.pid === pid && thread.tid === tid),
  );
  if (tasks.length === 0) throw new Error('Nothing was traced');
  // `tdur` is processor time in microseconds, so 180,000 becomes 180 ms. A task without it counts
  // as 0.
  return tasks.reduce((longest, { tdur = 0 }) => Math.max(longest, tdur), 0) / 1000;
}

/** Of the first recording, some at a time. */
async function makeCopies(app: App): Promise<void> {
  // The names are relative to the documents folder, which is why they are joined to it again. If
  // no recording is found, the path is the folder itself, and copying that throws.
  const [recorded] = fs.readdirSync(app.documents, { recursive: true, encoding: 'utf8' }).filter(isRecording);
  const copy = path.join(app.data, 'S.vtxrec');
  fs.copyFileSync(path.join(app.documents, recorded ?? ''), copy);
  // Twenty calls, each filling the project up to the next ten, so that no single call lasts for
  // the whole import. The first recording counts too, which leaves 199 imports.
  for (let count = 10; count <= kRecordings; count += 10) {
    await app.page.evaluate(`(async () => {
      const { project } = __varn;
      while (project.recordings.allRecordings.length < ${count}) {
        const { isOk } = await project._importFileAsync(${JSON.stringify(copy)});
        if (!isOk) throw new Error('The recording was not copied');
      }
    })()`);
  }
}
const isRecording = (file: string): boolean => file.endsWith('.vtxrec');

/** Ten seconds of 20 signals. */
const record = `(async () => {
  const wait = milliseconds => new Promise(done => setTimeout(done, milliseconds));
  const recording = ${kRecording};
  const { unused } = recording.deviceManager.deviceSet;
  await recording.deviceManager.uaAddDevices([unused[0], unused[2]]);
  while (recording.dataset.signals.recorded.length < 20 || !recording.canSample) await wait(100);
  await recording.setSampling(true);
  while (!(recording.dataset.blockLengths[0] > 10000)) await wait(100);
  await recording.setSampling(false);
  await wait(1000);
})()`;

/** Subjects in two groups, regions, and a generator. */
const describe = `(async () => {
  const wait = milliseconds => new Promise(done => setTimeout(done, milliseconds));
  const { project } = __varn;
  globalThis.addRegion = ({ dataset }, tick) => {
    const at = offsetInBlock => {
      const position = __varn.project.getProjectModelById('Chart').chartView.main.blocksView.blockPixelMap.worldEndTickPosition;
      return Object.assign(position.clone(), { blockIndex: 0, offsetInBlock });
    };
    dataset.regions.createRegionAcrossChannels('region at ' + tick, at(tick), at(tick + 200));
  };
  const recordings = project.recordings.allRecordings;
  const groups = ['Treated', 'Control'];
  for (const name of groups) project.groups.uaCreateGroup({ groupId: name, name, showProperties: false });
  recordings.forEach((recording, number) => {
    const { signals, subjects } = recording.dataset;
    subjects.setMultiSubject(true);
    const { constructor: Subject } = signals.all[0].subject;
    const subject = new Subject('S' + (1 + (number % ${kSubjects})));
    for (const signal of signals.all) signal.setSubject(subject);
    if (number < ${kSubjects}) project.groups.get(groups[number % 2]).uaAddSubjectToGroup(subject);
    for (let i = 0; i < ${kRegions}; i++) addRegion(recording, i * 399);
  });
  const list = project.plugins.find(({ generators }) => generators);
  const times = length => {
    const seconds = duration => ({ duration, unit: 's' });
    return { offset: seconds(0), length: seconds(length), period: seconds(10 / ${kRegions}) };
  };
  list.addGenerator({ name: 'Epochs', enabled: true, exclusions: [], generatorType: 'time', generatorData: times(0.2) });
  globalThis.changeGenerator = () => void list.uaEditGenerator(0, { ...list.generators[0], generatorData: times(0.3) });
  await wait(3000);
  const count = project.recordings.allRegions.length;
  const inGroups = groups.map(name => project.groups.get(name).subjects.length);
  if (count < ${2 * kRecordings * kRegions - kRecordings} || inGroups.join() !== '30,30') {
    throw new Error('The project has ' + count + ' regions, and in its groups ' + inGroups);
  }
})()`;
