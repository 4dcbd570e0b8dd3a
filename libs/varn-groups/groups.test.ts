import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { readUserAction } from 'libs/undohistory/stored-actions';
import type { AnyUserAction } from 'libs/undohistory/user-action';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { openTestWindow } from 'libs/varn-project/testing/test-window';
import { UIPersistentStoreImpl } from 'libs/varn-state/ui-persistent-store';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { beforeEach, expect, test, vi } from 'vitest';
import type { Group } from './group';
import { Groups, kNewGroupName, kNoGroup } from './groups';

const { history } = openTestWindow();
let groups: Groups;
const names = () => groups.savedGroups.map(({ name }) => name);
const shownProperties = () => getUIStore()?.persistentStore?.activeProperties.id;
const subjects = (...all: string[]) => all.map(name => new SubjectDescriptor(name));
const members = (group: Group | undefined) => group?.subjects.map(({ name }) => name);

beforeEach(() => {
  groups = new Groups();
  setGlobalProjectInstance({ groups });
  getUIStore()?.setPersistent?.(new UIPersistentStoreImpl());
  Object.assign(history, { actions: [], currentPositionIndex: -1 });
});

test('every group has a name of its own', () => {
  for (const name of ['', '', 'Rats', 'Rats', 'rats']) groups.uaCreateGroup({ name });
  expect(names()).toEqual([kNewGroupName, `${kNewGroupName} (1)`, 'Rats', 'Rats (1)', 'rats']);
  expect(groups.createGroup('other', kNoGroup).name).toBe(`${kNoGroup} (1)`);
  const [first, , rats] = groups.savedGroups;
  groups.uaSetGroupName(first?.id ?? '', 'Rats');
  groups.uaSetGroupName(rats?.id ?? '', 'Rats');
  expect(names().slice(0, 3)).toEqual(['Rats (2)', `${kNewGroupName} (1)`, 'Rats']);
  vi.spyOn(console, 'trace').mockImplementation(() => {});
  expect(() => groups.uaSetGroupName('unknown', '')).toThrow('requireExists failed');
});

test('a new group shows its properties, and leaves the others when it goes', () => {
  getUIStore()?.persistentStore?.activeProperties.set('before');
  groups.uaCreateGroup({ groupId: 'id', name: 'Rats' });
  expect([groups.activeGroupId, shownProperties()]).toEqual(['id', 'GroupProperties']);
  history.undo();
  expect([names(), shownProperties()]).toEqual([[], 'before']);
  history.redo();
  groups.uaDeleteGroup('id');
  expect([names(), shownProperties()]).toEqual([[], 'Default']);
  history.undo();
  expect([names(), shownProperties()]).toEqual([['Rats'], 'GroupProperties']);
});

test('members are known by name', () => {
  const group = groups.createGroup('id', 'Rats');
  groups.addGroup(group);
  const [b, a] = subjects('Beta', 'Alpha');
  for (const subject of [b, a, b]) if (subject) group.uaAddSubjectToGroup(subject);
  expect([members(group), group.hasSubject('ALPHA')]).toEqual([['beta', 'alpha', 'beta'], true]);
  history.undo();
  expect(members(group)).toEqual(['beta', 'alpha']);
  history.redo();
  expect([group.hasCandidateSubjects(subjects('', 'ALPHA')), group.hasCandidateSubjects(subjects('c'))]).toEqual([
    false,
    true,
  ]);
  if (b) group.uaRemoveSubjectFromGroup(b);
  expect(members(group)).toEqual(['alpha']);
  history.undo();
  group.uaRemoveAllSubjects();
  expect(members(group)).toEqual([]);
  history.undo();
  expect(members(group)).toEqual(['alpha', 'beta']);
});

test('typing makes one step', () => {
  groups.uaCreateGroup({ groupId: 'id' });
  const group = groups.get('id');
  for (const comments of ['a', 'ab', 'abc']) group?.uaSetComments(comments);
  expect([history.actions.length, group?.comments, history.undoDescription]).toEqual([2, 'abc', 'Set group comments']);
  history.undo();
  expect(group?.comments).toBe('');
});

test('groups and what was done to them come back from their records', () => {
  groups.uaCreateGroup({ groupId: 'id', name: 'Rats' });
  groups.get('id')?.uaAddSubjectToGroup(new SubjectDescriptor('alpha'));
  const record = groups.write();
  expect(Groups.read(record).write()).toEqual(record);
  const [{ version, ...state } = { version: 0 }] = record.savedGroups;
  expect(Groups.read({ savedGroups: [{ state, version: 1 } as never], version: 1 }).write().savedGroups).toEqual(
    record.savedGroups,
  );

  groups.get('id')?.uaRemoveAllSubjects();
  groups.uaDeleteGroup('id');
  const context = new PersistenceContextImpl();
  const stored = JSON.parse(JSON.stringify(history.actions.map(action => writeUserAction(action, context))));
  const project = { groups: new Groups() };
  const readContext = new PersistenceContextImpl();
  const actions = stored.map((action: unknown) => readUserAction(action, readContext) as AnyUserAction);
  for (const action of actions) {
    action.setActionSubject(project);
    action.do();
  }
  expect(project.groups.savedGroups).toEqual([]);
  for (const action of actions.toReversed()) action.undo();
  expect(project.groups.savedGroups).toEqual([]);
});
