import type { ProjectUserActionV2 } from 'libs/undohistory';
import { invokeAsyncUserAction } from 'libs/undohistory';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { fullPathFromRecordingId } from 'libs/varn-recordings/recording-name-utils';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { useMockProjectSys as runWithoutEngine } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, test, vi } from 'vitest';
import { SetRecordingIdAction } from './actions/set-recording-id-action';
import { kScheduledRecordingsModelId } from './known-models';
import { setGlobalProjectInstance } from './project-access';
import type { ActionPhase, RecordingAction } from './project-events';
import { ProjectImpl } from './project-impl';
import { kTestRecordingsProvider, type TestRecordings } from './testing/test-recordings';
import { openTestWindow } from './testing/test-window';

const host = getHost();
const { history, reports, setServices } = openTestWindow();
runWithoutEngine();

let project: ProjectImpl;
let recordings: TestRecordings;
let number = 0;
const actions: string[] = [];
const chart = {
  activeSubjectSet: undefined as { recordingId: string } | undefined,
  chartView: undefined as object | undefined,
  navigateToSubjectSet(set?: { recordingId: string }) {
    chart.activeSubjectSet = set;
    chart.setViewVisible(set !== undefined);
  },
  setViewVisible(isVisible: boolean) {
    chart.chartView = isVisible ? {} : undefined;
  },
  onAction: ({ type }: RecordingAction, phase: ActionPhase) => actions.push(`${type} ${phase.type}`),
};
const ids = () => recordings.recordingHolders.map(({ recordingId }) => recordingId);
const filesLeft = () =>
  host.list(project.getProjectFolderPath()).flatMap(({ name }) => (name.endsWith('c') ? name : []));

beforeEach(async () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  vi.spyOn(console, 'trace').mockImplementation(() => {});
  setServices({ models: [kTestRecordingsProvider, { id: 'Chart', modelFactory: () => chart as object }] });
  const path = makeProjectFilePath(`${host.facts.documents}/${++number}`, 'Study');
  project = new ProjectImpl(path);
  setGlobalProjectInstance(project);
  await project.init(path);
  recordings = project.recordings as TestRecordings;
  Object.assign(history, { actions: [], currentPositionIndex: -1 });
  chart.activeSubjectSet = undefined;
  actions.length = reports.length = 0;
});

test('a new recording comes and goes with undo and redo; its snapshot is written once', async () => {
  project.searches.setActiveSearch([{ name: 'ada', type: 'SUBJECT' }]);
  const { value: recording } = await project.createSessionAsync();
  expect([ids(), recording.id]).toEqual([['Recording 1.vtxrec'], 'Recording 1.vtxrec']);
  expect(project.searches.activeSearch.isTagsSearch, 'the list would not show it').toBe(false);
  await history.undo();
  expect([ids(), project.recordingsToDelete.size]).toEqual([[], 1]);
  await history.redo();
  expect([ids(), project.recordingsToDelete.size]).toEqual([['Recording 1.vtxrec'], 0]);
  expect(recording).toMatchObject({ snapshots: 1, isDisposed: false });
  const type = 'CreateRecordingDefaultSettingsAction';
  expect(actions).toEqual([`${type} do`, `${type} undo`, `${type} redo`]);
});

test('an import that fails gives no other recording in place of its own', async () => {
  await project.createSession();
  const outcome = await project.importFileAsync('/damaged.QELDAT');
  expect(outcome.error).toBe(
    'Import file action failed to create recording for file: /damaged.QELDAT. The file is damaged',
  );
  expect(reports.join()).toContain('The file is damaged');
  expect((await project.importFileAsync('/good.qeldat')).value.id).toBe('Recording 2.vtxrec');
  expect((await project.importFileAsync('/a.txt')).error).toBe(
    'Import file failed: unsupported extension for file: /a.txt',
  );
  expect(project.recordingIsLoading).toBe(false);
});

test.each([true, false])(
  'a recording that cannot be made changes nothing of what is shown; the chart is visible: %s',
  async isVisible => {
    for (let i = 0; i < 3; i++) await project.createSession();
    const shown = { recordingId: 'Recording 1.vtxrec' };
    chart.navigateToSubjectSet(shown);
    chart.setViewVisible(isVisible);
    project.searches.setActiveSearch([{ name: 'ada', type: 'SUBJECT' }]);
    const showNew = ({ recording }: RecordingAction, { type }: ActionPhase) => {
      if (type !== 'undo') chart.navigateToSubjectSet({ recordingId: (recording as { id: string }).id });
    };
    vi.spyOn(project, 'onAction').mockImplementation(showNew);
    const makeHolder = recordings.makeRecordingHolder.bind(recordings);
    vi.spyOn(recordings, 'makeRecordingHolder').mockImplementationOnce(id => {
      const holder = makeHolder(id);
      vi.spyOn(holder.storage, 'writeFirstSnapshot').mockRejectedValue(new Error('The disk is full'));
      return holder;
    });
    expect((await project.createSessionAsync()).isError).toBe(true);
    expect([ids().length, chart.activeSubjectSet, chart.chartView !== undefined]).toEqual([3, shown, isVisible]);
    expect(project.searches.activeSearch.isTagsSearch).toBe(true);

    // What is made is gone from the chart with an undo, and the same is there again.
    await project.createSession();
    expect([chart.activeSubjectSet?.recordingId, chart.chartView]).toEqual(['Recording 5.vtxrec', {}]);
    await history.undo();
    expect([chart.activeSubjectSet, chart.chartView !== undefined]).toEqual([shown, isVisible]);
  },
);

test('a recording can be deleted beside one that cannot be opened, which the chart cannot show', async () => {
  for (let i = 0; i < 3; i++) await project.createSession();
  Object.assign(recordings.recordingHolders[0] as object, { recording: undefined });
  chart.navigateToSubjectSet({ recordingId: 'Recording 2.vtxrec' });
  await project.uaDeleteSession('Recording 2.vtxrec');
  expect(chart.activeSubjectSet?.recordingId).toBe('Recording 3.vtxrec');
});

test('files go to the service that takes them; the user learns of those that nobody takes', () => {
  const importFileAsync = vi.spyOn(project, 'importFileAsync').mockResolvedValue(partialImpl({}));
  setServices({
    fileImportHandler: (_project, _path, extension) => (extension === '.Calc' ? 'handled' : 'not handled'),
  });
  const folder = getHost().facts.documents;
  for (const file of ['/a.Calc', '/b.qelcht', '/c.txt', folder]) project.importFile(file);
  expect(importFileAsync.mock.calls).toEqual([['/b.qelcht']]);
  expect(reports).toEqual([
    'File not imported: Import file failed: unsupported extension for file: /c.txt',
    `File not imported: Folders cannot be imported, only the files in them: ${folder}`,
  ]);
});

test('a deleted recording returns to its place, or goes to the trash when the project closes', async () => {
  for (let i = 0; i < 3; i++) await project.createSession();
  chart.activeSubjectSet = { recordingId: 'Recording 1.vtxrec' };
  await project.uaDeleteSession('Recording 1.vtxrec');
  expect(chart.activeSubjectSet?.recordingId).toBe('Recording 2.vtxrec');
  await history.undo();
  expect(ids()).toEqual([1, 2, 3].map(i => `Recording ${i}.vtxrec`));
  await history.redo();
  await project.uaDeleteSession('Recording 3.vtxrec');
  await history.undo();
  expect(() => project.uaDeleteSession('unknown')).toThrow('Cannot find session with id: unknown');

  project.error = true;
  await project.commitRecordingDeletions();
  expect(filesLeft()).toHaveLength(3);
  project.error = false;
  await project.commitRecordingDeletions();
  expect(filesLeft().sort()).toEqual(['Recording 2.vtxrec', 'Recording 3.vtxrec']);
  await project.close();
  expect(console.error).not.toHaveBeenCalledWith(expect.stringContaining('disposed twice'));
});

test('a recording that is about to sample stays: it would go on unseen', async () => {
  const { value: recording } = await project.createSessionAsync();
  Object.defineProperty(recording, 'idle', { value: false });
  expect([history.canUndo, history.isNextUndoBlocking]).toEqual([false, true]);
});

test('a recording that is sampling, or is copied by a schedule, stays', async () => {
  const { value: recording } = await project.createSessionAsync();
  Object.assign(recording, { isSampling: true });
  expect([history.canUndo, history.isNextUndoBlocking]).toEqual([false, true]);
  await invokeAsyncUserAction(() => project.uaDeleteSession(recording.id));
  expect(reports.join()).toContain('Action is disabled while sampling');
  Object.assign(recording, { isSampling: false });

  const state = { sourceRecordingId: recording.id };
  const setSourceRecordingId = (id: string) => Object.assign(state, { sourceRecordingId: id });
  const schedule = { state, sampler: { state: { enabled: true } }, setSourceRecordingId };
  project.addProjectModel(kScheduledRecordingsModelId, schedule as object);
  expect(history.actions[0]?.blockUndoRedo).toBe('Cannot delete the source recording');
  expect(ids()).toHaveLength(1);
  await project.uaSetRecordingName(recordings.recordingHolders[0], 'Rat');
  expect(state.sourceRecordingId).toBe('Rat.vtxrec');

  // One that the schedule has made lets the user undo what he had done before, and stays as well.
  await project.createSessionFromRecordingAsync(recording, { leavesUndone: true });
  setSourceRecordingId(ids()[1]!);
  Object.assign(history, { mustLeaveData: (_action: object, getsData: boolean) => getsData });
  await history.undo();
  expect([ids(), history.undoDescription]).toEqual([['Rat.vtxrec', state.sourceRecordingId], 'Set recording name']);
  Object.assign(history, { mustLeaveData: undefined });
});

test('a rename is announced before it is done, whichever way', async () => {
  await project.createSession();
  const written: string[] = [];
  const saveSnapshots = vi.fn(async () => {});
  Object.assign(history, {
    saveSnapshots,
    writeActionToStorage: ({ originalId, recordingId, prospective }: SetRecordingIdAction) =>
      written.push(`${originalId} to ${recordingId} ${prospective}, now ${ids()}`),
  });
  const [holder] = recordings.recordingHolders;
  await project.uaSetRecordingName(holder, 'Rat');
  expect([ids(), project.getCurrentRecordingId('Recording 1.vtxrec')]).toEqual([['Rat.vtxrec'], 'Rat.vtxrec']);
  await history.undo();
  await history.redo();
  expect(written).toEqual([
    'Recording 1.vtxrec to Rat.vtxrec true, now Recording 1.vtxrec',
    'Rat.vtxrec to Recording 1.vtxrec true, now Rat.vtxrec',
    'Recording 1.vtxrec to Rat.vtxrec true, now Recording 1.vtxrec',
  ]);
  await history.actions.at(-1)?.postExecuteComplete?.();
  expect(saveSnapshots).toHaveBeenCalledOnce();

  const prospective = new SetRecordingIdAction({ project, inputs: { originalId: 'Rat.vtxrec', recordingId: 'x' } });
  prospective.prospective = true;
  await prospective.do();
  expect(ids()).toEqual(['Rat.vtxrec']);
  Object.assign(history, { saveSnapshots: undefined, writeActionToStorage: undefined });
});

test.each(['../other', '.hidden', 'a/b', ''])('a recording cannot be called "%s"', async name => {
  await project.createSession();
  expect(() => project.uaSetRecordingName(recordings.recordingHolders[0], name)).toThrow('cannot contain');
});

test.each(['../Study/x.vtxrec', '/etc/passwd', '..', '', 'a/../../b', '.'])('the id "%s" leads nowhere', async id => {
  expect(() => fullPathFromRecordingId('/projects/Rat', id)).toThrow('does not lie in the folder of its project');
});

test('a file in the project folder that is taken in stays when that is undone, but not a copy made for it', async () => {
  for (const name of ['found.vtxrec', 'copy.vtxrec']) {
    host.writeText(`${project.getProjectFolderPath()}/${name}`, '');
    await project.uaAddRecordingToProject(name, { isCopy: name === 'copy.vtxrec' });
  }
  expect(ids()).toEqual(['found.vtxrec', 'copy.vtxrec']);
  expect(actions).toEqual(['AddRecordingToProjectAction do', 'AddRecordingToProjectAction do']);
  await history.undo();
  await history.redo();
  expect(ids()).toEqual(['found.vtxrec', 'copy.vtxrec']);
  await history.undo();
  await history.undo();
  await project.commitRecordingDeletions();
  expect([ids(), filesLeft()]).toEqual([[], ['found.vtxrec']]);
  expect(() => project.uaAddRecordingToProject('../found.vtxrec')).toThrow('does not lie');
});

test('a recording can start with the settings of another one', async () => {
  const { value: source } = await project.createSessionAsync();
  const { value: copy } = await project.createSessionFromRecordingAsync(source, { name: 'Copy' });
  expect([ids().length, recordings.get(copy.id) === copy]).toEqual([2, false]);
  expect(actions.at(-1)).toBe('CreateRecordingAction do');
});

test('a recording that could not be made leaves no file', async () => {
  const { value: source } = await project.createSessionAsync();
  source.clone = async () => {
    throw new Error('no copy');
  };
  expect((await project.createSessionFromRecordingAsync(source)).error).toBe('no copy');
  expect(filesLeft()).toHaveLength(2);
  await project.commitRecordingDeletions();
  expect([ids(), filesLeft()]).toEqual([['Recording 1.vtxrec'], ['Recording 1.vtxrec']]);
});

test('stored actions do in another session what they did in the first', async () => {
  await project.createSession();
  await project.uaSetRecordingName(recordings.recordingHolders[0], 'Rat');
  await project.uaDeleteSession('Rat.vtxrec');
  const records = history.actions.map(action => (action as ProjectUserActionV2).doWrite(value => value));
  expect(records.map(record => Object.keys(record).slice(11))).toEqual([
    ['addedDeviceHolders', 'recordingId'],
    ['originalId', 'prospective', 'recordingId'],
    ['originalRecordingIndex', 'recordingId', 'keepsFile'],
  ]);
  expect(records[0]).toMatchObject({ actionType: 13, userActionKind: 'project', recordingId: 'Recording 1.vtxrec' });

  for (const { recordingId } of recordings.recordingHolders) recordings.remove(recordingId);
  for (const record of records) {
    const action = readUserAction(JSON.parse(JSON.stringify(record))) as ProjectUserActionV2;
    action.setActionSubject(project);
    await history.execute(action, true);
  }
  expect(ids()).toEqual([]);
  expect(history.actions.at(-1)?.shortDescription).toBe("Remove recording 'Rat'");
});

test('the number of calculations on a selection stays within its limits', () => {
  project.setSelectionPropertiesCalc('Mean');
  for (const name of ['A', 'B', 'C', 'D', 'E']) project.setSelectionPropertiesCalc(name);
  expect(project.selectionCalculationClassNames).toEqual(['Mean', 'A', 'B', 'C', 'D']);
  project.setSelectionPropertiesCalc('B');
  expect(project.selectionCalculationClassNames).toEqual(['Mean', 'A', 'C', 'D']);
});
