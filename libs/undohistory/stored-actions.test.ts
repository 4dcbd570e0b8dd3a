/*
 * Checks that stored actions come back from their JSON text, that a stream is resolved against a
 * saved history, and that recordings are followed through renames. The actions come mostly from
 * the test notebook, pass through store, and are read again by restore or readActionLines. The
 * checks of resolveActionStack and RenamesMap work on objects in memory and store nothing. One
 * notebook is shared, but no action changes it.
 */
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import 'libs/legacy-serialiser/register';
import { setErrorDisplay } from 'libs/varn-errors/error-display';
import { beforeEach, expect, test, vi } from 'vitest';
import { RedoMetaAction, UndoMetaAction } from './meta-actions';
import { isMetaAction } from './meta-actions-queries';
import {
  isCreateRecordingAction,
  isProjectMetaAction,
  isProjectUserAction,
  isProjectUserActionWithRecordingId,
  isRecordingUserAction,
  isRenameAction,
} from './persistent-action-queries';
import { RenamesMap } from './renames-map';
import { resolveActionStack } from './resolve-action-stack';
import { readActionLines, readUserAction, type StoredAction } from './stored-actions';
import { AddNoteAction, Notebook, SetTitleAction } from './testing/notebook';
import { ActionType, UndoHistoryCAFEventIds, UserActionFlags, UserActionKind } from './undohistory-interfaces';
import type { AnyUserAction } from './user-action';
import { writeUserAction } from './user-action-read';

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'log').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

const notebook = new Notebook();
const add = (text: string) => new AddNoteAction({ recording: notebook, inputs: { text, index: 0 } });
const store = (action: StoredAction) => JSON.stringify(writeUserAction(action, new PersistenceContextImpl()));
const restore = (line: string) => readUserAction(JSON.parse(line));

test('stored numbers and names are frozen', () => {
  // A numeric enum also maps its numbers back to names at run time. Those entries have numeric
  // keys and are dropped, so Setting is listed once, as "Setting 1".
  const members = (values: object) =>
    Object.entries(values).flatMap(([name, value]) => (Number.isNaN(Number(name)) ? `${name} ${value}` : []));
  // Records hold action types and flags as numbers, so renumbering a member would change what
  // saved histories mean. From 1 up the flags are powers of two and can be combined.
  expect([ActionType, UserActionKind, UserActionFlags, UndoHistoryCAFEventIds].flatMap(members)).toMatchInlineSnapshot(`
    [
      "Setting 1",
      "Data 2",
      "Metadata 3",
      "View 4",
      "History 5",
      "Region 6",
      "Annotation 7",
      "Table 8",
      "Group 9",
      "Recording 10",
      "SetRecordingName 11",
      "AnnotationPreset 12",
      "CreateRecording 13",
      "DeleteRecording 14",
      "Stimulator 15",
      "unknown unknown",
      "recording recording",
      "project project",
      "kNil -1",
      "kDefault 0",
      "kMismatchWithDone 1",
      "kMismatchWithUndone 2",
      "kMismatchWithProject 4",
      "kDoneOutsideProject 8",
      "kUndoneOutsideProject 16",
      "kFailedToExecuteOnRecovery 32",
      "kFailedToUndoOnRecovery 64",
      "kActionPreDoUndoRedo ActionPreDoUndoRedo",
      "kActionPostDoUndoRedo ActionPostDoUndoRedo",
      "kActionPreDo ActionPreDo",
      "kActionPostDo ActionPostDo",
      "kActionPreUndo ActionPreUndo",
      "kActionPostUndo ActionPostUndo",
      "kActionPreRedo ActionPreRedo",
      "kActionPostRedo ActionPostRedo",
    ]
  `);
});

test('a record has the common members, the recording and then the action itself', () => {
  const action = Object.assign(add('a'), { date: '2031-05-06T07:08:09.012Z', user: 'ann' });
  expect(store(action)).toBe(
    '{"date":"2031-05-06T07:08:09.012Z","flags":0,"_typeId_":"Test-AddNote","version":1,"actionType":2,"user":"ann",' +
      '"userActionKind":"recording","_shortDescription":"Add note","_longDescription":"a","recordingId":"notes",' +
      '"text":"a","index":0}',
  );
});

test.each([
  ['its own record', () => add('a')],
  ['the object-graph serialiser', () => new SetTitleAction(notebook, { title: 'a' })],
  ['the record of an undo', () => new UndoMetaAction(new SetTitleAction(notebook, { title: 'a' }))],
])('an action comes back from %s', (_how, make) => {
  const action = make() as AnyUserAction & { isAMatch(other: unknown): boolean };
  const again = restore(store(action));
  expect(action.isAMatch(again)).toBe(true);
  expect(store(again)).toBe(store(action));
  // Another date is enough to make it a different action. Comparing with undefined or an empty
  // object has to answer false, not throw.
  const other = Object.assign(restore(store(action)), { date: 'another' });
  expect([other, undefined, {}].map(thing => action.isAMatch(thing))).toEqual([false, false, false]);
});

test('an action that was read takes the first recording that it is given', () => {
  const action = restore(store(add('a'))) as AddNoteAction;
  expect(() => action.do()).toThrow('The action "Add note" has no recording yet');
  const [first, second] = [new Notebook(), new Notebook()];
  action.setActionSubject(first);
  action.setActionSubject(second);
  expect(action.recording).toBe(first);
});

test('records of an undo that earlier versions wrote refer to actions by number', () => {
  const context = new PersistenceContextImpl();
  const done = JSON.parse(JSON.stringify(writeUserAction(new SetTitleAction(notebook, { title: 'a' }), context)));
  // The reference below is -1 - objIdx, which is negative even for number 0: 0 becomes -1, and 3
  // becomes -4.
  const { objIdx, _typeId_, version } = done;
  const undo = {
    _typeId_: 'Undo',
    version: 1,
    date: 'then',
    userActionReference: { _typeId_, version, objIdx: -1 - objIdx },
  };
  // Both lines are read in this order and with one context, because the undo names its action by a
  // number that the first line has introduced.
  const [, undone] = readActionLines(
    [done, undo].map(record => JSON.stringify(record)),
    new PersistenceContextImpl(),
  );
  expect(undone).toBeInstanceOf(UndoMetaAction);
  expect(undone).toMatchObject({ date: 'then', userActionReference: { title: 'a', recordingId: 'notes' } });
});

test('what cannot be read is left out, and reported once', () => {
  const shown: { onceOnly?: string }[] = [];
  const restoreDisplay = setErrorDisplay({ showNotification: (_id, options) => shown.push(options) });
  const record = JSON.parse(store(add('b')));
  // The first two lines do not begin with "{" and are passed over without a report. Of the other
  // eight, six fail and two are read. The damaged record keeps its opening brace, so it gets as
  // far as JSON.parse.
  const lines = [
    'a header',
    '',
    store(add('a')),
    store(add('damaged')).slice(0, 50),
    JSON.stringify({ ...record, _typeId_: 'Test-FromAPlugIn' }),
    JSON.stringify({ ...record, version: 2 }),
    JSON.stringify({ ...record, _typeId_: 'UserAction-Test-SetTitle', version: 2 }),
    JSON.stringify({ ...record, text: 5 }),
    JSON.stringify({ _typeId_: 'ZoomOutAction', version: 1, objIdx: 90 }),
    JSON.stringify(record),
  ];
  const actions = [...readActionLines(lines, new PersistenceContextImpl())] as AddNoteAction[];
  // Done before the checks, so that a failed expectation does not leave the stub display in place
  // for later tests.
  restoreDisplay();
  expect(actions.map(({ text }) => text)).toEqual(['a', 'b']);
  // The reader asks for a notification at each failure. Showing it once is left to the display, by
  // the shared onceOnly key, which this stub ignores.
  expect(shown).toHaveLength(6);
  expect(new Set(shown.map(({ onceOnly }) => onceOnly))).toEqual(new Set(['undo-history/unreadable-actions']));
  // The warnings follow the order of the lines: 0 is the damaged record, 1 the unknown type, 2 and
  // 3 the two records with version 2, one for each way of storing.
  const logged = vi.mocked(console.warn).mock.calls.map(String);
  expect(logged[1]).toContain('deserializing action failed: Error: Unable to find clazz for typeId: Test-FromAPlugIn');
  expect([logged[2], logged[3]].map(line => line?.includes('product upgrade needed'))).toEqual([true, true]);
});

test('the kind of a change is told by the action, also in the record of its undo', () => {
  const rename = { userActionKind: UserActionKind.project, recordingId: 'r', getActionType: () => 11 };
  const undo = new UndoMetaAction(rename as unknown as AnyUserAction);
  const tests = [
    isRenameAction,
    isProjectUserAction,
    isProjectUserActionWithRecordingId,
    isMetaAction,
    isProjectMetaAction,
  ];
  expect(tests.map(is => is(rename))).toEqual([true, true, true, false, false]);
  // The record of an undo is itself neither a rename nor a user action, but counts as a project
  // one because of the action it refers to.
  expect(tests.map(is => is(undo))).toEqual([false, false, false, true, true]);
  expect([isRecordingUserAction(add('a')), isProjectMetaAction(new UndoMetaAction(add('a')))]).toEqual([true, false]);
  expect(isCreateRecordingAction({ _typeId_: 'UserAction-AddRecordingToProjectAction' })).toBe(true);
});

/** Capital letters are actions, "-A" the undo and "+A" the redo of one. */
test.each([
  ['', '', -1, '', -1, -1, -1],
  ['STU', '', 1, 'STU', 1, 1, 1],
  ['', 'A B -B', -1, 'AB', 0, -1, -1],
  ['', 'A B -B C', -1, 'AC', 1, -1, -1],
  ['', 'A -A +A', -1, 'A', 0, -1, -1],
  ['', '-P', -1, 'P', -1, 0, -1],
  ['', '-P B', -1, 'PB', 1, 0, -1],
  ['', '-A -P', -1, 'PA', -1, 1, -1],
  ['', '+Q', -1, 'Q', 0, -1, -1],
  ['ST', '-T -S', 1, 'ST', -1, 1, -1],
  ['', '-P +P', -1, 'P', 0, 0, 0],
  ['', '-P X Y -Y Z', -1, 'PXZ', 2, 0, -1],
  ['', '-P X -X -Q', -1, 'QPX', -1, 1, -1],
  ['ST', '-T X', 1, 'STX', 2, 1, 0],
  // Each of these was undone slowly, and others were done meanwhile.
  ['', 'A B C -A', -1, 'BC', 1, -1, -1],
  ['ST', 'X -T', 1, 'STX', 2, 1, 0],
])('history "%s" with the stream "%s"', (saved, stream, lastDone, actions, toDoTo, lastDoneIndex, toUndoTo) => {
  // One object for each letter, shared by the saved history and the stream. resolveActionStack
  // compares what was done before and after by identity, so a second "S" would look like a change
  // in the document.
  const named = new Map<string, AddNoteAction>();
  const get = (name: string) => {
    const action = named.get(name) ?? add(name);
    named.set(name, action);
    return action;
  };
  const sequence = stream.split(' ').flatMap((step): StoredAction[] => {
    if (!step) return [];
    const action = get(step.slice(-1));
    return [
      step.startsWith('-') ? new UndoMetaAction(action) : step.startsWith('+') ? new RedoMetaAction(action) : action,
    ];
  });
  const stack = saved ? { actions: [...saved].map(get), lastDoneIndex: lastDone } : undefined;
  // For "ST" with "-T X", the undo moves the position from 1 to 0 and X then replaces T in the
  // history. The document still holds S and T, so the result is "STX": undo from index 1 down to
  // 0, exclusive, then do up to index 2.
  const resolved = resolveActionStack(sequence, stack);
  expect(resolved.actions.map(({ longDescription }) => longDescription).join('')).toBe(actions);
  expect(resolved).toMatchObject({
    indexToDoTo: toDoTo,
    lastDoneIndex,
    indexToUndoTo: toUndoTo,
    mismatchedMetaActions: [],
  });
});

test('the undo or redo of another action than the one whose turn it is changes nothing, and is marked', () => {
  const [a, b, c] = [add('a'), add('b'), add('c')];
  const [undoB, undoA, redoC] = [new UndoMetaAction(b), new UndoMetaAction(a), new RedoMetaAction(c)];
  // With only a done, the undo of b matches nothing and is marked. The undo of a then moves the
  // position to -1, where a is the next to redo, so the redo of c is marked as well. The flags go
  // on b and c, not on their records.
  const { indexToDoTo, mismatchedMetaActions } = resolveActionStack([a, undoB, undoA, redoC]);
  expect([indexToDoTo, mismatchedMetaActions]).toEqual([-1, [undoB, redoC]]);
  expect([a.flags, b.flags, c.flags]).toEqual([
    0,
    UserActionFlags.kMismatchWithDone,
    UserActionFlags.kMismatchWithUndone,
  ]);
  b.setFlag(UserActionFlags.kMismatchWithProject);
  expect(b.isFlagSet(UserActionFlags.kMismatchWithDone)).toBe(true);
});

test('a recording is found through its renames', () => {
  const map = (...renames: string[]) =>
    new RenamesMap(renames.map(([originalId = '', recordingId = '']) => ({ originalId, recordingId })));
  const ids = (renames: RenamesMap) =>
    [renames.getLatestRecordingId('A'), renames.getPenultimateRecordingId('A')].join('');
  // Each result is the latest id of A, then the one before. In the last case A is renamed to B,
  // back to A, then to C. A must count as renamed after B, or the answer would be "CB" instead of
  // "CA".
  expect([map(), map('AB'), map('AB', 'BC'), map('AB', 'BA'), map('AB', 'BA', 'AC')].map(ids)).toEqual([
    'AA',
    'BA',
    'CB',
    'AB',
    'CA',
  ]);

  const renames = map('AB', 'BC');
  const tried = renames.clone();
  // The map starts as A to C. Each rename moves the key on, to B and then to C, while the latest
  // id stays C. Undoing the last one moves the key back to B.
  tried.applyRename('A', 'B');
  tried.applyRename('B', 'C');
  expect([...tried.oldToNewMap]).toEqual([['C', 'C']]);
  tried.applyUndoRename({ originalId: 'B', recordingId: 'C' });
  expect([...tried.oldToNewMap]).toEqual([['B', 'C']]);
  // The entries are evaluated in order, so ids already sees the change. That A is still known here
  // also shows that the clone has maps of its own.
  expect([renames.setToUsePenultimateId('A'), ids(renames), renames.setToUsePenultimateId('X')]).toEqual([
    true,
    'BB',
    false,
  ]);
});
