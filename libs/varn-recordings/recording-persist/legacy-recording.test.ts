// A whole recording as the first versions stored it, written by hand.
import 'libs/varn-recordings/all-recording-parts';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import { expect, test } from 'vitest';
import { Recording } from '../recording';
import { openTestShell } from '../testing/new-recording';
import { handleLegacyRecording } from './legacy-recording';

// Outside the tests, so both share one shell.
openTestShell();

/**
 * Runs on through the whole module, so no two records of the file share a number.
 */
let numRecords = 0;
/**
 * The members are built before the call, so inner records take lower numbers than the one around
 * them. In the first test SubjectDescriptorState gets 0 and the subject 1, and refer turns that 1
 * into -1 - 1 = -2. The shift by one gives 0 a negative form too.
 */
const record = (_typeId_: string, members: object, version = 1) => ({
  objIdx: numRecords++,
  _typeId_,
  version,
  ...members,
});
/** An object that several others share was written once. */
const refer = ({ objIdx, _typeId_, version }: ReturnType<typeof record>) => ({
  objIdx: -1 - objIdx,
  _typeId_,
  version,
});

/**
 * Wraps the dataset's state in the outer records of version 3, which is below UseReadWrite, so the
 * first pass really converts. The second pass must accept what the first returned.
 */
const readOld = async (dataset: object) => {
  const state = record('RecordingPersistState', { dataset: record('Dataset', { state: dataset }, 3) });
  // Text between the passes, so nothing survives that JSON cannot hold.
  let stored = JSON.stringify(record('Recording', { _persisted: {}, state }, 3));
  // In an old project with the project, and once more when the recording opens.
  for (let i = 0; i < 2; i++) stored = JSON.stringify(await handleLegacyRecording(JSON.parse(stored), 'a'));
  return Recording.read('a', stored).dataset;
};

test('signals, regions and the delta reference come with a recording of the first versions', async () => {
  const subject = record('SubjectDescriptor', { state: record('SubjectDescriptorState', { name: 'rat' }) });
  const ids = ['ECG', 'EMG'].map((_userName, index) => record('SignalId', { id: `${index}`, _userName }));
  const signals = ids.map((id, inputIndex) =>
    record('Signal', {
      state: record('SignalState', { id, inputIndex, colorIndex: 3, isCalculated: false, _subject: refer(subject) }),
    }),
  );
  const [left, right] = [10, 20].map(offsetInBlock => ({ blockIndex: 0, offsetInBlock }));
  // Names EMG by reference alone; the id itself stands in full within the second signal. The last
  // expectation shows that the reference was resolved.
  const signalSet = record('SignalSet', {
    state: record('SignalSetState', { specificIds: [refer(ids[1]!)] }),
  });
  const region = record('Region', {
    state: record('RegionState', { id: 'r', leftTickPos: left, rightTickPos: right, tags: [], signalSet }),
  });
  // The subject stands in full ahead of the signals that refer to it, and the signal ids ahead of
  // the region that refers to one.
  const read = await readOld(
    record('DatasetPersistState', {
      metadata: record('DatasetMetadata', { name: 'Rat 1' }),
      subjects: record('DatasetSubjects', { state: record('DatasetSubjectsState', { allChannelsSubject: subject }) }),
      signals: record('Signals', { state: record('SignalsState', { items: signals }) }),
      regions: record('DatasetRegions', { state: record('DatasetRegionsState', { items: [region] }) }),
      deltaStart: record('DeltaStart', { state: record('DeltaStartState', { position: right }) }),
    }),
  );
  expect(read.signals.all.map(({ id, colorIndex }) => [id.userName, colorIndex])).toEqual([
    ['ECG', 3],
    ['EMG', 3],
  ]);
  expect([read.metadata.name, read.subjects.allChannelsSubject?.name]).toEqual(['Rat 1', 'rat']);
  expect(read.deltaStart.position).toEqual(right);
  const [only] = getDatasetRegions(read).items;
  expect([only?.leftTickPos, only?.signalSet.write()]).toMatchObject([left, { specificIds: [{ _userName: 'EMG' }] }]);
});

// Only the metadata is stored here, under version 2 of the dataset's state, so the signals must
// come out as an empty list.
test('a recording that never had signals is read as well', async () => {
  const metadata = record('DatasetMetadata', { name: 'Empty' });
  expect((await readOld(record('DatasetPersistState', { metadata }, 2))).signals.all).toEqual([]);
});
