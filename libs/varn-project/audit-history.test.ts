import { ActionType, UserActionFlags, UserActionKind } from 'libs/undohistory/undohistory-interfaces';
import { expect, test } from 'vitest';
import { type AuditedAction, AuditHistory, combineAuditHistories, createRecordingAuditSessions } from './audit-history';

const action = (shortDescription: string, rest: object = {}): AuditedAction => ({
  shortDescription,
  userActionKind: UserActionKind.project,
  user: 'me',
  date: '2030',
  flags: 0,
  ...rest,
});
const edit = (recordingId: string) =>
  action(`edit ${recordingId}`, { recordingId, userActionKind: UserActionKind.recording });
const rename = (originalId: string, recordingId: string) =>
  action('rename', { originalId, recordingId, getActionType: () => ActionType.SetRecordingName });
const history = (actions: AuditedAction[], done = actions.length) => ({
  actions,
  getActionState: (index: number) => ({ position: index < done ? ('past' as const) : ('future' as const) }),
});

test('what was done to a recording is filed under its last name, as it was called then', () => {
  const session = history([edit('A'), edit('C'), rename('A', 'B'), edit('B'), action('other'), edit('undone')], 5);
  const sessions = [...createRecordingAuditSessions(session)].map(([id, { actions }]) => [
    id,
    actions.map(({ name, recordingId }) => `${name} in ${recordingId}`),
  ]);
  expect(sessions).toEqual([
    ['B', ['edit A in A', 'rename in B', 'edit B in B']],
    ['C', ['edit C in C']],
  ]);
  const all = new AuditHistory();
  all.appendNewHistorySession(session);
  expect(all.actions.map(({ recordingId }) => recordingId)).toEqual(['A', 'C', undefined, 'B', undefined]);
  expect(createRecordingAuditSessions(history([action('other')])).size).toBe(0);
});

test('histories that share lines are one', () => {
  const [first, second] = [new AuditHistory(), new AuditHistory()];
  first.appendActions([action('b', { date: '2031' }), action('a')]);
  second.appendActions([action('a', { flags: UserActionFlags.kMismatchWithDone }), action('c')]);
  expect(combineAuditHistories([first, second]).actions.map(({ name }) => name)).toEqual(['a', 'c', 'b']);
});
