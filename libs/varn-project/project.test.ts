/*
 * Follows a `ProjectImpl` through its life: made or read, initialized, written and closed, with a
 * mock in place of the engine's project object. Services set before a project is made decide which
 * models and tools it gets, and `reports` collects what the user would be told. Several tests
 * compare the written record with what is read from it; others have every hook fail to prove the
 * order of steps and that the sequence still runs to its end. Window, reports and services are
 * shared by all tests, so they are set anew before each one.
 */
import { BusyChecker } from 'libs/busy';
import { is } from 'libs/factory';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import type { Deserialize } from 'libs/persistence/load';
import { getVarnApi } from 'libs/varn-api/varn-api';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { useMockProjectSys as runWithoutEngine } from 'libs/zorbel';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, test, vi } from 'vitest';
import { getProject, getProjectOrThrow, setGlobalProjectInstance } from './project-access';
import type { ProjectEvent } from './project-events';
import { ProjectImpl } from './project-impl';
import { IProjectPlugin, queryFullProject, requireFullProject } from './project-interfaces';
import type { ProjectModel } from './project-model';
import { kTestRecordingsProvider, type TestRecordings } from './testing/test-recordings';
import { openTestWindow } from './testing/test-window';

const { setServices, reports, history } = openTestWindow();
runWithoutEngine();

const path = makeProjectFilePath(`${getHost().facts.documents}/Study`, 'Study');

@persistableClass('Test-Notes')
class Notes extends Persistable implements ProjectModel {
  @varnSerializable() accessor text = '';
}

/**
 * No test hands this class to a project. It turns up in `project.plugins` through its registration
 * for `IProjectPlugin`.
 */
@is(IProjectPlugin)
class Plugin {
  static readonly uuid = 'plugin';
  static read = (_state: unknown, _deserialize: Deserialize) => new Plugin();
  initialize = vi.fn();
  dispose = vi.fn();
}

beforeEach(() => {
  // Emptied in place, because the test window goes on filling this same array.
  reports.length = 0;
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  setServices({ models: [kTestRecordingsProvider, { id: 'Notes', modelFactory: () => new Notes(), persisted: true }] });
});

/**
 * The trip through JSON leaves what a file would hold, without undefined members, and gives a copy
 * that a test can change freely.
 */
const stored = (project: ProjectImpl) => JSON.parse(JSON.stringify(project.write()));

test('a project comes back as it was written', async () => {
  const project = new ProjectImpl(path);
  (project.getProjectModelById('Notes') as Notes).text = 'kept';
  project.searches.save([{ name: 'rat', type: 'SUBJECT' }]);
  project.groups.addGroup(project.groups.createGroup('id', 'Controls'));
  project.uaSetTimeMode(1);
  // The history of the test window holds the change of the time mode made just above, which is the
  // action looked for after reading.
  project.setSessionUndoHistory({ actions: history.actions, indexToDoTo: 0 });
  const record = stored(project);
  expect(record).toMatchObject({ version: 6, timeDisplayMode: 1, selectionCalculationClassNames: ['Mean'] });
  // Compares names and order, so a field that is added, dropped or moved fails here.
  expect(Object.keys(record)).toEqual([
    'views',
    'searches',
    'groups',
    'timeDisplayMode',
    'uiPersistentStore',
    'createdDate',
    'projectModels',
    'plugins',
    'selectionCalculationClassNames',
    'continuousAutoscale',
    'sessionUndoHistory',
    'version',
  ]);

  const again = ProjectImpl.read(path, record);
  expect(stored(again)).toEqual(record);
  // The same record wrapped in `state` has to read alike.
  expect(stored(ProjectImpl.read(path, { state: record }))).toEqual(record);
  expect((again.getProjectModelById('Notes') as Notes).text).toBe('kept');
  expect(again.sessionUndoHistory.actions[0]).toMatchObject({ shortDescription: 'Set time display mode' });
  expect(again.layout.main.dimensions).toEqual({ w: 1366, h: 746 });
  // A record with nothing but a version is an error and does not turn into an empty project.
  expect(() => ProjectImpl.read(path, { version: 6 })).toThrow();
});

test('a project that was left on a deleted search opens on all recordings', () => {
  const project = new ProjectImpl(path);
  const tags = [{ name: 'rat', type: 'SUBJECT' } as const];
  project.searches.save(tags);
  // Shows that the search is stored as the active one, so that the fallback below can only come
  // from the deletion.
  expect(ProjectImpl.read(path, stored(project)).searches.activeSearch.tags).toEqual(tags);
  project.searches.delete(tags);
  expect(ProjectImpl.read(path, stored(project)).searches.activeSearch.activeSearch).toBe('ALL SESSIONS');
});

test('what only a later version knows is written back as it was', () => {
  const record = stored(new ProjectImpl(path));
  // The type is unknown here, and the nested part has a number of its own, so both 1 and 2 are
  // taken in the written record.
  const later = {
    id: 'Later',
    model: { objIdx: 1, _typeId_: 'Later', version: 9, part: { objIdx: 2, _typeId_: 'Part', version: 1 } },
  };
  record.projectModels._persistedItems.push(later, { id: 'Project Readouts', model: {} });
  record.projectModels.version = 2;
  record.plugins = { later: { some: ['state'] } };
  record.sessionUndoHistory = { actions: [{ _typeId_: 'Later', date: '' }], indexToDoTo: 0 };

  const project = ProjectImpl.read(path, record);
  const again = stored(project);
  // Past the first two entries only `later` remains; the 'Project Readouts' entry pushed behind it
  // does not follow.
  expect(again.projectModels._persistedItems.slice(2)).toEqual([later]);
  expect(again.plugins).toEqual(record.plugins);
  expect(project.getProjectModelById('Later')).toBeUndefined();
  // The only action has an unknown type, so the undo history comes back empty with index -1, and
  // the user is told.
  expect(project.sessionUndoHistory).toEqual({ actions: [], indexToDoTo: -1 });
  expect(reports.join()).toContain('Some changes can no longer be undone');

  // `later` is written with its old numbers 1 and 2, so the records made anew must avoid them. A
  // number used twice would make the set smaller than the list.
  const numbers = [...JSON.stringify(again).matchAll(/"objIdx":(\d+)/g)].map(([, index]) => index);
  expect(new Set(numbers).size).toBe(numbers.length);
});

test('a model that cannot be written keeps the project in the file as it is', () => {
  const project = new ProjectImpl(path);
  const cyclic = Object.assign(new Notes(), { text: {} as string });
  // The getter is defined on the object itself and hides the accessor of the class, so the error
  // comes up only when the model is written.
  project.addProjectModel(
    'Broken',
    Object.defineProperty(cyclic, 'text', {
      get: () => {
        throw new Error('no text');
      },
    }),
  );
  // The whole write fails, naming the feature, so no record without that model can replace the
  // stored one.
  expect(() => project.write()).toThrow("The 'Broken' feature could not be saved: no text");
});

test.each([
  ['made', () => new ProjectImpl(path), 'ProjectDidFullyCreate'],
  ['read', () => ProjectImpl.read(path, stored(new ProjectImpl(path))), 'ProjectDidFullyLoad'],
])('a project that is %s opens and closes step by step, whatever fails', async (_how, make, opened) => {
  const steps: string[] = [];
  // Each hook notes its step and then throws, so a later step in the list proves that the error
  // before it was caught. `fail` is declared further down, which works because the hooks run only
  // later.
  const failing = (name: string): ProjectModel => ({
    onCreate: () => fail(`${name} create`),
    onLoad: () => fail(`${name} load`),
    onZorbelLoadComplete: () => fail(`${name} loaded`),
    onEvent: ({ type }: ProjectEvent) => fail(`${name} ${type}`),
    onEventAsync: async ({ type }: ProjectEvent) => fail(`${name} async ${type}`),
    dispose: () => fail(`${name} dispose`),
  });
  const fail = (step: string) => {
    steps.push(step);
    throw new Error(step);
  };
  setServices({
    models: [
      kTestRecordingsProvider,
      { id: 'A', modelFactory: () => failing('A') },
      { id: 'B', modelFactory: () => failing('B') },
    ],
    statusBarTools: [
      {
        id: 'tool',
        location: 'left',
        component: () => null,
        modelProvider: () => ({ dispose: () => fail('tool dispose') }),
      },
    ],
  });
  const project = make();
  const recordings = project.recordings as TestRecordings;
  recordings.openAllRecordings = async () => fail('open');
  const engine = { recoverDataIfNeeded: async () => fail('recover'), releaseAsync: async () => fail('release') };
  const callback = vi.fn(async () => fail('restore'));
  // Drops what was noted while the project was made, so the list below belongs to `init` alone.
  steps.length = 0;
  const { gCreateProjectSys } = await import('libs/zorbel');
  // Made only to get at its prototype: the object that `init` makes for itself then has the
  // failing methods, too.
  const made = gCreateProjectSys('');
  vi.spyOn(Object.getPrototypeOf(made), 'recoverDataIfNeeded').mockImplementation(engine.recoverDataIfNeeded);
  vi.spyOn(Object.getPrototypeOf(made), 'releaseAsync').mockImplementation(engine.releaseAsync);

  // Of all the failures only that of the callback reaches the caller, and not before the last
  // event is sent, as the end of the list shows.
  await expect(project.init(path, callback)).rejects.toThrow('restore');
  const both = (step: string) => [`A ${step}`, `B ${step}`];
  const isNew = opened === 'ProjectDidFullyCreate';
  // Both models get an event before its async form starts: A, B, async A, async B. A read project
  // has its models' `onCreate` called in here, and its tool models are made a second time after
  // loading, which disposes of the first ones.
  expect(steps).toEqual([
    ...(isNew ? [] : both('create')),
    ...['ProjectWillInitialize', 'ProjectDidInitialize'].flatMap(type => [...both(type), ...both(`async ${type}`)]),
    'recover',
    ...both('load'),
    'open',
    ...(isNew ? [] : [...both('loaded'), 'tool dispose']),
    'restore',
    ...both(opened),
  ]);
  expect(reports.filter(report => report.includes('Problem encountered'))).not.toHaveLength(0);
  // Failed steps must not leave the project unfinished or busy for good.
  expect([project.setupComplete, project.isBusy()]).toEqual([true, undefined]);

  steps.length = 0;
  const [plugin] = project.plugins as Plugin[];
  expect(plugin?.initialize).toHaveBeenCalledExactlyOnceWith(project);
  project.views.dispose = () => fail('views');
  await project.close();
  // Closing resolves although every step fails. Tool models go before the project's models, and
  // the engine's object is released last.
  expect(steps).toEqual([
    ...both('ProjectWillClose'),
    'views',
    'tool dispose',
    ...both('ProjectDidClose'),
    ...both('dispose'),
    'release',
  ]);
  expect(recordings.calls).toEqual(['dispose recordings']);
  expect(plugin?.dispose).toHaveBeenCalledOnce();
  // The spies sit on a prototype that later tests share, so they have to go.
  vi.restoreAllMocks();
});

test('a model of the project that a tool shows outlives the tool', async () => {
  const dispose = vi.fn();
  const tool = (id: string, modelProvider: (project: ProjectImpl) => object | undefined) =>
    ({ id, title: id, component: () => null, modelProvider }) as const;
  // 'shown' returns a model that belongs to the project, while 'made' creates one that belongs to
  // the tool.
  setServices({
    models: [{ id: 'Notes', modelFactory: () => ({ dispose: () => dispose('model') }) }],
    sidebarPanels: [
      tool('shown', project => project.getProjectModelById('Notes')),
      tool('made', () => ({ dispose: () => dispose('made') })),
    ],
  });
  const project = new ProjectImpl(path);
  await project.init(path);
  // Makes the tool models anew, so the first 'made' is disposed of and the project's model is
  // spared.
  project.sidebarTools?.refreshFromServices();
  expect(dispose.mock.calls).toEqual([['made']]);
  await project.close();
  // The second 'made' goes when the tools are closed, and the project then disposes of its own
  // model, once.
  expect(dispose.mock.calls).toEqual([['made'], ['made'], ['model']]);
});

test('the program stays open while a recording is sampling', async () => {
  const project = new ProjectImpl(path);
  await project.init(path);
  const recordings = project.recordings as TestRecordings;
  await project.createSession();
  expect(new BusyChecker().anyBusy()).toBeUndefined();
  // If no recording were open, the flag would land on a throwaway object and the next check would
  // fail.
  Object.assign(recordings.openedRecordings[0] ?? {}, { isSampling: true });
  expect(new BusyChecker().anyBusy()?.message).toBe('You currently have 1 recording sampling');
  await project.close();
  // Nothing here sets the flag back; a closed project simply no longer counts as busy.
  expect(new BusyChecker().anyBusy()).toBeUndefined();
});

test('others reach the open project without knowing it', () => {
  // The instance is global to the module, so it is cleared first to get the error for a missing
  // project.
  setGlobalProjectInstance(undefined);
  expect(() => getProjectOrThrow()).toThrow('getProjectOrThrow called before there is an active project');
  const project = new ProjectImpl(path);
  setGlobalProjectInstance(project);
  expect([getProject(), getVarnApi('project'), requireFullProject(getProject())]).toEqual([project, project, project]);
  // Having one method of a project is not enough: the query gives nothing, where
  // `requireFullProject` throws.
  expect([queryFullProject(undefined), queryFullProject({ getActiveRecording() {} })]).toEqual([undefined, undefined]);
  expect(() => requireFullProject({})).toThrow('Object does not support necessary interface');
});
