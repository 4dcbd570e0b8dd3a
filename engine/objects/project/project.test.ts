import fs from 'node:fs';
import path from 'node:path';
import Database from 'better-sqlite3';
import { createRootFileStorage, openRootFileStorage, ProjectSys, QelStorageSysMode } from 'engine/objects/zorbel';
import type { DatasetSys, RecordingSys, RecoveryResult, RootStorageSys, SessionResult } from 'engine/protocol/types';
import { DatabaseFile } from 'engine/service/storage/database-file';
import { FileLock } from 'engine/service/storage/file-lock';
import { Streams } from 'engine/service/storage/streams';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { renameRecording } from 'engine/testing/test-recording';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';

let engine: TestEngine;
let project: ProjectSys;
beforeEach(() => {
  engine = startEngine();
  project = new ProjectSys(engine.folder);
});
afterEach(() => engine.stop());

const kRamp = [{ value: (sample: number) => sample }];

async function create(): Promise<Required<Pick<SessionResult, 'recording' | 'rootStorage'>> & { id: string }> {
  const result = await new Promise<SessionResult>(resolve =>
    project.createNewRecording((_, made) => made && resolve(made)),
  );
  const { id, recording, rootStorage } = result;
  if (!recording || !rootStorage) throw new Error(result.errorMessage);
  return { id, recording, rootStorage };
}

function release(...objects: { release(): void }[]): void {
  for (const object of objects) object.release();
}

function datasetOf(recording: RecordingSys): DatasetSys {
  const dataset = recording.getDatasetSys();
  if (!dataset) throw new Error('no dataset');
  return dataset;
}

async function save(storage: RootStorageSys, name: string, text: string): Promise<void> {
  const stream = storage.openStream(name);
  await new Promise<void>(resolve => stream.writeFile(text, null, () => resolve()));
  stream.release();
}

const lockFiles = () => fs.readdirSync(path.join(engine.folder, 'Recordings')).filter(name => name.endsWith('.lock'));

test('a recording is made under the first free name, keeps its data, and is closed when its last object is released', async () => {
  const first = await create();
  const second = await create();
  expect([first.id, second.id]).toEqual(['Recordings/Recording 1.vtxrec', 'Recordings/Recording 2.vtxrec']);
  release(second.recording, second.rootStorage);
  expect(lockFiles()).toEqual(['Recording 1.vtxrec.lock']);

  const dataset = datasetOf(first.recording);
  await recordBlock(engine, dataset, kRamp, 100);
  release(first.recording, first.rootStorage);
  // The dataset keeps it open.
  project.getRecordingSys(first.id)?.release();
  expect(lockFiles()).toEqual(['Recording 1.vtxrec.lock']);
  release(dataset);
  expect(lockFiles()).toEqual([]);
  expect(project.getRecordingSys(first.id)).toBeUndefined();
  expect(() => dataset.getBlockLengthTicks(0)).toThrow('is used after release');

  const again = project.openRecordingSync(first.id);
  expect(again.type).toBe('SESSION_CREATED');
  expect(datasetOf(again.recording as RecordingSys).getBlockLengthTicks(0)).toBe(100);
});

test('a recording whose name is free is there before its file, which has everything as soon as it can be made', async () => {
  const { recording } = await create();
  const make = (name: string) => recording.clone(false, name, true) as Required<SessionResult>;
  const commit = (storage: RootStorageSys) => new Promise(done => storage.commit(error => done(error?.message)));
  const inFile = (name: string) => {
    const file = DatabaseFile.open(path.join(engine.folder, 'Recordings', `${name}.vtxrec`), true);
    const text = Buffer.from(new Streams(file).read('snapshot', 0, 100)).toString();
    const blocks = file.prepare('select ticks from block').pluck().all();
    file.close();
    return [text, blocks];
  };

  const away = `${engine.folder} away`;
  fs.renameSync(engine.folder, away);
  vi.spyOn(console, 'error').mockImplementationOnce(() => {});
  const rat = make('Rat');
  await save(rat.rootStorage, 'snapshot', 'waits');
  expect(await commit(rat.rootStorage)).toContain('was moved or removed');
  await recordBlock(engine, datasetOf(rat.recording), kRamp, 100);
  await expect(renameRecording(project, rat.id, 'Recordings/Mouse.vtxrec')).rejects.toThrow('was moved or removed');
  fs.renameSync(away, engine.folder);
  await engine.clock.advance(10);
  expect(inFile('Rat')).toEqual(['', [100]]);
  expect(await commit(rat.rootStorage)).toBeUndefined();
  expect(inFile('Rat')).toEqual(['waits', [100]]);

  const taken = path.join(engine.folder, 'Recordings/Taken.vtxrec');
  fs.writeFileSync(taken, 'of somebody else');
  const beside = make('Taken');
  await save(beside.rootStorage, 'snapshot', 'beside');
  expect(await commit(beside.rootStorage)).toBeUndefined();
  expect([fs.readFileSync(taken, 'utf8'), inFile('Taken (1)')]).toEqual(['of somebody else', ['beside', []]]);
  expect(beside.rootStorage.isBeside).toBe(true);
  await renameRecording(project, beside.id, 'Recordings/Own.vtxrec');
  expect(beside.rootStorage.isBeside).toBe(false);

  // A service that dies as soon as it has made the file tells nobody of it.
  const last = make('Last');
  engine.service.die();
  await save(last.rootStorage, 'snapshot', 'made before');
  await engine.settle();
  expect(await commit(last.rootStorage)).toBeUndefined();
  expect(inFile('Last')).toEqual(['made before', []]);
});

test('imports and a new recording at once have files of their own; one that cannot be opened leaves none', async () => {
  const first = await create();
  await recordBlock(engine, datasetOf(first.recording), kRamp, 100);
  const sources = ['a', 'b'].map(name => path.join(engine.folder, name, 'Recording 2.qeldat'));
  for (const source of sources) {
    fs.mkdirSync(path.dirname(source));
    fs.copyFileSync(path.join(engine.folder, first.id), source);
  }
  const importFile = (file: string) =>
    new Promise<SessionResult>((resolve, reject) =>
      project.importFile(file, (error, result) => (result ? resolve(result) : reject(error))),
    );
  const made = await Promise.all([...sources.map(importFile), create()]);
  const blocks = made.map(({ id, recording }) => [path.basename(id), datasetOf(recording!).numberOfBlocksSys]);
  expect(new Map(blocks as [string, number][])).toEqual(
    new Map([
      ['Recording 2.vtxrec', 0],
      ['Recording 2 (1).vtxrec', 1],
      ['Recording 2 (2).vtxrec', 1],
    ]),
  );

  const inCapitals = path.join(engine.folder, 'a', 'RECORDING 2.qeldat');
  fs.renameSync(sources[1]!, inCapitals);
  expect((await importFile(inCapitals)).id).toBe('Recordings/RECORDING 2 (3).vtxrec');

  const before = fs.readdirSync(path.join(engine.folder, 'Recordings'));
  const damaged = new Database(sources[0]!);
  damaged.exec(`update block set finished = 0, setup = ''`);
  damaged.close();
  await expect(importFile(sources[0]!)).rejects.toThrow();
  expect(fs.readdirSync(path.join(engine.folder, 'Recordings'))).toEqual(before);
});

test('recordings whose files were moved away keep their names, and a project that was moved away its place', async () => {
  const first = await create();
  const { id } = await create();
  fs.rmSync(path.join(engine.folder, first.id)); // while it is open
  const missing = 'Recordings/Recording 3.vtxrec';
  expect(project.openRecordingSync(missing).type).toBe('CREATE_SESSION_FAILED');
  expect((await create()).id).toBe('Recordings/Recording 4.vtxrec');
  expect(first.recording.clone(false, 'Recording 1').id).toBe('Recordings/Recording 1 (1).vtxrec');
  expect(id).toBe('Recordings/Recording 2.vtxrec');

  const moved = path.join(engine.folder, 'moved');
  project = new ProjectSys(moved);
  await expect(create()).rejects.toThrow(`${moved} was moved or removed.`);
  expect(fs.existsSync(moved)).toBe(false);
});

test('what stands where the open project was gets none of its recordings', async () => {
  const file = createRootFileStorage(
    path.join(engine.folder, 'Rats.vtxproj'),
    QelStorageSysMode.kQelStgWritableDefault,
  );
  fs.renameSync(engine.folder, `${engine.folder} away`);
  fs.mkdirSync(engine.folder);
  fs.writeFileSync(path.join(engine.folder, 'Rats.vtxproj'), 'of somebody else');
  await expect(create()).rejects.toThrow('Rats.vtxproj was moved or removed');
  expect(fs.readdirSync(engine.folder)).toEqual(['Rats.vtxproj']);
  fs.rmSync(engine.folder, { recursive: true });
  fs.renameSync(`${engine.folder} away`, engine.folder);
  await create();
  release(file);
});

test('structure and snapshot of a file are always of one moment, data recorded since is behind them', async () => {
  const { id, recording, rootStorage } = await create();
  const dataset = datasetOf(recording);
  await recordBlock(engine, dataset, kRamp, 100);
  dataset.setChannelNameSys('0', 'Before', 1);
  await save(rootStorage, 'snapshot', '{"a":1}');
  // Belongs to the next snapshot, though it is there before the commit.
  dataset.setChannelNameSys('0', 'After', 1);
  dataset.deleteDataSys('d', 0, 20, 0, 50);
  rootStorage.commit();
  await recordBlock(engine, dataset, kRamp, 30);
  await save(rootStorage, 'incremental', 'x');

  // A copy of the files as they are now is what a crash would leave.
  const copy = path.join(engine.folder, 'copy');
  fs.cpSync(path.join(engine.folder, 'Recordings'), path.join(copy, 'Recordings'), { recursive: true });
  project = new ProjectSys(copy);
  const result = await new Promise<RecoveryResult | undefined>(resolve =>
    project.recoverDataIfNeeded(path.join(copy, 'Recordings'), copy, (_, found) => resolve(found)),
  );
  expect(result).toEqual({ dataErrors: [] });
  const opened = project.openRecordingSync(id);
  const later = datasetOf(opened.recording as RecordingSys);
  expect(later.getChannelName('0')).toBe('Before');
  expect([0, 1].map(block => later.getBlockLengthTicks(block))).toEqual([100, 30]);
  expect(opened.rootStorage?.openStream('snapshot').readFileSync('utf8')).toBe('{"a":1}');
  expect(opened.rootStorage?.existsSync('incremental')).toBe(false);
});

test('a recording that was only being made when the program was killed leaves its name to the next one', async () => {
  const first = await create();
  await save(first.rootStorage, 'snapshot', 'text');
  first.rootStorage.commit();
  const recorded = await create();
  const kEcg = [{ ...kRamp[0]!, setup: { defaultName: 'ECG' } }];
  await recordBlock(engine, datasetOf(recorded.recording), kEcg, 100);
  const unused = await create();
  const copy = path.join(engine.folder, 'copy');
  fs.cpSync(path.join(engine.folder, 'Recordings'), path.join(copy, 'Recordings'), { recursive: true });
  project = new ProjectSys(copy);
  await new Promise<void>(done => project.recoverDataIfNeeded(path.join(copy, 'Recordings'), copy, () => done()));
  expect([first, recorded, unused].map(({ id }) => fs.existsSync(path.join(copy, id)))).toEqual([true, true, false]);
  expect((await create()).id).toBe(unused.id);
  // Nobody has saved the names, and the hardware has not been found yet.
  expect(datasetOf(project.openRecordingSync(recorded.id).recording as RecordingSys).getChannelName('0')).toBe('ECG');
});

test.each([['../outside.vtxrec'], ['/etc/passwd'], ['Recordings/../../x.vtxrec'], ['C:\\x.vtxrec'], ['link/x.vtxrec']])(
  'the id %s is refused',
  id => {
    fs.symlinkSync('/tmp', path.join(engine.folder, 'link'));
    const mode = QelStorageSysMode.kQelStgWritableDefault | QelStorageSysMode.kQelStgCreate;
    expect(() => project.openRootFileStorage(id, mode)).toThrow('does not lie in the project folder');
    expect(project.openRecordingSync(id)).toMatchObject({ type: 'CREATE_SESSION_FAILED' });
  },
);

test('a recording is renamed while it is open, and keeps its handles', async () => {
  const { id, recording, rootStorage } = await create();
  const dataset = datasetOf(recording);
  await recordBlock(engine, dataset, kRamp, 100);
  await save(rootStorage, 'snapshot', 'text');
  fs.writeFileSync(path.join(engine.folder, 'Recordings/Taken.vtxrec'), 'another');
  expect(await renameRecording(project, id, 'Recordings/Taken.vtxrec')).toBe('Recordings/Taken (1).vtxrec');
  expect(dataset.getIdInProject()).toBe('Recordings/Taken (1).vtxrec');
  expect(rootStorage.openStream('snapshot').readFileSync('utf8')).toBe('text');
  expect(dataset.getSignalValue(0, '0', 0, 42)).toBe(42);
  expect(await renameRecording(project, 'Recordings/Taken (1).vtxrec', id)).toBe(id);
  fs.renameSync(engine.folder, `${engine.folder} away`);
  await expect(renameRecording(project, id, 'Recordings/New.vtxrec')).rejects.toThrow('or its drive is gone');
  fs.renameSync(`${engine.folder} away`, engine.folder);
  expect(await renameRecording(project, id, 'Recordings/New.vtxrec')).toBe('Recordings/New.vtxrec');
});

test('what a removed file left beside its name does no harm to the next one', async () => {
  const first = await create();
  await recordBlock(engine, datasetOf(first.recording), kRamp, 500_000);
  // The journal of a transaction that a crash has cut off.
  const crashed = path.join(engine.folder, 'crashed.vtxrec');
  fs.copyFileSync(path.join(engine.folder, first.id), crashed);
  const database = new Database(crashed);
  database.pragma('cache_size = 5');
  database.exec('begin; update chunk set items = zeroblob(length(items))');
  const leaveJournal = (id: string) => fs.copyFileSync(`${crashed}-journal`, `${path.join(engine.folder, id)}-journal`);

  leaveJournal('Recordings/Recording 2.vtxrec');
  const { id, recording } = await create();
  await recordBlock(engine, datasetOf(recording), kRamp, 500_000);
  leaveJournal('Recordings/New.vtxrec');
  await renameRecording(project, id, 'Recordings/New.vtxrec');
  const renamed = engine.parts.files.get(2).database;
  expect(renamed.prepare('pragma integrity_check').all()).toEqual([{ integrity_check: 'ok' }]);
  database.close();
});

test('a recording that another program has open keeps its name', async () => {
  const { id, recording, rootStorage } = await create();
  release(recording, rootStorage);
  const lock = FileLock.take(path.join(engine.folder, id));
  await expect(renameRecording(project, id, 'Recordings/New.vtxrec')).rejects.toThrow('is open in another program');
  lock.release();
  expect(await renameRecording(project, id, 'Recordings/New.vtxrec')).toBe('Recordings/New.vtxrec');
});

test('when the main process dies, half a save does not become the state of the file', async () => {
  const { id, rootStorage } = await create();
  await save(rootStorage, 'snapshot', 'whole');
  rootStorage.commit();
  await save(rootStorage, 'snapshot', 'half a save');
  engine.parts.close();
  const left = DatabaseFile.open(path.join(engine.folder, id));
  expect(Buffer.from(new Streams(left).read('snapshot', 0, 100)).toString()).toBe('whole');
  left.close();
});

test('a project is renamed with its folder and all open files, or not at all', async () => {
  const folder = path.join(engine.folder, 'Old');
  const file = path.join(folder, 'Old.vtxproj');
  const storage = createRootFileStorage(file, QelStorageSysMode.kQelStgReadWrite);
  expect(() => createRootFileStorage(file, 2)).toThrow('The file already exists.');
  project = new ProjectSys(folder);
  const { recording, rootStorage } = await create();
  fs.mkdirSync(path.join(engine.folder, 'Taken'));
  expect(() => project.renameProject(storage, path.join(engine.folder, 'Taken', 'Taken.vtxproj'))).toThrow(
    'The file already exists.',
  );
  expect(fs.existsSync(file)).toBe(true);

  const target = path.join(engine.folder, 'New', 'New.vtxproj');
  expect(project.renameProject(storage, target)).toBe(target);
  expect(fs.existsSync(target)).toBe(true);
  await save(storage, 'snapshot', 'goes on');
  await save(rootStorage, 'snapshot', 'here too');
  expect(project.getRecordingSys('Recordings/Recording 1.vtxrec')).toBeDefined();
  release(recording);
  // Opened without transactions, so nothing had to be committed.
  storage.release();
  expect(openRootFileStorage(target, 2).openStream('snapshot').readFileSync('utf8')).toBe('goes on');
});

test('deleted data gives its room back after a full save, when nothing can bring it back', async () => {
  const { id, recording, rootStorage } = await create();
  const dataset = datasetOf(recording);
  await recordBlock(engine, dataset, kRamp, 640_000);
  dataset.deleteDataSys('d', 0, 100_000, 0, 600_000);
  const chunks = () => engine.parts.files.get(1).database.prepare('select count(*) as count from moments').get();
  const fullSave = async () => {
    await save(rootStorage, 'snapshot', '{}');
    rootStorage.commit();
    dataset.clearZorbelActions();
  };
  vi.spyOn(DatabaseFile.prototype, 'shorten').mockImplementationOnce(() => {
    throw new Error('database or disk is full'); // the save itself is in the file
  });
  await fullSave();
  expect(chunks()).toEqual({ count: 10 });
  await fullSave();
  expect(chunks()).toEqual({ count: 3 });

  const clone = recording.clone(true, 'Copy/of: it');
  expect(clone.id).toBe('Recordings/Copy-of- it.vtxrec');
  const copied = datasetOf(clone.recording as RecordingSys);
  expect([copied.getBlockLengthTicks(0), copied.getBlockLengthTicks(1)]).toEqual([100_000, 40_000]);
  expect(copied.getSignalValue(0, '0', 1, 0)).toBe(600_000);
  expect(clone.rootStorage?.existsSync('snapshot')).toBe(false);
  expect(id).not.toBe(clone.id);
});

test('recordings opened ahead are there for whoever asks, and closed when nobody did', async () => {
  const made = [await create(), await create()];
  for (const { recording, rootStorage, id } of made) {
    await save(rootStorage, 'snapshot', `text of ${id}`);
    release(recording, rootStorage);
  }
  const letGo = await project.openAhead([...made.map(({ id }) => id), 'Recordings/None.vtxrec', '../outside.vtxrec']);
  expect(lockFiles()).toHaveLength(2);
  const { id } = made[1]!;
  const { recording, rootStorage } = project.openRecordingSync(id) as Required<SessionResult>;
  letGo();
  expect(lockFiles()).toEqual(['Recording 2.vtxrec.lock']);

  const stream = rootStorage.openStream('snapshot');
  const read = () => stream.readFileSync('utf8');
  expect([read(), read()]).toEqual([`text of ${id}`, `text of ${id}`]);
  await save(rootStorage, 'snapshot', 'changed');
  expect([read(), rootStorage.existsSync('incremental')]).toEqual(['changed', false]);
  release(stream, recording, rootStorage);
  expect(lockFiles()).toEqual([]);
});

test('a file is not written when its recording is saved as it was', async () => {
  const { id, rootStorage } = await create();
  const file = path.join(engine.folder, id);
  const saveAndRead = async (text: string) => {
    await save(rootStorage, 'snapshot', text);
    rootStorage.commit();
    return fs.readFileSync(file);
  };
  const first = await saveAndRead('as it was');
  expect((await saveAndRead('as it was')).equals(first)).toBe(true);
  expect((await saveAndRead('different')).equals(first)).toBe(false);
});
