import fs from 'node:fs';
import path from 'node:path';
import {
  CalculationsSysImpl,
  exportRecordingSys,
  exportRegionsSys,
  getClassObjectsInCategory,
  ProjectSys,
  type SessionResult,
  UnitPrefix,
  UnitSysImpl,
} from 'engine/objects/zorbel';
import type { DatasetSys, EngineTask, TickPosition } from 'engine/protocol/types';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { createRecording } from 'engine/testing/test-recording';
import { setHost } from 'shell/host/current-host';
import type { Host } from 'shell/host/host';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let engine: TestEngine;
let session: SessionResult;
let dataset: DatasetSys;
beforeEach(async () => {
  engine = startEngine();
  session = await createRecording(engine);
  dataset = session.recording!.getDatasetSys()!;
});
afterEach(() => engine.stop());

const kChannels = [
  { value: (sample: number) => (sample === 2 ? Number.NaN : sample / 8) },
  { samplesPerTick: 0.5, value: (sample: number) => -sample },
];
const kSetup = { secsPerTick: 0.1, startUtc: Date.UTC(2026, 2, 5, 14, 30), zoneMinutes: 60 };
const kEnd = { blockIndex: 9, offsetInBlock: 0 };
const at = (blockIndex: number, offsetInBlock: number): TickPosition => ({ blockIndex, offsetInBlock });
const properties = { tags: [], colorIndex: 0 };
const comment = (offsetInBlock: number, name: string) =>
  dataset.addAnnotation(
    { id: 0, blockIndex: 0, offsetInBlock, channelId: 'ALL', name, flags: 0, properties },
    offsetInBlock,
  );
const typeOf = (ext: string) => getClassObjectsInCategory('Export File').find(one => one.ext === ext)?.typeId ?? 0;
const leftovers = () => fs.readdirSync(engine.folder).filter(name => name.startsWith('out'));

async function exportTo(name: string, typeId: number, ids = ['0', '1'], start = at(0, 0), end: TickPosition = kEnd) {
  const file = path.join(engine.folder, name);
  let task: EngineTask | undefined;
  const error = await new Promise<Error | null>(done => {
    task = exportRecordingSys(session.recording!, file, typeId, ids, start, end, done, { aspect: 0 });
  });
  return { file, task, error };
}

test('text has a row for each sample, with slower channels where they have theirs, gaps and comments', async () => {
  await recordBlock(engine, dataset, kChannels, 6, kSetup);
  await recordBlock(engine, dataset, kChannels, 2, kSetup);
  const unit = new UnitSysImpl();
  unit.setUnitsName('V', UnitPrefix.kMilli, true);
  unit.setIsOn(true);
  dataset.setUnitSys('0', 0, 0, unit);
  comment(3, 'two\tlines\nof text');
  const { file, task, error } = await exportTo('out.txt', typeOf('txt'), ['0', '1'], at(0, 1));
  expect([error, task]).toMatchObject([null, { isFinished: true, progress: 1 }]);
  expect(fs.readFileSync(file, 'utf8')).toBe(
    [
      'Name\tRecording 1\tBlock 1',
      'Start\t2026-03-05 15:30:00.000000 +01:00',
      'Units\tmV\tV',
      'Time (s)\tInput 1\tInput 2\tComments',
      '0.1\t125\t',
      '0.2\t\t-1',
      '0.3\t375\t\ttwo lines of text',
      '0.4\t500\t-2',
      '0.5\t625\t',
      'Name\tRecording 1\tBlock 2',
      'Start\t2026-03-05 15:30:00.000000 +01:00',
      'Units\tV\tV',
      'Time (s)\tInput 1\tInput 2\tComments',
      '0\t0\t0',
      '0.1\t0.125\t',
      '',
    ].join('\n'),
  );
  expect(leftovers()).toEqual(['out.txt']);
});

test('text has exactly the samples of the range, those between two ticks in rows of their own', async () => {
  await recordBlock(
    engine,
    dataset,
    [{ value: () => 0 }, { samplesPerTick: 0.4, value: sample => sample }],
    20,
    kSetup,
  );
  const { file } = await exportTo('out.txt', typeOf('txt'), ['1'], at(0, 2.2), at(0, 7.2));
  const rows = fs.readFileSync(file, 'utf8').split('\n').slice(4, -1);
  expect(rows).toEqual(['0.25\t1', '0.5\t2']);
});

test('a text of slow channels has no rows without samples, and each comment once, at its time', async () => {
  const slow = { samplesPerTick: 0.2, value: (sample: number) => (sample === 1 ? Number.NaN : sample) };
  await recordBlock(engine, dataset, [{ value: () => 0 }, slow], 20, kSetup);
  for (const [tick, text] of [
    [3, 'three'],
    [10, ''],
    [20, 'end'],
  ] as const) {
    comment(tick, text);
  }
  const rowsOf = async (from: number, to: number) => {
    const { file } = await exportTo('out.txt', typeOf('txt'), ['1'], at(0, from), at(0, to));
    return fs.readFileSync(file, 'utf8').split('\n').slice(4, -1);
  };
  expect([await rowsOf(0, 10), await rowsOf(10, 20)]).toEqual([
    ['0\t0', '0.3\t\tthree', '0.5\t'],
    ['1\t2\tUntitled annotation', '1.5\t3', '2\t\tend'],
  ]);
});

test('numbers in a text are those that were recorded, to the last digit', async () => {
  const values = [16_777_215, 1000.0001220703125, 0.1, -1 / 3, 2e-9].map(Math.fround);
  await recordBlock(engine, dataset, [{ value: sample => values[sample] ?? 0 }], values.length, kSetup);
  const { file } = await exportTo('out.txt', typeOf('txt'), ['0']);
  const cells = fs
    .readFileSync(file, 'utf8')
    .trim()
    .split('\n')
    .slice(4)
    .map(line => line.split('\t')[1]);
  expect(cells.map(cell => Math.fround(Number(cell)))).toEqual(values);
  expect(cells.slice(2, 3)).toEqual(['0.1']);
});

test('HDF5 has a group for each region, in it its blocks with a dataset for each channel', async () => {
  await recordBlock(engine, dataset, kChannels, 200_000, kSetup);
  await recordBlock(engine, dataset, kChannels, 10, kSetup);
  const file = path.join(engine.folder, 'out.h5');
  const region = (regionName: string, start: TickPosition, end: TickPosition) => ({
    recordingSys: session.recording!,
    signalIdStrings: ['0', '1'],
    regionName,
    start,
    end,
  });
  const regions = [region('a/b', at(0, 11), at(1, 10)), region('a/b', at(1, 2), at(1, 3))];
  const error = await new Promise(done => exportRegionsSys(file, String(typeOf('HDF5')), regions, done));
  expect(error).toBe(null);

  const hdf5 = await import('h5wasm/node');
  await hdf5.ready;
  const written = new hdf5.File(file, 'r');
  const attributes = (place: string) =>
    Object.fromEntries(
      Object.entries((written.get(place) as InstanceType<typeof hdf5.Dataset>).attrs).map(([name, { value }]) => [
        name,
        value,
      ]),
    );
  const values = (place: string) => (written.get(place) as InstanceType<typeof hdf5.Dataset>).value as Float32Array;
  try {
    expect(written.keys()).toEqual(['a∕b', 'a∕b (1)']);
    expect(attributes('a∕b')).toEqual({ name: 'a/b', start: '2026-03-05 15:30:01.100000', zone: '+01:00' });
    expect(attributes('a∕b/Block 1')).toEqual({
      start: '2026-03-05 15:30:00.000000',
      zone: '+01:00',
      'ticks per second': 10,
    });
    const [fast, slow] = [values('a∕b/Block 1/Input 1'), values('a∕b/Block 1/Input 2')];
    expect([fast.length, fast[0], fast.at(-1)]).toEqual([199_989, 11 / 8, 199_999 / 8]);
    expect([slow.length, slow[0]]).toEqual([99_994, -6]);
    expect(attributes('a∕b/Block 1/Input 2')).toMatchObject({ name: 'Input 2', unit: 'V', rate: 5, 'first tick': 12 });
    expect(values('a∕b (1)/Block 2/Input 1')).toEqual(new Float32Array([Number.NaN]));
  } finally {
    written.close();
  }
});

test('HDF5 says to the microsecond when data begin before which others were deleted, and at which whole tick', async () => {
  await recordBlock(engine, dataset, [kChannels[0]!, { samplesPerTick: 0.1, value: sample => sample }], 100, {
    ...kSetup,
    secsPerTick: 0.00025,
  });
  dataset.deleteDataSys('first', 0, 0, 0, 43);
  const { file } = await exportTo('out.h5', typeOf('HDF5'));
  const hdf5 = await import('h5wasm/node');
  const written = new hdf5.File(file, 'r');
  const [group] = written.keys();
  const attribute = (place: string, name: string) =>
    (written.get(`${group}/Block 1${place}`) as InstanceType<typeof hdf5.Dataset>).attrs[name]?.value;
  const found = [attribute('', 'start'), attribute('/Input 2', 'first tick')];
  written.close();
  expect(found).toEqual(['2026-03-05 15:30:00.010750', 7]);
});

test('what cannot be exported is a finished task with the reason, and leaves no file', async () => {
  await recordBlock(engine, dataset, kChannels, 10, kSetup);
  const cases = [
    exportTo('out', 99),
    exportTo('out', typeOf('txt'), []),
    exportTo('out', typeOf('txt'), ['0'], at(0, 5), at(0, 5)),
    exportTo('out', typeOf('HDF5'), ['1'], at(0, 1), at(0, 2)), // between two samples
    exportTo('no folder/out', typeOf('txt')),
  ];
  for (const { task, error } of await Promise.all(cases)) {
    expect(task).toMatchObject({ isFinished: true, error: error?.message });
    expect(error?.message).toMatch(/There (is|are) no|cannot be written/);
  }
  const running = exportTo('out', typeOf('txt'));
  await Promise.resolve();
  const cancelled = new Promise<EngineTask>(done => {
    const task = exportRecordingSys(
      session.recording!,
      path.join(engine.folder, 'out2'),
      typeOf('HDF5'),
      ['0'],
      at(0, 0),
      kEnd,
      () => done(task),
      { aspect: 0 },
    );
    expect(task.tryCancel?.()).toBe(true);
  });
  expect(await cancelled).toMatchObject({ isFinished: true, finishedCancelling: 'success' });
  await running;
  expect(leftovers()).toEqual(['out']);
});

test('a selection is copied as text, unless it is too long', async () => {
  const copyText = vi.fn(async (_text: string) => {});
  setHost({ copyText } as Partial<Host> as Host);
  await recordBlock(engine, dataset, kChannels, 4, kSetup);
  ['Ines', 'Jonas'].forEach((subject, index) => {
    dataset.setSubjectOnChannelSys(String(index), subject);
    dataset.setRecordedChannelId(index, String(index), 'ECG');
  });
  dataset.copySelectionIntoClipboardAsText(0, 1, 0, 3, ['0', '1']);
  await vi.waitFor(() => expect(copyText).toHaveBeenCalledOnce());
  expect(copyText.mock.lastCall?.[0].split('\n')).toEqual([
    'Name\tRecording 1\tBlock 1',
    'Start\t2026-03-05 15:30:00.000000 +01:00',
    'Units\tV\tV',
    'Time (s)\tECG (Ines)\tECG (Jonas)\tComments',
    '0.1\t0.125\t',
    '0.2\t\t-1',
    '',
  ]);
  vi.spyOn(Number.prototype, 'toLocaleString').mockReturnValueOnce('1,5');
  await dataset.copySelectionIntoClipboardAsText(0, 1, 0, 3, ['0', '1']);
  expect(copyText.mock.lastCall?.[0]).toContain('\n0,1\t0,125\t\n0,2\t\t-1\n');
  copyText.mockClear();
  for (const [from, to] of [
    [1, 1],
    [1, 2],
  ] as const) {
    // The second signal has a sample at every other tick.
    await expect(dataset.copySelectionIntoClipboardAsText(0, from, 0, to, ['1'])).rejects.toThrow('no samples');
  }
  expect(copyText).not.toHaveBeenCalled();
  await recordBlock(engine, dataset, [{ value: () => 1 }], 3_000_000);
  expect(() => dataset.copySelectionIntoClipboardAsText(0, 0, 1, 3e6, ['0'])).toThrow('60 MB');
  await recordBlock(engine, dataset, [{ value: () => 1 }, { samplesPerTick: 0.001, value: () => 1 }], 3_000_000);
  dataset.copySelectionIntoClipboardAsText(2, 0, 2, 3e6, ['1']);
  await vi.waitFor(() => expect(copyText.mock.lastCall?.[0].split('\n')).toHaveLength(4 + 3000 + 1));
});

test('each export has the comments on its own signals and their subjects', async () => {
  await recordBlock(engine, dataset, [{ value: () => 1 }, { value: () => 2 }], 5, kSetup);
  ['carl', 'dora'].forEach((subject, index) => {
    dataset.setSubjectOnChannelSys(String(index), subject);
  });
  const mark = (offsetInBlock: number, name: string, channelId: string, subject?: string) =>
    dataset.addAnnotation(
      { id: 0, blockIndex: 0, offsetInBlock, channelId, name, flags: 0, properties: { ...properties, subject } },
      offsetInBlock,
    );
  mark(0, 'for all', 'ALL');
  mark(1, 'on the signal of carl', '0');
  mark(2, 'for carl', 'ALL', 'carl');
  mark(3, 'for dora', 'ALL', 'dora');
  const commentsWith = async (ids: string[]) => {
    const { file } = await exportTo('out.txt', typeOf('txt'), ids);
    const rows = fs.readFileSync(file, 'utf8').trimEnd().split('\n').slice(4);
    return rows.flatMap(row => row.split('\t')[1 + ids.length] || []);
  };
  expect(await commentsWith(['1'])).toEqual(['for all', 'for dora']);
  expect(await commentsWith(['0'])).toEqual(['for all', 'on the signal of carl', 'for carl']);
  expect(await commentsWith(['0', '1'])).toHaveLength(4);
  // Without their subjects they are shown on all signals.
  for (const id of ['0', '1']) dataset.setSubjectOnChannelSys(id, '');
  expect(await commentsWith(['1'])).toEqual(['for all', 'for carl', 'for dora']);
});

const importFile = (file: string) =>
  new Promise<SessionResult>((resolve, reject) =>
    new ProjectSys(engine.folder).importFile(file, (error, result) => (result ? resolve(result) : reject(error))),
  );

test('a saved recording is imported again with its data, or as settings without', async () => {
  await recordBlock(engine, dataset, kChannels, 100, kSetup);
  await recordBlock(engine, dataset, kChannels, 50, kSetup);
  dataset.setRecordedChannelId(0, '0', 'Force');
  comment(60, 'here');
  dataset.deleteDataSys('d', 0, 10, 0, 40);

  for (const [name, lengths] of [
    ['Rat.qelcht', [10, 60, 50]],
    ['Rat.qelset', []],
  ] as const) {
    const file = path.join(engine.folder, name);
    await dataset.exportToFile(file);
    const imported = await importFile(file);
    const copy = imported.recording!.getDatasetSys()!;
    expect(Array.from({ length: copy.numberOfBlocksSys }, (_, i) => copy.getBlockLengthTicks(i))).toEqual(lengths);
    expect(copy.getRecordedChannelId(0)?._userName).toBe('Force');
    if (lengths.length === 0) continue;
    expect([copy.getSignalValue(0, '0', 1, 0), copy.getAllAnnotations().length]).toEqual([5, 1]);
  }
  expect(fs.readdirSync(path.join(engine.folder, 'Recordings')).filter(name => name.startsWith('Rat'))).toEqual(
    expect.arrayContaining(['Rat.vtxrec', 'Rat (1).vtxrec']),
  );

  const foreign = path.join(engine.folder, 'foreign.qeldat');
  fs.writeFileSync(foreign, 'something else');
  await expect(importFile(foreign)).rejects.toThrow('was not made by this program and cannot be imported.');
});

test('a calculated channel has its column also while nobody can compute it', async () => {
  await recordBlock(engine, dataset, kChannels, 2, kSetup);
  const text = `class A { constructor() { this.name = 'A'; this.inputs = []; }
    apply(params, Calculations) { const a = params[0]; const b = Calculations.Scale(a, 2); return { out: b }; } }\nnew A;`;
  const source = dataset.getCalculationsSys().createCalcSource('0');
  const outputs = new Map([['out', { id: '', _userName: 'Twice', _calcName: '' }]]);
  await new Promise(done => dataset.applySignalCalculation(text, new CalculationsSysImpl(), [source], outputs, done));
  await engine.settle();
  const saved = path.join(engine.folder, 'Rat.qelcht');
  await dataset.exportToFile(saved);
  const rows = async () => {
    const { file, error } = await exportTo('out.txt', typeOf('txt'), ['0', 'c1', '1']);
    expect(error).toBe(null);
    return fs.readFileSync(file, 'utf8').split('\n').slice(2, -1);
  };
  const headings = 'Time (s)\tInput 1\tTwice\tInput 2\tComments';
  expect(await rows()).toEqual(['Units\tV\tV\tV', headings, '0\t0\t0\t0', '0.1\t0.125\t0.25\t']);
  session = await importFile(saved);
  expect(await rows()).toEqual(['Units\tV\t\tV', headings, '0\t0\t\t0', '0.1\t0.125\t\t']);
});

test('recordings of the same name that are imported at the same time become two', async () => {
  const files = ['a', 'b'].map(folder => path.join(engine.folder, folder, 'Cow.qelcht'));
  for (const file of files) {
    await recordBlock(engine, dataset, kChannels, 100, kSetup);
    fs.mkdirSync(path.dirname(file));
    await dataset.exportToFile(file);
  }
  const imported = await Promise.all(files.map(importFile));
  const folder = path.join(engine.folder, 'Recordings');
  expect(fs.readdirSync(folder).filter(name => /^Cow.*vtxrec$/.test(name))).toEqual(['Cow (1).vtxrec', 'Cow.vtxrec']);
  expect(imported.map(({ recording }) => recording!.getDatasetSys()!.numberOfBlocksSys)).toEqual([1, 2]);
});
