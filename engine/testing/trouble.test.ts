import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { sampledDatasetOf } from 'engine/objects/sampled-dataset';
import { ProjectSys, type SessionResult, SysEventType } from 'engine/objects/zorbel';
import { SamplingRecordFlags } from 'engine/protocol/enums';
import { ZorbelError } from 'engine/protocol/error';
import type { DatasetSys, RootStorageSys } from 'engine/protocol/types';
import { afterEach, beforeEach, expect, onTestFinished, test, vi } from 'vitest';
import { DatabaseFile } from '../service/storage/database-file';
import { appendUpTo, beginBlock, recordBlock } from './sample-into';
import { startEngine, type TestEngine } from './start-engine';

let engine: TestEngine;
beforeEach(() => {
  engine = startEngine();
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }];

async function createRecording() {
  const project = new ProjectSys(engine.folder);
  const result = await new Promise<SessionResult>(done => project.createNewRecording((_, made) => made && done(made)));
  const recording = result.recording!;
  return { id: result.id, recording, storage: result.rootStorage!, dataset: recording.getDatasetSys()! };
}

test('after the service has died, another one takes its place: nothing is lost but the last second of samples', async () => {
  const { storage, dataset } = await createRecording();
  const stream = storage.openStream('incremental');
  const write = (text: string) => new Promise<unknown>(done => stream.write(text, null, done));
  await write('{"committed":1}\n');
  storage.commit();
  await write('{"not yet":1}\n');

  const events: unknown[] = [];
  dataset.setEventHandler((_, type) => events.push([SysEventType[type], dataset.getBlockLengthTicks(0)]));
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 100);
  await engine.clock.advance(1);
  const mark = { channelId: 'ALL', flags: 0, properties: { tags: [], colorIndex: 0 } };
  writer.comment({ ...mark, tick: 50, name: 'written pulse' });
  const late = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(() => {
    throw new ZorbelError('Somebody else has the file.', 'BUSY');
  });
  appendUpTo(writer, kRamp, 150);
  writer.comment({ ...mark, tick: 120, name: 'pulse' });
  await engine.settle();
  const typed = { ...mark, id: 0, blockIndex: 0, offsetInBlock: 120, name: 'typed' };
  dataset.addAnnotation(typed, dataset.getNextAnnotationId());
  events.length = 0;

  const answers: unknown[] = [];
  dataset.getPixelsDataSys(0, '0', 0, 1, 1, new Uint8Array(4), error => answers.push(error?.code));
  engine.service.die();
  late.mockRestore();
  await engine.settle();
  expect(answers).toEqual(['SERVICE']);
  expect(stream.readFileSync('utf8')).toBe('{"committed":1}\n{"not yet":1}\n');
  sampledDatasetOf(dataset)?.endFilling();
  await engine.settle();
  expect(events).toEqual([
    ['kOnRecordEnd', 100],
    ['kOnUpdateChannels', 100],
  ]);
  expect(dataset.getAllAnnotations().map(({ name, offsetInBlock }) => [name, offsetInBlock])).toEqual([
    ['written pulse', 50],
    ['typed', 100],
  ]);
  expect(dataset.getSignalValue(0, '0', 0, 0x7fffffff)).toBe(99);
});

test('a service that dies soon after it began has a successor too, which puts on the disk what could not be written', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'performance'] });
  const { id, storage } = await createRecording();
  const stream = storage.openStream('incremental');
  const write = (text: string) => new Promise<unknown>(done => stream.write(text, null, done));
  for (const line of ['1', '2']) {
    for (const _ of ['the first', 'its successor']) {
      engine.service.die();
      await engine.settle();
    }
    await write(line);
    expect(() => storage.commit()).toThrow('ended unexpectedly');
    vi.advanceTimersByTime(10_000);
    await engine.settle();
    vi.advanceTimersByTime(10_000);
  }
  vi.useRealTimers();
  engine.reloadPage();
  const { rootStorage } = new ProjectSys(engine.folder).openRecordingSync(id);
  expect(rootStorage!.openStream('incremental').readFileSync('utf8')).toBe('12');
});

test('a page that comes back finds the block that still fills, and what the dead one had not committed is gone', async () => {
  const { id, storage, dataset } = await createRecording();
  await new Promise(done => storage.openStream('snapshot').writeFile('half a save', null, done));
  const writer = beginBlock(engine, dataset, kRamp);
  const letGo = engine.parts.stores.get(1).hold();
  appendUpTo(writer, kRamp, 100);
  await engine.settle();

  engine.reloadPage();
  appendUpTo(writer, kRamp, 200);
  await engine.settle();
  const opened = new ProjectSys(engine.folder).openRecordingSync(id);
  const again = opened.recording!.getDatasetSys()!;
  const events: unknown[] = [];
  again.setEventHandler((_, type) => events.push([SysEventType[type], again.getBlockLengthTicks(0)]));
  sampledDatasetOf(again)?.announceFilling();
  appendUpTo(writer, kRamp, 300);
  writer.end();
  letGo();
  await engine.settle();
  expect(events).toEqual([
    ['kOnRecordStart', 200],
    ['kOnSamplingUpdate', 300],
    ['kOnRecordEnd', 300],
  ]);
  expect(opened.rootStorage!.existsSync('snapshot')).toBe(false);
});

test('nothing of a running block is lost when a page comes back, saves, and only then hears of the block', async () => {
  const { id, storage, dataset } = await createRecording();
  await recordBlock(engine, dataset, kRamp, 10);
  const writer = beginBlock(engine, dataset, kRamp);
  const letGo = engine.parts.stores.get(1).hold();
  const comment = (tick: number, name: string) =>
    writer.comment({ tick, name, channelId: 'ALL', flags: 0, properties: { tags: [], colorIndex: 4 } });
  const annotate = (page: DatasetSys, offsetInBlock: number, name: string) =>
    page.addAnnotation(
      {
        id: 0,
        blockIndex: 1,
        offsetInBlock,
        name,
        channelId: 'ALL',
        flags: 0,
        properties: { tags: [], colorIndex: 4 },
      },
      page.getNextAnnotationId(),
    );
  const save = async (to: RootStorageSys) => {
    await new Promise(done => to.openStream('snapshot').writeFile('text', null, done));
    to.commit();
  };
  appendUpTo(writer, kRamp, 100);
  comment(10, 'of a device');
  await engine.settle();
  annotate(dataset, 20, 'saved');
  await save(storage);

  engine.reloadPage();
  comment(30, 'without a page');
  await engine.settle();
  const opened = new ProjectSys(engine.folder).openRecordingSync(id);
  const again = opened.recording!.getDatasetSys()!;
  const events: unknown[] = [];
  again.setEventHandler((_, type) => events.push(SysEventType[type]));
  annotate(again, 40, 'done again');
  appendUpTo(writer, kRamp, 200);
  writer.end();
  letGo();
  await engine.settle();
  await save(opened.rootStorage!);
  expect([events, again.numberOfBlocksSys]).toEqual([[], 1]);
  sampledDatasetOf(again)?.announceFilling();
  await engine.settle();
  expect(events.filter(event => event !== 'kOnAnnotationEvent')).toEqual([
    'kOnRecordStart',
    'kOnSamplingUpdate',
    'kOnRecordEnd',
  ]);

  const comments = (of: DatasetSys) =>
    of.getAllAnnotations().map(({ name, blockIndex, offsetInBlock }) => `${name} ${blockIndex} ${offsetInBlock}`);
  const all = ['of a device 1 10', 'saved 1 20', 'without a page 1 30', 'done again 1 40'];
  expect(comments(again)).toEqual(all);
  for (const handle of [again, opened.recording, opened.rootStorage]) handle?.release();
  const last = new ProjectSys(engine.folder).openRecordingSync(id).recording!.getDatasetSys()!;
  expect([last.getBlockLengthTicks(0), last.getBlockLengthTicks(1)]).toEqual([10, 200]);
  expect(comments(last)).toEqual(all);
});

test('a file that is lost together with the service does not keep the others closed', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const [lost, kept] = [await createRecording(), await createRecording()];
  await recordBlock(engine, kept.dataset, kRamp, 10);
  fs.rmSync(path.join(engine.folder, lost.id));
  engine.service.die();
  await engine.settle();
  expect(kept.dataset.getSignalValue(0, '0', 0, 5)).toBe(5);
  expect(() => lost.storage.commit()).toThrow('was moved or removed');
  for (const handle of [lost.dataset, lost.recording, lost.storage]) handle.release();
  expect(warn).toHaveBeenCalledOnce();
  warn.mockRestore();
});

test('a file that was renamed when the service died, which nobody has heard of, goes on under its known name', async () => {
  const { id, storage } = await createRecording();
  const file = path.join(engine.folder, id);
  fs.renameSync(file, path.join(path.dirname(file), 'Rat.vtxrec'));
  engine.service.die();
  await engine.settle();
  const stream = storage.openStream('incremental');
  await new Promise(done => stream.write('goes on', null, done));
  storage.commit();
  expect(fs.readdirSync(path.dirname(file)).filter(name => name.endsWith('.vtxrec'))).toEqual([path.basename(file)]);
  engine.reloadPage();
  const { rootStorage } = new ProjectSys(engine.folder).openRecordingSync(id);
  expect(rootStorage!.openStream('incremental').readFileSync('utf8')).toBe('goes on');
});

test('a file that is away since services died is not taken for one that is made meanwhile', async () => {
  const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const create = async () => {
    const { id, storage } = await createRecording();
    return { id, storage, stream: storage.openStream('incremental') };
  };
  const away = await create();
  const file = path.join(engine.folder, away.id);
  fs.renameSync(file, `${file}.away`);
  for (const _ of ['the first', 'its successor']) {
    engine.service.die();
    engine.connection.hurry();
    await engine.settle();
  }
  fs.writeFileSync(file, ''); // the new one gets another name
  const made = await create();
  fs.renameSync(`${file}.away`, file);
  for (const { id, storage, stream } of [made, away]) {
    await new Promise(done => stream.write(id, null, done));
    storage.commit();
  }
  engine.reloadPage();
  for (const { id } of [made, away]) {
    const { rootStorage } = new ProjectSys(engine.folder).openRecordingSync(id);
    expect(rootStorage!.openStream('incremental').readFileSync('utf8')).toBe(id);
  }
  warn.mockRestore();
});

test.each(['when', 'before'])(
  'an older copy that took its place %s the service died is not taken for a file',
  async time => {
    // Neither is it where a drive names no dates.
    const { statSync } = fs;
    const stat = vi.spyOn(fs, 'statSync').mockImplementation(((...args: Parameters<typeof fs.statSync>) => {
      const status = statSync(...args) as fs.Stats | undefined;
      return status && Object.assign(status, { birthtimeMs: 0 });
    }) as typeof fs.statSync);
    const warn = vi.spyOn(console, 'warn').mockImplementation(() => {});
    const { id, storage } = await createRecording();
    const stream = storage.openStream('incremental');
    const write = async (day: string) => {
      await new Promise(done => stream.write(day, null, done));
      storage.commit();
    };
    const file = path.join(engine.folder, id);
    await write('monday;');
    fs.copyFileSync(file, `${file}.older`);
    await write('tuesday;');
    fs.renameSync(file, `${file}.away`);
    if (time === 'before') fs.renameSync(`${file}.older`, file);
    engine.service.die();
    await engine.settle();
    if (time === 'when') fs.renameSync(`${file}.older`, file);
    await expect(write('wednesday;')).rejects.toThrow('was moved or removed');
    fs.renameSync(`${file}.away`, file);
    storage.commit();
    expect(stream.readFileSync('utf8')).toBe('monday;tuesday;wednesday;');
    warn.mockRestore();
    stat.mockRestore();
  },
);

test('no other file gets the number of a recording that a service died before making', async () => {
  const project = new ProjectSys(engine.folder);
  const { id, recording, dataset, storage } = await createRecording();
  for (const handle of [recording, dataset, storage]) handle.release();
  const now = vi.spyOn(Date, 'now').mockReturnValue(Date.now()); // both are made at once
  const make = (name: string) =>
    new Promise<SessionResult>(resolve => {
      project.createNewRecording((_, made) => made && resolve(made), undefined, name);
    });
  await make('A');
  await engine.settle();
  const { rootStorage: b } = await make('B');
  engine.service.die();
  await engine.settle();
  const other = project.openRecordingSync(id).rootStorage!;
  for (const [storage, text] of [
    [b!, 'of B'],
    [other, 'of the other'],
  ] as const) {
    await new Promise(done => storage.openStream('incremental').write(text, null, done));
    storage.commit();
  }
  const read = (storage: RootStorageSys) => storage.openStream('incremental').readFileSync('utf8');
  expect([read(b!), read(other)]).toEqual(['of B', 'of the other']);
  now.mockRestore();
});

test('a recording that was asked for while its drive did not answer gets its file when that is back', async () => {
  const lstat = vi.spyOn(fs, 'lstatSync').mockImplementation(() => {
    throw Object.assign(new Error('i/o error'), { code: 'EIO' });
  });
  const { id, rootStorage } = await new Promise<SessionResult>(resolve => {
    new ProjectSys(engine.folder).createNewRecording((_, made) => made && resolve(made), undefined, 'Rat');
  });
  await engine.settle();
  lstat.mockRestore();
  rootStorage?.commit();
  expect(fs.existsSync(path.join(engine.folder, id))).toBe(true);
});

test('a recording can be closed while exact levels of its cut blocks are still being made', async () => {
  const made = await createRecording();
  await recordBlock(engine, made.dataset, kRamp, 500_000);
  made.storage.commit();
  for (const handle of [made.dataset, made.recording, made.storage]) handle.release();
  const { recording, rootStorage: storage } = new ProjectSys(engine.folder).openRecordingSync(made.id);
  const dataset = recording!.getDatasetSys()!;
  dataset.deleteDataSys('a', 0, 17, 0, 53);
  dataset.getPixelsDataSys(1, '0', 0, 100, 200, new Uint8Array(400), () => {});
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  for (let turn = 0; turn < 2; turn++) await new Promise(setImmediate); // the question goes out with the first
  for (const handle of [dataset, recording, storage]) handle?.release();
  // Nobody handles a failure here, which would end the service with everything that it records.
  await vi.waitFor(() => expect(logged).toHaveBeenCalled());
  logged.mockRestore();
});

const rename = (from: string, to: string) => () => fs.renameSync(from, to);

test.each<[string, (file: string) => () => void, string]>([
  [
    'whose drive goes away and comes back',
    file => {
      const folder = path.dirname(file);
      fs.renameSync(folder, `${folder} away`);
      return rename(`${folder} away`, folder);
    },
    'was moved or removed, or its drive is gone.',
  ],
  [
    'whose folder takes no more files for a while',
    file => {
      fs.mkdirSync(`${file}-journal`);
      return () => fs.rmdirSync(`${file}-journal`);
    },
    'cannot be reached. Check that its drive is connected.',
  ],
  [
    'that another program reads for a while',
    file => {
      const reader = new Database(file);
      reader.exec('begin');
      reader.prepare('select count(*) from block').get();
      return () => reader.close();
    },
    'is in use by another program.',
  ],
  [
    'whose file is damaged',
    file => {
      const whole = fs.readFileSync(file);
      const connection = new Database(file);
      connection.exec('drop table series');
      connection.close();
      const damaged = fs.readFileSync(file);
      for (const counter of [24, 92]) whole.copy(damaged, counter, counter, counter + 4); // by which a change would be known
      fs.writeFileSync(file, damaged);
      return () => fs.writeFileSync(file, whole);
    },
    'is damaged. What is recorded stays in memory alone. Export this recording as HDF5',
  ],
])('a recording %s begins, the user is told, and nothing of it is missing', async (_name, spoil, message) => {
  const { id, dataset, storage } = await createRecording();
  const file = path.join(engine.folder, id);
  const store = engine.parts.stores.get(1);
  const told: string[] = [];
  store.onWriteFailure = text => told.push(`It ends: ${text}`);
  const warn = vi.spyOn(store, 'warn').mockImplementation(text => told.push(text));
  const mend = spoil(file);
  const flags = SamplingRecordFlags.kFirstRecordAfterDevicesStartSampling;
  const writer = beginBlock(engine, dataset, kRamp, { flags });
  appendUpTo(writer, kRamp, 200);
  await engine.clock.advance(1);
  expect(told).toEqual([]);
  await engine.clock.advance(4);
  expect(told).toEqual([expect.stringContaining(`${file} ${message}`)]);
  writer.end();
  const next = beginBlock(engine, dataset, kRamp); // the run goes on with another block
  appendUpTo(next, kRamp, 50);
  next.end();
  expect(told).toEqual([told[0], told[0]]);
  expect(() => storage.commit()).toThrow(file);
  mend();
  storage.commit(); // takes along what has waited
  await engine.clock.advance(10);
  expect(warn.mock.calls[2]).toEqual([expect.stringContaining('can be written again'), told[0]]);
  warn.mockRestore();

  engine.service.die();
  await engine.settle();
  expect([0, 1].map(block => dataset.getBlockLengthTicks(block))).toEqual([200, 50]);
  expect(dataset.getSignalValue(0, '0', 0, 150)).toBe(150);
});

test.each<[string, (file: string, older: string) => void]>([
  ['removes', file => fs.rmSync(file)],
  ['replaces', (file, older) => fs.renameSync(older, file)],
  [
    'damages',
    file => {
      const connection = new Database(file);
      connection.exec('drop table series');
      connection.close();
    },
  ],
  ['writes an older copy into', (file, older) => fs.copyFileSync(older, file)],
  [
    'opens, which the system could not prevent,',
    file => {
      fs.rmSync(`${file}.lock`);
      const other = DatabaseFile.open(file);
      onTestFinished(() => other.close());
    },
  ],
])('another program %s the file of a running recording: that goes on in a new one', async (_name, spoil) => {
  const { id, dataset, storage } = await createRecording();
  const file = path.join(engine.folder, id);
  const stream = storage.openStream('incremental');
  const write = (text: string) => new Promise<unknown>(done => stream.write(text, null, done));
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 5000);
  await engine.clock.advance(1);
  fs.copyFileSync(file, `${file}.older`);
  await write('{"first":1}\n');
  storage.commit();
  appendUpTo(writer, kRamp, 150_000); // the first ones stand in the file alone
  await engine.clock.advance(1);

  spoil(file, `${file}.older`);
  const others = fs.existsSync(file) && fs.readFileSync(file);
  appendUpTo(writer, kRamp, 160_000);
  await engine.clock.advance(1);
  await write('{"second":2}\n');
  storage.commit();
  writer.end();
  await engine.clock.advance(1);
  if (others) expect(fs.readFileSync(file).equals(others)).toBe(true);
  expect(engine.parts.files.get(1).database.isTaken(file)).toBe(others !== false);

  engine.service.die();
  await engine.settle();
  const { path: place, knownPath } = engine.parts.files.get(1).database;
  expect([place, knownPath]).toEqual([path.join(engine.folder, 'Recordings/Recording 1 (1).vtxrec'), file]);
  expect(dataset.getBlockLengthTicks(0)).toBe(160_000);
  expect([10, 100_000, 155_000].map(tick => dataset.getSignalValue(0, '0', 0, tick))).toEqual([10, 100_000, 155_000]);
  expect(stream.readFileSync('utf8')).toContain('{"second":2}\n');
});

test('nobody loses samples by appending much before he publishes it', async () => {
  const { dataset } = await createRecording();
  const writer = beginBlock(engine, dataset, kRamp);
  for (let minute = 0; minute < 5; minute++) {
    writer.append(
      0,
      Float32Array.from({ length: 60_000 }, (_, i) => 60_000 * minute + i),
    );
  }
  writer.end();
  await engine.settle();
  expect(engine.parts.files.load(1).blocks).toMatchObject([{ ticks: 300_000 }]);
  expect([30_000, 299_999].map(tick => dataset.getSignalValue(0, '0', 0, tick))).toEqual([30_000, 299_999]);
});

test('marks in two recordings leave a slow drive time for the samples', async () => {
  const recordings = [await createRecording(), await createRecording()];
  const writers = recordings.map(({ dataset }) => beginBlock(engine, dataset, kRamp));
  const { transaction } = DatabaseFile.prototype;
  const commit = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(function (
    this: DatabaseFile,
    work,
  ) {
    Atomics.wait(new Int32Array(new SharedArrayBuffer(4)), 0, 0, 200);
    transaction.call(this, work);
  });
  onTestFinished(() => commit.mockRestore());
  for (const writer of [...writers, ...writers]) {
    writer.comment({ tick: 0, channelId: 'ALL', name: 'Pulse', flags: 0, properties: { tags: [], colorIndex: 0 } });
  }
  expect(commit).toHaveBeenCalledOnce();
});

test.each([
  ['in one commit', true, 0, 1],
  ['and where there is no room for both, by themselves', true, 1, 3],
  ['also while more are recorded', false, 0, 1],
])('samples that wait get into their file with what the page commits, %s', async (_, isOver, failures, commits) => {
  const { storage, dataset } = await createRecording();
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 100);
  const fail = () => {
    throw new ZorbelError('The drive is full.', 'FULL');
  };
  const commit = vi.spyOn(DatabaseFile.prototype, 'transaction');
  onTestFinished(() => commit.mockRestore());
  if (isOver) {
    commit.mockImplementationOnce(fail);
    writer.end();
    commit.mockClear();
  }
  for (let i = 0; i < failures; i++) commit.mockImplementationOnce(fail);
  storage.openStream('incremental').write('a step', null, () => {});
  storage.commit();
  expect(commit).toHaveBeenCalledTimes(commits);
  engine.service.die();
  await engine.settle();
  sampledDatasetOf(dataset)?.endFilling();
  await engine.settle();
  expect([storage.openStream('incremental').readFileSync('utf8'), dataset.getBlockLengthTicks(0)]).toEqual([
    'a step',
    100,
  ]);
});

test('what could not be written stays open when its page closes it, and is in the file later', async () => {
  const { id, recording, dataset, storage } = await createRecording();
  const file = path.join(engine.folder, id);
  const writer = beginBlock(engine, dataset, kRamp);
  appendUpTo(writer, kRamp, 100);
  const reader = new Database(file);
  reader.exec('begin');
  reader.prepare('select count(*) from block').get();
  writer.end();
  for (const handle of [dataset, recording]) handle.release();
  expect(() => storage.release()).toThrow('is in use by another program.');
  reader.close();
  await engine.clock.advance(1);
  expect(fs.existsSync(`${file}.lock`)).toBe(false);
  const again = new ProjectSys(engine.folder).openRecordingSync(id).recording!.getDatasetSys()!;
  expect(again.getBlockLengthTicks(0)).toBe(100);
});
