// Documents of earlier versions, written by hand as those versions stored them.
import { mkdtempSync, rmSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence';
import { varnDeserialize } from 'libs/persistence/load';
import { theObjectFactory } from 'libs/persistence/object-factory';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { varnSerialize } from 'libs/persistence/save';
import { isoDateTime, list } from 'libs/serialiser/prop-types';
import { DateTime } from 'luxon';
import { setHost } from 'shell/host/current-host';
import { createNodeHost } from 'shell/host/node-host';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { convertingFolder, supplyCurrentModels } from './current-models';
import { LegacySerialiserExportedRecordingSettings } from './format/legacy-exported-recording-settings';
import { LegacySerialiserProjectHolder } from './format/legacy-project';
import { LegacySerialiserRecording } from './format/legacy-recording';
import { LegacySerialiserSignalId } from './format/legacy-signal-id';
import { LegacySerialiserSubjectDescriptor } from './format/legacy-subject-descriptor';
import { LegacySerialiserSubjectSet } from './format/legacy-subject-set';
import './register';

// Stand-ins for the current classes that old documents hold.
@persistableClass('DatasetMetadata')
class Metadata extends Persistable {
  @varnSerializable() accessor name = '';
  /**
   * The default differs from an empty list on purpose: the stored metadata has no tags, so the
   * empty list expected later must have been set while reading.
   */
  @varnSerializable(list()) accessor tags: unknown[] = ['stale'];
  /**
   * Also absent from the stored metadata, so any date found after reading was filled in on the
   * way.
   */
  @varnSerializable(isoDateTime(DateTime)) accessor createdDate: DateTime | undefined;
}
@persistableClass('DatasetSysHolder')
class Holder extends Persistable {
  @varnSerializable({ dataType: 'all' }) accessor id = '';
}
@persistableClass('Test-DeviceManager')
class DeviceManager extends Persistable {
  /**
   * Takes the old settings text as it is, so that a test can follow it from
   * _deviceManagerSettingsStr to the device manager.
   */
  @varnSerializable() accessor settings: string | undefined;
}
@persistableClass('Test-ChartState')
class ChartState extends Persistable {
  /**
   * Serves as a marker: the records are given different numbers, and the one that comes out tells
   * which state was kept.
   */
  @varnSerializable() accessor zoom = 1;
}

/**
 * A function because host is assigned only in beforeAll; reading it while the module loads would
 * fail.
 */
const folder = () => host.facts.documents;
let host: ReturnType<typeof createNodeHost>;
const userFolder = mkdtempSync(join(tmpdir(), 'legacy-serialiser-test-'));
afterAll(() => rmSync(userFolder, { recursive: true }));
beforeAll(() => {
  host = createNodeHost({ folder: userFolder });
  setHost(host);
  supplyCurrentModels({
    deviceManagerFromOldSettings: settings => Object.assign(new DeviceManager(), { settings }),
    // Keeps nothing of the rules but the id, which is enough to tell which view a panel was made
    // for.
    makeLeafLayoutFromRules: ({ id }) => Object.assign(new ChartState(), { id }),
  });
});
beforeEach(() => {
  // The spy outlives a test, so its calls are cleared each time; the checks on the number of
  // warnings depend on that.
  vi.spyOn(console, 'warn')
    .mockReset()
    .mockImplementation(() => {});
});

/** Records get their place in the object table in the order of their text. */
function stored(record: object): unknown {
  // Shared by all levels of the recursion, so that a number is given out once per document.
  let index = 0;
  return number(record);

  function number(value: unknown): unknown {
    if (Array.isArray(value)) return value.map(number);
    if (typeof value !== 'object' || value === null) return value;
    // Only objects with a _typeId_ are records. Others, such as extensions, are copied without a
    // number.
    const isRecord = '_typeId_' in value;
    // Taken before the members are visited, so a record comes before those inside it. For the
    // dataset below alone: dataset 0, its state 1, metadata 2, subjects 3, their state 4, the
    // descriptor 5, its state 6, sysHolder 7.
    const objIdx = isRecord ? index++ : undefined;
    // Every level is built anew, so the fixtures shared by the tests are never changed.
    const members = Object.fromEntries(Object.entries(value).map(([key, member]) => [key, number(member)]));
    return isRecord ? { objIdx, ...members } : members;
  }
}

/**
 * Deliberately sparse: the metadata has neither a date nor tags, and the id in sysHolder is the
 * name of the file that the first test creates.
 */
const dataset = {
  _typeId_: 'Dataset',
  version: 1,
  state: {
    _typeId_: 'DatasetPersistState',
    version: 1,
    metadata: { _typeId_: 'DatasetMetadata', version: 1, name: 'Rat 1' },
    subjects: {
      _typeId_: 'DatasetSubjects',
      version: 1,
      state: {
        _typeId_: 'DatasetSubjectsState',
        version: 1,
        allChannelsSubject: {
          _typeId_: 'SubjectDescriptor',
          version: 1,
          state: { _typeId_: 'SubjectDescriptorState', version: 1, name: 'Rat', _tags: [] },
        },
      },
    },
    sysHolder: { _typeId_: 'DatasetSysHolder', version: 1, id: 'rat.rec' },
  },
};
/**
 * The version 1 form, with the device settings still a text. Other tests spread it and replace the
 * version or the extensions.
 */
const recording = {
  _typeId_: 'Recording',
  version: 1,
  extensions: {},
  state: { _typeId_: 'RecordingPersistState', version: 1, _deviceManagerSettingsStr: 'old', dataset },
};

/**
 * Each document numbers its records from 0, so each read gets a context of its own.
 */
const read = <T>(clazz: new () => T, record: object): T =>
  varnDeserialize(clazz, stored(record), { persistenceContext: new PersistenceContextImpl() });
/**
 * The way through JSON text drops undefined members and turns dates into strings, so the checks
 * see what a saved document would contain.
 */
const write = (object: unknown, filter: 'all' | 'setting' = 'all') =>
  JSON.parse(JSON.stringify(varnSerialize(null, object, new PersistenceContextImpl({ filter }))));

test('a recording of the first version comes out in the form that the current reader takes', () => {
  // The file may be empty, but it has to exist before the read: its time of creation is expected
  // as the date of the dataset.
  writeFileSync(`${folder()}/rat.rec`, '');
  // Reading happens inside the callback, while the folder is known. The next test reads the same
  // recording without it and gets another date.
  const legacy = convertingFolder(folder(), () => read(LegacySerialiserRecording, recording));
  const json = write(legacy);
  // The empty extensions of version 1 come out as the empty _persisted.
  expect(json).toMatchObject({ _typeId_: 'Recording', version: 3, _persisted: {} });
  expect(json.state.deviceManager.settings).toBe('old');
  expect(json.state).not.toHaveProperty('_deviceManagerSettingsStr');
  expect(json.state.dataset).toMatchObject({ _typeId_: 'Dataset', version: 3 });
  const { metadata, sysHolder, subjects } = json.state.dataset.state;
  expect(metadata).toMatchObject({ name: 'Rat 1', tags: [] });
  // birthtimeMs can have a fraction of a millisecond, which the expected date does not have, so it
  // is cut off before comparing.
  expect(Date.parse(metadata.createdDate)).toBe(Math.trunc(statSync(`${folder()}/rat.rec`).birthtimeMs));
  expect(sysHolder).toEqual({ _typeId_: 'DatasetSysHolder', version: 1, id: 'rat.rec' });
  expect(subjects.state.allChannelsSubject).toMatchObject({ version: 2, state: { name: 'Rat' } });
  expect(legacy.id).toBe('rat.rec');
  expect(console.warn).not.toHaveBeenCalled();

  // The same object written again, now with settings only: what belongs to the recorded data, such
  // as sysHolder, has to be missing.
  const settings = write(legacy, 'setting').state;
  expect(settings).not.toHaveProperty('lastAction');
  expect(settings.dataset.state).not.toHaveProperty('sysHolder');
});

test('a recording whose folder is unknown is dated now', () => {
  const legacy = read(LegacySerialiserRecording, recording);
  // Only the type is checked, since the moment of reading differs from run to run.
  expect(legacy.dataset?.metadata?.createdDate).toBeInstanceOf(DateTime);
  expect(console.warn).toHaveBeenCalledExactlyOnceWith('The project path is undefined.');
});

test('the former type id is read at the last version only, and kept', () => {
  // Has no dataset and no device settings; the type id and the version are all that matter here.
  const session = { _typeId_: 'Session', version: 3, state: { _typeId_: 'RecordingPersistState', version: 1 } };
  // Writing keeps 'Session' and does not turn it into 'Recording', although one class reads both.
  expect(write(read(LegacySerialiserRecording, session))).toMatchObject({ _typeId_: 'Session', version: 3 });
  expect(() => read(LegacySerialiserRecording, { ...session, version: 1 })).toThrow('product upgrade needed');
});

// Without a chart view in the extensions, the first collaborator called 'chart' counts, giving
// zoom 2 and not the 3 of the second. With one, its own zoom of 7 wins over both.
test.each([
  ['the first of two', {}, 2],
  ['that of the recording', { 'chart view': { _typeId_: 'Test-ChartState', version: 1, zoom: 7 } }, 7],
])('exported settings keep one state of the chart view: %s', (_which, extensions, zoom) => {
  // The id decides whether a state is taken: 'other' comes first in the list with zoom 1, and must
  // be passed over.
  const collaborator = (id: string, scale: number) => ({
    _typeId_: 'CollaboratorState',
    version: 1,
    id,
    persistable: { _typeId_: 'Test-ChartState', version: 1, zoom: scale },
  });
  const settings = read(LegacySerialiserExportedRecordingSettings, {
    _typeId_: 'ExportedRecordingSettings',
    version: 1,
    recording: { ...recording, version: 3, extensions },
    collaboratorsState: [collaborator('other', 1), collaborator('chart', 2), collaborator('chart', 3)],
    allSignalPrototypeBlockUnits: [null],
  });
  const json = write(settings, 'setting');
  expect(json).toMatchObject({ version: 2, allSignalPrototypeBlockUnits: [null] });
  expect(json).not.toHaveProperty('collaboratorsState');
  // The state is found under 'chart view' in the recording, though the collaborators are called
  // 'chart'.
  expect(json.recording._persisted['chart view'].zoom).toBe(zoom);
});

test('a project loses its chart views from the list of views, the first one giving the open recording', () => {
  // The views differ only in the recording id, so the id in the result tells which of them was
  // used.
  const chartView = (recordingId: string) => ({
    _typeId_: 'LegacyChartViewImpl',
    version: 1,
    state: {
      _typeId_: 'ChartViewState',
      version: 1,
      subjectSet: {
        _typeId_: 'SubjectSet',
        version: 1,
        state: { _typeId_: 'SubjectSetModelState', version: 1, recordingId },
      },
    },
  });
  const holder = read(LegacySerialiserProjectHolder, {
    _typeId_: 'ProjectHolder',
    version: 1,
    projectVersion: 8,
    project: {
      _typeId_: 'Project',
      version: 1,
      state: {
        _typeId_: 'ProjectState',
        version: 3,
        timeDisplayMode: 2,
        groups: { _typeId_: 'Test-ChartState', version: 1, zoom: 5 },
        projectModels: {
          _typeId_: 'ProjectModels',
          version: 1,
          _persistedItems: [
            {
              id: 'DeviceRecording',
              model: {
                _typeId_: 'Recordings',
                version: 1,
                recordingHolders: [{ _typeId_: 'RecordingHolder', version: 1, recordingId: 'a' }],
              },
            },
          ],
        },
        views: {
          _typeId_: 'Views',
          version: 1,
          state: { _typeId_: 'ViewsImplState', version: 1, items: [chartView('a'), chartView('b')] },
        },
      },
    },
  });
  const { project } = holder;
  const { views } = project.state;
  // Both items are chart views, so none is left. The layout has one panel, not two, and the
  // recording id is that of the first view.
  expect(views.state).toMatchObject({
    openChartViewRecordingId: 'a',
    items: [],
    layout: { panels: [{ id: 'Chart' }] },
  });
  // A single event has to reach both places that hold the id: the views and the recording holders.
  // Each goes from 'a' to 'c'.
  project.onEvent({ type: 'DatasetIdChanged', data: { oldId: 'a', newId: 'c' } });
  expect(views.state.openChartViewRecordingId).toBe('c');
  expect(project.recordings?.recordingHolders[0]?.recordingId).toBe('c');
  // Members that the upgrade has no business with must come through reading and writing unchanged,
  // including an object of another class in groups.
  expect(write(holder).project.state).toMatchObject({ timeDisplayMode: 2, groups: { zoom: 5 } });
});

test('subjects and signals go by their names', () => {
  const named = (name: string) => {
    const descriptor = new LegacySerialiserSubjectDescriptor();
    descriptor.state.name = name;
    return descriptor;
  };
  expect(['not set', '', 'Rat'].map(name => named(name).displayName)).toEqual(['No subject', 'No subject', 'Rat']);
  // Compared with nothing, 'not set' is equal and an empty name is not, although both are
  // displayed as 'No subject'. Names are compared without regard to case.
  expect([named('not set').equals(), named('').equals(), named('Rat').equals(named('rat'))]).toEqual([
    true,
    false,
    true,
  ]);

  const set = new LegacySerialiserSubjectSet({ recordingId: '', subject: named('Rat'), regions: ['r'] });
  // An empty recording id is kept as given, while channels, which was left out, stays undefined.
  expect([set.recordingId, set.subject?.name, set.channels, set.regions]).toEqual(['', 'Rat', undefined, ['r']]);

  const signal = Object.assign(new LegacySerialiserSignalId(), { _userName: '', _initialJsId: 'js' });
  // An empty user name does not count as a name, so the initial id is shown.
  expect(signal.userName).toBe('js');
  for (const name of ['first', 'second', 'third']) signal.defaultNameChanged(name);
  // Each new default name replaces the one shown, but only the first is kept as the initial name:
  // 'third' against 'first'.
  expect([signal.userName, signal.initialCalcName]).toEqual(['third', 'first']);
});

test('type ids are frozen', () => {
  // Ids with the prefix Test- exist for this file alone, and an empty array makes flatMap leave
  // them out. DatasetMetadata and DatasetSysHolder are declared above without the prefix, so they
  // are listed.
  const ids = [...theObjectFactory.clazzes].flatMap(([id, versions]) =>
    id.startsWith('Test-') ? [] : `${id} ${Object.keys(versions)}`,
  );
  // Sorted, so the order of registration does not matter. Documents name their classes by these
  // ids and versions, so a changed or vanished line means that stored documents may no longer be
  // read.
  expect(ids.sort().join('\n')).toMatchInlineSnapshot(`
    "AddAnnotationTagAction 1
    AddDevicesAction 1
    AddSearchTagInRegionsViewAction 1
    AddSignalToChannelAction 1
    AddSubjectTagAction 1
    AddSubjectToGroupAction 1,2
    ApplyAllChannelSamplingRateAction 1
    ApplyMultiRateAction 1
    ChartViewState 1
    ClearAllDevicesAction 1
    CollaboratorState 1
    ContainerAction 1
    CreateAnnotationAtEndAction 1
    CreateCalculatedColumnAction 1
    CreateGroupAction 1
    CreateRecordingDefaultSettingsAction 1
    Dataset 1,2,3
    DatasetMetadata 1
    DatasetPersistState 1,2
    DatasetSubjects 1
    DatasetSubjectsState 1
    DatasetSysHolder 1
    DeleteSearchAction 1
    DeleteSearchTagAction 1
    DeleteSearchTagInRegionsViewAction 1
    DeleteTagAction 1
    DeviceStreamSettingsCompositeActionDEPRECATED 1
    DoHistoryToAction 1
    DragScrollAnnotationAction 1
    ExportedRecordingSettings 1,2
    LegacyChartViewImpl 1
    LegacyCreateRegionFromSelectionAction 1
    LegacyDeleteRegionAction 1
    LegacyDeviceSettingsCompositeAction 1
    LegacySetTimeDisplayModeAction 1
    LegacySignalSamplingSettingsCompositeAction 1
    MoveSignalBetweenLanesAction 1
    NavigateToAnnotationAction 1
    NonLinearRedoAction 1
    NonLinearUndoAction 1
    PersistedStringArray 1
    Project 1
    ProjectHistory 1
    ProjectHolder 1
    ProjectModels 1
    ProjectState 1,2,3,4
    Recording 1,2,3
    RecordingHolder 1
    RecordingPersistState 1
    Recordings 1
    RecurringIntervalModel 1
    Redo 1
    RemoveAllSubjectsFromGroupAction 1,2
    RemoveCalculatedColumnAction 1
    RemoveColumnCalculationAction 1
    RemoveSignalCalculationAction 1
    RemoveSignalFromChannelAction 1
    RemoveSubjectFromGroupAction 1,2
    RenameSignalAction 1
    SaveSearchAction 1
    SelectDeviceForActiveRecordingAction 1
    Session 3
    SetActionLockedAction 1
    SetActiveAnnotationAction 1
    SetActiveRegionAction 1
    SetActiveSearchAction 1
    SetAllChannelHeightsAction 1
    SetAllTableGroupsEnabledAction 1
    SetAllTableRegionChannelVisibleAction 1
    SetAnnotationNameAction 1
    SetAnnotationSecondsAction 1
    SetAnnotationSignalsActions 1
    SetAnnotationTickPosAction 1
    SetCalculatedColumnDescriptionAction 1
    SetCalculatedColumnNameAction 1
    SetCalculatedColumnUnitAction 1
    SetColorAction 1
    SetColumnCalculationAction 1
    SetDatasetSubjectAction 1
    SetDeviceEnabledAction 1
    SetLeftSecondsAction 1
    SetLeftTickPosAction 1
    SetPhysicalDeviceAction 1
    SetRecordingIdAction 1
    SetRegionAction 1
    SetRegionButton 1
    SetRightSecondsAction 1
    SetRightTickPosAction 1
    SetSignalColorAction 1
    SetSignalSubjectAction 1
    SetSingleSubjectAction 1
    SetSummaryCalculationAction 1
    SetTableCalculationDetectionValueAction 1
    SetTableCyclicMeasurementsPresetAction 1
    SetTableGroupEnabledAction 1
    SetTableGroupExpandedAction 1
    SetTableRegionChannelVisibleAction 1
    SetTypeActionLegacy 1
    SignalId 1
    SingleIntervalModel 1
    SubjectDescriptor 1,2
    SubjectDescriptorState 1
    SubjectSet 1,2
    SubjectSetModelState 1
    SubjectsCollection 1
    SubjectsCollectionState 1,2
    SwitchToRegionInChartViewAction 1
    SwitchToSubjectAction 1
    TimeReadoutDescriptor 1
    ToggleMaximizeChannelHeightAction 1
    Undo 1
    UndoHistory 1
    UpdateDeviceSettingAction 1
    UpdatePrototypeRegionColorAction 1
    UpdatePrototypeRegionNameAction 1
    Views 1,2
    ViewsImplState 1
    ViewsLayout 1
    ZoomOutAction 1
    ZoomToClusterAction 1"
  `);
});
// Nothing else refers to these two by name, as documents reach them through their type ids; this
// counts as a use.
void [Metadata, Holder];
