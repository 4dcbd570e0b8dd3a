import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { UndoHistory } from 'libs/undohistory/undo-history';
import { setProjectUndoHistory } from 'libs/undohistory/undo-history-access';
import { expect, it, test } from 'vitest';
import type { DatasetMetadata } from './dataset-metadata';
import { convertFromUITag, convertToUITag, makeTag, tagSetsMatch, tagsAreEqual, tagsContainSubset } from './tags';
import { makeSmallDataset, recordInto } from './testing/small-dataset';

const [x, y] = [makeTag('x'), makeTag('y')];

test.each([
  [[], [], true, true],
  [[x, y], [y, x], true, true],
  [[x], [x, y], false, false],
  [[x, x], [x, x], true, true],
  [[x, y], [x, x], false, true],
  [[x, x], [x, y], false, false],
  [[x], [x, x], false, false],
  [[x, y], [x], false, true],
])('%j and %j', (a, b, match, containsSubset) => {
  expect([tagSetsMatch(a, b), tagsContainSubset(a, b)]).toEqual([match, containsSubset]);
});

it('keeps the id of a channel through the form that editors show', () => {
  expect(makeTag('x', 'Channel')).toEqual({ name: 'x', type: 'GENERAL' });
  const channel = makeTag('x', 'CHANNEL', '7');
  expect(convertFromUITag(convertToUITag(channel, '2'))).toEqual(channel);
  expect(convertToUITag(x, '2').id).toBe('2');
  const other = makeTag('x', 'CHANNEL', '8');
  expect([tagsAreEqual(channel, other), tagsAreEqual(channel, other, true)]).toEqual([true, false]);
});

it('adds and removes tags of a recording, and undo leaves them as they were', () => {
  const dataset = makeSmallDataset('ECG/rat', 'Pulse');
  const restoreLookup = recordInto(dataset);
  const history = new UndoHistory();
  setProjectUndoHistory(history);
  const { metadata } = dataset;
  const names = () => metadata.tags.map(({ name }) => name).join('');

  for (const tag of [x, y, x]) metadata.uaAddTag(tag);
  metadata.uaRemoveTag(x);
  expect([names(), history.actions[3]?.longDescription]).toEqual(['y', "'x' removed from Rat 1"]);
  const seen = [1, 2, 3, 4].map(() => {
    history.undo();
    return names();
  });
  expect(seen).toEqual(['xy', 'xy', 'x', '']);

  metadata.addTag(x);
  expect(metadata.getTags(undefined, false)).toEqual([x]);
  expect(metadata.getTags(undefined, true).map(({ name, type }) => `${type} ${name}`)).toEqual([
    'GENERAL x',
    'SUBJECT rat',
    'SUBJECT not set',
    'CHANNEL ECG',
    'CHANNEL Pulse',
  ]);
  const json = JSON.parse(JSON.stringify(createSerialize(new PersistenceContextImpl({ filter: 'setting' }))(metadata)));
  const read = createDeserialize(new PersistenceContextImpl())<DatasetMetadata>(json);
  expect([read.tags, +read.createdDate]).toEqual([[x], +metadata.createdDate]);
  setProjectUndoHistory();
  restoreLookup();
});
