/*
 * Tries `ProjectStorage` on files in the folder of a started engine, with one new path for each
 * test. Data goes in through the storage's own methods or, for damaged and legacy content, as raw
 * text put straight into a stream, and comes back through the same reading methods a project uses.
 * The tests cover what a commit keeps, unreadable lines, the turning of an old history into audit
 * lines, and a file of another kind.
 */
import { startEngine } from 'engine/testing/start-engine';
import { UndoMetaAction } from 'libs/undohistory/meta-actions';
import { AddNoteAction, Notebook } from 'libs/undohistory/testing/notebook';
import { doWithStreamAsync } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { AuditHistory } from './audit-history';
import { ProjectStorage } from './project-storage';

const engine = startEngine();
afterAll(() => engine.stop());
let number = 0;
let file = '';
// Only a path is chosen here, such as `1.vtxproj` for the first test. The constructor of
// `ProjectStorage` makes the file.
beforeEach(() => {
  file = `${engine.folder}/${++number}.vtxproj`;
});

const notebook = new Notebook();
const makeAction = (text: string) => new AddNoteAction({ recording: notebook, inputs: { text, index: 0 } });
/**
 * A missing stream looks like an empty one here, so the first test checks for `undefined` on its
 * own.
 */
const textsIn = (storage: ProjectStorage) =>
  [...(storage.readActionsFromIncremental() ?? [])].map(action => (action as AddNoteAction).text);
const document = { preSerialize: async () => {}, write: () => ({ project: 'µ' }) };

test('a project file holds what was committed, all of it together', async () => {
  const storage = new ProjectStorage(file);
  expect([storage.readSnapshot(), storage.readActionsFromIncremental()]).toEqual([undefined, undefined]);
  // The second text has 99,000 characters. The third has 40,000, which take 80,000 bytes in UTF-8,
  // so a length counted in characters would cut it short.
  const texts = ['first', 'a long one '.repeat(9000), 'µ'.repeat(40_000)];
  // Nothing is committed yet, but the same storage must already read the actions back, in the
  // order of writing.
  for (const text of texts) storage.writeActionToIncremental(makeAction(text), false);
  expect(textsIn(storage)).toEqual(texts);

  await storage.writeSnapshot(document);
  const history = new AuditHistory();
  history.appendActions([makeAction('audited')]);
  await storage.writeAuditHistory(history);
  // The three actions go away in the same commit that brings the snapshot and the audit history,
  // so a reopened file does not offer them again.
  storage.incrementalStorage.clearIncrementalStream('');
  await storage.commit();
  // With `true` the action commits itself. No other commit follows before the release, so finding
  // it again depends on that flag.
  storage.writeActionToIncremental(makeAction('after'), true);
  storage.release();

  const again = new ProjectStorage(file);
  expect([again.readSnapshot(), textsIn(again)]).toEqual([{ project: 'µ' }, ['after']]);
  expect(again.readAuditHistory().actions).toMatchObject([
    { name: 'Add note', description: 'audited', recordingId: 'notes' },
  ]);
  // A meta action wraps another action and must be storable as well. With 'after' still in the
  // stream, that makes two.
  again.writeActionToIncremental(new UndoMetaAction(makeAction('undone')), true);
  expect([...(again.readActionsFromIncremental() ?? [])]).toHaveLength(2);
  again.release();
});

test('a line that cannot be read is left out', async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const storage = new ProjectStorage(file);
  const line = JSON.stringify(makeAction('good').doWrite(value => value));
  // Written past the incremental storage to get a stream it would not write: a first line that is
  // no action, an empty line, JSON that breaks off, and one good record.
  await doWithStreamAsync(storage.rootStorage, 'incremental', stream => stream.writeFile(`header\n\n{"bad\n${line}`));
  expect(textsIn(storage)).toEqual(['good']);
  storage.release();
});

test('the history of an earlier version becomes audit lines', async () => {
  const storage = new ProjectStorage(file);
  expect(storage.readAuditHistory().actions).toEqual([]);
  // `rest` is spread last, so it can override `hidden` and `isDone` or add a `container`.
  const action = (objIdx: number, tag: string, rest: object) => ({
    objIdx,
    _typeId_: 'AddAnnotationTagAction',
    version: 1,
    name: 'Note',
    tag,
    actionType: 3,
    hidden: false,
    isDone: true,
    ...rest,
  });
  // Only 'shown' becomes a line: the second is hidden and the third is undone.
  const inner = [action(4, 'shown', {}), action(5, 'hidden', { hidden: true }), action(6, 'undone', { isDone: false })];
  const container = { objIdx: 3, _typeId_: 'ContainerAction', version: 1, actions: inner };
  // Neither of these gets a line itself: 'group' only contributes what is in its container, and
  // 'alone' has no container.
  const outer = [action(2, 'group', { container }), action(7, 'alone', {})];
  const mainContainer = { objIdx: 1, _typeId_: 'ContainerAction', version: 1, actions: outer };
  const history = { objIdx: 0, _typeId_: 'ProjectHistory', version: 1, mainContainer };
  await doWithStreamAsync(storage.rootStorage, 'legacy-history', stream => stream.writeFile(JSON.stringify(history)));
  expect(storage.readAuditHistory().actions).toMatchObject([
    { name: 'Add annotation tag to Note', description: 'shown', actionType: 3, user: '', date: '', flags: 0 },
  ]);
  storage.release();
});

test('the history of an earlier version knows the names of what it speaks of', async () => {
  const storage = new ProjectStorage(file);
  let objIdx = 0;
  // Arguments are evaluated first, so an inner record gets a lower `objIdx` than the one around
  // it. Each call counts on, which keeps the numbers unique within the document.
  const record = (_typeId_: string, members: object) => ({ objIdx: ++objIdx, _typeId_, version: 1, ...members });
  const signal = () => record('Signal', { id: record('SignalId', { _userName: '', _calcName: 'ECG', id: '0' }) });
  const regionType = record('PrototypeRegion', { state: record('PrototypeRegionState', { type: 'Apnea' }) });
  const region = (members: object) => record('Region', { state: record('RegionState', members) });
  // The `map` at the end marks all six as visible and done, because others would be left out. The
  // third has a signal without an id and the last a region without type or tags, so their texts
  // lack those parts.
  const actions = [
    record('MoveSignalBetweenLanesAction', { signal: signal(), from: 1, to: 2 }),
    record('SetSignalColorAction', { actionSubject: signal(), state: { colorIndex: 1 } }),
    record('SetSignalColorAction', { actionSubject: record('Signal', {}), state: { colorIndex: 1 } }),
    record('UpdatePrototypeRegionColorAction', { actionSubject: regionType }),
    record('LegacyDeleteRegionAction', {
      region: region({ type: 'Apnea', tags: [{ name: 'long' }, { name: 'deep' }] }),
    }),
    record('LegacyDeleteRegionAction', { region: region({}) }),
  ].map(action => ({ ...action, actionType: 3, hidden: false, isDone: true }));
  // The actions have to sit in the container of a group to become audit lines.
  const group = record('AddAnnotationTagAction', { container: record('ContainerAction', { actions }) });
  const history = record('ProjectHistory', { mainContainer: record('ContainerAction', { actions: [group] }) });
  await doWithStreamAsync(storage.rootStorage, 'legacy-history', stream => stream.writeFile(JSON.stringify(history)));
  // Channels are counted from 0 in the record and from 1 in the text, so 1 and 2 turn into 2 and
  // 3.
  expect(storage.readAuditHistory().actions.map(({ name, description }) => [name, description])).toEqual([
    ['Drag drop signal between channels', "'ECG' from channel 2 to 3"],
    ['Change signal color', "For signal 'ECG'"],
    ['Change signal color', ''],
    ["Update 'Apnea' color", ''],
    ['Remove region: Apnea', 'long, deep'],
    ['Remove region: ', ''],
  ]);
  storage.release();
});

test('a file that is no project is refused', () => {
  // The file exists already, so the constructor has to open this text instead of making a new
  // project file.
  getHost().writeText(file, 'something else');
  expect(() => new ProjectStorage(file)).toThrow();
});
