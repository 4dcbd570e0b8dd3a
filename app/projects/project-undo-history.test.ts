import fs from 'node:fs';
import { basename, dirname } from 'node:path';
import { DatabaseFile } from 'engine/service/storage/database-file';
import { startEngine } from 'engine/testing/start-engine';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { UndoMetaAction } from 'libs/undohistory/meta-actions';
import { AddNoteAction } from 'libs/undohistory/testing/notebook';
import { UndoHistoryCAFEventIds, UserActionFlags } from 'libs/undohistory/undohistory-interfaces';
import { getStoredHistory } from 'libs/varn-project/actions/stored-history';
import { SingleViewHost } from 'libs/varn-project/single-view-host';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { doWithStream } from 'libs/zorbel-sys/qel-stream';
import { when } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { RecordingStorage } from './recording-storage';
import { describeRecord } from './same-record';
import { openMainWindow } from './testing/main-window';
import { NotesRecording, type NotesRecordings } from './testing/notes-recordings';
import { WorkspaceProject } from './workspace-project';

const engine = startEngine();
afterAll(() => engine.stop());
class Readout extends SingleViewHost {
  readonly name = 'Readout';
  readonly viewType = 'Readout';
  readonly canToggleViewVisible = true;
  createViewModel = () => ({ getDefaultLayoutRules: () => ({}) });
  createViewComponent = () => () => null;
}
const { getReports } = openMainWindow({ models: [{ id: 'Readout', modelFactory: () => new Readout() }] });

let path = '';
let number = 0;
let session: WorkspaceProject;
let recording: NotesRecording;
const open = async (isNew = false) => {
  session = new WorkspaceProject(path, isNew);
  expect(await session.init()).toBe(true);
  await when(() => !history().actionInProgress); // recordings get the names that a kill has kept from them
  recording = (session.projectModel!.recordings as NotesRecordings).openedRecordings[0]!;
};
const history = () => session.actionsHistory!;
const recordingStorage = () => session.recordingStorages.getRecordingStorage(recording.id);

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  resetNotificationsStore();
  const folder = `${getHost().facts.documents}/${++number}`;
  getHost().makeFolder(folder, 'make');
  path = makeProjectFilePath(folder, 'Study');
  await open(true);
});
afterEach(async () => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  await session.close();
});

/** What a stream holds: short names of the lines. */
const read = ({ rootStorage }: Pick<RecordingStorage, 'rootStorage'>, name = 'incremental') =>
  doWithStream(rootStorage, name, stream => stream.readFileSync('utf8'))
    .split('\n')
    .slice(0, -1);
function linesOf(storage: Pick<RecordingStorage, 'rootStorage'>): string[] {
  return read(storage).map(line => {
    const { _typeId_, userActionReference, prospective, ...own } = JSON.parse(line);
    const { _shortDescription, _longDescription } = userActionReference ?? own;
    const step = userActionReference ? `${_typeId_} ` : prospective ? 'announced ' : '';
    return `${step}${_shortDescription} ${_longDescription}`.trim();
  });
}
const projectLines = () => linesOf(session.projectStorage!);
const recordingLines = () => linesOf(recordingStorage());

test('each step is one line, for a recording also in its own file, which knows its last action', () => {
  const { groups } = session.projectModel!;
  groups.uaCreateGroup({ name: 'A', showProperties: false });
  recording.uaAdd('first');
  recording.uaAdd('second');
  const [, first, second] = history().actions;
  expect([recording.lastAction, recording.lastActionType]).toEqual([second, 'do']);
  history().undo();
  expect([recording.lastAction, recording.lastActionType]).toEqual([first, 'undo']);
  history().undo();
  expect(recording.lastAction).toBeUndefined();
  history().redo();
  expect([recording.lastAction, recording.lastActionType]).toEqual([first, 'redo']);
  const lines = ['Add note first', 'Add note second', 'UndoV2 Add note second', 'UndoV2 Add note first'];
  expect(recordingLines()).toEqual([...lines, 'RedoV2 Add note first']);
  expect(projectLines()).toEqual(['Create new group A', ...lines, 'RedoV2 Add note first']);
});

test('a step on data that are not kept can be undone, but is neither written nor saved', async () => {
  recording.uaAdd('kept');
  const isPassing = vi.spyOn(AddNoteAction.prototype, 'isOnMonitoredData', 'get').mockReturnValue(true);
  recording.uaAdd('passing');
  isPassing.mockRestore();
  recording.uaSetTitle('title');
  const [kept, passing, title] = history().actions;
  expect(projectLines()).toEqual(['Add note kept', 'Set title to title']);
  expect(history().getActions()).toEqual({ actions: [kept, title], indexToDoTo: 1 });

  history().undo();
  history().undo();
  expect([recording.notes, recording.lastAction, history().getActions().indexToDoTo]).toEqual([['kept'], kept, 0]);
  history().redo();
  history().forget([passing!]);
  expect([history().undoDescription, history().redoDescription]).toEqual(['Add note', 'Set title']);
  expect(projectLines().slice(2)).toEqual(['UndoV2 Set title to title']);
  expect(recordingLines()).toEqual(projectLines());
});

test('a run of edits is one step however long it rests, and written anew when it goes on', async () => {
  recording.uaAdd('note');
  vi.useFakeTimers();
  for (const text of ['a', 'b', 'c']) {
    recording.uaEdit(0, text);
    vi.advanceTimersByTime(1000);
  }
  expect([recordingLines().length, history().actions.length]).toEqual([1, 2]);
  vi.advanceTimersByTime(500);
  expect(recordingLines().slice(1)).toEqual(['Edit note note to c']);

  vi.advanceTimersByTime(3_600_000);
  recording.uaEdit(0, 'd');
  recording.uaSetTitle('title'); // another kind of step
  expect(recordingLines().slice(2)).toEqual([
    'UndoV2 Edit note note to c',
    'Edit note note to d',
    'Set title to title',
  ]);
  expect(recordingLines()).toEqual(projectLines());

  vi.useRealTimers();
  history().undo();
  await session.close();
  await open();
  await session.saveDuringSession({ onlyChanged: true }); // behind that of what was brought back
  recording.uaEdit(0, 'e'); // goes on with the step of the session before
  await session.close();
  await open();
  expect([recording.notes, history().actions.length]).toEqual([['e'], 2]);
  expect(recording.lastAction).toMatchObject({ text: 'e' });
  history().undo();
  expect(recording.notes).toEqual(['note']);
});

test('steps are saved when data begin that come after them, so that a crash never does them again over these', async () => {
  recording.uaAdd('a');
  recording.uaAdd('b');
  history().undo();
  history().onDataBegin(recording.id);
  recording.uaSetTitle('before the save has ended');
  await session.saveDuringSession({ onlyChanged: true });
  expect([projectLines(), recordingLines()]).toEqual([[], []]);
  const saved = vi.spyOn(session, 'saveDuringSession');
  history().onDataBegin(recording.id);
  expect(saved, 'nothing to save').not.toHaveBeenCalled();
  history().undo();
  expect(recordingLines()).toEqual(['UndoV2 Set title to before the save has ended']);
});

test.each([
  ['before', true],
  ['after', false],
])('an undo gets the same answer after a kill when data were recorded %s it', async (when, mustLeave) => {
  const answers: unknown[] = [];
  vi.spyOn(AddNoteAction.prototype, 'undo').mockImplementation(function (this: AddNoteAction) {
    answers.push(getStoredHistory().mustLeaveData?.(this));
  });
  recording.uaAdd('a');
  await session.saveDuringSession();
  const { recordingHolders } = session.projectModel!.recordings as NotesRecordings;
  if (when === 'before') recordingHolders[0]!.record();
  history().undo();
  if (when === 'after') recordingHolders[0]!.record(); // The save that begins with them is not written yet.
  await session.close();
  await open();
  expect(answers).toEqual([mustLeave, mustLeave]);
});

test.each(['this version', 'an earlier one'])(
  'a recording that has stayed for its data when %s has undone its making is there after a kill',
  async version => {
    if (version !== 'this version') {
      const { write } = UndoMetaAction.prototype;
      vi.spyOn(UndoMetaAction.prototype, 'write').mockImplementation(function (this: UndoMetaAction) {
        return { ...write.call(this), leavesData: undefined };
      });
    }
    await session.projectModel!.createSession();
    const idsOf = ({ projectModel }: WorkspaceProject) =>
      (projectModel!.recordings as NotesRecordings).openedRecordings.map(({ id }) => id);
    const ids = idsOf(session);
    (session.projectModel!.recordings as NotesRecordings).recordingHolders[1]!.record();
    await history().undo();
    recording.uaAdd('afterwards');
    await session.close();
    await open();
    expect([idsOf(session), recording.notes, history().actions.length]).toEqual([ids, ['afterwards'], 1]);
    await session.save();
    await session.close({ isSaved: true });
    await open();
    expect(idsOf(session)).toEqual(ids);
  },
);

test('what changes without an action is saved a moment later', async () => {
  const { projectModel } = session;
  const saved = vi.spyOn(session, 'saveDuringSession');
  vi.useFakeTimers();
  projectModel!.groups.uaCreateGroup({ name: 'A', showProperties: false });
  projectModel!.uaSetTimeMode(2);
  projectModel!.searches.uaSave([{ name: 'rat', type: 'SUBJECT' }]);
  vi.advanceTimersByTime(2000);
  expect(saved).not.toHaveBeenCalled();
  projectModel!.setSelectionPropertiesCalc('Maximum');
  vi.advanceTimersByTime(1000);
  projectModel!.searches.uaSetActiveSearch([]);
  vi.advanceTimersByTime(500);
  vi.useRealTimers();
  await vi.waitFor(() => expect(saved).toHaveBeenCalledOnce());
  await saved.mock.results[0]?.value;
  await session.close();
  await open();
  expect(session.projectModel!.selectionCalculationClassNames).toEqual(['Mean', 'Maximum']);
});

test('a change without an action that could not be saved, though no drive is late, is saved after the next step', async () => {
  const { projectModel } = session;
  recording.uaAdd('a');
  await engine.settle();
  vi.spyOn(recordingStorage(), 'writeSnapshot').mockRejectedValueOnce(new Error('The disk is full.'));
  const saved = vi.spyOn(session, 'saveDuringSession');
  for (const change of [
    () => projectModel!.setSelectionPropertiesCalc('Maximum'),
    () => projectModel!.uaSetTimeMode(2),
  ]) {
    saved.mockClear();
    vi.useFakeTimers();
    change();
    vi.advanceTimersByTime(1500);
    vi.useRealTimers();
    await vi.waitFor(() => expect(saved).toHaveBeenCalledOnce());
    await Promise.allSettled([saved.mock.results[0]?.value]);
    await new Promise(resolve => setTimeout(resolve, 10)); // failures are handled on a later turn
  }
  expect(getReports()).toEqual([]);
  await session.close();
  await open();
  expect(session.projectModel!.selectionCalculationClassNames).toEqual(['Mean', 'Maximum']);
});

test('an edit while the engine is gone brings the next one at once, which writes it, and nobody needs to hear of it', async () => {
  for (const title of ['first', 'second', 'third']) {
    engine.service.die();
    recording.uaSetTitle(title);
    await vi.waitFor(() => expect(recordingLines().at(-1)).toContain(title), { timeout: 500 });
    expect(getReports()).toEqual([]);
  }
  await session.close();
  await open();
  expect(recording.title).toBe('third');
});

test('a rename has not failed when the engine dies during the save that follows: the next one saves', async () => {
  const { projectModel } = session;
  const save = session.saveDuringSession.bind(session);
  vi.spyOn(session, 'saveDuringSession').mockImplementationOnce(options => {
    const saving = save(options);
    engine.service.die();
    return saving;
  });
  const renamed = projectModel!.uaSetRecordingName(projectModel!.recordings.recordingHolders[0]!, 'Rat');
  engine.connection.hurry();
  await renamed;
  expect([getReports(), recording.id, projectLines()]).toEqual([[], 'Recordings/Rat.vtxrec', []]);
});

test('a session ends saved, also when the engine dies in the midst of that', async () => {
  recording.uaAdd('a');
  const saved = session.save();
  await Promise.resolve();
  engine.service.die();
  engine.connection.hurry();
  expect([await saved, history().actions]).toEqual([true, []]);
  await session.close();
  await open();
  expect([recording.notes, history().actions]).toEqual([['a'], []]);
});

test('the first save after a step is written whole or not at all when the engine dies', async () => {
  await session.projectModel!.createSession();
  const opened = () => (session.projectModel!.recordings as NotesRecordings).openedRecordings;
  for (const one of opened()) one.uaAdd('a');
  engine.service.die();
  await session.saveDuringSession().catch(() => {});
  await engine.settle();
  session.projectModel!.uaSetTimeMode(2);
  for (const one of opened()) one.uaAdd('b');
  await session.close();
  await open();
  expect(opened().map(({ notes }) => notes)).toEqual([
    ['a', 'b'],
    ['a', 'b'],
  ]);
});

test('what was done while the folder was away is written with the next change after it came back', async () => {
  const [folder, away] = [dirname(path), `${dirname(path)} away`];
  fs.renameSync(folder, away);
  engine.service.die();
  await engine.settle();
  recording.uaAdd('a');
  await vi.waitFor(() =>
    expect(getReports()).toEqual([expect.stringContaining('Your changes are not saved at the moment')]),
  );
  fs.cpSync(away, folder, { recursive: true });
  const copy = fs.readFileSync(path);
  session.projectModel!.uaSetTimeMode(1);
  await engine.settle();
  expect([getReports().length, fs.readFileSync(path).equals(copy)]).toEqual([1, true]);
  fs.rmSync(folder, { recursive: true });
  fs.renameSync(away, folder);
  session.projectModel!.uaSetTimeMode(2);
  await engine.settle();
  expect([getReports(), recordingLines()]).toEqual([[], [expect.stringContaining('Add')]]);
  await session.close();
  await open();
  expect([recording.notes, session.projectModel!.timeDisplayMode]).toEqual([['a'], 2]);
});

test('what keeps a step from being undone knows its recording, also when the step was read', async () => {
  recording.uaAdd('note');
  await session.saveDuringSession();
  await session.close();
  await open();
  vi.spyOn(AddNoteAction.prototype, 'blockUndoRedo', 'get').mockImplementation(function (this: AddNoteAction) {
    return this.recording === recording ? 'It samples.' : undefined;
  });
  expect([history().canUndo, history().isNextUndoBlocking]).toEqual([false, true]);
  vi.restoreAllMocks();
});

test('a view that the program has shown after the user had closed it is there after a kill', async () => {
  const view = () => session.projectModel!.getProjectModelById('Readout') as Readout;
  view().uaSetViewVisible(true);
  view().uaSetViewVisible(false);
  const saved = vi.spyOn(session, 'saveDuringSession');
  vi.useFakeTimers();
  view().setViewVisible(true);
  vi.advanceTimersByTime(1500);
  vi.useRealTimers();
  await vi.waitFor(() => expect(saved).toHaveBeenCalledOnce());
  await saved.mock.results[0]?.value;
  await session.close();
  await open();
  expect(view().viewVisible).toBe(true);
  await history().undo();
  await history().undo();
  expect(view().viewVisible).toBe(false);
});

test('a recording is renamed between two lines, and the project saved after them', async () => {
  const { projectModel } = session;
  const written: string[][] = [];
  vi.spyOn(session, 'saveDuringSession').mockImplementation(async () => void written.push(projectLines()));
  const [holder] = projectModel!.recordings.recordingHolders;
  await projectModel!.uaSetRecordingName(holder!, 'Rat');
  expect(written).toEqual([['announced Set recording name Rat', 'Set recording name Rat']]);
  expect([recording.id, recordingLines()]).toEqual(['Recordings/Rat.vtxrec', []]);
});

test('a rename keeps nobody waiting for its drive, and what is done meanwhile is there after a kill in its midst', async () => {
  const { projectModel } = session;
  const killed = `${dirname(path)} killed`;
  const { moveTo } = DatabaseFile.prototype;
  vi.spyOn(DatabaseFile.prototype, 'moveTo').mockImplementationOnce(function (this: DatabaseFile, ...args) {
    moveTo.apply(this, args);
    fs.cpSync(dirname(path), killed, { recursive: true });
  });
  const waitedFor = vi.spyOn(engine.connection, 'ask');
  const [holder] = projectModel!.recordings.recordingHolders;
  const rename = (name: string) => {
    for (const begun = Date.now(); Date.now() === begun; ); // steps are known by their date, and nobody types two names at once
    return projectModel!.uaSetRecordingName(holder!, name);
  };
  const renamed = Promise.all(['Rat', 'Mouse'].map(rename));
  recording.uaAdd('meanwhile');
  await projectModel!.createSession();
  expect(recording.id, 'while the new recording was made').toBe('Recordings/Recording 1.vtxrec');
  await renamed;
  expect(history().actions.map(describeRecord).join()).toMatch(/Add note.*Create recording.*Rat.*Mouse/);
  await history().undo();
  expect([recording.id, waitedFor.mock.calls.map(([{ name }]) => name)]).toEqual(['Recordings/Rat.vtxrec', []]);
  waitedFor.mockRestore();
  await session.close();

  path = makeProjectFilePath(killed, 'Study');
  await open();
  await expect.poll(() => recording.id).toBe('Recordings/Mouse.vtxrec'); // the project has opened without waiting for it
  expect([recording.notes, getReports()]).toEqual([['meanwhile'], []]);
  while (history().canUndo) await history().undo();
  expect([recording.id, recording.notes, getReports()]).toEqual(['Recordings/Recording 1.vtxrec', [], []]);
});

test('two recordings exchange their names, however late the drive is', async () => {
  const { projectModel } = session;
  await projectModel!.createSession();
  const [first, second] = projectModel!.recordings.recordingHolders;
  const rename = (holder = first!, name = '') => projectModel!.uaSetRecordingName(holder, name);
  await Promise.all([rename(first, 'Rat'), rename(second, 'Recording 1'), rename(first, 'Recording 2')]);
  const ids = ['Recordings/Recording 1.vtxrec', 'Recordings/Recording 2.vtxrec'];
  expect([second!.recordingId, first!.recordingId]).toEqual(ids);
  for (let i = 0; i < 3; i++) await history().undo();
  expect([first!.recordingId, second!.recordingId]).toEqual(ids);
  for (let i = 0; i < 3; i++) await history().redo();
  expect([second!.recordingId, first!.recordingId, getReports()]).toEqual([...ids, []]);
});

test('recordings that exchange their names have those of each other when the program is killed in the midst', async () => {
  const { projectModel } = session;
  await projectModel!.createSession();
  recording.uaAdd('first');
  await engine.settle();
  const images: string[] = [];
  const keepImage = () => {
    images.push(`${dirname(path)} killed ${images.length}`);
    fs.cpSync(dirname(path), images.at(-1)!, { recursive: true });
  };
  const { moveTo } = DatabaseFile.prototype;
  const moved = vi.spyOn(DatabaseFile.prototype, 'moveTo').mockImplementation(function (this: DatabaseFile, ...args) {
    keepImage();
    moveTo.apply(this, args);
    keepImage();
  });
  const [first, second] = projectModel!.recordings.recordingHolders;
  const rename = (holder = first!, name = '') => {
    for (const begun = Date.now(); Date.now() === begun; ); // steps are known by their date
    return projectModel!.uaSetRecordingName(holder, name);
  };
  await Promise.all([rename(first, 'Rat'), rename(second, 'Recording 1'), rename(first, 'Recording 2')]);
  moved.mockRestore();
  await session.close();

  expect(images).toHaveLength(6);
  for (const image of images) {
    path = makeProjectFilePath(image, 'Study');
    await open();
    const { openedRecordings } = session.projectModel!.recordings as NotesRecordings;
    const found = openedRecordings.map(({ id, notes }) => [basename(id, '.vtxrec'), ...notes]);
    expect([found, getReports()], image).toEqual([[['Recording 2', 'first'], ['Recording 1']], []]);
    await session.close();
  }
});

test('a project that closes leaves names that still wait to its next opening, and goes on with them when it stays open', async () => {
  const { projectModel } = session;
  await projectModel!.createSession();
  recording.uaAdd('first');
  const [first, second] = projectModel!.recordings.recordingHolders;
  const rename = (holder = first!, name = '') => projectModel!.uaSetRecordingName(holder, name);
  const ids = () => session.projectModel!.recordings.recordingHolders.map(({ recordingId }) => basename(recordingId));
  const asked = [rename(first, 'Rat'), rename(second, 'Recording 1'), rename(first, 'Recording 2')];
  vi.spyOn(session.projectStorage!, 'commit').mockRejectedValueOnce(new Error('The disk is full.'));
  await expect(session.save({ closes: true })).rejects.toThrow('full');
  expect(ids()).toEqual(['Recording 1.vtxrec', 'Recording 2.vtxrec']);
  await Promise.all(asked);
  expect(ids()).toEqual(['Recording 2.vtxrec', 'Recording 1.vtxrec']);

  void rename(first, 'Rat');
  void rename(second, 'Recording 2');
  expect([await session.save({ closes: true }), ids()]).toEqual([true, ['Recording 2.vtxrec', 'Recording 1.vtxrec']]);
  await session.close({ isSaved: true });
  await open();
  expect([ids(), recording.notes, getReports()]).toEqual([['Rat.vtxrec', 'Recording 2.vtxrec'], ['first'], []]);
});

test('a name that no file could get is gone after a kill, too', async () => {
  vi.spyOn(DatabaseFile.prototype, 'moveTo').mockImplementationOnce(() => {
    throw new Error('The drive is gone.');
  });
  const { projectModel } = session;
  await expect(
    projectModel!.uaSetRecordingName(projectModel!.recordings.recordingHolders[0]!, 'Rat'),
  ).rejects.toThrow();
  await engine.settle();
  const killed = `${dirname(path)} killed`;
  fs.cpSync(dirname(path), killed, { recursive: true });
  await session.close();

  path = makeProjectFilePath(killed, 'Study');
  resetNotificationsStore();
  await open();
  expect([recording.id, getReports()]).toEqual(['Recordings/Recording 1.vtxrec', []]);
});

test('a recording whose file is away after a kill gets its new name when it is back', async () => {
  const { projectModel } = session;
  const killed = `${dirname(path)} killed`;
  const { moveTo } = DatabaseFile.prototype;
  vi.spyOn(DatabaseFile.prototype, 'moveTo').mockImplementationOnce(function (this: DatabaseFile, ...args) {
    fs.cpSync(dirname(path), killed, { recursive: true });
    moveTo.apply(this, args);
  });
  await projectModel!.uaSetRecordingName(projectModel!.recordings.recordingHolders[0]!, 'Rat');
  await session.close();

  path = makeProjectFilePath(killed, 'Study');
  const file = `${killed}/Recordings/Recording 1.vtxrec`;
  fs.renameSync(file, `${killed}/away`);
  await open();
  await session.save();
  await session.close();
  fs.renameSync(`${killed}/away`, file);
  resetNotificationsStore();
  await open();
  expect([recording.id, getReports()]).toEqual(['Recordings/Rat.vtxrec', []]);
});

test('a recording that was given the same name twice has all steps after a kill', async () => {
  const { projectModel } = session;
  const [holder] = projectModel!.recordings.recordingHolders;
  const save = vi.spyOn(session, 'saveDuringSession').mockResolvedValue(); // the kill comes before it
  await Promise.all(['Rat', 'Rat'].map(name => projectModel!.uaSetRecordingName(holder!, name)));
  recording.uaAdd('afterwards');
  await engine.settle();
  const killed = `${dirname(path)} killed`;
  fs.cpSync(dirname(path), killed, { recursive: true });
  save.mockRestore();
  await session.close();

  path = makeProjectFilePath(killed, 'Study');
  await open();
  expect([recording.id, recording.notes, getReports()]).toEqual(['Recordings/Rat.vtxrec', ['afterwards'], []]);
  while (history().canUndo) await history().undo();
  expect([recording.id, recording.notes, getReports()]).toEqual(['Recordings/Recording 1.vtxrec', [], []]);
});

test.each(['saved', 'killed'])(
  'a step that was done while a rename was undone can be undone in a project that was %s',
  async how => {
    await session.projectModel!.uaSetRecordingName(session.projectModel!.recordings.recordingHolders[0]!, 'Rat');
    const undone = history().undo();
    recording.uaAdd('meanwhile');
    await undone;
    if (how === 'saved') await session.saveDuringSession();
    await session.close();
    await open();
    expect([recording.id, recording.notes]).toEqual(['Recordings/Recording 1.vtxrec', ['meanwhile']]);
    await history().undo();
    expect([recording.notes, getReports()]).toEqual([[], []]);
  },
);

test('a name that another file has gets a number before it is announced', async () => {
  const { projectModel } = session;
  await projectModel!.createSession();
  const [first, second] = projectModel!.recordings.recordingHolders;
  await projectModel!.uaSetRecordingName(second!, 'Recording 1');
  expect([first?.recordingId, second?.recordingId]).toEqual([
    'Recordings/Recording 1.vtxrec',
    'Recordings/Recording 1 (1).vtxrec',
  ]);
  await history().undo();
  expect(second?.recordingId).toBe('Recordings/Recording 2.vtxrec');

  // Elsewhere, one file may be found under both.
  for (const name of ['recording 1', 'Recording 1']) await projectModel!.uaSetRecordingName(second!, name);
  await history().undo();
  expect([first?.recordingId, second?.recordingId]).toEqual([
    'Recordings/Recording 1.vtxrec',
    'Recordings/recording 1 (1).vtxrec',
  ]);
});

test.each(['before', 'after'])(
  'a recording gets back a name that one has which was undone, and forgotten %s a kill',
  async when => {
    const [holder] = session.projectModel!.recordings.recordingHolders;
    await session.projectModel!.uaSetRecordingName(holder!, 'Rat');
    await session.projectModel!.createSession();
    await history().undo();
    if (when === 'before') recording.uaAdd('note'); // instead of a redo
    await session.close();
    await open();
    if (when === 'after') recording.uaAdd('note');
    for (const step of ['undo', 'undo', 'redo', 'redo'] as const) await history()[step]();
    expect([recording.id, recording.notes, getReports()]).toEqual(['Recordings/Rat.vtxrec', ['note'], []]);
  },
);

test('a new recording gets no name that a step can bring back, nor one that is the same where capitals do not count', async () => {
  const host = getHost();
  const namesIn = (folder: string) => host.list(folder).map(({ name }) => name.toLowerCase());
  vi.spyOn(host, 'exists').mockImplementation(
    file => host.status(file) !== undefined || namesIn(dirname(file)).includes(basename(file).toLowerCase()),
  );
  const project = session.projectModel!;
  const ids = () => project.recordings.recordingHolders.map(({ recordingId }) => basename(recordingId, '.vtxrec'));
  const [holder] = project.recordings.recordingHolders;
  for (const name of ['recording 1', 'Rat']) await project.uaSetRecordingName(holder!, name);
  await project.createSession();
  const names: string[][] = [];
  for (const step of ['undo', 'undo', 'undo', 'redo', 'redo', 'redo'] as const) {
    await history()[step]();
    names.push(ids());
  }
  const [first, second, last] = [['Rat'], ['recording 1'], ['Recording 1']];
  expect(names).toEqual([first, second, last, second, first, ['Rat', 'Recording 2']]);
});

/** Until the answer is called no file takes anything, or only this one does not. */
function fillDisk(name = ''): () => void {
  const { transaction } = DatabaseFile.prototype;
  const full = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(function (this: DatabaseFile, work) {
    if (this.path.includes(name)) throw new Error('The disk is full.');
    transaction.call(this, work);
  });
  return () => full.mockRestore();
}

/** As a kill at this moment would leave it, opened when there is room again. */
async function openKilled(makeRoom = () => {}): Promise<void> {
  const folder = dirname(path);
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  makeRoom();
  await session.close();
  resetNotificationsStore();
  path = makeProjectFilePath(`${folder} killed`, 'Study');
  await open();
}

test('what cannot be written stays done and undoable, and is written as soon as that can be', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const makeRoom = fillDisk();
  recording.uaAdd('first');
  recording.uaAdd('second');
  await engine.settle();
  expect([recording.notes, history().canUndo, getReports().length]).toEqual([['first', 'second'], true, 1]);
  expect(getReports()[0]).toContain('not saved at the moment: The disk is full.');
  resetNotificationsStore(); // dismissed
  for (let i = 0; i < 3; i++) {
    vi.advanceTimersByTime(3000);
    await engine.settle();
  }
  expect(getReports(), 'no word with each try').toEqual([]);
  makeRoom();
  vi.advanceTimersByTime(3000);
  vi.useRealTimers();
  await engine.settle();
  expect([recordingLines().length, getReports(), recordingStorage().rootStorage.hasUncommitted]).toEqual([
    2,
    [],
    false,
  ]);
});

test('a save that has failed is made up for when the drive is back, without another step', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const makeRoom = fillDisk();
  recording.uaAdd('a');
  session.projectModel!.setSelectionPropertiesCalc('Maximum');
  vi.advanceTimersByTime(1500);
  await engine.settle();
  expect(getReports().length).toBe(1);
  makeRoom();
  vi.advanceTimersByTime(3000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(getReports()).toEqual([]));
  await openKilled();
  expect([recording.notes, session.projectModel!.selectionCalculationClassNames]).toEqual([['a'], ['Mean', 'Maximum']]);
});

test('a recording is not renamed when the project cannot say so first', async () => {
  const makeRoom = fillDisk('Study.vtxproj');
  const [holder] = session.projectModel!.recordings.recordingHolders;
  await expect(session.projectModel!.uaSetRecordingName(holder!, 'Rat')).rejects.toThrow('The disk is full.');
  expect([recording.id, fs.readdirSync(`${dirname(path)}/Recordings`)[0]]).toEqual([
    'Recordings/Recording 1.vtxrec',
    'Recording 1.vtxrec',
  ]);
  await openKilled(makeRoom);
  expect([recording.id, getReports()]).toEqual(['Recordings/Recording 1.vtxrec', []]);
});

test('a new recording that cannot be written keeps back no other step, and is all that a kill takes', async () => {
  const makeRoom = fillDisk('Recording 2');
  const project = session.projectModel!;
  project.uaSetTimeMode(1);
  await project.createSession();
  recording.uaAdd('a');
  await project.uaSetRecordingName(project.recordings.recordingHolders[0]!, 'Rat');
  await engine.settle();
  expect(getReports()[0]).toContain('not saved at the moment: The disk is full.');
  await expect(session.saveDuringSession({ onlyChanged: true })).rejects.toThrow('The disk is full.');
  recording.uaAdd('b');
  await engine.settle();
  await openKilled(makeRoom);
  const ids = session.projectModel!.recordings.recordingHolders.map(({ recordingId }) => recordingId);
  expect([recording.notes, ids]).toEqual([['a', 'b'], ['Recordings/Rat.vtxrec']]);
  expect(getReports().join()).toContain('Recordings/Recording 2.vtxrec');
  while (history().canUndo) await history().undo();
  expect(session.projectModel!.timeDisplayMode).toBe(2);
});

test('nobody hears of a new recording any more that could not be written and was undone', async () => {
  const makeRoom = fillDisk('Recording 2');
  await session.projectModel!.createSession();
  await engine.settle();
  expect(getReports().length).toBe(1);
  await history().undo();
  await vi.waitFor(() => expect(getReports()).toEqual([]));
  recording.uaAdd('a');
  await engine.settle();
  expect([getReports(), recordingLines().length]).toEqual([[], 1]);
  makeRoom();
});

test('another file that has taken the name of a new recording in between is left alone, whatever is done with that', async () => {
  const host = getHost();
  const other = `${dirname(path)}/Recordings/Recording 2.vtxrec`;
  fs.writeFileSync(other, 'of somebody else');
  const list = vi.spyOn(host, 'list').mockReturnValue([]);
  await session.projectModel!.createSession();
  list.mockRestore();
  const [, holder] = session.projectModel!.recordings.recordingHolders;
  await session.projectModel!.uaSetRecordingName(holder!, 'Rat');
  expect(fs.existsSync(`${dirname(path)}/Recordings/Rat.vtxrec`)).toBe(true);
  await history().undo();
  await history().undo();
  expect(await session.save()).toBe(true);
  await session.close({ isSaved: true });
  expect(fs.readFileSync(other, 'utf8')).toBe('of somebody else');
  await open();
  expect(session.projectModel!.recordings.recordingHolders.length).toBe(1);
});

test('a step is written also when an observer fails', () => {
  const observer = {
    onCAFEvent: () => {
      throw new Error('not interested');
    },
  };
  getCAFEventMap().subscribeToCAFEvents(history(), observer, [UndoHistoryCAFEventIds.kActionPostDo]);
  expect(() => recording.uaAdd('note')).toThrow('not interested');
  expect([recordingLines(), history().canUndo]).toEqual([['Add note note'], true]);
});

test('observers hear of each step, and of none that is restored', async () => {
  const heard: string[] = [];
  const observer = { onCAFEvent: (_subject: object, event: string) => void heard.push(event.slice(6)) };
  getCAFEventMap().subscribeToCAFEvents(undefined, observer, Object.values(UndoHistoryCAFEventIds));
  recording.uaAdd('note');
  history().undo();
  const around = (step: string) => [`Pre${step}`, 'PreDoUndoRedo', `Post${step}`, 'PostDoUndoRedo'];
  expect(heard).toEqual([...around('Do'), ...around('Undo')]);
  await session.close();
  heard.length = 0;
  await open();
  expect(heard).toEqual([]);
  getCAFEventMap().unsubscribeCAF(undefined, observer);
});

test('one line that cannot be done again, and one that cannot be read, leave the others in force', async () => {
  recording.uaAdd('first');
  recording.uaEdit(0, 'changed');
  recording.uaAdd('last');
  const damage = (storage: Pick<RecordingStorage, 'rootStorage'>) => {
    const text = read(storage).join('\n').replaceAll('"text":"changed"', '"text":"refused"');
    const later = '{"_typeId_":"From a later version","date":""}';
    return doWithStream(storage.rootStorage, 'incremental', stream => stream.writeFile(`${text}\n${later}\n`));
  };
  await Promise.all([damage(session.projectStorage!), damage(recordingStorage())]);
  await session.close();
  await open();
  expect(recording.notes).toEqual(['first', 'last']);
  const [, edit] = history().actions;
  expect(edit?.isFlagSet(UserActionFlags.kFailedToExecuteOnRecovery)).toBe(true);
  expect(getReports().join()).toMatch(/Some changes could not be restored.*Error executing action:\n Edit note/s);

  await session.save();
  for (const storage of [session.projectStorage!, recordingStorage()]) {
    expect([read(storage), read(storage, 'unread-actions').length]).toEqual([[], 1]);
  }
});

test('what is done to a recording that is still being made follows its making, also after a crash', async () => {
  let finish = () => {};
  const completing = vi.spyOn(NotesRecording.prototype, 'completeEffects');
  const addDuring = async (making: () => Promise<unknown> | undefined, text: string) => {
    completing.mockClear().mockReturnValueOnce(new Promise(resolve => (finish = resolve)));
    const made = making();
    await vi.waitFor(() => expect(completing).toHaveBeenCalled());
    opened()[1]?.uaAdd(text);
    return made;
  };
  const opened = () => (session.projectModel!.recordings as NotesRecordings).openedRecordings;
  const steps = () => history().actions.map(({ shortDescription }) => shortDescription);
  const create = 'Create recording with default settings';
  session.projectModel!.uaSetTimeMode(1);
  const made = addDuring(() => session.projectModel!.createSession(), 'early');
  await vi.waitFor(() => expect(opened()[1]?.notes).toEqual(['early']));
  const { documents } = getHost().facts;
  fs.cpSync(`${documents}/${number}`, `${documents}/${number} killed`, { recursive: true });
  finish();
  await made;
  expect(steps()).toEqual(['Set time display mode', create, 'Add note']);

  for (const isRedone of [false, true]) {
    await session.close();
    await open();
    expect([steps(), opened()[1]?.notes]).toEqual([['Set time display mode', create, 'Add note'], ['early']]);
    await history().undo();
    await history().undo();
    expect(opened().length).toBe(1);
    if (isRedone) break;
    const redone = addDuring(history().redo, 'early');
    await vi.waitFor(() => expect(opened()[1]?.notes).toEqual(['early']));
    finish();
    await redone;
  }

  // One whose making was cut off is gone, and so is what was done to it. The step before can be undone.
  await session.close();
  path = makeProjectFilePath(`${documents}/${number} killed`, 'Study');
  await open();
  expect([steps(), opened().length]).toEqual([['Set time display mode'], 1]);
  await history().undo();
  expect([session.projectModel?.timeDisplayMode, getReports()]).toEqual([2, []]);
});

test('what is done while the lines of an added recording are done again has lines too', async () => {
  for (const text of ['a', 'b', 'c']) recording.uaAdd(text);
  await engine.settle();
  fs.copyFileSync(`${dirname(path)}/${recording.id}`, `${dirname(path)}/Recordings/Copy.vtxrec`);
  const { groups } = session.projectModel!;
  const { do: add } = AddNoteAction.prototype;
  const adding = vi.spyOn(AddNoteAction.prototype, 'do').mockImplementation(function (this: AddNoteAction) {
    add.call(this);
    queueMicrotask(() => groups.uaCreateGroup({ name: `after ${this.text}`, showProperties: false }));
  });
  await session.projectModel!.uaAddRecordingToProject('Recordings/Copy.vtxrec');
  adding.mockRestore();
  const now = () => [history().actions.map(describeRecord), session.projectModel!.groups.savedGroups.length];
  const before = now();
  expect(before[1]).toBe(3);
  await session.close();
  await open();
  expect(now()).toEqual(before);
  expect(getReports()).toEqual([]);
});

test('a recording that is gone costs its own steps only', async () => {
  await session.projectModel!.createSession();
  recording.uaAdd('lost');
  session.projectModel!.uaSetTimeMode(1);
  await session.close();
  getHost().remove(`${getHost().facts.documents}/${number}/Recordings/Recording 1.vtxrec`);
  await open();
  expect([session.projectModel?.timeDisplayMode, recording.id]).toEqual([1, 'Recordings/Recording 2.vtxrec']);
  expect(getReports().join()).toContain('Unable to open recording. Error: ');
  await history().undo();
  await history().undo();
  expect([session.projectModel?.timeDisplayMode, history().canUndo]).toEqual([2, false]);
});

test('a recording file from a project that was not closed brings its own steps along', async () => {
  recording.uaAdd('in the snapshot');
  await session.saveDuringSession();
  recording.uaAdd('after it');
  await session.close();
  const folder = `${getHost().facts.documents}/${number}/Recordings`;
  await getHost().copyFile(`${folder}/Recording 1.vtxrec`, `${folder}/Copy.vtxrec`);
  await open();
  await session.projectModel!.uaAddRecordingToProject('Recordings/Copy.vtxrec');
  const copy = session.projectModel!.recordings.get('Recordings/Copy.vtxrec') as NotesRecording;
  expect(copy.notes).toEqual(['in the snapshot', 'after it']);
});

test.each(['is closed without a save', 'is saved'])(
  'a project file that was put back does not do again what its recording has, whether the session %s',
  async end => {
    recording.uaAdd('first');
    await engine.settle();
    fs.copyFileSync(path, `${path} copy`);
    recording.uaAdd('second');
    if (end === 'is saved') await session.save();
    await session.close();
    fs.renameSync(`${path} copy`, path);
    await open();
    expect(recording.notes).toEqual(['first', 'second']);
  },
);
