/*
 * Checks which signals a `SignalSet` stands for, and what becomes of that when it is copied,
 * stored, read back or changed. The tests share one dataset of three signals and mostly compare
 * sets by the recorded indices of their signals, 0 to 2. A set that was read has no dataset, so it
 * must be given one before its signals are asked for. The last test covers `SubjectSet`, which
 * makes signal sets from a stored part of a recording, and replaces the regions of the shared
 * dataset.
 */
import { type ErrorNotification, setErrorDisplay } from 'libs/varn-errors/error-display';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, it, test, vi } from 'vitest';
import type { DatasetRegions } from './dataset-parts';
import { SignalId } from './signal-id';
import { SignalSet } from './signal-set';
import { SignalSetSchema } from './signal-set-persist';
import { SubjectDescriptor } from './subject-descriptor';
import { SubjectSet, SubjectSetSchema } from './subject-set';
import { idsOf, makeSmallDataset } from './testing/small-dataset';

const dataset = makeSmallDataset('ECG/rat', 'Pressure/rat', 'ECG/cow');
/**
 * Written with a capital, unlike the dataset's 'rat': the row that uses it expects signals 0 and 1
 * all the same.
 */
const rat = new SubjectDescriptor('Rat');
/**
 * Index 9 lies beyond the dataset's three signals, so only a set of all signals, which has no list
 * to look in, can claim to have it.
 */
const stranger = SignalId.fromRecorded(9, 'Pulse');
const indicesOf = (set: SignalSet) => set.ids.map(id => id.recordedIndex);
/**
 * Going through JSON text drops undefined fields, as real storage would, so an absent
 * `hasNoSignals` is really absent when the schema sees the record.
 */
const readBack = (set: SignalSet) => SignalSet.read(SignalSetSchema.parse(JSON.parse(JSON.stringify(set.write()))));

// For 'ECG' the list is signals 0 and 2: two are fewer than three, so the first gives '0', but an
// annotation allows one at most and gets 'ALL'. A list of all three also gives 'ALL', yet still
// lacks the stranger.
test.each([
  // set, its signals, engine's text, text for an annotation, has the stranger
  ['all', SignalSet.create(dataset), [0, 1, 2], 'ALL', 'ALL', true],
  ['a subject', SignalSet.create(dataset, rat), [0, 1], 'ALL', 'ALL', false],
  ['a name that two subjects use', SignalSet.create(dataset, 'ECG'), [0, 2], '0', 'ALL', false],
  ['an engine id', SignalSet.create(dataset, '1'), [1], '1', '1', false],
  ['every signal by name', SignalSet.create(dataset, idsOf(dataset, 0, 1, 2)), [0, 1, 2], 'ALL', 'ALL', false],
  ['no signal', SignalSet.create(dataset, []), [], 'ALL', 'ALL', false],
])('%s', (_name, set, indices, channelId, annotationChannelId, hasStranger) => {
  const copies = [set, SignalSet.fromOther(set), readBack(set)];
  for (const copy of copies) {
    // Must come first: the copy that was read would throw at `ids`, and `isEqualTo` is false for
    // sets with different datasets.
    copy.syncWithDataset(dataset);
    expect(indicesOf(copy)).toEqual(indices);
    expect([copy.asZorbelChannelId, copy.asZorbelChannelIdForAnnotation]).toEqual([channelId, annotationChannelId]);
    expect(copy.has(stranger)).toBe(hasStranger);
    expect(copy.isEqualTo(set)).toBe(true);
    expect(String(copy)).toBe(String(set));
    expect(copy.intersects(idsOf(dataset, 1))).toBe(indices.includes(1));
    expect(dataset.signals.all.map(({ id }) => copy.has(id))).toEqual([0, 1, 2].map(index => indices.includes(index)));
  }
});

it('reads an old empty list as all signals', () => {
  // Neither record has `hasNoSignals`, without which an empty list is read as no list at all.
  for (const record of [
    { state: { specificIds: [] }, version: 1 },
    { specificIds: [], version: 2 },
  ]) {
    expect(SignalSet.read(SignalSetSchema.parse(record)).isAll).toBe(true);
  }
});

it('fails for a text that names nothing, and without a dataset', () => {
  expect(() => SignalSet.create(dataset, 'Pulse')).toThrow('Pulse');
  expect(() => SignalSet.create(undefined, 'ECG')).toThrow();
  expect(() => new SignalSet().ids).toThrow('dataset');
});

it('takes the text of an engine record', () => {
  const set = SignalSet.create(dataset, idsOf(dataset, 0));
  // An engine id is tried before a name, and what is neither becomes a subject: 'COW' drops the
  // list and leaves signal 2 through its subject.
  set.setFromZorbelChannelId('2');
  expect(indicesOf(set)).toEqual([2]);
  set.setFromZorbelChannelId('ECG');
  expect(indicesOf(set)).toEqual([0, 2]);
  set.setFromZorbelChannelId('COW');
  expect([indicesOf(set), set.displayName]).toEqual([[2], 'cow']);
  set.setFromZorbelChannelId('ALL');
  expect(set.isAll).toBe(true);
});

it('finds signals by name within its own', () => {
  const ecgs = SignalSet.create(dataset, 'ECG');
  expect(ecgs.getSignalForSubject('ECG', 'cow')).toBe(dataset.signals.all[2]);
  // The dataset has this signal, but the set's list does not.
  expect(ecgs.getSignalForSubject('Pressure', 'rat')).toBeUndefined();
  expect(SignalSet.create(dataset, rat).getSignalForSubject('ECG', 'cow')).toBeUndefined();
  expect([ecgs.hasMatching('ECG'), ecgs.hasMatching('Pressure')]).toEqual([true, false]);
});

it('loses signals one by one, and stays empty when stored without any', () => {
  const set = SignalSet.create(dataset);
  // The set had no list, so removing signal 1 first writes out all three and then keeps 0 and 2.
  set.removeSpecificId(idsOf(dataset, 1)[0]!);
  expect(indicesOf(set)).toEqual([0, 2]);
  for (const id of idsOf(dataset, 0, 2)) set.removeSpecificId(id);
  // The list is now empty, and `write` marks it with `hasNoSignals`; otherwise it would come back
  // as all signals.
  const stored = readBack(set);
  stored.setDependencies(dataset);
  expect([stored.isAll, indicesOf(stored)]).toEqual([false, []]);
});

it('offers to forget a signal that the dataset lacks', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {});
  const shown: ErrorNotification[] = [];
  const restore = setErrorDisplay({ showNotification: (_id, notification) => shown.push(notification) });
  // The clone is equal to the dataset's id but another object, so the `toBe` below shows that
  // syncing puts the dataset's own in its place.
  const set = new SignalSet([idsOf(dataset, 0)[0]!.clone(), stranger]);
  set.syncWithDataset(dataset);
  expect(set.specificIds?.[0]).toBe(dataset.signals.all[0]?.id);
  expect(set.names).toEqual(['ECG']);
  expect(shown).toHaveLength(1);
  // Until this is accepted the stranger stays in `specificIds`, and only `names` leaves it out.
  shown[0]?.actions[0]?.performAction?.();
  expect(indicesOf(set)).toEqual([0]);
  restore();
});

test('a part of a recording is stored and names its signals and regions', () => {
  const recordingId = dataset.id;
  const fields = { recordingId, subject: { name: 'rat', version: 4 }, _channels: { array: ['ECG'] } };
  const [v2, v3] = [
    { state: fields, version: 2 },
    { ...fields, version: 3 },
  ].map(record => SubjectSet.read(SubjectSetSchema.parse(record)));
  // The older record nests its fields under `state`; both are written in the same, latest form.
  expect(v2?.write()).toEqual(v3?.write());
  expect(v3?.write()).toMatchObject({ ...fields, version: 3 });

  const copy = new SubjectSet(v3!);
  v3!.recordingId = 'moved';
  expect(copy.recordingId).toBe(recordingId);
  // Subject and channel name both have to fit: the cow's ECG, signal 2, is left out.
  expect(indicesOf(copy.getSignalSet(dataset))).toEqual([0]);
  expect(new SubjectSet({ recordingId }).getSignalSet(dataset).isAll).toBe(true);
  expect(copy.getDisplayName(dataset)).toBe('Rat 1 - rat - ECG');

  const region = (index: number, tag: string) => ({
    signalSet: SignalSet.create(dataset, idsOf(dataset, index)),
    tags: [{ name: tag, type: 'REGION' as const }],
  });
  // Only the first fits: the second has another tag, and the third belongs to the cow's signal.
  const allRegions = [region(0, 'rest'), region(0, 'run'), region(2, 'rest')];
  dataset.regions = partialImpl<DatasetRegions>({ allRegions });
  copy.regions = ['rest'];
  expect(copy.getAllRegions(dataset)).toEqual(allRegions.slice(0, 1));
});
