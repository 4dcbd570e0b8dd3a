/*
 * Exercises the life of a project's models, from their making out of service definitions to hooks,
 * disposal and storage. Most tests define services first and then make a project, since its
 * constructor makes the models from what is defined by then. Models log into the shared `calls`,
 * and what the user would be told collects in `reports`; both are emptied before a test runs. The
 * last test skips the services and passes a stored record straight through reading and writing.
 */
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { registerProjectPlugin } from 'libs/persistence/read-write';
import { createSerialize } from 'libs/persistence/save';
import { makeProjectFilePath } from 'libs/varn-projects/projects-util';
import { getHost } from 'shell/host/current-host';
import { beforeEach, expect, test, vi } from 'vitest';
import { ProjectImpl } from './project-impl';
import type { ProjectModel, ProjectModelProvider } from './project-model';
import { ProjectModels } from './project-models';
import { openTestWindow } from './testing/test-window';

const { setServices, reports } = openTestWindow();
const path = makeProjectFilePath(getHost().facts.documents, 'Study');
const calls: string[] = [];

/**
 * Splits `rest` in two: the priority goes to the provider, everything else to the model. The
 * members are spread last, so a test can replace the logging `onCreate` and `dispose`.
 */
function provider(id: string, rest: Partial<ProjectModelProvider & ProjectModel> = {}): ProjectModelProvider {
  const { priority, ...members } = rest;
  const onCreate = () => calls.push(`create ${id}`);
  const dispose = () => calls.push(`dispose ${id}`);
  return { id, priority, modelFactory: () => ({ onCreate, dispose, ...members }) as ProjectModel };
}
const idsOf = (project: ProjectImpl) => project.projectModels.items.map(({ id }) => id);

beforeEach(() => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  vi.spyOn(console, 'error').mockImplementation(() => {});
  // Emptied in place, because the providers and the test window hold on to these same arrays.
  calls.length = reports.length = 0;
});

test('models are made by priority, then in the order of the services', () => {
  setServices(
    { models: [provider('a'), provider('b', { priority: 100 })] },
    { models: [provider('c', { priority: 110 }), { id: 'nothing' }, provider('d'), provider('a')] },
  );
  // 110 and 100 put c and b first; a and d count as 0 and keep the order of the services.
  // 'nothing' has no factory, and the second 'a' finds an entry with its id.
  const project = new ProjectImpl(path);
  expect(idsOf(project)).toEqual(['c', 'b', 'a', 'd']);
  project.projectModels.dispose();
});

test('a service that comes later adds its model and leaves those that are there', () => {
  setServices({ models: [provider('a')] });
  const project = new ProjectImpl(path);
  const model = project.getProjectModelById('a');
  // The reaction set up by `onCreate` runs within this push, so the next line already sees the
  // model.
  project.servicesAccess.services.push({ name: 'late', models: [provider('late')] });
  expect([idsOf(project), project.getProjectModelById('a') === model, calls]).toEqual([
    ['a', 'late'],
    true,
    ['create a', 'create late'],
  ]);
  // Disposing ends that reaction, so the service pushed next no longer adds a model.
  project.projectModels.dispose();
  project.servicesAccess.services.push({ name: 'too late', models: [provider('too late')] });
  expect(idsOf(project)).toEqual(['a', 'late']);
});

test('a model that cannot be made is reported once, and the others work', () => {
  const modelFactory = () => {
    throw new Error('no luck');
  };
  setServices({ models: [{ id: 'bad', modelFactory }, provider('good')] });
  const project = new ProjectImpl(path);
  // 'bad' still counts as a new provider, having no entry. Its id in `failedIds` keeps the factory
  // from running, and failing, a second time.
  project.projectModels.addAnyNewProjectModels(project);
  expect(idsOf(project)).toEqual(['good']);
  expect(reports).toEqual([
    "The 'bad' feature is not working: Problem encountered when creating the project model bad. Error was: no luck. Continuing.",
  ]);
});

test('a model learns of an action before those with a lower priority, and may mark events for those after it', () => {
  const onAction = (id: string) => ({ onAction: () => calls.push(id) });
  setServices({
    models: [
      provider('low', { onActionPriority: -1, ...onAction('low') }),
      provider('plain', { ...onAction('plain'), onEvent: event => Object.assign(event, { handled: true }) }),
      provider('chart', {
        onActionPriority: 1,
        ...onAction('chart'),
        // Priority orders actions, not events: events go in the order of making, low, plain,
        // chart. So chart sees the mark that plain has set, although it learned of the action
        // first.
        onEvent: ({ handled }) => calls.push(`${handled}`),
      }),
    ],
  });
  const project = new ProjectImpl(path);
  // Drops the 'create' lines that making the project has logged.
  calls.length = 0;
  project.onAction({ type: 'ImportFileAction', recording: {} }, { type: 'do' });
  project.onEvent({ type: 'ActiveItemDidClose', data: undefined });
  expect(calls).toEqual(['chart', 'plain', 'low', 'true']);
});

test('a model that cannot be read is missing, and written back as it was, but no project opens without its recordings', () => {
  setServices({ models: [] });
  const project = new ProjectImpl(path);
  registerProjectPlugin('Test-Presets', {
    read: () => {
      throw new Error('no sound');
    },
    // Differs from the stored record on purpose: the comparison below would fail if the writer
    // were called for a model that was not read.
    write: () => ({}),
  });
  // Version 3 is the latest, which `write` puts into its result; with a lower one the record could
  // not come back equal.
  const record = (id: string) => ({
    version: 3,
    _persistedItems: [{ id, model: { _typeId_: 'Test-Presets', presets: ['tone'] } }],
  });
  const context = new PersistenceContextImpl();
  const read = (id: string) => ProjectModels.read(project, record(id), createDeserialize(context));
  expect(read('Presets').write(createSerialize(context))).toEqual(record('Presets'));
  expect(reports).toEqual([expect.stringContaining("The 'Presets' feature is missing")]);
  // For this id the error is thrown on instead of being turned into an entry without a model.
  expect(() => read('DeviceRecording')).toThrow('no sound');
});
