/*
 * Runs real worker threads against an engine with one recorded block and checks what comes back
 * through them: calculated channels, exports and range answers. The steps share the engine, the
 * recording and the list of threads, and their order matters: threads are killed midway, and the
 * export reads `c1`, which was computed before that. The last part leaves the engine aside and
 * drives a `ThreadWorker` directly, with samples that cannot be read.
 */
import fs from 'node:fs';
import path from 'node:path';
import type { Worker } from 'node:worker_threads';
import { CalculationsSysImpl, exportRecordingSys, UnitPrefix } from 'engine/objects/zorbel';
import { packRanges } from 'engine/protocol/calculation-messages';
import type { EngineTask } from 'engine/protocol/types';
import { buildThread } from 'engine/testing/build-thread';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { expect, onTestFinished, test } from 'vitest';
import { ThreadWorker } from './thread-worker';

const kSamples = 400_000;
/**
 * Source text of a calculation with one input and one output; `call` is put behind `Calculations.`
 * and may use the input as `a`.
 */
const textOf = (call: string) => `class A { constructor() { this.name = 'A'; this.inputs = []; }
  apply(params, Calculations) { const a = params[0]; const b = Calculations.${call}; return { Out: b }; } }
new A;`;

test('threads of their own compute channels, ranges and exports, and end what is cancelled', async () => {
  const { script, remove } = await buildThread('engine/service/workers/worker.ts');
  onTestFinished(remove);

  const engine = startEngine({ workerScript: script });
  onTestFinished(() => engine.stop());
  const { recording } = await createRecording(engine);
  const dataset = recording!.getDatasetSys()!;
  await recordBlock(engine, dataset, [{ value: () => 1 }], kSamples);
  const threads: Worker[] = [];
  let isFatal = false;
  // Node emits `worker` on the process for each new thread, which gives the test a hold on threads
  // that the engine starts by itself. While `isFatal` is set, replacements die at once too.
  const follow = (thread: Worker) => {
    threads.push(thread);
    if (isFatal) void thread.terminate();
  };
  process.on('worker', follow);
  onTestFinished(() => void process.off('worker', follow));
  const integrate = (id: string, call = 'Integral(a)') =>
    new Promise((resolve, reject) =>
      dataset.applySignalCalculation(
        textOf(call),
        new CalculationsSysImpl(),
        [dataset.getCalculationsSys().createCalcSource('0')],
        new Map([['Out', { id, _userName: '', _calcName: '' }]]),
        (error, applied) => (applied ? resolve(applied) : reject(error)),
      ),
    );
  // Asks for the maximum over the whole block, which needs all results of the signal and so forces
  // them to be computed.
  const largest = (id: string) =>
    new Promise((resolve, reject) =>
      dataset.dataCalculation('Maximum', id, 0, 0, 0, kSamples, (error, value) =>
        error ? reject(error) : resolve(value),
      ),
    );
  // The signal is 1 throughout, so its integral grows to 400,000 / 1000 = 400 at the end of the
  // block.
  await integrate('c1');
  expect(await largest('c1')).toBeCloseTo(kSamples / 1000, 1);

  // A thread that dies takes no results along; where the next one dies too, the signal says so.
  await integrate('c2');
  await integrate('c4', 'Scale(a, 2)');
  // Both questions are under way before the threads are ended, so the answers must come from
  // threads started afterwards: 400 for the integral, 2 for the scaled signal.
  const found = Promise.all([largest('c2'), largest('c4')]);
  for (const thread of threads) void thread.terminate();
  expect(await found).toEqual([expect.closeTo(kSamples / 1000, 1), 2]);
  isFatal = true;
  for (const thread of threads) void thread.terminate();
  // Applying succeeds even now; the failure shows only when results are asked for.
  await integrate('c3');
  await expect(largest('c3')).rejects.toThrow('has ended unexpectedly');
  // Has to be reset before the exports, which need threads that live.
  isFatal = false;

  const exportAll = (name: string, begun: (task: EngineTask) => void = () => {}) =>
    new Promise<EngineTask>(done => {
      const end = { blockIndex: 0, offsetInBlock: kSamples };
      const start = { blockIndex: 0, offsetInBlock: 0 };
      const file = path.join(engine.folder, name);
      const task = exportRecordingSys(recording!, file, 1, ['0', 'c1'], start, end, () => done(task), { aspect: 0 });
      begun(task);
    });
  // The second export is cancelled as soon as its task exists, while the first runs beside it and
  // must still be complete.
  const tasks = await Promise.all([exportAll('whole.h5'), exportAll('cancelled.h5', task => task.tryCancel?.())]);
  expect(tasks).toMatchObject([{ progress: 1 }, { finishedCancelling: 'success' }]);
  // Two signals of 400,000 samples at four bytes each make 3,200,000 bytes, the least that a file
  // with all values can have.
  expect(fs.statSync(path.join(engine.folder, 'whole.h5')).size).toBeGreaterThan(8 * kSamples);
  expect(fs.readdirSync(engine.folder).filter(name => name.startsWith('cancelled'))).toEqual([]);

  // What cannot be read is an error, not an export that somebody has cancelled or a cell without a result.
  const fail = () => {
    throw new Error('The recording is damaged.');
  };
  const access = { read: fail, summary: fail, readMarks: fail, need: fail };
  const worker = new ThreadWorker(script, access, () => {});
  onTestFinished(() => worker.stop());
  const piece = { store: 1, block: 1, place: 0, first: 0 };
  const look = {
    factor: 1,
    offset: 0,
    unit: 'V',
    prefix: UnitPrefix.kNoPrefix,
    min: -1,
    max: 1,
    noise: 0,
    hasEvents: false,
  };
  const signal = { piece, samplesPerSec: 10, startsAt: 0, ...look };
  const ranges = packRanges([[{ signal: 0, left: 0, right: 1 }]]);
  const question = { id: 1, classNames: ['Median'], signals: [signal], ranges, preset: '' };
  // Promises ten samples, so that the range has something to read and reaches the failing access.
  const known = [{ samples: 10, isFinished: true }];
  // The thread only hears that its read was cancelled; `ThreadWorker` puts the remembered read
  // error in place of the cancellation.
  await expect(worker.do({ kind: 'range', question, known })).rejects.toThrow('is damaged');
});
