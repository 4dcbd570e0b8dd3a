import fs from 'node:fs';
import { ZorbelError } from 'engine/protocol/error';
import { DatabaseFile } from 'engine/service/storage/database-file';
import type { TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { SubjectSet } from 'libs/chart-dataset/subject-set';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { startEngineWithDevices } from 'libs/varn-devices/testing/find-hardware';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { kNoType } from 'libs/varn-regions/regions-interfaces';
import { Selection } from 'libs/varn-selection/selection';
import { resetNotificationsStore } from 'libs/varn-state/notifications-store';
import { OpenedProject } from 'services/device-recording/testing/opened-project';
import { openProjectWindow } from 'services/device-recording/testing/project-window';
import { getHost } from 'shell/host/current-host';
import { expect, test, vi } from 'vitest';
import { ChartProjectModel } from './chart-project-model';
import { getChartViewAccess } from './models/chart-view-access';
import { kChartViewId } from './models/chart-view-interfaces';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
for (const name of ['warn', 'error', 'trace'] as const) vi.spyOn(console, name).mockImplementation(() => {});

const mainWindow = openProjectWindow({ models: [{ id: kChartViewId, modelFactory: () => new ChartProjectModel() }] });
new TestFrames(); // nothing is drawn here

const annotationsOf = ({ dataset }: Recording) => dataset.annotations.unwrap() as StandardAnnotations;

/** The engine dies instead of taking one more message. The answer ends that, and says whether it came so far. */
function dieAfter(numMessages: number, { service }: TestEngine): () => boolean {
  const receive = service.receive.bind(service);
  let numLeft = numMessages;
  let hasDied = false;
  service.receive = (frame, answer) => {
    if (!hasDied && numLeft-- > 0) return receive(frame, answer);
    if (!hasDied) service.die();
    hasDied = true;
  };
  return () => {
    service.receive = receive;
    return hasDied;
  };
}

/** Lets time go on until the work is done. */
async function finish<Result>(work: Promise<Result>, engine: TestEngine): Promise<Result> {
  let isDone = false;
  const done = work.finally(() => {
    isDone = true;
  });
  for (const end = Date.now() + 20_000; !isDone && Date.now() < end; ) {
    engine.connection.hurry();
    await engine.clock.advance(0.1);
  }
  expect(isDone, 'it never ends').toBe(true);
  return done;
}

const kSteps: Record<string, (session: OpenedProject, file: string) => Promise<{ isOk: boolean }>> = {
  'made like another one': ({ project, opened }) => project.createSessionFromRecordingAsync(opened[0]!),
  imported: ({ project }, file) => project.importFileAsync(file),
};

test.each(Object.entries(kSteps))(
  'a recording is %s, or everything is as before, wherever the engine dies meanwhile',
  async (name, step) => {
    resetNotificationsStore();
    const engine = await startEngineWithDevices();
    const folder = `${getHost().facts.documents}/${name}`;
    const session = await OpenedProject.open(mainWindow, folder, true);
    const { project, history, recordings } = session;
    await project.createSessionAsync();
    await engine.settle();
    const [first] = session.opened;
    const chart = getChartViewAccess(project)!;
    const file = `${folder}/Mouse.qelcht`;
    fs.copyFileSync(`${folder}/${first!.id}`, file);

    const outcomes: boolean[] = [];
    for (let hasDied = true; hasDied; ) {
      chart.navigateToSubjectSet(new SubjectSet({ recordingId: first!.id }));
      await engine.settle();
      const before = recordings.recordingHolders.map(({ recordingId }) => recordingId);
      const endDying = dieAfter(outcomes.length, engine);
      const { isOk } = await finish(step(session, file), engine);
      hasDied = endDying();
      outcomes.push(isOk);
      const now = recordings.recordingHolders.map(({ recordingId }) => recordingId);
      const added = now.slice(before.length);
      expect([now.slice(0, before.length), added.length]).toEqual([before, isOk ? 1 : 0]);
      expect(chart.chartView?.recording?.id).toBe(isOk ? added[0] : first!.id);
      if (isOk) await history.undo();
      expect(chart.chartView?.recording?.id).toBe(first!.id);
    }
    const needsEngine = name === 'imported';
    expect([outcomes[0], outcomes.at(-1)]).toEqual([!needsEngine, true]);
    await session.workspace.close();
    await engine.stop();
  },
);

test('a project that was killed opens with all that was done, wherever the engine dies meanwhile', async () => {
  resetNotificationsStore();
  const engine = await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/killed`;
  const describe = ({ opened, history }: OpenedProject) => [
    opened.map(({ id, dataset }) => [id, dataset.signals.all.map(({ displayName }) => displayName)]),
    history.actions.map(({ shortDescription }) => shortDescription),
  ];
  const session = await OpenedProject.open(mainWindow, folder, true);
  await session.project.createSessionAsync();
  for (const { dataset, name } of session.opened) await dataset.signals.all[0]!.uaSetSignalName(`Heart of ${name}`);
  session.history.commitAnyUnfinishedAction(true);
  await engine.settle();
  const done = describe(session);
  await engine.settle();
  fs.cpSync(folder, `${folder} 0`, { recursive: true });
  await session.workspace.close();

  for (let numMessages = 0, hasDied = true; hasDied; numMessages++) {
    const image = `${folder} ${numMessages}`;
    await engine.settle();
    fs.cpSync(image, `${folder} ${numMessages + 1}`, { recursive: true });
    const endDying = dieAfter(numMessages, engine);
    const again = await finish(OpenedProject.open(mainWindow, image), engine);
    hasDied = endDying();
    expect(describe(again)).toEqual(done);
    await again.workspace.close();
  }
  await engine.stop();
});

test('what was still to be written when the engine died leaves the chart, and what is recorded next is shown', async () => {
  resetNotificationsStore();
  const engine = await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/late`;
  const session = await OpenedProject.open(mainWindow, folder, true);
  await session.project.createSessionAsync();
  const [recording] = session.opened;
  const { dataset } = recording!;
  const record = async (seconds: number, ends = true) => {
    const started = recording!.setSampling(true);
    await engine.clock.advance(seconds);
    await started;
    const stopped = ends && recording!.setSampling(false);
    await engine.clock.advance(0.1);
    await stopped;
  };
  await record(1);
  const written = [...dataset.blockLengths];
  const heldUp = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(() => {
    throw new ZorbelError('Somebody else has the file.', 'BUSY');
  });
  await record(1);
  const selection = new Selection(dataset, undefined, at(1, 900), at(1, 1000));
  await session.history.execute(new DeleteSelectionUserAction({ recording: recording!, inputs: { selection } }));
  await record(1, false);
  expect(dataset.blockLengths).toHaveLength(3);
  const regions = getDatasetRegions(dataset);
  for (const block of [0, 1, 2]) {
    const selection = new Selection(dataset, undefined, at(block, 100), at(block, 400));
    await regions.uaCreateRegionFromSelection(`${block}`, { selection }, kNoType);
    await annotationsOf(recording!).uaCreateAtEnd(at(block, 200), SignalSet.create(dataset), `${block}`, 3);
  }
  await regions.uaDeleteRegion(regions.items[1]!);
  const marks = () => [...annotationsOf(recording!).items.values()].map(({ name }) => name);
  expect([regions.items.length, marks().length, session.history.actions.length]).toEqual([2, 3, 9]);
  engine.service.die();
  heldUp.mockRestore();
  await finish(
    vi.waitFor(() => expect(recording!.isSampling).toBe(false)),
    engine,
  );
  expect([...dataset.blockLengths]).toEqual(written);

  // Nor does what was done on it come onto what is recorded next.
  expect([regions.items.map(({ id }) => id), marks(), session.history.actions.length]).toEqual([['0'], ['0'], 3]);
  const lines = session.workspace.projectStorage!.incrementalStorage;
  await vi.waitFor(() => expect(lines.getStreamSizeBytes(), 'the files still tell of it').toBe(0));
  await session.history.whenWritten();
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  await record(2);
  expect(dataset.blockLengths).toHaveLength(2);
  expect(dataset.blockLengths[1]).toBeGreaterThan(1000);
  await session.workspace.close();
  for (const [image, lengths] of [
    [folder, [...dataset.blockLengths]],
    [`${folder} killed`, written],
  ] as const) {
    const again = await OpenedProject.open(mainWindow, image);
    const reopened = again.opened[0]!;
    expect([...reopened.dataset.blockLengths]).toEqual(lengths);
    expect(getDatasetRegions(reopened.dataset).items.map(({ id }) => id)).toEqual(['0']);
    expect(annotationsOf(reopened).items.size).toBe(1);
    await again.workspace.close();
  }
  await engine.stop();
});

test('what was done on data that a kill has taken does not come onto what is recorded next', async () => {
  resetNotificationsStore();
  const engine = await startEngineWithDevices();
  const folder = `${getHost().facts.documents}/taken`;
  const session = await OpenedProject.open(mainWindow, folder, true);
  await session.project.createSessionAsync();
  const [recording] = session.opened;
  const { dataset } = recording!;
  await engine.settle();
  const { transaction } = DatabaseFile.prototype;
  const heldUp = vi.spyOn(DatabaseFile.prototype, 'transaction').mockImplementation(function (
    this: DatabaseFile,
    work,
  ) {
    if (this.path.endsWith('.vtxrec')) throw new ZorbelError('Somebody else has the file.', 'EIO');
    transaction.call(this, work);
  });
  const started = recording!.setSampling(true);
  await engine.clock.advance(1);
  await started;
  const selection = new Selection(dataset, undefined, at(0, 100), at(0, 400));
  const regions = getDatasetRegions(dataset);
  await regions.uaCreateRegionFromSelection('a', { selection }, kNoType);
  await regions.items[0]!.uaAddTag('tag');
  await annotationsOf(recording!).uaCreateAtEnd(at(0, 200), SignalSet.create(dataset), 'a', 3);
  session.project.uaSetTimeMode(1);
  await engine.settle();
  fs.cpSync(folder, `${folder} killed`, { recursive: true });
  heldUp.mockRestore();
  const stopped = recording!.setSampling(false);
  await engine.clock.advance(0.1);
  await stopped;
  await session.workspace.close();

  resetNotificationsStore();
  const again = await OpenedProject.open(mainWindow, `${folder} killed`);
  const reopened = again.opened[0]!;
  expect([reopened.dataset.getNumberOfBlocks(), getDatasetRegions(reopened.dataset).items.length]).toEqual([0, 0]);
  expect([annotationsOf(reopened).items.size, again.project.timeDisplayMode, mainWindow.getReports()]).toEqual([
    0,
    1,
    [],
  ]);
  expect(again.history.actions.length, 'the recording and the time display').toBe(2);
  await again.workspace.close();
  await engine.stop();
});
