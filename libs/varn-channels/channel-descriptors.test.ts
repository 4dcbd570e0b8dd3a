/*
 * Checks channel lists on a small opened chart with four signals, comparing them as short texts
 * such as '0:0 1:1 2:2 3:3'. Before each test a new engine and chart fill the shared variables, so
 * what one test changes does not reach the next. Undoable changes run through the chart's history,
 * are undone and redone, and then once more from their stored form. Recorded signals come and go
 * by events on the dataset. The rest covers creation by names, storage with extensions, and
 * previews.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { Persistable, persistableClass } from 'libs/persistence/index';
import { createDeserialize } from 'libs/persistence/load';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import { createSerialize } from 'libs/persistence/save';
import { getServicesAccess } from 'libs/service-api/services';
import type { RecordingUserActionV2 } from 'libs/undohistory/index';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { kChannelSignalsLegendExtension } from 'libs/varn-channels-api/built-in-extensions';
import { afterEach, beforeEach, describe, expect, it } from 'vitest';
import type { ChannelDescriptor } from './channel-descriptor';
import { ChannelDescriptors } from './channel-descriptors';
import type { ChannelDescriptorList } from './channel-descriptors-interfaces';
import { DatasetChannelDescriptors } from './dataset-channel-descriptors';
import { openSmallChart, type SmallChart } from './testing/small-chart';

let engine: TestEngine;
let chart: SmallChart;
let channels: ChannelDescriptors;
let signalIds: readonly SignalId[];
beforeEach(async () => {
  engine = startEngine();
  chart = await openSmallChart(engine);
  channels = chart.channelDescriptors;
  signalIds = chart.dataset.signals.ids;
});
afterEach(() => engine.stop());

/** Each channel as its id and the numbers of its signals. */
const textOf = ({ all }: ChannelDescriptorList): string =>
  all.map(({ id, signalIds: held }) => `${id}:${held.map(({ zorbelId }) => zorbelId).join('')}`).join(' ');
const throughText = <T>(value: T): T => JSON.parse(JSON.stringify(value));
const at = (index: number) => channels.all[index] as ChannelDescriptor;
const signal = (index: number) => chart.dataset.signals.all[index]!;
/**
 * Emits the event alone and leaves the dataset as it is. The numbers are places in the ids taken
 * before the test, so a signal can go and later come again.
 */
const tellOfSignals = (added: number[], removed: number[]) =>
  chart.dataset.emit({
    type: 'recorded signals changed',
    added: added.map(index => signalIds[index]!),
    removed: removed.map(index => signalIds[index]!),
  });

describe('undoable changes', () => {
  it.each([
    ['hidden', () => at(0).uaRemove(signal(0).id)],
    ['moved', () => channels.uaMoveSignal(signal(0), at(0), at(1))],
  ])('a signal that was %s comes back to its place', async (_how, change) => {
    // Channel 0 now holds 0 and 2. Taking 0 away leaves 2, and an undo that merely added it again
    // would give 20 instead of 02.
    at(0).add(signal(2).id);
    const before = textOf(channels);
    await change();
    await chart.history.undo();
    expect(textOf(channels)).toBe(before);
  });

  it.each([
    ['one', () => channels.uaRemoveAt(at(1), 1)],
    ['several', () => channels.uaSetNumberOfChannels(1)],
  ])('lanes are zoomed as before when the removal of %s is undone', async (_which, remove) => {
    const scales = () => chart.main.lanes.map(({ channelViewYState }) => channelViewYState.transform.factor);
    // Two neighbours get different factors, so a scale that came back to the wrong lane would
    // show.
    chart.main.lanes[1]?.setYZoom(0.25);
    chart.main.lanes[2]?.setYZoom(2);
    await remove();
    await chart.history.undo();
    expect(scales()).toEqual([1, 0.25, 2, 1]);
  });

  // Changes without effect are in the table too. They still make an entry in the history, and its
  // undo must leave the signals as they were.
  it.each<[what: string, change: () => unknown, after: string, long: string]>([
    ['a signal is added', () => at(0).uaAdd(signal(1)), '0:01 1:1 2:2 3:3', "'Respiration'"],
    ['a signal is added that is there', () => at(0).uaAdd(signal(0)), '0:0 1:1 2:2 3:3', "'ECG'"],
    ['a signal is hidden', () => at(0).uaRemove(signal(0).id), '0: 1:1 2:2 3:3', "'ECG'"],
    ['a signal is hidden that is not there', () => at(0).uaRemove(signal(1).id), '0:0 1:1 2:2 3:3', "'Respiration'"],
    ['a channel is added', () => channels.uaAdd(1), '0:0 1: 2:1 3:2 4:3', 'at index 2'],
    ['a channel is added at the end', () => channels.uaAdd(), '0:0 1:1 2:2 3:3 4:', 'at index 5'],
    ['a channel is removed', () => channels.uaRemoveAt(at(1), 1), '0:0 1:2 2:3', 'at index 2'],
    [
      'a signal moves',
      () => channels.uaMoveSignal(signal(0), at(0), at(1)),
      '0: 1:10 2:2 3:3',
      "'ECG' from Channel 1 to 2",
    ],
    ['fewer channels', () => channels.uaSetNumberOfChannels(2), '0:0 1:1', 'from 4 to 2'],
    ['more channels', () => channels.uaSetNumberOfChannels(5), '0:0 1:1 2:2 3:3 4:', 'from 4 to 5'],
  ])('%s', async (_what, change, after, long) => {
    const before = textOf(channels);
    await change();
    expect(textOf(channels)).toBe(after);
    // The lanes must show the same as the channels: '0: 1:10 2:2 3:3' stands for lanes with '',
    // '10', '2' and '3'.
    expect(chart.main.lanes.map(({ signals }) => signals.map(({ id }) => id.zorbelId).join(''))).toEqual(
      after.split(' ').map(channel => channel.split(':')[1]),
    );
    const action = chart.history.nextUndo as RecordingUserActionV2;
    // Descriptions count from one, so uaAdd(1) reads 'at index 2' and a channel added behind four
    // reads 'at index 5'.
    expect(action.longDescription).toBe(long);
    await chart.history.undo();
    expect(textOf(channels)).toBe(before);
    await chart.history.redo();
    expect(textOf(channels)).toBe(after);

    // In the next session
    const stored = throughText(writeUserAction(action, new PersistenceContextImpl()));
    // The redo has left the chart changed, so the action that was read starts with its undo. It
    // gets its recording first, because the stored text holds no live objects.
    const read = readSimpleUserAction(stored) as RecordingUserActionV2;
    read.setActionSubject(chart.recording);
    read.undo();
    expect(textOf(channels)).toBe(before);
    read.do();
    expect(textOf(channels)).toBe(after);
  });

  it('leaves a moved signal in the channel that had it before', async () => {
    // Channel 1 holds 1 and 0 before the move, so moving adds nothing there. The undo must give 0
    // back to channel 0 without taking it from channel 1.
    at(1).add(signal(0).id);
    await channels.uaMoveSignal(signal(0), at(0), at(1));
    await chart.history.undo();
    expect(textOf(channels)).toBe('0:0 1:10 2:2 3:3');
  });

  it('never makes more than 500 channels', async () => {
    await channels.uaSetNumberOfChannels(600);
    expect(channels.all).toHaveLength(500);
    await chart.history.undo();
    expect(textOf(channels)).toBe('0:0 1:1 2:2 3:3');
  });
});

it('follows the signals that are recorded, and tells of each channel', () => {
  const told: string[] = [];
  channels.register(event => {
    told.push(`${event.type} ${'atIndex' in event ? event.atIndex : ''} of ${textOf(channels)}`);
  });
  at(1).add(signalIds[3]!);
  channels.addEmpty();
  // The channel for 0 is appended before anything is removed. Then channel 1 loses 1 and keeps 3,
  // channel 2 is emptied and goes, and channel 4 stays because it was empty before.
  tellOfSignals([0], [1, 2]);
  expect(textOf(channels)).toBe('0:0 1:3 2:3 3: 4:0');
  // The first entry, from addEmpty, is left out. The removed channel is still in the text, but
  // already without its signal.
  expect(told.slice(1)).toEqual([
    'channel descriptor added 5 of 0:0 1:13 2:2 3:3 4: 5:0',
    'channel descriptor removed 2 of 0:0 1:3 2: 3:3 4: 5:0',
  ]);

  tellOfSignals([], [0, 3]);
  expect(textOf(channels)).toBe('0:');
  told.length = 0;
  // With nothing but an empty channel left, the list is cleared before the new ones come. The
  // event for that has no index, hence the two spaces.
  tellOfSignals([0, 1], []);
  expect(told).toEqual([
    'clear all channels  of 0:',
    'channel descriptor added 0 of 0:0',
    'channel descriptor added 1 of 0:0 1:1',
  ]);
});

it('makes one channel for each signal, also where several have one name', () => {
  const { signals } = chart.dataset;
  signal(1).updateName('ECG');
  expect(textOf(new ChannelDescriptors(chart.recording, 'all signals'))).toBe('0:0 1:1 2:2 3:3');
  // The order of the names counts, a name without a signal gives nothing, and ECG gives both of
  // its signals.
  expect(textOf(new ChannelDescriptors(chart.recording, ['Sine wave', 'none', 'ECG']))).toBe('0:3 1:0 2:1');
  expect(signals.all).toHaveLength(4);
});

class Legend extends Persistable {}
persistableClass('Test-Legend')(Legend);

it('is stored with the extensions of its channels, also those that nobody knows', () => {
  const { services } = getServicesAccess();
  const channelDescriptorModelProviders = [
    (event: string, descriptor: ChannelDescriptor) => {
      // A descriptor that is read gets 'model loaded' instead, so a Legend found after reading
      // comes from the record.
      if (event === 'model first created') descriptor.addExtension(kChannelSignalsLegendExtension, new Legend());
    },
  ];
  services.push({ name: 'legend', channelDescriptorModelProviders } as (typeof services)[number]);
  channels.addEmpty(1);
  services.pop();

  const unknown = { _typeId_: 'Of a later version', version: 9 };
  const write = (list: ChannelDescriptors) => throughText(list.write(createSerialize(new PersistenceContextImpl())));
  // No class is registered for this entry, which must survive reading and writing unchanged.
  const record = { ...write(channels), _persisted: { later: unknown } };
  expect(record).toMatchObject({
    version: 2,
    all: [
      { id: '0', signalIds: [{ recordedIndex: 0 }], version: 1 },
      { id: '1', signalIds: [], _persisted: { [kChannelSignalsLegendExtension]: { _typeId_: 'Test-Legend' } } },
      {},
      {},
      {},
    ],
  });
  const deserialize = createDeserialize(new PersistenceContextImpl());
  for (const stored of [record, { state: record, version: 1 }]) {
    const read = ChannelDescriptors.read(chart.recording, throughText(stored), deserialize);
    expect(textOf(read)).toBe('0:0 1: 2:1 3:2 4:3');
    expect(read.all[1]?.accessExtension(kChannelSignalsLegendExtension)).toBeInstanceOf(Legend);
    expect(write(read)._persisted).toEqual({ later: unknown });
  }
});

describe('the channels of a preview', () => {
  it('are those asked for that the dataset has', () => {
    expect(textOf(new DatasetChannelDescriptors(chart.dataset, 'all signals'))).toBe('0:0 1:1 2:2 3:3');
    const named = [{ displayName: 'Sine wave' }, { displayName: 'none' }, { displayName: 'ECG' }];
    const preview = new DatasetChannelDescriptors(chart.dataset, named);
    preview.addEmpty(0);
    // The new channel takes the free id 2 and the others keep theirs, so here an id is not a
    // place.
    expect(textOf(preview)).toBe('2: 0:3 1:0');
    expect(() => preview.uaAdd()).toThrow('Method not implemented.');
    expect(() => preview.all[0]!.uaAdd(signal(0))).toThrow('channels must belong to a recording');
  });

  it('wait for signals in an empty channel, and find their places when these come', () => {
    const preview = new DatasetChannelDescriptors(chart.dataset);
    preview.addEmpty();
    preview.onCreate();
    tellOfSignals([1, 2], []);
    expect(textOf(preview)).toBe('0:1 1:2');
    tellOfSignals([], [1, 2]);
    expect(textOf(preview)).toBe('0:');
    preview.dispose();
    tellOfSignals([1], []);
    expect(textOf(preview)).toBe('0:');
  });
});
