/*
 * Checks how the signals of a recorded dataset follow the inputs of an engine started for the
 * tests. Two devices with four inputs apiece give eight recorded signals at places 0 to 7 before a
 * test begins. Changes of devices start on the engine side and reach the dataset through queued
 * events, so the helpers wait for these before a test looks at the signals. Results are read back
 * from the dataset, from the events it tells, from the undo history or from the engine itself.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { getAvailableDevices, SysEventType } from 'libs/zorbel/index';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Dataset, DatasetEvent } from './dataset';
import { setRecordingLookup } from './recording-lookup';
import { Signal } from './signal';
import { RenameSignalAction } from './signal-actions';
import { SignalId } from './signal-id';
import { SignalSchema } from './signal-persist';
import { Signals } from './signals';
import { SubjectDescriptor } from './subject-descriptor';
import { openDataset, type RecordedDataset, type TestDevices } from './testing/recorded-dataset';

let engine: TestEngine;
let recorded: RecordedDataset;
let dataset: Dataset;
let devices: TestDevices;
let history: UndoHistory;
let restoreLookup: () => void;
beforeEach(async () => {
  engine = startEngine();
  recorded = await openDataset(engine, ['Q4-0001', 'Q4-0002']);
  ({ dataset, devices } = recorded);
  history = new UndoHistory();
  setProjectUndoHistory(history);
  // Answers for the id of this dataset alone; another id gives undefined, as for a recording that
  // is not there.
  restoreLookup = setRecordingLookup(({ id }) => (id === dataset.id ? { id, name: 'Rat', dataset } : undefined));
});
// The history and the lookup were handed to other modules, so they are taken back here, or the
// next test could still meet the dataset of this one.
afterEach(async () => {
  setProjectUndoHistory();
  restoreLookup();
  await engine.stop();
});

/**
 * Looks in the current list at each call, so a place means whichever signal stands there after
 * devices came or went.
 */
const at = (index: number) => dataset.signals.recorded[index]!;
/**
 * One text per signal, as name/subject/colour. Without a subject the two slashes meet, as in
 * 'ECG//0'.
 */
const look = () =>
  dataset.signals.recorded.map(
    ({ displayName, subject, colorIndex }) => `${displayName}/${subject.name}/${colorIndex}`,
  );
/**
 * The place counts among the devices present now. Waiting for the queued events matters, because
 * the signals leave when the dataset handles them and not at the removal itself.
 */
const removeDevice = async (place: number) => {
  devices.engineSide.removeDeviceHolder(devices.deviceProxies[place]!.id);
  await dataset.completeEffects(SysEventType.kAllQueuedEvents);
};
const addDevice = async (serial: string) => {
  const unit = getAvailableDevices(true).find(one => one.getPhysicalDeviceInfo()?.serial === serial);
  devices.engineSide.addDevice(unit!);
  await engine.settle();
};

test('signals keep their names, subjects and colours when devices come and go', async () => {
  dataset.subjects.setMultiSubject(true);
  at(1).setName('Breath');
  at(1).setColorIndex(11);
  at(6).setName('Trigger');
  at(6).setSubject(new SubjectDescriptor('Rat 2'));
  at(7).setColorIndex(5);
  const before = look();
  // Input 5 is plain 'Respiration' because input 1 gave that name up for 'Breath', while input 4
  // needs 'ECG (1)' beside input 0. Subject names come back in lower case, and two signals may
  // share colour 5.
  expect(before).toEqual([
    'ECG//0',
    'Breath//11',
    'Square wave//2',
    'Sine wave//3',
    'ECG (1)//4',
    'Respiration//5',
    'Trigger/rat 2/6',
    'Sine wave (1)//5',
  ]);
  const held = [...dataset.signals.recorded];
  // Clones, so that the lookup at the end has to match by the value of the ids and not by the same
  // id objects.
  const ids = held.map(({ id }) => id.clone());

  await removeDevice(1);
  expect(look()).toEqual(before.slice(0, 4));
  await addDevice('Q4-0002');
  expect(look()).toEqual(before);
  await removeDevice(0);
  // The signals that stay are not named or coloured anew: 'ECG (1)' keeps its number although
  // 'ECG' has gone.
  expect(look()).toEqual(before.slice(4));
  await addDevice('Q4-0001');
  // Inputs 0 to 3 come back in front of 4 to 7, since a returning signal is put before the first
  // one with a higher input index and not at the end.
  expect(look()).toEqual(before);
  expect(ids.map(id => dataset.signals.get(id))).toEqual(held);
});

test('hardware that is found later names the inputs of a recording without data', () => {
  const name = vi.spyOn(dataset.datasetSys, 'getChannelName').mockImplementation(id => `Found ${id}`);
  dataset.onSysEvent(null, SysEventType.kOnInputHardwareChanged);
  // Restored before the check, so 'Found 2' must have been taken up while the event was handled
  // and is not asked for on reading.
  name.mockRestore();
  expect(at(2).displayName).toBe('Found 2');
});

test('tells what came and went when the change of the devices is complete', async () => {
  const told: DatasetEvent[] = [];
  // Drops what the setup left waiting, so that the list below starts with the removal.
  dataset.sendDelayedEvents({ discardSignalsChangedEvents: true });
  dataset.register(event => void (event.type === 'recorded signals changed' && told.push(event)));
  await removeDevice(1);
  expect(told).toEqual([]);
  dataset.sendDelayedEvents();
  // One event for the whole device, with its four inputs together. An event without a removed list
  // would show up here as false.
  expect(told.map(event => 'removed' in event && event.removed.map(({ zorbelId }) => zorbelId))).toEqual([
    ['4', '5', '6', '7'],
  ]);
  await addDevice('Q4-0002');
  // The return of the device is discarded while it waits, so the next call has nothing to tell and
  // the count stays at 1.
  dataset.sendDelayedEvents({ discardSignalsChangedEvents: true });
  dataset.sendDelayedEvents();
  expect(told).toHaveLength(1);

  // A device may get inputs by itself. They are shown when they are recorded.
  await addDevice('T4-0001');
  expect(told).toHaveLength(1);
  // Not awaited, because the clock has to advance while sampling is under way. The second event
  // then arrives without a call to sendDelayedEvents.
  void devices.setSampling(true);
  await engine.clock.advance(1);
  expect(told).toHaveLength(2);
  await devices.setSampling(false);
});

test('names are unique, and a name taken back is that of the device again', () => {
  at(3).setName('ECG');
  // 'ECG' belongs to input 0 and 'ECG (1)' to input 4, so the next free number is 2. The requested
  // name stays as it was typed.
  expect([at(3).displayName, at(3).requestedName, at(3).editableName]).toEqual(['ECG (2)', 'ECG', 'ECG (2)']);
  at(3).setName('');
  expect([at(3).displayName, at(3).editableName]).toEqual(['Sine wave', '']);
  expect(dataset.signals.findSignal('ECG (1)', '')).toBe(at(4));
});

test('hears beforehand that a subject changes', () => {
  const told: unknown[] = [];
  const observer = {
    onCAFEvent: (subject: object, _id: string, data: unknown) => {
      const { oldName, newName } = data as { oldName: string; newName: string };
      told.push([subject === dataset, oldName, newName]);
    },
  };
  getCAFEventMap().subscribeToCAFEvents(dataset, observer, [DatasetCAFEventIds.kSignalSubjectPreChange]);
  at(0).setSubject(new SubjectDescriptor('Rat'));
  at(0).setSubject(new SubjectDescriptor('rat'));
  // Told once: the first change is already stored as 'rat', so the second call changes nothing.
  // The event comes from the dataset, though the call was made on a signal.
  expect(told).toEqual([[true, '', 'rat']]);
  expect(dataset.datasetSys.getSubjectOnChannel('0')).toBe('rat');
});

test('every change of the user can be undone', async () => {
  dataset.subjects.setMultiSubject(true);
  const before = look();
  const steps = [
    () => at(0).uaSetSubject('Rat 2'),
    () => at(0).uaSetColorIndex(7),
    () => at(0).uaSetEventDisplayMode(1),
    () => at(0).uaSetSignalName('Heart'),
    () => at(0).uaSetSignalName('Pulse'),
    () => at(0).uaSetSubject(''),
  ];
  for (const step of steps) await step();
  expect(look()[0]).toBe('Pulse//7');
  // Six steps leave five actions, because the two renames in a row become one from ECG to Pulse. A
  // description keeps the name the signal had at that step.
  expect(
    history.actions.map(({ shortDescription, longDescription }) => `${shortDescription}: ${longDescription}`),
  ).toEqual([
    'Set subject: rat 2 on ECG',
    "Change signal color: For signal 'ECG' in subject 'rat 2'",
    "Change event display mode: For signal 'ECG'",
    'Rename signal: In subject rat 2 from ECG to Pulse',
    'Remove subject: rat 2 from Pulse',
  ]);
  while (history.canUndo) await history.undo();
  expect(look()).toEqual(before);
  // Checked by itself, since look() does not show the display mode.
  expect(at(0).eventDisplayMode).toBe(3);
});

test('an old record of a rename has the name asked for from the signal', () => {
  const id = { _userName: 'ECG', recordedIndex: 0, version: 1 as const };
  const upgraded = RenameSignalAction.upgrade({
    oldSignalId: id,
    newSignalId: id,
    originalSignalName: 'ECG',
    signalName: 'Heart',
    renameSignalVersion: 1,
  });
  expect(upgraded).toMatchObject({ oldDisplayName: 'ECG', oldRequestedName: 'ECG', newRequestedName: 'Heart' });
});

test('a subject that an old record holds reaches the engine', () => {
  // Turns a current record into an old one: the version is taken off and a subject put in, then
  // the loop wraps it as version 1 with a nested state or version 2 without.
  const { version: _, ...state } = { ...at(2).write(), _subject: { name: 'Cat', version: 4 } };
  for (const record of [
    { state, version: 1 },
    { ...state, version: 2 },
  ]) {
    // Emptied in each round, or the second could pass on the subject that the first left in the
    // engine.
    dataset.datasetSys.setSubjectOnChannelSys('2', '');
    // The trip through JSON leaves plain data without undefined fields, as in a stored file. The
    // signal meets the engine in onLoad, after it has been read.
    const signal = Signal.read(SignalSchema.parse(JSON.parse(JSON.stringify(record))));
    signal.onLoad(dataset);
    expect([signal.subject.name, dataset.datasetSys.getSubjectOnChannel('2')]).toEqual(['cat', 'cat']);
    expect(signal.write()).toMatchObject({ version: 3 });
    expect(signal.write()).not.toHaveProperty('_subject');
  }
});

test('a calculated signal keeps its place when it is made anew', () => {
  const { signals } = dataset;
  const id = SignalId.fromNewCalcOutput('out', 'calc-1', 'Rate');
  const first = signals.addSignal(id, undefined, true);
  signals.addSignal(SignalId.fromNewCalcOutput('out', 'calc-2', 'Mean'), undefined, true);
  first.setEventDisplayMode(2);
  const again = signals.addSignal(id.clone(), undefined, true);
  // The first calculated signal follows the eight recorded ones, at index 8. Its successor is a
  // clone put in the same place, so the length stays 10 and display mode 2 carries over, but the
  // object is another.
  expect([signals.getIndex(id), signals.length, again.eventDisplayMode, again === first]).toEqual([8, 10, 2, false]);
  expect(signals.recorded).toHaveLength(8);
  expect(() => new Signals(signals, { dataset })).toThrow('into the same dataset');
});

test('settings of the input are found, changed and tried out on copies', async () => {
  const settings = at(0).streamSettings!;
  const rateOf = (index: number) =>
    devices.sys.getSetting(`.deviceClasses.QuellanClass.devices.0.streams.${index}.samplesPerSec.value`);
  expect([settings.deviceName, settings.deviceIndex, settings.isValid, settings.samplingEnabled]).toEqual([
    devices.deviceProxies[0]?.displayName,
    0,
    true,
    true,
  ]);
  expect(settings.access().unwrap().sys).toMatchObject({ streamName: expect.any(String) });
  settings.updateSetting(settings.streamSettingPath('.samplesPerSec'), 400);
  expect(Number(rateOf(0))).toBe(400);

  const preview = settings.cloneForPreviewSampling();
  await engine.settle();
  preview.settingsAccess.uaUpdateSetting(undefined, '.samplesPerSec', 100);
  // The preview was set to 100, yet the device still has the 400 set before, so the copy does not
  // write through to it.
  expect(Number(rateOf(0))).toBe(400);
  await preview.dispose();
  expect(() => settings.uaUpdateSetting(undefined, '.samplesPerSec', 100)).toThrow('before the recording libraries');
});

test('a change made before the settings are found waits for them', () => {
  const settings = at(0).streamSettings!;
  const find = devices.recordedSignalSettings.bind(devices);
  const path = settings.streamSettingPath('.samplesPerSec');
  let isThere = false;
  // Index 99 is beyond the eight inputs, so the settings cannot be found until isThere is set.
  devices.recordedSignalSettings = (index, info) => (isThere ? find(index, info) : find(99, info));
  // Makes the settings forget the path they had found; otherwise the replaced lookup would not be
  // asked.
  settings.invalidatePathToSettings();
  settings.updateSetting(path, 200);
  expect(settings.isValid).toBe(false);
  expect(Number(devices.sys.getSetting(`${path}.value`))).toBe(1000);
  isThere = true;
  // Reading isValid looks for the settings again and also carries out the waiting change, so this
  // line has to come before the check for 200.
  expect(settings.isValid).toBe(true);
  expect(Number(devices.sys.getSetting(`${path}.value`))).toBe(200);
});
