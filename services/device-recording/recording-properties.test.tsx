// @vitest-environment jsdom
import { act, cleanup, fireEvent, screen, within } from '@testing-library/react';
import { WorkspaceProject } from 'app/projects/workspace-project';
import type { TestEngine } from 'engine/testing/start-engine';
import { SubjectDescriptor } from 'libs/chart-dataset/subject-descriptor';
import { fakeLayout } from 'libs/components/testing/fake-layout';
import { preparePageForPopups } from 'libs/components/testing/prepare-page-for-popups';
import { renderInTheme } from 'libs/components/testing/render-in-theme';
import type { MenuItemTemplate } from 'libs/service-api/service-api-interfaces';
import { getUndoHistory } from 'libs/undohistory/index';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import type { ProjectImpl } from 'libs/varn-project/project-impl';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import type { Recording } from 'libs/varn-recordings/recording';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { when } from 'mobx';
import { getHost } from 'shell/host/current-host';
import { afterAll, afterEach, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { ServiceImpl } from './device-recording-service';
import { makeRecordingPropertiesModel, type RecordingPropertiesModel } from './recording-properties-model';
import { RecordingPropertiesView } from './recording-properties-view';
import type { Recordings } from './recordings';
import { openProjectWindow } from './testing/project-window';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
// The engine's half in Node.js would not take the bytes of a page for bytes.
vi.hoisted(() => {
  globalThis.Uint8Array = Object.getPrototypeOf(Buffer);
});
let engine: TestEngine;
const { uiStore, getReports } = openProjectWindow();
let session: WorkspaceProject;
let project: ProjectImpl;
let recording: Recording;
let model: RecordingPropertiesModel;

fakeLayout();
preparePageForPopups();
beforeAll(async () => {
  engine = await startEngineWithDevices();
});
afterAll(() => engine.stop());
beforeEach(async () => {
  const folder = `${getHost().facts.documents}/${performance.now()}`;
  getHost().makeFolder(folder, 'make');
  session = new WorkspaceProject(makeProjectFilePath(folder, 'Study'), true);
  expect(await session.init()).toBe(true);
  project = session.projectModel!;
  const recordings = project.recordings as Recordings;
  recording = recordings.openedRecordings[0]!;
  recordings.selectRecording(recording);
  model = makeRecordingPropertiesModel(project);
});
afterEach(async () => {
  cleanup();
  model.dispose();
  expect(getReports()).toEqual([]);
  await session.close();
});

const namesOf = (all: readonly { name: string }[]) => all.map(({ name }) => name);
const click = (element: Element) => act(async () => void fireEvent.click(element));
const type = (element: Element, text: string) =>
  act(async () => void fireEvent.change(element, { target: { value: text } }));
const enter = (element: Element) => act(async () => void fireEvent.keyDown(element, { key: 'Enter' }));

test('a name that is typed becomes the name of the file once, when it has come to rest', async () => {
  vi.useFakeTimers({
    toFake: ['setTimeout', 'clearTimeout', 'performance', 'requestAnimationFrame', 'cancelAnimationFrame'],
  });
  const rename = vi.spyOn(project, 'uaSetRecordingName');
  for (const text of ['R', 'Ra', 'Rat']) model.setRecordingName(text);
  expect([model.getRecordingName, recording.name === 'Rat']).toEqual(['Rat', false]);
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  await vi.waitFor(() => expect(recording.id).toBe('Recordings/Rat.vtxrec'));
  model.setRecordingName('Rat', true);
  model.setRecordingName('', true);
  expect(rename).toHaveBeenCalledOnce();
  expect(model.existingRecordingPath).toMatch(/Rat\.vtxrec$/);
});

test('a name that no file has on Windows is mended when it is typed to its end', async () => {
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] });
  const rename = vi.spyOn(project, 'uaSetRecordingName');
  model.setRecordingName('Con');
  await vi.advanceTimersByTimeAsync(2000);
  vi.useRealTimers();
  expect([rename.mock.calls, model.getRecordingName]).toEqual([[], 'Con']); // it may become "Control"
  model.commitRecordingName();
  await vi.waitFor(() => expect([recording.name, model.getRecordingName]).toEqual(['Con_', 'Con_']));
});

test('the last name that is typed counts, also while the drive is still at the one before', async () => {
  const rename = vi.spyOn(project, 'uaSetRecordingName');
  const { name } = recording;
  for (const typed of ['Rat', 'Rat', name]) model.setRecordingName(typed, true);
  expect([rename.mock.calls.length, recording.name, model.getRecordingName]).toEqual([2, name, name]);
  await Promise.all(rename.mock.results.map(({ value }) => value));
  await vi.waitFor(() => expect([recording.name, model.getRecordingName]).toEqual([name, name]));
  expect(project.recordings.recordingHolders.map(holder => holder.recordingId)).toEqual([`Recordings/${name}.vtxrec`]);
});

test('names are shown everywhere from when they are given, however late the drive is, unless no file can get them', async () => {
  await project.createSession();
  const { recordingHolders: holders, openedRecordings } = project.recordings as Recordings;
  const shown = () => [holders, openedRecordings, openedRecordings.map(({ dataset }) => dataset.metadata)].map(namesOf);
  const ids = holders.map(({ recordingId }) => recordingId);
  const former = namesOf(holders);
  const renames = holders.map((holder, i) => project.uaSetRecordingName(holder, `Rat ${i}`));
  expect([shown(), holders.map(({ recordingId }) => recordingId)]).toEqual([Array(3).fill(['Rat 0', 'Rat 1']), ids]);
  await Promise.all(renames);
  expect(holders.map(({ recordingId }) => recordingId)).toEqual(ids.map((_, i) => `Recordings/Rat ${i}.vtxrec`));

  vi.spyOn(project.datasetPaths, 'renameRecording').mockRejectedValueOnce(new Error('The drive is gone.'));
  const failed = project.uaSetRecordingName(holders[0]!, former[0]!);
  expect(model.getRecordingName).toBe(former[0]);
  await expect(failed).rejects.toThrow('The drive is gone.');
  expect(shown()).toEqual(Array(3).fill(['Rat 0', 'Rat 1']));
  resetNotificationsStore();
});

test('a name that was given up is free for the next recording, and one that was given for none, however late the drive is', async () => {
  await project.createSession();
  const recordings = project.recordings as Recordings;
  const [first, second] = recordings.recordingHolders;
  const rename = (holder = first!, name = '') => project.uaSetRecordingName(holder, name);
  const renames = [rename(first, 'Recording 3'), rename(first, 'Rat'), rename(second, 'Recording 3')];
  await Promise.all([...renames, project.createSession()]);
  expect(namesOf(recordings.recordingHolders)).toEqual(['Rat', 'Recording 3', 'Recording 4']);
});

test('an undo of a name is shown at once, too', async () => {
  const former = recording.name;
  await project.uaSetRecordingName(project.recordings.recordingHolders[0]!, 'Rat');
  const undone = session.actionsHistory!.undo();
  expect([recording.name, recording.id]).toEqual([former, 'Recordings/Rat.vtxrec']);
  await undone;
  const redone = session.actionsHistory!.redo();
  expect([recording.name, recording.id]).toEqual(['Rat', `Recordings/${former}.vtxrec`]);
  await redone;
});

test('a recording that is still being made has the name that it is given', async () => {
  const made = project.createSession();
  await when(() => project.recordings.recordingHolders.length > 1);
  const [, holder] = (project.recordings as Recordings).recordingHolders;
  expect(session.actionsHistory?.whenMade(holder!)).toBeDefined();
  const renamed = project.uaSetRecordingName(holder!, 'Rat');
  expect(holder?.name).toBe('Rat');
  await Promise.all([made, renamed]);
  expect([holder?.recordingId, holder?.name]).toEqual(['Recordings/Rat.vtxrec', 'Rat']);
});

test('the name is that of the recording that is shown, whatever was typed for another one', async () => {
  const recordings = project.recordings as Recordings;
  model.setRecordingName('Rat', true);
  await vi.waitFor(() => expect(recording.name).toBe('Rat'));
  await project.uaCreateSessionFromRecording(recording);
  const [other] = recordings.openedRecordings.filter(({ id }) => id !== recording.id);
  if (other) recordings.selectRecording(other);
  expect(model.getRecordingName).toBe(model.activeRecordingHolder?.name);
  expect(model.getRecordingName).not.toBe('Rat');
});

test('a name that has not come to rest is kept when another recording is named', async () => {
  model.setRecordingName('Rat');
  const made = project.createSession();
  model.setRecordingName('Mouse', true);
  await made;
  await vi.waitFor(() =>
    expect(namesOf((project.recordings as Recordings).recordingHolders)).toEqual(['Rat', 'Mouse']),
  );
});

test('when its view closes, the panel shows the recording that was in it', async () => {
  await project.createSession();
  const [, second] = (project.recordings as Recordings).openedRecordings;
  vi.spyOn(project, 'getActiveRecording').mockReturnValue(second);
  project.onEvent({ type: 'ActiveItemDidClose', data: undefined });
  expect(model.activeRecording).toBe(second);
});

test('recordings get back the names that they had when all is undone and redone', async () => {
  const history = session.actionsHistory!;
  const names = () => (project.recordings as Recordings).recordingHolders.map(({ name }) => name);
  const [first] = names();
  await project.uaSetRecordingName(project.recordings.recordingHolders[0]!, 'Rat 1');
  await project.createSession();
  await project.uaSetRecordingName(project.recordings.recordingHolders[1]!, 'Rat 2');
  for (let i = 0; i < 3; i++) await history.undo();
  expect(names()).toEqual([first]);
  for (let i = 0; i < 3; i++) await history.redo();
  expect(names()).toEqual(['Rat 1', 'Rat 2']);
});

test('the field of the name gives the keyboard back once the recording has it, and says which names cannot be used', async () => {
  renderInTheme(<RecordingPropertiesView model={model} />);
  const field = screen.getByLabelText<HTMLInputElement>('Recording name');
  field.focus();
  await type(field, 'Rat');
  await enter(field);
  await vi.waitFor(() => expect(recording.name).toBe('Rat'));
  expect(document.activeElement).not.toBe(field);
  field.focus();
  await type(field, 'Rat/1');
  await enter(field);
  expect(screen.getByRole('alert').textContent).toMatch(/^Recording name cannot start with a \./);
  await type(field, 'R'.repeat(300));
  await enter(field);
  expect(screen.getByRole('alert').textContent).toBe('Recording name is too long');
  expect(document.activeElement).toBe(field);
  await act(async () => field.blur());
  expect([field.value, recording.name, screen.queryByRole('alert')]).toEqual(['Rat', 'Rat', null]);
  field.focus();
  await type(field, ' ');
  await enter(field);
  await act(async () => field.blur());
  expect([field.value, recording.name], 'blanks are no name').toEqual(['Rat', 'Rat']);
});

test('subjects get names, signals and groups', async () => {
  renderInTheme(<RecordingPropertiesView model={model} />);
  // The place of the groups is kept, so that naming a subject moves nothing.
  expect(screen.getByText('Group(s)').nextSibling?.textContent).toBe('Name the subject first');
  await type(screen.getByLabelText('Subject name'), 'Ada');
  await enter(screen.getByLabelText('Subject name'));
  expect(recording.dataset.subjects.allChannelsSubject.name).toBe('ada');

  await click(screen.getByLabelText('Multiple subjects'));
  await click(screen.getByText('Edit...'));
  const list = within(screen.getByLabelText('Subjects of this recording'));
  await type(list.getByLabelText('New subject'), 'Bo ');
  await click(list.getByText('Create'));
  const box = () => within(list.getByLabelText('bo'));
  expect(box().getByText('No signals selected.')).toBeTruthy();
  await click(box().getByLabelText('Choose the signals of this subject'));
  const [first] = recording.dataset.signals.recorded;
  await click(screen.getByLabelText(`Toggle signal ${first!.displayName}`));
  expect(recording.dataset.subjects.userDefinedSubjects.map(({ name }) => name)).toContain('bo');
  expect(first!.subject.name).toBe('bo');

  const [output] = box().getAllByLabelText('Add output to subject');
  await click(output!);
  expect(recording.dataset.subjects.getOutputsForSubject('bo')).toHaveLength(1);

  const groups = box().getByPlaceholderText('Add subject to group(s)');
  await act(async () => groups.focus());
  await type(groups, 'Controls');
  await enter(groups);
  expect(project.groups.savedGroups.map(({ name, subjects }) => [name, subjects.map(one => one.name)])).toEqual([
    ['Controls', ['bo']],
  ]);

  const name = box().getByLabelText('Subject name');
  await type(name, 'Bob');
  await enter(name);
  const subjectsOf = () => [first!.subject.name, recording.dataset.subjects.outputSubjects[0]?.subject.name];
  expect(subjectsOf()).toEqual(['bob', 'bob']);
  await getUndoHistory().undo();
  expect(subjectsOf()).toEqual(['bo', 'bo']);
  await getUndoHistory().redo();
  expect(subjectsOf()).toEqual(['bob', 'bob']);
});

test('a subject without signals takes its outputs and groups along to another name', async () => {
  renderInTheme(<RecordingPropertiesView model={model} />);
  await click(screen.getByLabelText('Multiple subjects'));
  await click(screen.getByText('Edit...'));
  const list = within(screen.getByLabelText('Subjects of this recording'));
  await type(list.getByLabelText('New subject'), 'Evv');
  await click(list.getByText('Create'));
  const box = within(list.getByLabelText('evv'));
  await click(box.getAllByLabelText('Add output to subject')[0]!);
  const groups = box.getByPlaceholderText('Add subject to group(s)');
  await act(async () => groups.focus());
  await type(groups, 'Treated');
  await enter(groups);
  const members = () => project.groups.savedGroups.flatMap(({ subjects }) => subjects);
  const has = (name: string) => [
    recording.dataset.subjects.getOutputsForSubject(name).length,
    members().filter(member => member.nameMatches(name)).length,
  ];
  expect(has('evv')).toEqual([1, 1]);
  project.groups.savedGroups[0]?.addSubject(new SubjectDescriptor('eve')); // as she is in another recording
  const field = box.getByLabelText('Subject name');
  await type(field, 'Eve');
  await enter(field);
  expect([has('evv'), has('eve')]).toEqual([
    [0, 0],
    [1, 1],
  ]);
});

test('the menu samples into the recording that is shown, which then cannot be deleted', async () => {
  const service = new ServiceImpl('Device Recording');
  const item = (label: string): MenuItemTemplate | undefined =>
    service
      .getMenu(project)
      .flatMap(({ submenu = [] }) => submenu)
      .find(one => one.label === label);
  expect(service.getMenu()).toEqual([]);
  expect([item('New &Recording')?.enabled, item('&Start Recording')?.enabled]).toEqual([false, false]);

  vi.spyOn(project, 'getActiveRecording').mockReturnValue(recording);
  expect([item('New &Recording')?.enabled, item('&Start Recording')?.enabled]).toEqual([true, true]);
  uiStore.onFatalError('The project could not be saved', 'The disk is full');
  expect(item('&Start Recording')?.enabled, 'where nobody would see it').toBe(false);
  uiStore.setAppStatus(AppStatus.Ready);
  item('&Start Recording')?.click?.();
  await engine.clock.advance(1);
  expect([recording.isSampling, model.canDeleteRecording]).toEqual([true, false]);
  item('&Stop Recording')?.click?.();
  await engine.clock.advance(1);
  expect([recording.isSampling, model.canDeleteRecording]).toEqual([false, true]);

  model.deleteRecording();
  await vi.waitFor(() => expect(project.recordings.recordingHolders).toHaveLength(0));
  expect(uiStore.idOfActiveProperties).toBeUndefined();
});
