/*
 * Lets engines die at their work and hands them frames that fail, to show that only the work at
 * fault is lost. In the first test a spy on `WorkerCore.prototype.do` ends the running engine at
 * certain work, while the notes in a temporary folder carry the deaths over to the engine that
 * follows. The second test talks to the service directly in encoded frames. Each test has an
 * engine and a folder of its own.
 */
import fs from 'node:fs';
import os from 'node:os';
import path from 'node:path';
import { CalculationsSysImpl, SysEventType } from 'engine/objects/zorbel';
import { kReadStream } from 'engine/protocol/file-messages';
import { encodeFrame } from 'engine/protocol/frames';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Work } from './workers/work';
import { WorkerCore } from './workers/worker-core';

let engine: TestEngine;
let folder: string;
beforeEach(() => {
  folder = fs.mkdtempSync(path.join(os.tmpdir(), 'work-notes-'));
  engine = startEngine({ notes: path.join(folder, 'notes') });
});
afterEach(async () => {
  vi.restoreAllMocks();
  // The engine goes before the folder that holds its notes.
  await engine.stop();
  fs.rmSync(folder, { recursive: true });
});

const kText = `class A { constructor() { this.name = 'A'; this.inputs = []; }
  apply(params, Calculations) { const a = params[0]; const b = Calculations.Scale(a, 2); return { Out: b }; } }
new A;`;

test('what two engines have died at is given up by the third, which goes on with all else', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { recording } = await createRecording(engine);
  const dataset = recording!.getDatasetSys()!;
  // Each sample is its own number, so the maximum of the first 15,000 is 14,999, as expected at
  // the end.
  await recordBlock(engine, dataset, [{ value: sample => sample }], 20_000);

  /** Other threads of an engine that is dead already may be at the same work. */
  const dead = new Set<object>();
  // Taken before the spy is in place, or harmless work would call the spy again without end.
  const carryOut = WorkerCore.prototype.do;
  vi.spyOn(WorkerCore.prototype, 'do').mockImplementation(function (this: WorkerCore, work: Work) {
    const isFatal =
      ['advance', 'stretch'].includes(work.kind) ||
      (work.kind === 'range' && work.question.classNames.includes('Median'));
    if (!isFatal) return carryOut.call(this, work);
    const { service } = engine;
    if (!dead.has(service)) {
      dead.add(service);
      engine.connection.hurry();
      service.die();
    }
    // Never settles, so the work stays under way in the notes, which the next engine counts as a
    // death.
    return new Promise<string>(() => {});
  });
  const failures: unknown[] = [];
  dataset.setEventHandler((error, type) => type === SysEventType.kOnBlockDataError && failures.push(error?.message));
  dataset.applySignalCalculation(
    kText,
    new CalculationsSysImpl(),
    [dataset.getCalculationsSys().createCalcSource('0')],
    new Map([['Out', { id: 'c1', _userName: '', _calcName: '' }]]),
    () => {},
  );
  await engine.settle();
  // Two engines die and the third refuses: two deaths, but a single failure for the page.
  expect([dead.size, failures]).toEqual([2, [expect.stringContaining('ended twice while it worked on this')]]);

  const answers: unknown[] = [];
  const ask = (className: string) =>
    dataset.dataCalculation(className, '0', 0, 0, 0, 15_000, (error, value) => answers.push(error?.message ?? value));
  for (let i = 0; i < 3; i++) {
    ask('Median');
    await engine.settle();
  }
  ask('Maximum');
  await engine.settle();
  // Two more have died at `Median`, which the notes count apart from the calculation above;
  // `Maximum` is another question and is answered.
  expect(dead.size).toBe(4);
  expect(answers.slice(2)).toEqual([expect.stringContaining('ended twice while it worked on this'), 14_999]);
});

test('a message that nobody can read, and an answer that no message can carry, fail alone', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const torn = encodeFrame(
    { kind: 'request', name: 'torn', body: { floats: new Float64Array(9) } },
    { order: 0, id: 7 },
  );
  const answers: Uint8Array[] = [];
  engine.service.connect({ send: frame => answers.push(frame) });
  // A BigInt, at which `JSON.stringify` throws.
  engine.service.answer(kReadStream, () => 1n as never);
  // Its own callback drops what it gets, so the failure with id 7 has to come through `send`
  // above.
  engine.service.receive(torn.subarray(0, 120), () => {});
  const question = { file: 1, stream: '', from: 0, length: 1 };
  const next = encodeFrame({ kind: 'ask', name: kReadStream.name, body: question }, { order: 1, id: 0 });
  engine.service.receive(next, frame => answers.push(frame));
  const texts = answers.map(frame => new TextDecoder().decode(frame));
  expect(texts).toEqual([expect.stringMatching(/"id":7,"failure"/), expect.stringContaining('"failure"')]);
});
