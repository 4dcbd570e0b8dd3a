// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import { setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import type { TestRecordings } from 'libs/varn-project/testing/test-recordings';
import { kTestRecordingsProvider } from 'libs/varn-project/testing/test-recordings';
import { openTestWindow } from 'libs/varn-project/testing/test-window';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { useMockProjectSys as runWithoutEngine } from 'libs/zorbel';
import { observable, runInAction } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { GroupProperties } from './group-properties';
import { GroupsPanel } from './groups-list';
import type { GroupsProjectModel } from './groups-project-model';
import { ServiceImpl } from './groups-service';

const { setServices, reports } = openTestWindow();
runWithoutEngine();
afterEach(cleanup);

const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');
const subjects = observable.array<SubjectDescriptor>([], { deep: false });

const open = async (record?: unknown) => {
  const project = record ? ProjectImpl.read(path, record) : new ProjectImpl(path);
  setGlobalProjectInstance(project);
  Object.defineProperty(project.recordings, 'allSubjects', { get: () => subjects, configurable: true });
  await project.init(path);
  return { project, model: project.getProjectModelById('Groups') as GroupsProjectModel };
};
const setSubjects = (...names: string[]) =>
  runInAction(() => subjects.replace(names.map(name => new SubjectDescriptor(name))));

beforeEach(() => {
  reports.length = 0;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  setServices(new ServiceImpl('Groups'), { models: [kTestRecordingsProvider] });
  setSubjects('ada', 'bo');
});

it('drops members that no recording has, but not while one of them is unknown', async () => {
  const { project, model } = await open();
  const group = project.groups.createGroup('1', 'Controls');
  project.groups.addGroup(group);
  for (const subject of subjects) group.addSubject(subject);
  const names = (of = group) => of.subjects.map(({ name }) => name);
  setSubjects('bo', 'cy');
  expect(names()).toEqual(['bo']);

  // One that does not open.
  const recordings = project.recordings as TestRecordings;
  recordings.addRecordingHolder(recordings.makeRecordingHolder('lost.vtxrec'));
  setSubjects();
  expect(names()).toEqual(['bo']);
  runInAction(() => recordings.recordingHolders.splice(0));
  expect(names()).toEqual([]);

  group.addSubject(new SubjectDescriptor('bo'));
  const record = JSON.parse(JSON.stringify(project.write()));
  setSubjects('bo');
  const reopened = await open(record);
  expect(reports).toEqual([]);
  expect(names(reopened.model.allGroups[0])).toEqual(['bo']);
  setSubjects();
  expect(names(reopened.model.allGroups[0])).toEqual([]);

  // One that was deleted before the program was killed, and may come back.
  reopened.project.putAsideRecording(recordings.makeRecordingHolder('deleted.vtxrec'));
  reopened.model.allGroups[0]?.addSubject(new SubjectDescriptor('bo'));
  setSubjects('cy');
  expect(names(reopened.model.allGroups[0])).toEqual(['bo']);
  expect(() => model.setActiveGroup(undefined)).toThrow('Unable to find group');
});

it('makes, fills, names and deletes a group', async () => {
  const { project, model } = await open();
  renderInTheme(
    <>
      <GroupsPanel model={model} />
      <GroupProperties model={model.groupProperties} />
    </>,
  );
  expect(screen.getByText('No groups have been created in this project.')).toBeTruthy();
  const click = (element: Element) => act(async () => void fireEvent.click(element));
  await click(screen.getByTitle('Create new group'));
  const [group] = project.groups.savedGroups;
  expect(project.uiPersistentStore.activeProperties.id).toBe('GroupProperties');
  cleanup(); // the store of the test window is not observed
  renderInTheme(<GroupProperties model={model.groupProperties} />);

  const name = screen.getByLabelText<HTMLInputElement>('Group name');
  fireEvent.change(name, { target: { value: 'Controls' } });
  await act(async () => void fireEvent.keyDown(name, { key: 'Enter' }));
  fireEvent.change(screen.getByLabelText('Comments'), { target: { value: 'fasted' } });
  expect([group.name, group.comments]).toEqual(['Controls', 'fasted']);

  await act(async () => {
    for (const subject of subjects) group.uaAddSubjectToGroup(subject);
  });
  const members = within(screen.getByLabelText('Group members'));
  await click(members.getByTitle("Remove 'ada' from group"));
  expect(group.subjects.map(subject => subject.name)).toEqual(['bo']);
  expect(model.groupProperties.maybeActiveGroup?.candidateSubjects.map(subject => subject.name)).toEqual(['ada']);
  await click(screen.getByTitle('Delete this group'));
  expect(project.groups.savedGroups).toEqual([]);
});
