// The delta reference of a recording over the real engine.
import 'libs/varn-recordings/all-recording-parts';
import { RecordMode } from 'engine/protocol/enums';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import type { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import { makeTickPosition } from 'libs/chart-dataset/types';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { RecordingUserActionV2 } from 'libs/undohistory/index';
import { readSimpleUserAction, writeUserAction } from 'libs/undohistory/user-action-read';
import { TestFrames } from 'libs/varn-channels/testing/frames';
import { openSmallChart, type SmallChart } from 'libs/varn-channels/testing/small-chart';
import { DeleteSelectionUserAction } from 'libs/varn-recordings/delete-selection-action';
import type { Recording } from 'libs/varn-recordings/recording';
import { Selection } from 'libs/varn-selection/selection';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { DeltaStart } from './delta-start';

let engine: TestEngine;
let chart: SmallChart;
let delta: DeltaStart;
/** What the engine was told last. */
let told: unknown;

/**
 * Adds one block to the recording. A second of the engine's clock gives 1000 ticks, so record(2)
 * makes a block that ends at 2000.
 */
async function record(seconds: number): Promise<void> {
  await chart.run.sample(true);
  await engine.clock.advance(seconds);
  await chart.run.sample(false);
}

// Each test starts with two recorded blocks, 0 and 1, of two seconds each. The reset of told comes
// last, so that a test sees what it caused itself and nothing of the setup.
beforeEach(async () => {
  vi.stubGlobal('window', {});
  new TestFrames();
  engine = startEngine();
  chart = await openSmallChart(engine);
  await record(2);
  await record(2);
  delta = chart.dataset.deltaStart as DeltaStart;
  delta.registerChannel(chart.recording);
  const { datasetSys } = chart.dataset;
  // The originals are kept to be called with datasetSys as this, which they would lose as plain
  // functions. The engine therefore still gets each call after it is noted.
  const { setDelta, clearDelta } = datasetSys;
  datasetSys.setDelta = (...call) => {
    told = call;
    setDelta.apply(datasetSys, call);
  };
  datasetSys.clearDelta = () => {
    told = 'none';
    clearDelta.apply(datasetSys);
  };
  told = undefined;
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

const channel = (index: number) => chart.channelDescriptors.all[index]!;
/**
 * Gives position and channel as one string such as '0:500 in 1', or undefined while there is no
 * position.
 */
const text = () =>
  delta.position && `${delta.position.blockIndex}:${delta.position.offsetInBlock} in ${delta.channelId ?? 'all'}`;

it('is set, moved and cleared by the user, a run of moves being one step', async () => {
  const { history } = chart;
  // The offset 499.6 is rounded to tick 500. The engine is told the channel's signal ids, here
  // ['1'], then block and offset.
  delta.uaSetPosition({ blockIndex: 0, offsetInBlock: 499.6 }, channel(1));
  expect([text(), told]).toEqual(['0:500 in 1', [['1'], 0, 500]]);
  expect(history.nextUndo).toMatchObject({
    shortDescription: 'Set delta reference',
    longDescription: 'Within channel 2',
  });
  // Clearing is a step of its own and ends the run, so the next moves do not merge into the first
  // one.
  delta.uaClear();
  expect([text(), told]).toEqual([undefined, 'none']);

  // The three moves merge into one step that ends at 30 for all channels, for which the engine
  // gets an empty list of signals.
  delta.uaSetPosition({ blockIndex: 1, offsetInBlock: 10 });
  delta.uaSetPosition({ blockIndex: 1, offsetInBlock: 20 }, channel(0));
  delta.uaSetPosition({ blockIndex: 1, offsetInBlock: 30 });
  expect([text(), told]).toEqual(['1:30 in all', [[], 1, 30]]);
  expect(history.nextUndo?.longDescription).toBe('Within all channels');
  // The steps are now a set, a clear and the merged moves. Undoing the last returns to the cleared
  // state before the first move, not to tick 20.
  await history.undo();
  expect(text()).toBeUndefined();
  await history.undo();
  expect([text(), told]).toEqual(['0:500 in 1', [['1'], 0, 500]]);
  await history.undo();
  expect([text(), history.canUndo]).toEqual([undefined, false]);
});

// Block 1 runs from 0 to 2000, so -3 goes to 0 and 9999 to 2000. Block -1 means there is no data
// to go to, and then no step enters the history either.
it.each([
  ['in the header of a block it goes to the first data', { blockIndex: 1, offsetInBlock: -3 }, '1:0 in all'],
  ['behind the data it goes to their end', { blockIndex: 1, offsetInBlock: 9999 }, '1:2000 in all'],
  ['without any data nothing is done', { blockIndex: -1, offsetInBlock: 0 }, undefined],
])('dropped %s', (_where, position, expected) => {
  delta.uaSetPosition(position);
  expect([text(), chart.history.canUndo]).toEqual([expected, expected !== undefined]);
});

it('stays with its channel while others come and go, and returns with it', () => {
  const { channelDescriptors } = chart;
  const tied = channel(1);
  delta.setPosition({ blockIndex: 0, offsetInBlock: 5 }, tied);
  // The new channel takes place 0 and pushes the tied one from 1 to 2. The id names the place, so
  // it changes although the channel is the same.
  channelDescriptors.uaAdd(0);
  expect(text()).toBe('0:5 in 2');
  told = undefined;
  channelDescriptors.uaRemoveAt(tied, 2);
  expect([delta.channel, told]).toEqual([undefined, 'none']);
  // The undo puts the channel back at place 2, and the engine hears of it again. Signal '1' stays
  // the same wherever the channel stands.
  void chart.history.undo();
  expect([text(), told]).toEqual(['0:5 in 2', [['1'], 0, 5]]);
  channelDescriptors.uaRemoveAt(channel(0), 0);
  expect(text()).toBe('0:5 in 1');

  // Without signals it covers nothing, which the engine would take for everything.
  const [signal] = channel(1).signals(chart.dataset);
  channel(1).remove(signal!.id);
  expect(told).toBe('none');
  channel(1).add(signal!.id);
  expect(told).toEqual([['1'], 0, 5]);
});

it('knows its channel from others without signals, and knows a removed one, also once stored', async () => {
  const { channelDescriptors, history } = chart;
  // Two channels without signals now stand at 0 and 1, so their signals cannot tell them apart.
  for (const _ of [1, 2]) channelDescriptors.uaAdd(0);
  delta.uaSetPosition({ blockIndex: 0, offsetInBlock: 5 }, channel(0));
  // The other empty channel moves up to place 0. A reference that went by the id '0' alone would
  // now take the wrong one.
  channelDescriptors.uaRemoveAt(channel(0), 0);
  expect([delta.channel, told]).toEqual([undefined, 'none']);
  delta.uaSetPosition({ blockIndex: 0, offsetInBlock: 7 }, channel(3));
  // Taken from the newest step backwards: the set at tick 7, then the removal before it.
  const [set, removed] = history.actions
    .toReversed()
    .map(action => writeUserAction(action, new PersistenceContextImpl()));
  // Undoing the set at tick 7 brings back a reference whose channel is still removed, so there is
  // a position but no channel, and the engine is told of none.
  await history.undo();
  expect([delta.channel, told]).toEqual([undefined, 'none']);
  const whileRemoved = delta.write();
  await history.undo();
  expect(delta.channel).toBe(channel(0));

  // The record passes through JSON text as it would in storage. The action then needs its
  // recording before do or undo, because it finds the reference through it.
  const read = (record: unknown) => {
    const action = readSimpleUserAction(JSON.parse(JSON.stringify(record))) as RecordingUserActionV2;
    action.setActionSubject(chart.recording);
    return action;
  };
  // The stored removal and set are done again on the live chart. Undoing the set has to give the
  // same state as before, with the reference tied to the removed channel.
  read(removed).do();
  read(set).do();
  read(set).undo();
  expect([delta.channel, delta.write()]).toEqual([undefined, whileRemoved]);
  // Even when the reference itself is read back from its stored form, it recognises the channel
  // once the removal is undone.
  delta.restore(JSON.parse(JSON.stringify(whileRemoved)));
  read(removed).undo();
  expect(delta.channel).toBe(channel(0));
});

it('goes with a block that was only monitored', async () => {
  delta.setPosition({ blockIndex: 1, offsetInBlock: 5 }, undefined);
  // A new recorded block leaves the reference on block 1 alone.
  await record(1);
  expect(text()).toBe('1:5 in all');
  // There is no block 7, so the reference stands on data that is not there. It goes with the next
  // recording, without a step in the history.
  delta.setPosition({ blockIndex: 7, offsetInBlock: 5 }, undefined);
  await record(1);
  expect([text(), chart.history.canUndo]).toEqual([undefined, false]);
});

it('is where it was when a monitored block ends on which it was moved, also in the history', async () => {
  const { history, run } = chart;
  delta.uaSetPosition({ blockIndex: 1, offsetInBlock: 5 });
  // The second pass also clears the reference on the monitored block. Both have to end in the same
  // state.
  for (const clears of [false, true]) {
    // The monitored block comes after 0 and 1 as block 2. It goes when sampling stops, so the
    // second pass finds its own block at 2 again.
    await run.sample(true, RecordMode.kMonitor);
    await engine.clock.advance(1);
    delta.uaSetPosition({ blockIndex: 2, offsetInBlock: 7 });
    if (clears) delta.uaClear();
    // While monitoring, the reference is shown on the monitored block, or is cleared, but write
    // still gives the place on recorded data. A state stored meanwhile thus does not point into a
    // block that is about to go.
    expect([text(), delta.write().position]).toEqual([
      clears ? undefined : '2:7 in all',
      { blockIndex: 1, offsetInBlock: 5 },
    ]);
    // The steps made on monitored data leave the history, and the first set remains as its one
    // action.
    await run.sample(false);
    expect([text(), told, history.actions.length]).toEqual(['1:5 in all', [[], 1, 5], 1]);
  }
});

it('moves with its data when others are deleted, goes with its own, and comes back with them', async () => {
  // Deletes a range of ticks in block 0 as a step of the history, so that each deletion can be
  // undone.
  const remove = async (...[from, to]: [number, number]) => {
    const selection = new Selection(chart.dataset, undefined, makeTickPosition(0, from), makeTickPosition(0, to));
    const recording = chart.recording as Recording;
    await chart.history.execute(new DeleteSelectionUserAction({ recording, inputs: { selection } }));
  };
  delta.setPosition({ blockIndex: 0, offsetInBlock: 500 }, channel(1));
  await remove(600, 700);
  expect(text()).toBe('0:500 in 1');
  // The deletion splits the block, and what follows tick 300 becomes block 1 with its own count
  // from 0. The reference at 500 therefore comes to 500 - 300 = 200.
  await remove(100, 300);
  expect(text()).toBe('1:200 in 1');
  await chart.history.undo();
  expect(text()).toBe('0:500 in 1');
  // This range contains tick 500, so the reference goes with its data. The undo also has to tell
  // the engine again.
  await remove(400, 550);
  expect([text(), told]).toEqual([undefined, 'none']);
  await chart.history.undo();
  expect([text(), told]).toEqual(['0:500 in 1', [['1'], 0, 500]]);

  // The end of a block is a valid place too, and it belongs to the data before it. Deleting 100 to
  // 300 moves it to end - 300 in block 1.
  const end = chart.dataset.blockLengths[0] as number;
  delta.setPosition({ blockIndex: 0, offsetInBlock: end }, channel(1));
  await remove(100, 300);
  expect(text()).toBe(`1:${end - 300} in 1`);
  await chart.history.undo();
  // First the whole block goes and then its last ten ticks. Both take along the reference at the
  // end.
  for (const from of [0, end - 10]) {
    await remove(from, end);
    expect(text()).toBeUndefined();
    await chart.history.undo();
  }
});

it('is stored with the dataset, and its actions with the history', () => {
  delta.uaSetPosition({ blockIndex: 0, offsetInBlock: 40 }, channel(2));
  // Passing through JSON drops undefined fields and turns class instances into plain objects, as
  // storage does.
  const stored = JSON.parse(JSON.stringify(delta.write()));
  expect(stored).toEqual({ version: 2, channelId: '2', position: { blockIndex: 0, offsetInBlock: 40 } });
  const { version: _, ...state } = stored;
  // Version 1 held the same fields inside state. Both forms are read, and both are written again
  // as version 2.
  for (const record of [stored, { version: 1, state }]) expect(DeltaStart.read(record).write()).toEqual(stored);

  delta.uaClear();
  // The clear step is next to undo at first. Undoing it makes the set step the next one, so the
  // list holds the clear and then the set.
  const actions = [chart.history.nextUndo];
  void chart.history.undo();
  actions.push(chart.history.nextUndo);
  const records = actions.map(action =>
    JSON.parse(JSON.stringify(writeUserAction(action!, new PersistenceContextImpl()))),
  );
  expect(records).toMatchObject([
    {
      _typeId_: '5e93a7c2-40bd-4d18-b6f1-e28c05d97a3b',
      undoData: { position: { blockIndex: 0, offsetInBlock: 40 }, channelId: '2' },
    },
    {
      _typeId_: 'c6b0f1d4-8e27-4f3a-9d52-1a7be3604c98',
      argsRecovery: [{ blockIndex: 0, offsetInBlock: 40 }, { id: '2' }],
      undoData: {},
    },
  ]);
  const [cleared, set] = records.map(record => readSimpleUserAction(record) as RecordingUserActionV2);
  for (const action of [cleared!, set!]) action.setActionSubject(chart.recording);
  // The undo above left the reference at 0:40, which the clear read from storage now removes.
  cleared!.do();
  expect(text()).toBeUndefined();
  set!.do();
  expect(text()).toBe('0:40 in 2');
  // The set had no reference before it and its undoData is empty, so undoing it clears.
  set!.undo();
  expect(text()).toBeUndefined();
  cleared!.undo();
  expect(text()).toBe('0:40 in 2');
});

it('comes to the middle of the view', () => {
  const view = chart.main.blocksView.scrollable as ScrollableBlocksViewBase;
  view.setWidth(100);
  delta.setPosition({ blockIndex: 0, offsetInBlock: 1000 }, undefined);
  delta.focus();
  // At ten ticks a pixel, tick 1000 lies at pixel 100. Half of the 100 pixel view is 50, so the
  // left edge comes to 100 - 50 = 50.
  expect(view.leftEdgeVirtualPixel).toBe(50);
});

it('can be undone on monitored data while these are there, and leaves all other steps as they were', async () => {
  const { history, run } = chart;
  // Leaves one step done, the set, and one that can be redone, the clear. Both have to outlast the
  // monitoring.
  delta.uaSetPosition({ blockIndex: 1, offsetInBlock: 5 });
  delta.uaClear();
  await history.undo();
  await run.sample(true, RecordMode.kMonitor);
  await engine.clock.advance(1);
  // Two more steps on monitored block 2. They can be undone one by one, back to the reference on
  // recorded data.
  delta.uaSetPosition({ blockIndex: 2, offsetInBlock: 7 });
  delta.uaClear();
  await history.undo();
  expect(text()).toBe('2:7 in all');
  await history.undo();
  expect(text()).toBe('1:5 in all');
  // The redo puts the reference on the monitored block again, while write keeps to the recorded
  // place.
  await history.redo();
  expect([text(), delta.write().position]).toEqual(['2:7 in all', { blockIndex: 1, offsetInBlock: 5 }]);
  // With the monitored block its steps go, and the clear from before can be redone again, although
  // newer steps had followed it.
  await run.sample(false);
  expect([text(), history.undoDescription, history.redoDescription]).toEqual([
    '1:5 in all',
    'Set delta reference',
    'Clear delta reference',
  ]);
  expect(history.actions).toHaveLength(2);
});
