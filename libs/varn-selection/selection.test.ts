/*
 * Tests a Selection on a small dataset with two channels that share a signal. They cover its
 * direction, its signals, how few changes it reports when it takes over another, and how it is
 * stored and read in both versions. The channels object is shared by the tests, so one that alters
 * it must put it back.
 */
import { idsOf, makeSmallDataset } from 'libs/chart-dataset/testing/small-dataset';
import { makeTickPosition as at } from 'libs/chart-dataset/types';
import { Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { varnDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { autorun } from 'mobx';
import { expect, it, vi } from 'vitest';
import { type SelectableChannel, Selection } from './selection';

const dataset = makeSmallDataset('s0', 's1', 's2');
/**
 * Signal 1 belongs to both channels, which is what the test for duplicates relies on.
 */
const [a, b] = [
  { id: 'A', signalIds: idsOf(dataset, 0, 1) },
  { id: 'B', signalIds: idsOf(dataset, 1, 2) },
] as [SelectableChannel, SelectableChannel];
/**
 * Looks into the current list at each call, so replacing channels.all makes a channel disappear
 * for selections that exist already.
 */
const channels = { all: [a, b], get: (id: string) => channels.all.find(channel => channel.id === id) };
const select = (start = at(0, 0), end = at(0, 10), on: 'ALL' | SelectableChannel[] = 'ALL') =>
  new Selection(dataset, channels, start, end, on);
const throughText = (value: unknown) => JSON.parse(JSON.stringify(value));

it('knows from where it was dragged', () => {
  const selection = select(at(1, 500), at(0, 20));
  expect([selection.wasCreatedRightToLeft, selection.leftTickPos, selection.rightTickPos]).toEqual([
    true,
    at(0, 20),
    at(1, 500),
  ]);
  // Ends a fraction of a tick apart count as one point, and their order as no direction.
  expect(select(at(0, 10.2), at(0, 10.4))).toMatchObject({ wasCreatedRightToLeft: false, isSinglePoint: true });
});

it('names each signal of its channels once', () => {
  const selection = select(undefined, undefined, [a, b]);
  expect(selection.signalSet.names).toEqual(['s0', 's1', 's2']);
  // All channels and a list of every channel are not the same selection, though their signals
  // agree today.
  expect([select().signalSet.isAll, select().isSameAs(selection), selection.clone().isSameAs(selection)]).toEqual([
    true,
    false,
    true,
  ]);

  const onWarn = vi.spyOn(console, 'warn').mockImplementation(() => {});
  // The selection still holds the id 'A', which now leads nowhere: it is skipped with a warning.
  channels.all = [b];
  expect(selection.channelsInSelection).toEqual([b]);
  expect(onWarn).toHaveBeenCalledWith('Unable to find channel descriptor in selection. ID: A.');
  channels.all = [a, b];
});

it('takes over another selection and tells only of what changed', () => {
  const selection = select(undefined, undefined, [a, b]);
  const { startTickPos } = selection;
  // The first run of the autorun brings this to 0, so it counts just what follows.
  let changes = -1;
  const stop = autorun(() => {
    void [selection.state._channelsInSelection, selection.startTickPos, selection.endTickPos, selection.isAllChannels];
    changes++;
  });
  // A start 0.1 tick away and the same channels in another order are no change, and the old
  // position object stays.
  selection.set(select(at(0, 0.1), at(0, 10), [b, a]));
  expect([changes, selection.startTickPos === startTickPos]).toEqual([0, true]);
  // The start, the end and isAllChannels all change, but within one action, so the autorun runs
  // once.
  selection.set(select(at(0, 5), at(0, 20)));
  expect([changes, selection.isAllChannels, selection.rightTickPos]).toEqual([1, true, at(0, 20)]);
  stop();
});

class StoredChannel extends Persistable {
  @varnSerializable() accessor id = '';
}
persistableClass('Test-Channel')(StoredChannel);

it('is stored as data, and read with the channels of its first version', () => {
  const selection = select(at(1, 2.5), at(3, 4), [b]);
  const json = throughText(createSerialize(new PersistenceContextImpl())(selection));
  // The state is marked as data, so saving settings leaves it out.
  expect(
    throughText(createSerialize(new PersistenceContextImpl({ filter: 'setting' }))(selection)).state,
  ).toBeUndefined();

  // The same selection as version 1 wrote it, with the channel as an object instead of its id.
  const state = {
    ...json.state,
    version: 1,
    _channelsInSelection: [{ _typeId_: 'Test-Channel', version: 1, objIdx: 9, id: 'B' }],
  };
  for (const record of [json, { ...json, state }]) {
    const read = varnDeserialize(Selection, record, { persistenceContext: new PersistenceContextImpl() });
    // Needed before the comparison, which finds the signals through the channels.
    read.setDependencies(dataset, channels);
    expect([read.leftTickPos, read.rightTickPos, read.isAllChannels]).toEqual([at(1, 2.5), at(3, 4), false]);
    expect(read.isSameAs(selection)).toBe(true);
    expect(read.state.version).toBe(2);
  }
});
