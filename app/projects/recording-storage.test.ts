import { ZorbelError } from 'engine/protocol/error';
import { startEngine } from 'engine/testing/start-engine';
import { AddNoteAction, Notebook } from 'libs/undohistory/testing/notebook';
import { AuditHistory } from 'libs/varn-project/audit-history';
import { DatasetIdMap } from 'libs/varn-project/dataset-id-map';
import { gCreateProjectSys } from 'libs/zorbel';
import { afterAll, expect, test, vi } from 'vitest';
import { RecordingStorageManager } from './recording-storage-manager';
import { NotesRecording } from './testing/notes-recordings';

const engine = startEngine();
afterAll(() => engine.stop());

const makeAction = (text: string) => new AddNoteAction({ recording: new Notebook(), inputs: { text, index: 0 } });

async function create() {
  const zorbelProject = gCreateProjectSys(engine.folder);
  const datasetPaths = new DatasetIdMap();
  const project = { onEvent: () => {}, getProjectFolderPath: () => engine.folder, getTakenRecordingIds: () => [] };
  datasetPaths.setDependencies(project, zorbelProject);
  const manager = new RecordingStorageManager({ zorbelProject, datasetPaths });
  const { id, recording, rootStorage } = await datasetPaths.createNewRecording();
  recording?.release();
  return { manager, datasetPaths, id, rootStorage: rootStorage! };
}

test('snapshot, audit history and emptied stream reach the file together', async () => {
  const { manager, id, rootStorage } = await create();
  const storage = manager.addRecordingStorage(id, rootStorage);
  expect(() => storage.readSnapshot(id)).toThrow('Failed to read recording snapshot');
  storage.writeActionToIncremental(makeAction('done'));
  expect([...storage.readActionsFromIncremental()]).toMatchObject([{ text: 'done', storage }]);

  const session = new AuditHistory();
  session.appendActions([makeAction('a'), makeAction('b')]);
  const recording = Object.assign(new NotesRecording(id), { title: 'saved' });
  for (let save = 0; save < 2; save++) await storage.writeSnapshot(recording, session);
  manager.clear();

  const again = manager.getRecordingStorage(id);
  expect([again === storage, again.hasActions]).toEqual([false, false]);
  expect(again.readAuditHistory().actions.map(({ description }) => description)).toEqual(['a', 'b', 'a', 'b']);
  expect(await again.readAndUpgradeSnapshot(id)).toMatchObject({ title: 'saved' });
  await again.replaceSnapshot('{ "title" ');
  await expect(again.readAndUpgradeSnapshot(id)).rejects.toThrow('The file of the recording is damaged,');
  manager.clear();
});

test('a recording that could not be saved is left to the next save', async () => {
  const { manager, id, rootStorage } = await create();
  const storage = manager.addRecordingStorage(id, rootStorage);
  storage.writeActionToIncremental(makeAction('done'));
  vi.spyOn(rootStorage, 'commit').mockImplementationOnce(done => done?.(new ZorbelError('The disk is full.', 'FULL')));
  await expect(storage.writeSnapshot(new NotesRecording(id))).rejects.toThrow('The disk is full.');
  expect(storage.isChanged).toBe(true);
  await storage.writeSnapshot(new NotesRecording(id));
  expect(storage.isChanged).toBe(false);
  manager.clear();
});

test('an action that is done while its recording is saved is not lost', async () => {
  const { manager, id, rootStorage } = await create();
  const storage = manager.addRecordingStorage(id, rootStorage);
  const saving = storage.writeSnapshot(new NotesRecording(id));
  await Promise.resolve();
  storage.writeActionToIncremental(makeAction('meanwhile'));
  await saving;
  expect([...storage.readActionsFromIncremental()]).toMatchObject([{ text: 'meanwhile' }]);
  manager.clear();
});

test('a file is open once, under every id that its recording had, until another recording takes the id', async () => {
  const { manager, datasetPaths, id, rootStorage } = await create();
  const storage = manager.addRecordingStorage(id, rootStorage);
  expect(() => manager.addRecordingStorage(id, rootStorage)).toThrow(`already existed: ${id}`);
  const newId = await datasetPaths.renameRecording(id, 'Recordings/Renamed.vtxrec');
  expect([manager.getRecordingStorage(id), manager.queryRecordingStorage(newId)]).toEqual([storage, storage]);

  const other = await datasetPaths.createNewRecording();
  other.recording?.release();
  const otherStorage = manager.addRecordingStorage(other.id, other.rootStorage!);
  expect([other.id, manager.getRecordingStorage(id) === otherStorage]).toEqual([id, true]);
  expect(() => manager.getRecordingStorage('Recordings/None.vtxrec')).toThrow('does not exist');
  manager.clear();
});
