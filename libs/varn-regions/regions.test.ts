// Regions of a recording over the real engine.
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { getCAFEventMap } from 'libs/caf-impl/event-map';
import { SignalSet } from 'libs/chart-dataset/signal-set';
import { makeTickPosition as at, type TickPositionRecord } from 'libs/chart-dataset/types';
import { DatasetCAFEventIds } from 'libs/events/dataset-events';
import { PersistenceContextImpl } from 'libs/persistence/persistence-context';
import type { RecordingUserActionV2 } from 'libs/undohistory/index';
import { readUserAction } from 'libs/undohistory/stored-actions';
import { writeUserAction } from 'libs/undohistory/user-action-read';
import type { StandardAnnotations } from 'libs/varn-annotations/standard-annotations';
import { kAllLanes } from 'libs/varn-channels/channels-constants';
import { kRegionPropertiesId } from 'libs/varn-state/ui-store';
import { compareStructural, reaction } from 'mobx';
import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest';
import { DatasetRegions } from './dataset-regions';
import { Region } from './region';
import { RegionSchema } from './region-persist';
import { kMultipleUnitsUnit, kNoType } from './regions-interfaces';
import { type ChartWithRegions, openChartWithRegions } from './testing/chart-with-regions';

/**
 * One set for each test: `regions` is the collection that `chart` holds, so a region that is added
 * through the chart shows up in it, and no region, step or selection reaches the next test.
 */
let engine: TestEngine;
let chart: ChartWithRegions;
let regions: DatasetRegions;
beforeEach(async () => {
  engine = startEngine();
  chart = await openChartWithRegions(engine);
  ({ regions } = chart);
});
// Spies of vi.spyOn are not restored here. Those on the dataset and its annotations sit on objects
// that belong to the chart of one test.
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/**
 * Takes whatever has the two ends, such as the region that comes with an event. Blocks count from
 * 0 here, but from 1 in the texts of the steps: 0:250 is "0.25 seconds into block 1".
 */
const place = ({
  leftTickPos: left,
  rightTickPos: right,
}: {
  leftTickPos: TickPositionRecord;
  rightTickPos: TickPositionRecord;
}) => `${left.blockIndex}:${left.offsetInBlock} to ${right.blockIndex}:${right.offsetInBlock}`;
const places = () => regions.items.map(region => `${region.id} ${place(region)}`);
/**
 * Keeps the order in which the lookup gives the regions, so a test for which the order does not
 * matter has to sort them.
 */
const idsAt = (blockIndex: number, offset: number) =>
  regions.findRegionsAtPosition(at(blockIndex, offset)).map(({ id }) => id);
const steps = () => chart.history.actions.map(action => [action.shortDescription, action.longDescription]);

describe('a user', () => {
  it('makes one of a selection, edits and deletes it, and takes each step back and does it again', async () => {
    const { history, activeProperties } = chart;
    const region = chart.addRegion('a', at(0, 100), at(0, 500), [0, 1]);
    expect([regions.currentRegion, activeProperties.id]).toEqual([region, kRegionPropertiesId]);
    region.uaAddTag('calm');
    // The same tag again is a step of its own but adds nothing. Its undo has to leave the one tag
    // there; the count goes from 1 to 0 with the undo of the step before.
    region.uaAddTag('calm');
    // Two moves of the same end in a row become one step: the history shows 0.25 seconds alone,
    // and one undo leads from 250 to 100, past the position between them.
    region.uaSetLeftTickPos(at(0, 200.4));
    region.uaSetLeftTickPos(at(0, 250));
    // The block has 1000 ticks a second, so 0.8 seconds are tick 800 in the states below.
    region.uaSetRightSeconds(0, 0.8);
    region.uaMoveRegion(at(1, 0), at(1, 550));
    region.uaDeleteTag({ name: 'calm', type: 'REGION' });
    // These two changes are one step as well. Its undo goes from all signals straight back to the
    // two of the start, not by way of the fourth signal.
    region.uaSetSignals([chart.dataset.signals.all[3]!]);
    region.uaSetSignals();
    regions.uaDeleteRegion(region);
    expect(steps()).toMatchInlineSnapshot(`
      [
        [
          "Create region from selection",
          "in ECG, Respiration",
        ],
        [
          "Add region tag",
          "calm",
        ],
        [
          "Add region tag",
          "calm",
        ],
        [
          "Adjust region start position",
          "0.25 seconds into block 1",
        ],
        [
          "Set region end position",
          "0.8 seconds into block 1",
        ],
        [
          "Move region position",
          "0 seconds into block 2",
        ],
        [
          "Remove region tag",
          "calm",
        ],
        [
          "Change region signals",
          " from a selected signals to All Signals",
        ],
        [
          "Remove region: No type",
          "",
        ],
      ]
    `);
    // With the active region gone, the sidebar cannot go on showing its properties and falls back
    // to the default ones.
    expect([regions.items, regions.currentRegion, activeProperties.id]).toEqual([[], undefined, 'Default']);

    const states: unknown[] = [];
    const state = () => regions.items.map(one => [place(one), one.tags.length, one.signalSet.displayName]);
    // Collects the newest state first: the first entry is the one with the deletion undone, and
    // the last, empty one is that before the region was made.
    while (history.canUndo) {
      await history.undo();
      states.push(state());
    }
    expect(states).toMatchInlineSnapshot(`
      [
        [
          [
            "1:0 to 1:550",
            0,
            "All Signals",
          ],
        ],
        [
          [
            "1:0 to 1:550",
            0,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "1:0 to 1:550",
            1,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "0:250 to 0:800",
            1,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "0:250 to 0:500",
            1,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "0:100 to 0:500",
            1,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "0:100 to 0:500",
            1,
            "ECG, Respiration",
          ],
        ],
        [
          [
            "0:100 to 0:500",
            0,
            "ECG, Respiration",
          ],
        ],
        [],
      ]
    `);
    // The redo walks the same states backwards. The empty one is left out because the first redo
    // already makes the region. Eight redos are compared here, and the ninth, the deletion, is
    // checked below, as its result is not among the states.
    for (const before of states.slice(0, -1).toReversed()) {
      await history.redo();
      expect(state()).toEqual(before);
    }
    await history.redo();
    expect(regions.items).toEqual([]);
  });

  it('finds the actions again in another session', async () => {
    const region = chart.addRegion('a', at(0, 100), at(0, 500), [0]);
    region.uaSetRightTickPos(at(0, 700));
    region.uaSetSignals();
    regions.uaDeleteRegion(region);
    // Going through JSON text makes sure that the actions which come back share no object with
    // those of the history and live on what they have stored.
    const again = chart.history.actions.map(action => {
      const record = JSON.parse(JSON.stringify(writeUserAction(action, new PersistenceContextImpl())));
      return readUserAction(record) as RecordingUserActionV2;
    });
    // An action that was read has no recording of its own. It needs one before it can find or make
    // regions.
    for (const action of again) action.setActionSubject(chart.recording);
    // Undone from the newest to the oldest, as the history would: the deletion first brings the
    // region back, and the creation takes it away at the end.
    for (const action of again.toReversed()) action.undo();
    expect(regions.items).toEqual([]);
    // The deletion is left out, so the region stays for a look at its end at 700 and its signals.
    for (const action of again.slice(0, -1)) action.do();
    expect(places()).toEqual(['a 0:100 to 0:700']);
    expect(regions.items[0]!.signalSet.isAll).toBe(true);
  });

  it('has the signals of a region again when its lanes are others after a crash', () => {
    chart.addRegion('a', at(0, 100), at(0, 500), [1]);
    const record = JSON.stringify(writeUserAction(chart.history.actions[0]!, new PersistenceContextImpl()));
    const inOtherLanes = record.replace('"_channelsInSelection":["1"]', '"_channelsInSelection":["gone"]');
    // A replace that finds nothing returns the text as it was. Without this check the test would
    // still pass if the field were stored in another way, and prove nothing.
    expect(inOtherLanes).not.toBe(record);
    const again = readUserAction(JSON.parse(inOtherLanes)) as RecordingUserActionV2;
    // Swallows one warning, which is expected for the lane that is not there. Further ones would
    // be printed.
    vi.spyOn(console, 'warn').mockReturnValueOnce();
    again.setActionSubject(chart.recording);
    // Takes away the region that the first action made, so that the one found below comes from the
    // action that was read. No lane is called "gone", so the lanes cannot be what leads back to
    // the signal.
    again.undo();
    again.do();
    expect(regions.items[0]!.signalSet.signals).toEqual([chart.dataset.signals.all[1]]);
  });

  it('hears why nothing is made without a selection', () => {
    expect(() => regions.uaCreateRegionFromSelection('a', {}, kNoType)).toThrow(
      'Cannot create region because there is not a valid selection.',
    );
  });
});

describe('the collection', () => {
  it('is stored, also as older versions did', () => {
    chart.addRegion('b', at(1, 0), at(1, 500));
    chart.addRegion('a', at(0, 100), at(0, 500), [1]).addTag('calm');
    // The text form drops keys whose value is undefined, so the comparisons see what would really
    // be stored.
    const record = JSON.parse(JSON.stringify(regions.write()));
    // "a" was added last, which makes it the current one, and yet it comes first: the items are
    // stored by position, not in the order in which they were added.
    expect(record).toMatchObject({ currentRegionId: 'a', version: 2, items: [{ id: 'a', version: 2 }, { id: 'b' }] });
    // Compared as a list, so the order of the keys counts, too.
    expect(Object.keys(record.items[0])).toEqual(
      ['id', 'typeId', 'leftTickPos', 'rightTickPos', 'tags', 'signalSet', 'version'], //
    );
    // In the first version all fields but the version lay under `state`, for the collection as
    // well as for its items.
    const { version, ...state } = record;
    const first = { state: { ...state, items: state.items.map(toFirstVersion) }, version: 1 };
    expect(version).toBe(2);
    // Both forms have to give the same record when they are written, which means that the older
    // one is brought up to date by reading it.
    for (const stored of [record, first]) {
      expect(JSON.parse(JSON.stringify(DatasetRegions.read(stored).write()))).toEqual(record);
    }
    // A region without a type gets kNoType in memory, but the key is missing when it is written,
    // rather than holding that value.
    const untyped = Region.read(RegionSchema.parse({ ...record.items[0], typeId: undefined }));
    expect([untyped.typeId, 'typeId' in untyped.write()]).toEqual([kNoType, false]);
  });
  it('keeps what is left out for generators of another project', () => {
    const leftOut = { Epochs: ['L0/600R0/700', '0:30'] };
    const brought = DatasetRegions.read({ ...regions.write(), leftOut });
    brought.setDependencies(chart.dataset);
    // Has to be taken before the deletion, since it is what the undo hands back.
    const { leftOut: before } = brought;
    brought.adjustForDeletedData({ leftTickPos: at(0, 0), rightTickPos: at(0, 200) }, chart.dataset.blockLengths);
    // The deletion takes 200 ticks away in front of the range, so 600 and 700 become 400 and 500.
    // The other entry stays as it is.
    const moved = { Epochs: ['removed 0/400-500 of 100', '0:30'] };
    expect(brought.write(), 'where its data are now').toMatchObject({ leftOut: moved });
    brought.restoreLeftOut(before);
    expect(brought.write()).toMatchObject({ leftOut });
    // This collection is not the one of the chart, so the test disposes of it itself.
    brought.dispose();
  });
  // May stand below the test that uses it: the bodies of tests run after the whole describe block
  // has been evaluated.
  const toFirstVersion = ({ version: _, ...state }: object & { version?: number }) => ({ state, version: 1 });

  it('finds regions in what is being recorded, wherever they are moved', async () => {
    const { run, addRegion } = chart;
    addRegion('old', at(1, 1500), at(1, 2000));
    await run.sample(true);
    // The clock has to run while sampling is on, so that block 2 has data for the regions that are
    // put there.
    await engine.clock.advance(2);
    const fresh = addRegion('new', at(2, 100), at(2, 300));
    // Reaches from the finished block 1 into block 2, which is still growing, and has to be found
    // on both sides of the border.
    addRegion('both', at(1, 1900), at(2, 200));
    expect([idsAt(2, 150), idsAt(1, 1950)]).toEqual([
      ['new', 'both'],
      ['old', 'both'],
    ]);
    const found = regions.findRegionsInRange(at(1, 0), at(2, 1000)).map(({ id }) => id);
    expect(found.sort()).toEqual(['both', 'new', 'old']);
    // The moves cross that border in both directions: "new" goes from the growing block to a
    // finished one, and "old" the other way. A lookup that kept its old entries would still find
    // them at 2:250 or 1:1600.
    fresh.uaMoveRegion(at(0, 0), at(0, 200));
    regions.getRegion('old')!.editable!.uaMoveRegion(at(2, 600), at(2, 700));
    expect([idsAt(2, 250), idsAt(0, 0), idsAt(2, 650), idsAt(1, 1600)]).toEqual([[], ['new'], ['old'], []]);
    await run.sample(false);
    // The same places are asked again once the block is finished: what was found while it grew
    // must not get lost or appear twice.
    expect([idsAt(2, 650), idsAt(2, 150), idsAt(1, 1950)]).toEqual([['old'], ['both'], ['both']]);
  });

  it('tells of what changes, before and after a move', () => {
    const heard: string[] = [];
    const { kRegionAdded, kRegionDeleted, kRegionPositionPreChange, kRegionPositionPostChange } = DatasetCAFEventIds;
    const observer = {
      // The text is made at once, because the region is one object that changes later. Were it
      // kept and printed at the end, the events before and after the move would show the same
      // place.
      onCAFEvent: (_subject: object, id: string, region?: unknown) => heard.push(`${id} ${place(region as Region)}`),
    };
    // Subscribed before the region is made, or its RegionAdded would be missed.
    getCAFEventMap().subscribeToCAFEvents(chart.dataset, observer, [
      kRegionAdded,
      kRegionDeleted,
      kRegionPositionPreChange,
      kRegionPositionPostChange,
    ]);
    const region = chart.addRegion('a', at(0, 100), at(0, 500));
    region.uaMoveRegion(at(1, 100), at(1, 500));
    regions.uaDeleteRegion(region);
    expect(heard).toEqual([
      'RegionAdded 0:100 to 0:500',
      'RegionPositionPreChange 0:100 to 0:500',
      'RegionPositionPostChange 1:100 to 1:500',
      'RegionDeleted 1:100 to 1:500',
    ]);
  });

  it('is not needed to move a region of a dataset that has none', () => {
    const region = chart.addRegion('a', at(0, 100), at(0, 500));
    // An object that inherits all from the dataset and hides `regions` behind undefined. The move
    // then finds no collection to tell and still has to set the ends.
    region.setDependencies(Object.create(chart.dataset, { regions: { value: undefined } }));
    region.uaMoveRegion(at(1, 100), at(1, 500));
    expect(place(region)).toBe('1:100 to 1:500');
  });

  it('follows deleted data, and comes back with them', () => {
    const { dataset, addRegion } = chart;
    addRegion('before', at(0, 100), at(0, 500));
    addRegion('across', at(0, 900), at(0, 1300));
    addRegion('inside', at(0, 1100), at(0, 1200));
    addRegion('behind', at(1, 0), at(1, 500));
    const before = places();
    // The data go first, and then the dataset and its regions follow. The undo below keeps this
    // order, with the copies that postDeleteData returned.
    dataset.datasetSys.deleteDataSys('d', 0, 1000.5, 0, 1250);
    const copies = dataset.postDeleteData(at(0, 1000.5), at(0, 1250));
    // Ticks 0 to 1000 are left in front of the cut, which makes 1001, and 2000 - 1250 = 750 behind
    // it. The cut splits block 0, so the old block 1 is now block 2.
    expect(dataset.blockLengths).toEqual([1001, 750, 2000]);
    // The right end of "across" becomes 1300 - 1250 = 50 in the new block. "inside" has no data
    // left and is gone until the undo.
    expect(places()).toEqual(['before 0:100 to 0:500', 'across 0:900 to 1:50', 'behind 2:0 to 2:500']);
    expect([idsAt(1, 20), idsAt(2, 0)]).toEqual([['across'], ['behind']]);
    dataset.datasetSys.undoDeleteDataSys('d');
    dataset.postUndoDeleteData(at(0, 1000), copies);
    expect(places()).toEqual(before);
    expect(idsAt(0, 1150).sort()).toEqual(['across', 'inside']);
  });

  it('goes with a copy of its recording, whose regions are its own', () => {
    const region = chart.addRegion('a', at(0, 100), at(0, 500), [0]);
    const clone = chart.dataset.clone({ copyData: true });
    const [copy] = clone.regions.allRegions as Region[];
    // Changes the copy alone; the region it came from has to keep its end at 500.
    copy!.setRightTickPos(at(0, 900));
    expect([place(copy!), place(region), copy!.dataset === clone]).toEqual(['0:100 to 0:900', '0:100 to 0:500', true]);
    expect(copy!.signalSet.signals).toEqual([clone.signals.all[0]]);
    clone.dispose();
  });
});

it('a region knows its times, signals and units', () => {
  const region = chart.addRegion('a', at(0, 500), at(1, 1000), [0, 2]);
  expect([region.leftSecondsFromStartOfBlockStr, region.rightSecondsFromStartOfBlock]).toEqual(['0.5', 1]);
  // 1500 ticks to the end of block 0 and 1000 in block 1 are 2500, or 2.5 seconds.
  expect(region.lengthSecs).toBeCloseTo(2.5);
  expect([region.blocksInRange, region.signalsWithData.length, region.units.size]).toEqual([[0, 1], 2, 2]);
  const { displayName } = chart.dataset.signals.all[2]!;
  expect(region.getUnitsForSignal(displayName, '')?.unitName).toBe(
    chart.dataset.signals.all[2]!.getUnitsForRange(0, 1)[0]?.unitName,
  );
  // The region is on the first and third signal, so it has no unit for the second.
  expect(region.getUnitsForSignal(chart.dataset.signals.all[1]!.displayName, '')).toBeUndefined();
  expect(kMultipleUnitsUnit.unprefixedUnitName).toBe('Multiple units');
  // The call that gave a unit above gives none once the collection is disposed of.
  regions.dispose();
  expect(region.getUnitsForSignal(displayName, '')).toBeUndefined();
});

it('whoever compares the ends of a region hears of its moves', () => {
  const region = chart.addRegion('a', at(0, 100), at(0, 500));
  const heard = vi.fn();
  // Spreading reads the fields inside the tracked function, which is what makes MobX follow them.
  // It also makes a new object on each run, hence the structural comparison: by identity, equal
  // ends would count as a change.
  const stop = reaction(() => ({ ...region.leftTickPos }), heard, { equals: compareStructural });
  region.uaSetLeftTickPos(at(0, 200));
  stop();
  expect(heard.mock.calls.map(([end]) => end)).toEqual([{ blockIndex: 0, offsetInBlock: 200 }]);
});

it('a region has the metadata of the closest annotation before its end that is on its signals', () => {
  const { dataset } = chart;
  const annotations = dataset.annotations.unwrap() as StandardAnnotations;
  const annotate = (offset: number, lane: number, key: string) => {
    const signalSet = SignalSet.create(dataset, [dataset.signals.ids[lane]!]);
    const annotation = annotations.add(
      annotations.create(String(1000 + annotations.length), at(0, offset), signalSet),
      true,
    );
    // Each annotation gets one key of its own, so the keys of a region tell which annotation it
    // took.
    vi.spyOn(annotation, 'metadata', 'get').mockReturnValue({ stimulator: { [key]: { prefixedValue: 1 } } });
  };
  annotate(100, 0, 'far');
  annotate(200, 0, 'on signal');
  annotate(200, 1, 'same tick');
  annotate(300, 2, 'other signal');
  annotate(900, 0, 'behind');
  const keys = (id: string, lane: number, end = 500) =>
    Object.keys(chart.addRegion(id, at(0, 400), at(0, end), [lane]).metadata?.stimulator ?? {});
  // On lane 0 both 100 and 200 lie before the end, and 200 is closer; 300 is closer still, but on
  // another signal. Lane 3 has no annotation. For "d" the end is 900, and the annotation at that
  // very tick counts.
  expect([keys('a', 0), keys('b', 1), keys('c', 3), keys('d', 0, 900)]).toEqual([
    ['on signal'],
    ['same tick'],
    [],
    ['behind'],
  ]);
  expect(regions.metadataKeys).toContainEqual({ category: 'stimulator', name: 'same tick' });
});

describe('in the lanes', () => {
  /** 10 ticks are a pixel. */
  const rectangles = (region: Region) => chart.laneRegions.getPositioningForRegion(region);

  it('regions lie over the lanes of their signals, and are found there', () => {
    const { laneRegions, lanes, addRegion } = chart;
    const region = addRegion('a', at(0, 100), at(0, 500), [0, 1, 3]);
    const [first, second, third, fourth] = lanes.lanes;
    // Lanes 0 and 1 are neighbours and share one rectangle; lane 2 is not in the region, so lane 3
    // gets its own. Ticks 100 to 500 give left 10 and width 40.
    expect(rectangles(region)).toMatchObject([
      { left: 10, width: 40, top: first!.internalTopPixel },
      { left: 10, width: 40, top: fourth!.internalTopPixel, height: fourth!.internalDataHeight },
    ]);
    const idAt = (x: number, y: number | typeof kAllLanes) => laneRegions.getAnyRegionAt(x, y)?.id;
    const middle = (lane = second) => lane!.internalTopPixel + 50;
    // The third lane is not one of the region's, but kAllLanes disregards the height. Pixel 60 is
    // tick 600, behind the end.
    expect([idAt(20, middle()), idAt(20, middle(third)), idAt(20, kAllLanes), idAt(60, kAllLanes)]).toEqual(
      ['a', undefined, 'a', undefined], //
    );
    addRegion('b', at(0, 300), at(0, 900));
    // Where two overlap, the one with the closer edge is found: tick 310 is 10 from the start of
    // "b", and tick 450 is 50 from the end of "a" but 150 from that start.
    expect([idAt(31, kAllLanes), idAt(45, kAllLanes)]).toEqual(['b', 'a']);
  });

  it('an edge, or the whole active region, is dragged in one step', async () => {
    const { lanes, history, addRegion } = chart;
    const region = addRegion('a', at(0, 500), at(0, 1000), [0]);
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    const drag = (from: number, to: number, shiftKey = false) => {
      const actor = lanes.beginDrag(from, y);
      const dragged = lanes.drag(to, y, { movementX: to - from, shiftKey });
      // Read before the drag ends, so it shows that the region follows the pointer at once and not
      // just on release.
      const shown = chart.laneRegions.visibleRegions.map(place);
      lanes.endDrag();
      return [actor, dragged, ...shown];
    };
    // The press is 3 pixels beside the edge, which moves by the way of the pointer and does not
    // jump to it: 20 pixels are 200 ticks, from 500 to 300.
    expect(drag(53, 33)).toEqual(['channels-regions', true, '0:300 to 0:1000']);
    // Would take the left end to 1200, past the right one at 1000, so it is refused and the region
    // stays.
    expect(drag(30, 120)).toEqual(['channels-regions', false, '0:300 to 0:1000']);
    expect(drag(60, 70)).toEqual(['channels-regions-gripper', true, '0:400 to 0:1100']);
    // The block ends at pixel 200.
    expect(drag(80, 180)).toEqual(['channels-regions-gripper', true, '0:1300 to 0:2000']);
    // The last drag went 100 pixels, which would be 1400 to 2100. The region stops at the end of
    // the block and keeps its 700 ticks.
    expect(place(region)).toBe('0:1300 to 0:2000');
    // Both drags of the whole region are one step, so one undo goes past 0:400 to 0:1100. The
    // refused drag has left no step, as the next undo shows.
    await history.undo();
    expect(place(region)).toBe('0:300 to 0:1000');
    await history.undo();
    expect(place(region)).toBe('0:500 to 0:1000');
    // A click leaves the steps to be redone.
    lanes.beginDrag(60, y);
    lanes.endDrag();
    await history.redo();
    expect(place(region)).toBe('0:300 to 0:1000');
  });

  it('a drag inside a region that is not active selects, also where it overlaps others; the active one moves', () => {
    const { lanes, addRegion } = chart;
    const [covering, active] = [addRegion('a', at(0, 0), at(0, 1000)), addRegion('b', at(0, 400), at(0, 900))];
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    const drag = (from: number, to: number) => {
      const actor = lanes.beginDrag(from, y);
      lanes.drag(to, y, { movementX: to - from, shiftKey: false });
      lanes.endDrag();
      const { leftTickPos, rightTickPos } = lanes.selection ?? {};
      return [actor, leftTickPos?.offsetInBlock, rightTickPos?.offsetInBlock];
    };
    // The edge of the other one is closer to where the first drag begins.
    expect(drag(82, 72)).toEqual(['channels-regions-gripper', undefined, undefined]);
    expect(place(active)).toBe('0:300 to 0:800');
    // Pixel 10 is in "a" alone, which is not active, so no region takes the drag. The selection
    // that it makes also lets go of "b".
    expect([drag(10, 25), regions.currentRegionId]).toEqual([[undefined, 100, 250], undefined]);
    // Now neither is active. The drag begins inside both, selects, and moves none.
    expect([drag(50, 60), place(covering), place(active)]).toEqual([
      [undefined, 500, 600],
      '0:0 to 0:1000',
      '0:300 to 0:800',
    ]);
  });

  it('a click selects its point also where a region takes the press, and leaves the sidebar to the active one', () => {
    const { lanes, laneRegions, addRegion, activeProperties } = chart;
    addRegion('other', at(0, 1200), at(0, 1500));
    addRegion('active', at(0, 400), at(0, 900));
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    const shown = activeProperties.id;
    // 50 and 65 are inside the active region, 42 is 2 pixels from its left edge, and 121 is 1
    // pixel from the left edge of the other one.
    for (const x of [50, 65, 42, 121]) {
      lanes.beginDrag(x, y);
      lanes.endDrag({ x, y });
      expect([lanes.selection?.leftTickPos.offsetInBlock, lanes.selection?.rightTickPos.offsetInBlock]).toEqual(
        [x * 10, x * 10], //
      );
      expect([regions.currentRegionId, activeProperties.id]).toEqual(['active', shown]);
    }
    expect(laneRegions.beginDrag(135, y), 'the lanes decide that it selects there').toBe('channels-regions-gripper');
  });

  it('a region that is dragged into a block with another rate lasts as long as before', () => {
    const { lanes, dataset, addRegion } = chart;
    // Block 1 has four times as many ticks a second as block 0, so the 200 ticks of the region,
    // 0.2 seconds, are 800 there.
    vi.spyOn(dataset.datasetSys, 'secsPerTick').mockImplementation(block => (block === 0 ? 0.001 : 0.00025));
    const region = addRegion('a', at(0, 500), at(0, 700), [0]);
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    const drag = (...way: number[]) => {
      // The first place is the press, and the others are moves, each told with its distance from
      // the one before.
      way.forEach((x, index) => {
        if (index === 0) lanes.beginDrag(x, y);
        else lanes.drag(x, y, { movementX: x - way[index - 1]!, shiftKey: false });
      });
      lanes.endDrag();
      // The pointer holds the middle of the region. At pixel 255 it is at tick (255 - 205) * 10 =
      // 500 of block 1, with 400 ticks to either side: 100 to 900. The way back gives 600 with 100
      // to either side.
      return place(region);
    };
    // The second block begins at pixel 205.
    expect([drag(60, 250, 260, 255), drag(255, 60)]).toEqual(['1:100 to 1:900', '0:500 to 0:700']);
  });

  it('a region that is hidden is not under the pointer, unless it is the active one, which is always shown', () => {
    const { lanes, laneRegions, addRegion } = chart;
    addRegion('a', at(0, 500), at(0, 1000));
    addRegion('b', at(0, 1200), at(0, 1500)); // which makes it the active one
    lanes.displayConfig = { ...lanes.displayConfig, showRegions: false };
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    const ids = () => [laneRegions.visibleRegions, [60, 130].flatMap(x => laneRegions.getAnyRegionAt(x, y) ?? [])];
    expect(ids().map(found => found.map(({ id }) => id))).toEqual([['b'], ['b']]);
    // Two pixels from the right edge of "a", which would take the press if it were shown.
    expect(lanes.beginDrag(98, y)).toBeUndefined();
    lanes.drag(110, y);
    lanes.endDrag();
    // The drag selects from tick 980 and so lets go of "b". No longer active, it is hidden like
    // the other.
    expect([ids(), lanes.selection?.leftTickPos.offsetInBlock]).toEqual([[[], []], 980]);
  });

  it('a double click makes a region active, and a click beside it lets go of it', () => {
    const { lanes, addRegion, laneRegions } = chart;
    addRegion('a', at(0, 500), at(0, 1000));
    addRegion('b', at(0, 1200), at(0, 1500));
    const y = lanes.lanes[0]!.internalTopPixel + 50;
    lanes.blocksView.setCursorPosition(60, y);
    lanes.doubleClick(60, y);
    // "b" was active, as it was added last; the double click at tick 600 passes this on to "a" and
    // turns editing on.
    expect([regions.currentRegionId, laneRegions.isRegionsEditActive()]).toEqual(['a', true]);
    // Tick 200 is in neither region, so the press ends both the editing and the active state.
    lanes.beginDrag(20, y);
    lanes.endDrag();
    expect([regions.currentRegionId, laneRegions.isRegionsEditActive()]).toEqual([undefined, false]);
  });
});
