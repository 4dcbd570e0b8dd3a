/*
 * Feeds stored lane records to `varnDeserialize` and checks that a plausible height comes through
 * unchanged, while one that is too large, negative or not a number leaves the lane without a
 * height.
 */
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { expect, test } from 'vitest';
import { ChannelViewState } from './channel-view-state';

test.each([
  [120, 120],
  [1e9, undefined],
  [-5, undefined],
  ['high', undefined],
])('a stored height of %s is read as %s', (height, expected) => {
  const record = { objIdx: 0, _typeId_: 'ChannelViewState', version: 1, height, descriptorId: 'a' };
  const options = { persistenceContext: new PersistenceContextImpl() };
  expect(varnDeserialize(ChannelViewState, record, options).height).toBe(expected);
});
