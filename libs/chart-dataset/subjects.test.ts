import { LegacySerialiserDatasetSubjects } from 'libs/legacy-serialiser/format/legacy-dataset';
import { LegacySerialiserSubjectDescriptor } from 'libs/legacy-serialiser/format/legacy-subject-descriptor';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { afterEach, beforeEach, describe, expect, it, test } from 'vitest';
import type { Dataset } from './dataset';
import { DatasetSubjects, DatasetSubjectsSchema } from './dataset-subjects';
import { OutputSubject } from './output-subject';
import type { RecordingDeviceManager } from './recording-device-manager';
import type { SignalDeviceSettings } from './signal-device-settings';
import { kMixedSubjectsText, SubjectDescriptor, SubjectDescriptorSchema } from './subject-descriptor';
import { SubjectsCollection, SubjectsCollectionSchema } from './subjects-collection';
import { makeSmallDataset, recordInto } from './testing/small-dataset';

const throughText = (record: unknown) => JSON.parse(JSON.stringify(record));

test.each([
  [{ name: 'Rat 1', version: 4 }, 'rat 1', 'rat 1', 'Subject: rat 1'],
  [{ name: 'not set', version: 3 }, '', 'No subject', 'No subject'],
  [{ state: { name: 'not set' }, version: 2 }, '', 'No subject', 'No subject'],
  [{ state: { name: 'Not set' }, version: 2 }, 'not set', 'not set', 'Subject: not set'],
  [{ name: 'not set', version: 4 }, 'not set', 'not set', 'Subject: not set'],
  [{ name: kMixedSubjectsText, version: 4 }, 'mixed subjects', 'Mixed subjects', 'Subject: Mixed subjects'],
])('the stored subject %j', (record, name, displayName, prefixedDisplayName) => {
  const subject = SubjectDescriptor.read(SubjectDescriptorSchema.parse(record));
  expect(subject).toMatchObject({ name, displayName, prefixedDisplayName, hasSubject: name !== '' });
  expect([subject.equals(undefined), subject.equals(new SubjectDescriptor(name.toUpperCase()))]).toEqual([!name, true]);
  expect(subject.nameMatches(`${name} `)).toBe(false);
});

it('has one descriptor for each name', () => {
  const collection = new SubjectsCollection();
  expect(new Set(['Rat', 'rat', 'RAT'].map(name => collection.add(name))).size).toBe(1);
  const items = [{ name: 'rat', version: 4 }];
  expect(collection.write()).toEqual({ items, version: 2 });
  const old = SubjectsCollectionSchema.parse({ state: { items }, version: 1 });
  expect(SubjectsCollection.read(old).write()).toEqual(collection.write());
});

describe('the subjects of a recording', () => {
  let history: UndoHistory;
  let dataset: Dataset;
  let subjects: DatasetSubjects;
  let restoreLookup: () => void;
  beforeEach(() => {
    history = new UndoHistory();
    setProjectUndoHistory(history);
    dataset = makeSmallDataset('ECG', 'Pressure', 'Pulse');
    subjects = dataset.subjects;
    restoreLookup = recordInto(dataset);
  });
  afterEach(() => {
    setProjectUndoHistory();
    restoreLookup();
  });
  const names = (of: SubjectDescriptor[]) => of.map(({ name }) => name);
  const subjectNames = () => names(dataset.signals.all.map(({ subject }) => subject));

  it('are one for all or one for each signal, as the user likes', async () => {
    expect([names(subjects.items), names(subjects.userDefinedSubjects)]).toEqual([[''], []]);
    await subjects.uaSetAllChannelsSubject('Rat');
    expect(new Set(dataset.signals.all.map(({ subject }) => subject))).toEqual(new Set([subjects.allChannelsSubject]));
    expect(subjects.getSubjectChannels('RAT')).toHaveLength(3);

    await subjects.uaSetMultiSubject(true);
    expect([subjectNames(), names(subjects.rememberedSubjects)]).toEqual([['', '', ''], ['rat']]);
    dataset.signals.all[1]?.setSubject(new SubjectDescriptor('Cow'));
    await subjects.uaSetMultiSubject(false);
    expect([subjectNames(), names(subjects.rememberedSubjects)]).toEqual([
      ['rat', 'rat', 'rat'],
      ['', 'cow', ''],
    ]);
    await history.undo();
    expect(subjectNames()).toEqual(['', 'cow', '']);
    expect([names(subjects.items), names(subjects.userDefinedSubjects)]).toEqual([['', 'cow'], ['cow']]);
    const isOff = partialImpl<SignalDeviceSettings>({ samplingEnabled: false, dispose() {} });
    for (const signal of dataset.signals.all) signal.streamSettings = isOff;
    expect(names(subjects.items)).toEqual(['cow']);
    expect(subjects.getSubjectChannels('cow')).toEqual([dataset.signals.all[1]]);
    expect([...subjects.signalsBySubject()].map(([name, signals]) => [name, signals.length])).toEqual([
      ['', 2],
      ['cow', 1],
    ]);
  });

  it('come back with undo, also those of single signals, after typing that is one step', async () => {
    await subjects.uaSetMultiSubject(true);
    dataset.signals.all[1]?.setSubject(new SubjectDescriptor('Cow'));
    for (const typed of ['R', 'Ra', 'Rat']) await subjects.uaSetAllChannelsSubject(typed);
    expect(history.actions.map(({ shortDescription, longDescription }) => [shortDescription, longDescription])).toEqual(
      [
        ['Using multiple subjects', ''],
        ['Set recording subject', "To 'Rat'"],
      ],
    );
    expect([subjects.multiSubject, subjectNames()]).toEqual([false, ['rat', 'rat', 'rat']]);
    await history.undo();
    expect([subjects.multiSubject, subjectNames()]).toEqual([true, ['', 'cow', '']]);
    await history.redo();
    expect(subjectNames()).toEqual(['rat', 'rat', 'rat']);

    await subjects.uaSetMultiSubject(true);
    expect(subjectNames()).toEqual(['', '', '']);
    for (const step of [history.undo, history.undo, history.redo, history.redo]) await step();
    expect(subjectNames()).toEqual(['', '', '']);
  });

  it('are refused for a dataset without a recording', () => {
    restoreLookup();
    expect(() => subjects.uaSetAllChannelsSubject('Rat')).toThrow('cannot find recording for dataset');
    expect(history.actions).toHaveLength(0);
  });

  const deviceId = (indexInClass: number) => ({ className: 'Q', classGuid: 'g', indexInClass });
  const devices = (...outputCounts: number[]) => {
    const deviceProxies = outputCounts.map((numAnalogOutputs, index) => ({
      id: deviceId(index),
      displayName: `Quellan ${index}`,
      lastUsedPhysicalDeviceInfo: { numAnalogOutputs },
    }));
    const proxyFromId = ({ indexInClass }: { indexInClass: number }) => deviceProxies[indexInClass];
    return partialImpl<RecordingDeviceManager>({ deviceProxies, proxyFromId, findProxyFromId: proxyFromId });
  };
  const outputs = (of = subjects) => of.getAllOutputSubjects().map(({ subject }) => subject.name);

  it('belong to outputs too, and are stored and undone whether or not devices are connected', () => {
    dataset.deviceManagerRef = devices(2, 1);
    subjects.getAllOutputSubjects()[1]?.uaSetSubject('Cow');
    subjects.getAllOutputSubjects()[1]?.uaSetSubject('Rat');
    expect(outputs()).toEqual(['', 'rat', '']);
    expect(history.actions[1]).toMatchObject({
      shortDescription: 'Set subject for Quellan 0 Output 2',
      longDescription: 'rat',
    });
    expect(subjects.getSubjectForOutput(deviceId(0), 1).name).toBe('rat');
    expect(subjects.getSubjectForOutput(deviceId(0), 5).name).toBe('');
    history.undo();
    expect(outputs()).toEqual(['', 'cow', '']);

    dataset.deviceManagerRef = undefined;
    const stored = throughText(subjects.write());
    const loaded = DatasetSubjects.read(DatasetSubjectsSchema.parse(stored));
    loaded.setDependencies(dataset);
    expect(outputs(loaded)).toEqual([]);
    expect(() => loaded.outputSubjects[0]?.deviceProxy).toThrow('No device manager reference found');
    expect(throughText(loaded.write())).toEqual(stored);
    const ofKnownDevice = OutputSubject.read(loaded, devices(2), loaded.outputSubjects[0]!.write());
    expect(ofKnownDevice.withNewSubject(new SubjectDescriptor()).deviceProxy.displayName).toBe('Quellan 0');

    history.redo();
    expect(subjects.outputSubjects.map(({ subject }) => subject.name)).toEqual(['rat']);
    history.undo();
    history.undo();
    expect(subjects.outputSubjects).toEqual([]);

    dataset.deviceManagerRef = devices(2);
    expect(outputs(loaded)).toEqual(['', 'cow']);
    loaded.syncOutputSubjects(); // no signal has that subject
    expect(outputs(loaded)).toEqual(['', '']);
  });

  it('are read from records of earlier versions', () => {
    const legacy = new LegacySerialiserDatasetSubjects();
    legacy.state.allChannelsSubject = new LegacySerialiserSubjectDescriptor();
    legacy.state.allChannelsSubject.state.name = 'Rat';
    const record = throughText(createSerialize(new PersistenceContextImpl())(legacy));
    const read = DatasetSubjects.read(DatasetSubjectsSchema.parse(record));
    expect([read.allChannelsSubject.name, read.multiSubject, read.outputSubjects]).toEqual(['rat', false, []]);
  });
});

test('signals of one name are told apart, also when their subjects are called 1 and 2', () => {
  const { signals } = makeSmallDataset('ECG/1', 'ECG (1)/1', 'ECG/2', 'Flow/2');
  const names = signals.all.map(signal => signal.getUniqueDisplayName(signals.all));
  expect(names).toEqual(['ECG (Subject: 1)', 'ECG (1)', 'ECG (Subject: 2)', 'Flow']);
});
