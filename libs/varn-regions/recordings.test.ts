// What happens to regions when their recording is copied, stored, or loses data.
import 'libs/varn-recordings/all-recording-parts';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { Recording } from 'libs/varn-recordings/recording';
import { newRecording, openTestShell } from 'libs/varn-recordings/testing/new-recording';
import { Selection } from 'libs/varn-selection/selection';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { getDatasetRegions } from './dataset-regions-access';

vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const shell = openTestShell();
shell.answer = () => 1;

let engine: TestEngine;
let recording: Recording;
const history = new UndoHistory();
beforeEach(async () => {
  for (const method of ['warn', 'trace'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  engine = startEngine();
  recording = await newRecording(engine, await findHardware(engine));
  setProjectUndoHistory(history);
  for (const isOn of [true, false]) {
    const request = recording.setSampling(isOn);
    await engine.clock.advance(1);
    await request;
  }
  const { dataset } = recording;
  const [, second] = dataset.signals.ids;
  const regions = getDatasetRegions(dataset);
  regions.createRegion('one signal', at(0, 100), at(0, 400), SignalSet.create(dataset, [second!]));
  regions.createRegion('all signals', at(0, 500), at(0, 900), SignalSet.create(dataset));
});
afterEach(async () => {
  await recording.dispose();
  await engine.stop();
});

const describeRegions = ({ dataset }: Recording) =>
  getDatasetRegions(dataset).items.map(({ id, leftTickPos, rightTickPos, signalSet }) => [
    id,
    leftTickPos.offsetInBlock,
    rightTickPos.offsetInBlock,
    signalSet.isAll || signalSet.names,
  ]);

test('a copy with the data has the regions, one of the settings has none', async () => {
  const before = describeRegions(recording);
  expect(before).toHaveLength(2);
  await recording.preSerialize();
  for (const copyData of [true, false]) {
    const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(copyData, 'Copy');
    const clone = await recording.clone({ copyData, newName: 'Copy', zorbelRecording: copy! });
    await clone.completeEffects();
    expect(describeRegions(clone)).toEqual(copyData ? before : []);
    for (const { dataset } of getDatasetRegions(clone.dataset).items) expect(dataset).toBe(clone.dataset);
    await clone.dispose();
    rootStorage?.release();
  }
  const stored = Recording.read(recording.id, JSON.stringify(recording.write()));
  expect(getDatasetRegions(stored.dataset).items.map(({ id }) => id)).toEqual(['one signal', 'all signals']);
});

test('deleted data take their regions along, and bring them back in another session as well', async () => {
  const before = describeRegions(recording);
  await recording.uaDeleteSelection(new Selection(recording.dataset, undefined, at(0, 50), at(0, 600)));
  expect(describeRegions(recording)).toEqual([['all signals', 0, 300, true]]);
  const record = JSON.parse(JSON.stringify(writeUserAction(history.actions.at(-1)!, new PersistenceContextImpl())));
  const action = readUserAction(record) as unknown as { setActionSubject(to: Recording): void; undo(): void };
  action.setActionSubject(recording);
  action.undo();
  expect(describeRegions(recording)).toEqual(before);
  expect(
    getDatasetRegions(recording.dataset).items[0]!.getUnitsForSignal(before[0]![3]![0 as never], ''),
  ).toBeDefined();
});
