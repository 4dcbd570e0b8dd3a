/*
 * Runs calculated signals through a whole engine and checks when they are computed, what happens
 * when the drive for their results is full, and which results give way. Before each test a
 * recording gets one block of the constant 5, so that scaling by 2 must give 10 and any other
 * number shows a wrong or invented sample. Spies on the worker steps tell whether something was
 * computed or merely read back, and spies on the file system play a drive that is full or small.
 * Many tests depend on the order of their steps: a spy set too early would also count the
 * preparation.
 */
import fs from 'node:fs';
import path from 'node:path';
import { CalculationsSysImpl, exportRecordingSys, SysEventType } from 'engine/objects/zorbel';
import type { DatasetSys, EngineTask, RecordingSys } from 'engine/protocol/types';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { StoreAccess } from '../workers/store-access';
import { WorkerCore } from '../workers/worker-core';

/**
 * As 32-bit floats the results of one signal take 2.4 MB, far above the size below which
 * ScratchFile keeps a piece in memory, so they do reach the drive.
 */
const kSamples = 600_000;

let engine: TestEngine;
let recording: RecordingSys;
let dataset: DatasetSys;
beforeEach(async () => {
  engine = startEngine();
  recording = (await createRecording(engine)).recording!;
  dataset = recording.getDatasetSys()!;
  await recordBlock(engine, dataset, [{ value: () => 5 }], kSamples);
});
afterEach(async () => {
  // The spies sit on shared objects such as fs and WorkerCore.prototype. They go first, so that
  // the engine stops with the real functions and the next test starts with them.
  vi.restoreAllMocks();
  await engine.stop();
});

/**
 * Wraps one call in the source text of a calculation with a single output and applies it under the
 * given id. Using an id again replaces the calculation; naming another one's id as source makes a
 * chain.
 */
function calculate(call: string, id: string, { isOnDemand = false, source = '0' } = {}): Promise<unknown> {
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { const a = params[0]; const b = Calculations.${call}; return { Out: b }; } }
  new A;`;
  const wanted = new Map([['Out', { id, _userName: '', _calcName: '' }]]);
  const sources = [dataset.getCalculationsSys().createCalcSource(source)];
  return new Promise((done, fail) =>
    dataset.applySignalCalculation(
      text,
      new CalculationsSysImpl(),
      sources,
      wanted,
      (error, applied) => (applied ? done(applied) : fail(error)),
      isOnDemand,
    ),
  );
}
const scale = (factor: number, id: string, options = {}) => calculate(`Scale(a, ${factor})`, id, options);
const valueAt = (id: string, offset: number) => dataset.getSignalValue(0, id, 0, offset);
/**
 * A failure resolves with its message instead of rejecting, so a test can compare numbers and
 * failures in one list.
 */
const find = (what: string, id: string, end: number) =>
  new Promise<number | string>(done =>
    dataset.dataCalculation(what, id, 0, 0, 0, end, (error, value) => done(error?.message ?? value ?? Number.NaN)),
  );
const mean = (id: string, end: number) => find('Mean', id, end);
/**
 * With nothing free, requireRoom allows just half of what the file already holds, so anything
 * written at its end is refused.
 */
const kFull = { bavail: 0, bsize: 4096 } as fs.StatsFs;

test('what is only described is computed as soon as somebody asks for a value, and not before', async () => {
  await recordBlock(engine, dataset, [{ value: () => 7 }], 100);
  const work = vi.spyOn(WorkerCore.prototype, 'do');
  await scale(2, 'c1', { isOnDemand: true });
  await scale(3, 'c2', { isOnDemand: true, source: 'c1' });
  await engine.settle();
  expect(dataset.getBlockChannelSys(0, 'c2')?.numberOfSamples()).toBe(kSamples);
  expect(work).not.toHaveBeenCalled();

  // The value is returned directly and cannot wait, so the first look throws, but it also sets c1
  // and c2 going: 5 * 2 * 3 = 30 is there once the engine has settled.
  expect(() => valueAt('c2', 100_000)).toThrow('is still being calculated');
  await engine.settle();
  expect(valueAt('c2', 100_000)).toBe(30);

  // In another block its value is late, and not missing.
  const lookThere = () => [dataset.getSignalValue(0, 'c2', 1, 5), dataset.isValueLate('c2', 1)];
  expect(lookThere()).toEqual([Number.NaN, true]);
  await engine.settle();
  expect(lookThere()).toEqual([42, false]);
});

test('without room on the drive a signal ends with a message and no invented values; the next commit makes it whole', async () => {
  const events: [string, string?][] = [];
  dataset.setEventHandler((error, type) => events.push([SysEventType[type], error?.message]));
  const drive = vi.spyOn(fs, 'statfsSync').mockReturnValue(kFull);
  await scale(2, 'c1');
  await scale(3, 'c2', { source: 'c1' });
  await engine.settle();
  const isFull = expect.stringMatching(/^The drive of the folder .* is full\.$/);
  expect(events.filter(([type]) => type === 'kOnBlockDataError')).toEqual([
    ['kOnBlockDataError', isFull],
    ['kOnBlockDataError', isFull],
  ]);
  // The samples computed before the failure stay readable, and those behind them are NaN.
  expect([valueAt('c1', 100_000), valueAt('c1', kSamples - 1)]).toEqual([10, Number.NaN]);
  for (const id of ['c1', 'c2']) expect(await mean(id, kSamples)).toEqual(isFull);
  // whenComputed throws only if the end asked for lies behind the samples that are there, so a
  // failed signal still answers for its first part.
  expect(await mean('c1', 100_000)).toBe(10);

  drive.mockRestore();
  await scale(2, 'c1');
  // Only c1 is applied again. c2 must recover along with its source.
  expect([await mean('c1', kSamples), await mean('c2', kSamples)]).toEqual([10, 30]);
});

test('sources that cannot be read for a moment cost no thread', async () => {
  const read = vi.spyOn(StoreAccess.prototype, 'known');
  const ids = Array.from({ length: 20 }, (_, i) => `c${i}`); // more than there are threads
  for (const id of ids) {
    read.mockImplementationOnce(() => {
      throw new Error('The drive cannot be reached.');
    });
    await scale(2, id);
  }
  // A failed job that kept its turn would block its thread, and with all of them blocked c19 would
  // never be computed.
  expect(await mean('c19', 1000)).toBe(10);
});

test('results that nobody has used for long give way to others, and come back when they are asked for', async () => {
  await scale(2, 'c1');
  await engine.settle();
  await engine.clock.advance(60);
  // A drive may take less than it is given.
  const write = fs.writeSync;
  // Uses the function saved before the spy was set; calling fs.writeSync here would end in endless
  // recursion. Short writes make ScratchFile continue from where the last one stopped.
  const writePart = (file: number, bytes: Uint8Array, at: number, length: number, place: number) =>
    write(file, bytes, at, Math.min(length, 100_000), place);
  const full = Object.assign(new Error('No space left on device'), { code: 'ENOSPC' });
  vi.spyOn(fs, 'writeSync')
    .mockImplementation(writePart as typeof fs.writeSync)
    .mockImplementationOnce(() => {
      throw full;
    });
  // The first write fails, makeRoom drops c1, unused for longer than kInUse, and put tries again.
  // Without the advanced clock c1 would be kept and c2 would fail.
  await scale(3, 'c2');
  await engine.settle();
  const work = vi.spyOn(WorkerCore.prototype, 'do');
  // No stretch is computed for this answer, so c2 was stored whole despite the failed and partial
  // writes.
  expect([await mean('c2', kSamples), work.mock.calls.filter(([{ kind }]) => kind === 'stretch')]).toEqual([15, []]);
  expect(await mean('c1', kSamples)).toBe(10);
  expect(work.mock.calls.some(([{ kind }]) => kind === 'stretch')).toBe(true);
});

/** The drive holds the results of one signal, and half of another one's. */
function limitDrive(): void {
  const write = fs.writeSync;
  const writeBefore = (file: number, bytes: Uint8Array, at: number, length: number, place: number) => {
    // The limit is 3.6 MB. A second signal starts at 2.4 MB and gets 1.2 MB further, so it fails
    // midway and not at its first write.
    if (place + length > 6 * kSamples) throw Object.assign(new Error('No space left on device'), { code: 'ENOSPC' });
    return write(file, bytes, at, length, place);
  };
  vi.spyOn(fs, 'writeSync').mockImplementation(writeBefore as typeof fs.writeSync);
}

test('results stay until whoever waits for them has the answer; others take their room then', async () => {
  limitDrive();
  await scale(2, 'c1');
  await engine.settle();
  const work = WorkerCore.prototype.do;
  let goOn = () => {};
  const isBusy = new Promise<void>(resolve => {
    goOn = resolve;
  });
  // Holds back the steps that answer a question, but not those that compute signals. It is a plain
  // function because the real method needs the worker as its this.
  vi.spyOn(WorkerCore.prototype, 'do').mockImplementation(function (this: WorkerCore, step) {
    return step.kind === 'range' ? isBusy.then(() => work.call(this, step) as never) : work.call(this, step);
  });
  const median = find('Median', 'c1', kSamples);
  const now = engine.clock.now();
  // A minute later kInUse no longer protects c1; just the waiting question does.
  vi.spyOn(engine.clock, 'now').mockReturnValue(now + 60_000);
  await scale(3, 'c2');
  // Real time, in which c2 runs into the full drive while c1 may not be dropped.
  await new Promise(resolve => setTimeout(resolve, 200));
  goOn();
  expect(await median).toBe(10);
  expect(await find('Median', 'c2', kSamples)).toBe(15);
});

test('signals are worked out and exported one after the other when the drive does not hold them together', async () => {
  limitDrive();
  const ids = ['c1', 'c2', 'c3'];
  for (const [place, id] of ids.entries()) await scale(place + 2, id, { isOnDemand: true });
  expect(await Promise.all(ids.map(id => mean(id, kSamples)))).toEqual([10, 15, 20]);
  for (const name of ['all.h5', 'all.txt']) {
    const file = path.join(engine.folder, name);
    const task = await new Promise<EngineTask>(done => {
      const [start, end] = [kSamples - 1000, kSamples].map(offsetInBlock => ({ blockIndex: 0, offsetInBlock }));
      const type = name.endsWith('h5') ? 1 : 2;
      // The callback reads begun, so it must not be called before exportRecordingSys has returned.
      const begun = exportRecordingSys(recording, file, type, ids, start!, end!, () => done(begun), { aspect: 0 });
    });
    expect(task.error).toBeUndefined();
  }
  const rows = fs.readFileSync(path.join(engine.folder, 'all.txt'), 'utf8').trimEnd().split('\n');
  // A thousand samples and four other rows. At 1000 samples a second the last one, 599999, lies at
  // 599.999 s.
  expect([rows.length, rows.at(-1)]).toEqual([1004, '599.999\t10\t15\t20']);
  expect(fs.readdirSync(engine.folder).filter(name => name.startsWith('all'))).toEqual(['all.h5', 'all.txt']);
});

test('a signal whose source does not fit beside it takes no others along', async () => {
  limitDrive();
  await scale(2, 'c1', { isOnDemand: true });
  // c1 cannot be dropped while c2 is computed from it, and both would need 4.8 MB of the 3.6 MB.
  await scale(3, 'c2', { isOnDemand: true, source: 'c1' });
  for (const factor of [4, 5]) await scale(factor, `c${factor}`, { isOnDemand: true });
  const answers = await Promise.all(['c2', 'c4', 'c5'].map(id => mean(id, kSamples)));
  expect(answers).toEqual([expect.stringContaining('is full'), 20, 25]);
});

test('a calculation that is changed quickly is computed only as it is in the end', async () => {
  const work = vi.spyOn(WorkerCore.prototype, 'do');
  const intervals = Array.from({ length: 30 }, (_, i) => (i + 1) / 1000);
  await Promise.all(intervals.map(interval => calculate(`Integral(a, 'Every interval', ${interval})`, 'c1')));
  await engine.settle();
  // The last interval is 0.03 s, or 30 samples. Sample 119 is the 29th step after the start at 90:
  // 29 * 5 / 1000 = 0.145.
  expect(valueAt('c1', 119)).toBeCloseTo(0.145);
  const steps = work.mock.calls.map(([step]) => step);
  const begun = steps.filter(step => step.kind === 'advance' && step.begin);
  expect(begun.length).toBeLessThan(4);
  // Each computation that was begun is dropped again, except the last, so no outdated one lives on
  // in a thread.
  expect(steps.filter(({ kind }) => kind === 'drop')).toHaveLength(begun.length - 1);
});
