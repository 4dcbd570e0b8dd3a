import { startEngine } from 'engine/testing/start-engine';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { ProjectImpl } from 'libs/varn-project/project-impl';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { AppStatus } from 'libs/varn-state/varn-state-interfaces';
import { gCreateProjectSys } from 'libs/zorbel';
import { commitPromise, doWithStream } from 'libs/zorbel-sys/qel-stream';
import { getHost } from 'shell/host/current-host';
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { ProjectHolder } from './project-holder';
import { ProjectVersions, reportIfIncompatibleProjectVersion } from './project-versions';
import { openMainWindow } from './testing/main-window';

const engine = startEngine();
afterAll(() => engine.stop());
const { uiStore } = openMainWindow();
const folder = `${getHost().facts.documents}/Study`;
const path = makeProjectFilePath(folder, 'Study');
getHost().makeFolder(folder, 'make');
const read = (record: unknown) => ProjectHolder.read(path, record, new PersistenceContextImpl());
beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
});

test('the numbers of the versions are frozen', () => {
  const numbers = Object.entries(ProjectVersions).filter(([name]) => Number.isNaN(Number(name)));
  expect(numbers.map(([name, number]) => `${number} ${name}`)).toMatchInlineSnapshot(`
    [
      "0 HelpAndSupport",
      "1 SupportOldCalculations",
      "2 FixUndoRedoCalculations",
      "3 UpdateCMScripts",
      "4 DeviceManager",
      "5 LaunchV1",
      "6 MultipleDevices",
      "7 RemoveOverviewPersistence",
      "8 SelfContainedRecordings",
      "9 NoReferences",
      "10 FirstReadWrite",
      "11 HoistedState",
      "11 Latest",
    ]
  `);
});

test.each([
  [{ projectVersion: 5 }, undefined],
  [{ projectVersion: 11 }, undefined],
  [{ projectVersion: 12 }, 'v12. The latest'],
  [{ projectVersion: 4 }, 'v4. The earliest'],
  [{}, 'missing. The earliest'],
  ['no record', undefined],
])('%j is refused: %s', (record, message) => {
  uiStore.setAppStatus(AppStatus.Initialize);
  reportIfIncompatibleProjectVersion(path, record);
  expect(uiStore.anyAppError?.details.join()).toEqual(message && expect.stringContaining(message));
});

test('a record is written in the latest version, whichever it was read in', async () => {
  const project = JSON.parse(JSON.stringify(new ProjectImpl(path).write()));
  const holder = await read({ projectVersion: 10, project: { state: project } });
  expect([holder.projectVersion, holder.needsSnapshot]).toEqual([10, false]);
  expect(holder.write()).toMatchObject({ projectVersion: 11, project: { version: 6 } });
  await expect(read({ projectVersion: 9 })).rejects.toThrow('project');
  await expect(read({ projectVersion: 8, version: 2, _typeId_: 'ProjectHolder' })).rejects.toThrow('Invalid json');
});

test('a project of the object-graph format is upgraded with its recordings', async () => {
  const engineProject = gCreateProjectSys(folder);
  const { id, recording, rootStorage } = await engineProject.createNewRecording();
  const record = (_typeId_: string, version: number, members = {}) => ({ _typeId_, version, ...members });
  const snapshot = record('Recording', 3, {
    state: record('RecordingPersistState', 1, {
      dataset: record('Dataset', 3, { state: record('DatasetPersistState', 2) }),
    }),
  });
  await doWithStream(rootStorage!, 'snapshot', stream => stream.writeFile(JSON.stringify(snapshot)));
  await commitPromise(rootStorage!);
  recording?.release();
  rootStorage?.release();

  const holderOf = (recordingId: string) => record('RecordingHolder', 1, { recordingId });
  const recordings = record('Recordings', 1, { recordingHolders: [holderOf(id), holderOf('Recordings/gone.vtxrec')] });
  const group = record('GroupState', 1, { id: 'g', name: 'Controls', comments: '', subjects: [] });
  const upgraded = await read(
    record('ProjectHolder', 1, {
      projectVersion: 8,
      project: record('Project', 1, {
        state: record('ProjectState', 4, {
          timeDisplayMode: 2,
          groups: record('Groups', 1, { savedGroups: [record('Group', 1, { state: group })] }),
          uiPersistentStore: new ProjectImpl(path).write().uiPersistentStore,
          projectModels: record('ProjectModels', 1, {
            _persistedItems: [{ id: 'DeviceRecording', model: recordings }],
          }),
          views: record('Views', 1, { state: record('ViewsImplState', 1, { items: [record('TableView', 1)] }) }),
        }),
      }),
    }),
  );
  expect([upgraded.needsSnapshot, upgraded.projectVersion, upgraded.project.timeDisplayMode]).toEqual([true, 8, 2]);
  expect(upgraded.project.groups.savedGroups.map(({ name }) => name)).toEqual(['Controls']);
});
