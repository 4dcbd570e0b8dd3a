/*
 * Runs whole recordings against a test engine whose clock the tests move by hand. Before each test
 * an engine, its hardware and a recording are made; afterwards sampling is stopped and they are
 * taken down. The tests cover deletion with undo, cloning, reading and writing of snapshots, the
 * sampling button and default devices. The shell with its message boxes and the undo history are
 * shared by the tests, so the boxes are emptied each time and history is judged by its last action
 * or by a count taken beforehand.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { is } from 'libs/factory/index';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { ISerializable } from 'libs/persistence/plugin-state';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import type { DevicesImpl } from 'libs/varn-devices/devices';
import { findHardware } from 'libs/varn-devices/testing/find-hardware';
import { getProject, setGlobalProjectInstance } from 'libs/varn-project/project-access';
import { Selection } from 'libs/varn-selection/selection';
import { getLightNotificationStore } from 'libs/varn-state/light-notification-store';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { Recording } from './recording';
import { IRecordingPlugin } from './recording-interfaces';
import { handleLegacyRecording } from './recording-persist/legacy-recording';
import { newRecording, openTestShell } from './testing/new-recording';

// Vitest lifts this above the imports, so the modules loaded there already get the silent log.
vi.mock('libs/varn-log/log', () => ({ log: () => '', logToFileAndConsole: () => {} }));
const shell = openTestShell();

let engine: TestEngine;
let hardware: DevicesImpl;
let recording: Recording;
const history = new UndoHistory();
beforeEach(async () => {
  for (const method of ['warn', 'trace'] as const) vi.spyOn(console, method).mockImplementation(() => {});
  engine = startEngine();
  hardware = await findHardware(engine);
  recording = await newRecording(engine, hardware);
  setProjectUndoHistory(history);
  // Empties the array in place, since the shell outlives the single test.
  shell.boxes.length = 0;
});
// Sampling is stopped first, as a test may end while it is on. Disposing twice checks that a
// second call does no harm.
afterEach(async () => {
  await sample(false);
  await recording.dispose();
  await recording.dispose();
  await engine.stop();
});

/**
 * The clock moves while the request is pending, and the request is awaited after that. One second
 * of sampling gives a block of 1000 ticks, the length that the tests count on.
 */
async function sample(on: boolean, seconds = 1): Promise<void> {
  const request = recording.setSampling(on);
  await engine.clock.advance(seconds);
  await request;
}

/**
 * Both ends lie in block 0, so blocks sampled later are outside the selection.
 */
const select = (from: number, to: number) => new Selection(recording.dataset, undefined, at(0, from), at(0, to));

test('data is deleted when the user agrees, unless the recording samples or is gone by then', async () => {
  // While the recording samples, the request is turned down without a question.
  await sample(true);
  await recording.uaDeleteSelection(select(200, 300));
  expect(shell.boxes).toEqual([]);
  await sample(false);
  const lengths = () => [...recording.dataset.blockLengths];
  expect(lengths()).toEqual([1000]);

  // An answer is the index of a button: 0 is Cancel and 1 is OK.
  shell.answer = () => 0;
  await recording.uaDeleteSelection(select(200, 200));
  expect(shell.boxes, 'a point has no data').toEqual([]);
  await recording.uaDeleteSelection(select(200, 300));
  expect(shell.boxes).toMatchObject([{ title: 'Confirm deletion of data', buttons: ['Cancel', 'OK'], cancelId: 0 }]);
  // Sampling begins while the box is open. The user agrees, but the state must be looked at again
  // after the answer, and nothing may be deleted.
  shell.answer = async () => {
    await sample(true);
    return 1;
  };
  await recording.uaDeleteSelection(select(200, 300));
  await sample(false);
  const project = getProject();
  // Here the project no longer knows the recording by the time the user agrees. The real project
  // is put back right after the call.
  shell.answer = () => {
    setGlobalProjectInstance({ recordings: { get: () => undefined } });
    return 1;
  };
  await recording.uaDeleteSelection(select(200, 300));
  setGlobalProjectInstance(project);
  // The second 1000 is the block sampled while the box was open. The first is still whole, so
  // neither agreement deleted data.
  expect(lengths()).toEqual([1000, 1000]);

  shell.answer = () => 1;
  await recording.uaDeleteSelection(select(200, 300));
  // Removing 200 to 300 splits the first block: 200 ticks before the gap and 1000 - 300 = 700
  // after it. The second block stays as it was.
  expect(lengths()).toEqual([200, 700, 1000]);
  await history.undo();
  expect(lengths()).toEqual([1000, 1000]);
  await history.redo();
  expect(lengths()).toEqual([200, 700, 1000]);

  // In another session the action knows nothing but its record.
  const record = JSON.parse(JSON.stringify(writeUserAction(history.actions.at(-1)!, new PersistenceContextImpl())));
  const action = readUserAction(record) as unknown as { setActionSubject(to: Recording): void; undo(): void };
  // The record does not hold the recording it belongs to, so the subject is set before undo is
  // called.
  action.setActionSubject(recording);
  action.undo();
  expect(lengths()).toEqual([1000, 1000]);
});

test('a clone has the settings, and the data when it is asked for', async () => {
  await sample(true);
  await sample(false);
  // Sets a rate that can be recognised in the clones, and that the figure for bytes per second
  // builds on: 8 * 200 * 4 = 6400.
  recording.deviceManager.applyAllSignalSamplingRate(200);
  await recording.completeEffects();
  await recording.preSerialize();
  for (const copyData of [false, true]) {
    const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(copyData, 'Copy');
    const clone = await recording.clone({ copyData, newName: 'Copy', zorbelRecording: copy! });
    await clone.completeEffects();
    expect(clone.name).toBe(copyData ? 'Copy (1)' : 'Copy');
    expect([clone.deviceManager.deviceProxies.length, clone.deviceManager.allSignalSamplingRate.unwrap()]).toEqual([
      1, 200,
    ]);
    // Without the data a clone has no blocks at all; with it, the same block lengths as the
    // source.
    expect(clone.dataset.blockLengths).toEqual(copyData ? recording.dataset.blockLengths : []);
    // The clone goes before the storage beneath it is released.
    await clone.dispose();
    rootStorage?.release();
  }
  // Eight signals of four bytes.
  expect(recording.getBytesPerSecond()).toBe(8 * 200 * 4);

  // With an id of this form, cloning leaves the import warning as the current notification, even
  // though no data is copied.
  recording.id = 'Old.QelCht';
  const { recording: copy, rootStorage } = recording.zorbelRecording!.clone(false, 'Copy');
  const clone = await recording.clone({ zorbelRecording: copy! });
  expect(getLightNotificationStore().currentNotificationId).toBe('project-manager-service/IMPORT_DATASET_WARNING');
  await clone.dispose();
  rootStorage?.release();
});

/**
 * Makes the class known as a recording plugin that can be stored. The key of its state in a
 * snapshot is its uuid, and read takes back what write returned.
 */
@is(IRecordingPlugin, ISerializable)
class CounterPlugin {
  static readonly uuid = 'test-counter';
  static read = (state: unknown) => Object.assign(new CounterPlugin(), state);
  count = 0;
  initialize(): void {}
  write = () => ({ count: this.count });
}

test('a snapshot keeps what this program cannot read', async () => {
  await recording.preSerialize();
  // Going through JSON drops members that are undefined. Hence lastAction and lastActionType are
  // missing from the keys below, and awaitsDevices is written only when true.
  const current = JSON.parse(JSON.stringify(recording.write()));
  expect(Object.keys(current.state)).toEqual(['deviceManager', 'dataset', 'plugins', 'metadataKeyCache']);
  // An extension that nothing here can read, with the numbers 2 and 3, one of them nested. Both
  // have to be reserved when the recording is written.
  const foreign = { _typeId_: 'Foreign', version: 1, objIdx: 2, part: { objIdx: 3 } };
  const stored = {
    ...current,
    state: { ...current.state, plugins: { 'test-counter': { count: 3 }, other: { a: 1 } }, lastAction: { odd: 1 } },
    _persisted: { 'from a later version': foreign },
  };
  // The plugin other is unknown and the last action is unreadable, yet reading succeeds: the
  // action becomes undefined and the known plugin gets its count of 3. The name comes from the id,
  // without folder and ending.
  const read = Recording.read('Recordings/Rat.vtxrec', JSON.stringify(stored));
  expect([read.id, read.name, read.lastAction, (read.plugins[0] as CounterPlugin).count]).toEqual([
    'Recordings/Rat.vtxrec',
    'Rat',
    undefined,
    3,
  ]);
  const written = JSON.parse(JSON.stringify(read.write()));
  expect(written.state.plugins).toEqual(stored.state.plugins);
  expect(written._persisted).toEqual(stored._persisted);
  // The foreign record is taken out, so the search covers only what the recording itself wrote.
  const text = JSON.stringify({ ...written, _persisted: {} });
  // The comma or brace after the number matters: without it, a search for 2 would also find 25.
  for (const taken of ['"objIdx":2,', '"objIdx":3,', '"objIdx":2}', '"objIdx":3}']) expect(text).not.toContain(taken);
  await read.dispose();
});

test('older snapshots are read, or refused', async () => {
  await recording.preSerialize();
  const { state, ...rest } = JSON.parse(JSON.stringify(recording.write()));
  // A snapshot of version 4 with the dataset and devices alone, so plugins, metadata keys and
  // history are absent.
  const fourth = { ...rest, version: 4, state: { dataset: state.dataset, deviceManager: state.deviceManager } };
  // From version 4 on, the very same object is returned, not a converted copy.
  expect(await handleLegacyRecording(fourth, 'a')).toBe(fourth);
  const read = Recording.read('a', JSON.stringify(fourth));
  expect(read.plugins).toHaveLength(1);
  // What was read as version 4 is written as version 5, with an empty key cache in place of the
  // missing one.
  expect(read.write()).toMatchObject({ version: 5, state: { metadataKeyCache: { version: 1, cache: {} } } });
  await read.dispose();
  // Versions 1 and 2 lie below the first known number, 3, and 6 lies above the latest, 5.
  for (const version of [1, 2, 6]) {
    await expect(handleLegacyRecording({ ...fourth, version }, 'a')).rejects.toThrow('Invalid json');
  }
  // Settings of version 3 are read directly, without handleLegacyRecording, as the schema accepts
  // versions 3 to 5.
  const settings = { ...fourth, version: 3 };
  expect(Recording.readSettings('b', JSON.stringify(settings)).id).toBe('b');
});

test('a schedule may take the click on the button', async () => {
  // The warnings are asked about first. While they answer false, the click reaches neither the
  // schedule nor the recording.
  const sampler = {
    presentSamplingWarnings: vi.fn(async () => false),
    onSamplingButtonClicked: vi.fn(async () => true),
  };
  const { recordings } = getProject()!;
  setGlobalProjectInstance({ recordings, getProjectModelById: () => ({ sampler }) });
  // The spy still calls the real method, so the last toggle truly starts sampling.
  const setSampling = vi.spyOn(recording, 'setSampling');
  await recording.toggleRecording();
  expect(sampler.onSamplingButtonClicked).not.toHaveBeenCalled();
  sampler.presentSamplingWarnings.mockResolvedValue(true);
  await recording.toggleRecording();
  expect(setSampling).not.toHaveBeenCalled();
  // The schedule declines the click, so the recording handles it. The clock has to move before the
  // toggle is awaited, as in sample.
  sampler.onSamplingButtonClicked.mockResolvedValue(false);
  const toggled = recording.toggleRecording();
  await engine.clock.advance(1);
  await toggled;
  expect(recording.isRecording).toBe(true);
});

test('a recording that is made before the search gets its device afterwards', async () => {
  // A search of its own that has found nothing yet, so recordings made with it have no device and
  // go on waiting.
  const search = new (hardware.constructor as new () => DevicesImpl)();
  const deleted = await newRecording(engine, search);
  const early = await newRecording(engine, search);
  expect([early.deviceManager.deviceProxies.length, early.awaitingDefaultDevices]).toEqual([0, true]);
  const { recording: copy, rootStorage } = early.zorbelRecording!.clone(false, 'Copy');
  const next = await early.clone({ zorbelRecording: copy! });
  // Set after the clone was made, and on early alone, so the clone still gets a device from the
  // search.
  early.setSuppressAddDefaultDevices(true);
  // deleted gets its device with isInProject false, so nothing may be added to this count. Later
  // early, which is in the project, adds one action.
  const numActions = history.actions.length;
  const find = async () => {
    await findHardware(engine, search);
    await early.completeEffects();
  };
  await find();
  expect(early.deviceManager.deviceProxies).toHaveLength(0);
  await next.completeEffects();
  expect(next.deviceManager.deviceProxies).toHaveLength(1);
  // One that has left the project is no longer a matter of its history.
  expect([deleted.deviceManager.deviceProxies.length, history.actions.length]).toEqual([1, numActions]);
  // The suppressed search left early waiting, so the next one can still give it a device.
  early.setSuppressAddDefaultDevices(false);
  await find();
  expect([early.deviceManager.deviceProxies.length, early.awaitingDefaultDevices]).toEqual([1, false]);
  expect(history.actions.length).toBe(numActions + 1);
  for (const one of [early, deleted, next]) await one.dispose();
  rootStorage?.release();
});

test('a recording gets no device by itself once the user has chosen one, and removed it', async () => {
  const search = new (hardware.constructor as new () => DevicesImpl)();
  const early = await newRecording(engine, search);
  const { deviceManager } = early;
  // Keeps the search from taking the hardware, so that a device is left for the user to choose.
  early.setSuppressAddDefaultDevices(true);
  await findHardware(engine, search);
  deviceManager.addPhysicalDevices(deviceManager.unusedPhysicalDevices.slice(0, 1));
  early.setSuppressAddDefaultDevices(false);
  await early.completeEffects();
  await deviceManager.clearAllDevices();
  // With awaitingDefaultDevices still set, this search would add a device again. The user's choice
  // must have ended the waiting, and removing the device must not bring it back.
  await findHardware(engine, search);
  await early.completeEffects();
  expect([deviceManager.deviceProxies.length, early.awaitingDefaultDevices]).toEqual([0, false]);
  await early.dispose();
});
