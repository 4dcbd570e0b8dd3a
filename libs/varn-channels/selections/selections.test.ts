/*
 * Drives the selections of a recorded chart by pointer places and compares the result as text. In
 * this chart a pixel is ten ticks, a block of 2000 ticks is 200 pixels wide, and a gap of 5 pixels
 * follows it. Each test gets an engine and a chart of its own, so that no selection or annotation
 * carries over. Most checks read the selection back from the lanes, which shows that the steps
 * stored it there.
 */
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { makeTickPosition as tick } from 'libs/chart-dataset/types';
import { Selection } from 'libs/varn-selection/selection';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import type { LanesY } from '../channels-interfaces';
import { openRecordedChart, type RecordedChart } from '../interactivity/testing/recorded-chart';

let engine: TestEngine;
let chart: RecordedChart;
beforeEach(async () => {
  engine = startEngine();
  chart = await openRecordedChart(engine);
});
afterEach(async () => {
  await engine.stop();
  vi.unstubAllGlobals();
});

/** As "block:offset - block:offset" from where it was begun, and the channels. */
function text(selection: Selection | undefined = chart.lanes.selection): string {
  if (!selection) return 'none';
  // Start and end are read, not left and right, so a drag to the left prints the later position
  // first.
  const { startTickPos: start, endTickPos: end, isAllChannels, channelsInSelection } = selection;
  const channels = isAllChannels ? 'ALL' : channelsInSelection.map(({ id }) => id).join();
  return `${start.blockIndex}:${start.offsetInBlock} - ${end.blockIndex}:${end.offsetInBlock} in ${channels}`;
}

/** "x y" */
const place = (places: string): [x: number, y: LanesY] => {
  const [x, y] = places.split(' ');
  return [Number(x), y === 'ALL' ? y : Number(y)];
};

// A height of 150 is in lane 1. At 500 there is no lane, so the press counts as one on all lanes,
// and moving into a lane afterwards does not narrow it. Pixel 225 is 20 pixels into block 1, hence
// 1:200, while 201 lies in the gap and is held at the end of block 0.
it.each([
  ['a press selects a point of its lane', '50 150', '0:500 - 0:500 in 1'],
  ['a drag within a lane', '50 150, 80 130', '0:500 - 0:800 in 1'],
  ['a drag to the left', '80 150, 50 150', '0:800 - 0:500 in 1'],
  ['a drag to another lane selects all', '50 150, 80 350', '0:500 - 0:800 in ALL'],
  ['and back again one', '50 150, 80 350, 90 150', '0:500 - 0:900 in 1'],
  ['the time axis selects all', '50 ALL, 80 150', '0:500 - 0:800 in ALL'],
  ['a press below the lanes selects all', '50 500, 80 350', '0:500 - 0:800 in ALL'],
  ['into the next block', '50 50, 225 50', '0:500 - 1:200 in 0'],
  ['to the near side of the gap between blocks', '50 50, 201 50', '0:500 - 0:2000 in 0'],
])('%s', (_what, places, selected) => {
  const { selections } = chart.lanes;
  const [press, ...moves] = places.split(', ').map(place);
  selections.beginDrag(...press);
  for (const move of moves) selections.drag(...move);
  selections.endDrag();
  // The maker must be gone after the drag, or later moves would still change the selection.
  expect([text(), selections.selectionMaker]).toEqual([selected, undefined]);
});

// The selection runs from 0:1000 to 0:2000, which is pixel 100 to 200. At 90 the left edge is
// nearer, so the right one becomes the start and 0:900 the end. At 150 both are 50 pixels away,
// and the right edge moves.
it.each<[what: string, of: LanesY, to: [x: number, y: LanesY], selected: string]>([
  ['the nearer edge moves', 150, [90, 150], '0:2000 - 0:900 in 1'],
  ['the right edge when both are as near', 150, [150, 150], '0:1000 - 0:1500 in 1'],
  ['beyond the other edge too', 150, [210, 150], '0:1000 - 1:50 in 1'],
  ['from another lane it becomes a selection of all', 150, [120, 250], '0:2000 - 0:1200 in ALL'],
  ['and so it stays', 'ALL', [120, 150], '0:2000 - 0:1200 in ALL'],
])('a selection is extended: %s', (_what, lane, to, selected) => {
  const { lanes } = chart;
  const { selections } = lanes;
  selections.startMakingSelection(100, lane);
  selections.dragSelectionEnd(200, lane);
  selections.finishMakingSelection();
  const adjusted = selections.adjustSelection(...to, lanes.selection as Selection);
  // The selection is both returned and stored in the lanes, so both are compared.
  expect([text(adjusted), text()]).toEqual([selected, selected]);
  // A recording that goes on does not bring an earlier press back, and the pointer can go on moving the edge.
  selections.onRecordingUpdate();
  expect(text()).toBe(selected);
  // The maker left by the extension still holds the moving edge as its end, so pixel 60 puts that
  // edge at 0:600, whichever one it was.
  selections.dragSelectionEnd(60, to[1]);
  expect(text()).toContain('0:600');
});

it('a selection of all channels one by one stays one when it is extended', () => {
  const { channelDescriptors, dataset, lanes } = chart;
  // Every channel is listed here instead of "ALL". If the first one were taken for the selection's
  // only channel, a pointer at height 50, in its lane, would narrow the selection to that lane.
  const all = new Selection(dataset, channelDescriptors, tick(0, 100), tick(0, 500), channelDescriptors.all);
  expect(text(lanes.selections.adjustSelection(80, 50, all))).toBe('0:100 - 0:800 in ALL');
});

// With both edges at pixel 100 the distances are equal, which alone would move the right edge in
// either case. The side of the pointer decides instead: 80 moves the left edge, 120 the right one.
it('of a single point the edge moves towards the pointer', () => {
  const { lanes } = chart;
  const point = () => {
    lanes.selections.beginDrag(100, 50);
    lanes.selections.endDrag();
    return lanes.selection as Selection;
  };
  // The point is made anew for each call, so the second extension does not start from the result
  // of the first.
  expect(text(lanes.selections.adjustSelection(80, 50, point()))).toBe('0:1000 - 0:800 in 0');
  expect(text(lanes.selections.adjustSelection(120, 50, point()))).toBe('0:1000 - 0:1200 in 0');
});

it('starts in no lane without signals, and makes the active annotation inactive elsewhere', () => {
  const { annotations, channelDescriptors, lanes } = chart;
  annotations.setActive(annotations.add(100));
  channelDescriptors.addEmpty();
  lanes.resize(300, 500);
  // This press meets the lane of the empty channel. It is turned down before the annotation is
  // made inactive, so that one stays active and nothing is selected.
  lanes.selections.beginDrag(50, 450);
  expect([text(), annotations.active]).toEqual(['none', annotations.items.get('0')]);
  lanes.selections.beginDrag(50, 150);
  expect([text(), annotations.active]).toEqual(['0:500 - 0:500 in 1', undefined]);
});

// The press sets the selection once and the first move to 80 a second time. The moves that end
// where the selection already ends set nothing.
it('changes the selection only when there is something to change', () => {
  const { lanes } = chart;
  const set = vi.spyOn(lanes, 'setSelection');
  const { selections } = lanes;
  selections.beginDrag(50, 150);
  selections.drag(50, 150);
  selections.drag(80, 150);
  selections.drag(80, 150);
  expect(set).toHaveBeenCalledTimes(2);
});

it('knows what lies under the pointer', () => {
  const { lanes } = chart;
  const { selections, blocksView } = lanes;
  selections.beginDrag(50, 150);
  selections.drag(80, 150);
  // Pixels 50 and 80 are the ends themselves, and both count as within.
  const within = [49, 50, 80, 81].map(x => selections.isWithinSelection(x, 150));
  expect(within).toEqual([false, true, true, false]);
  expect([selections.isWithinSelection(60, 50), selections.isWithinSelection(60, 'ALL')]).toEqual([false, true]);
  // The pointer reaches 4 pixels to both sides, and touching is enough: from 46 it reaches 50,
  // from 84 it reaches 80, while 45 and 85 fall one pixel short.
  const under = [45, 46, 84, 85].map(x => {
    blocksView.setCursorPosition(x, 150);
    return selections.isSelectionUnderMouse(150);
  });
  expect(under).toEqual([false, true, true, false]);
  // The time fits, but there is no lane at this height.
  blocksView.setCursorPosition(60, 500);
  expect(selections.isSelectionUnderMouse(500)).toBe(false);
});

// After scrolling by 30, pixel 50 shows tick 800, and the end moves there. That step also forgets
// where the pointer was pressed, so the second update leaves the selection alone instead of moving
// on to 1100.
it('a pointer that is held still follows the recording once', () => {
  const { lanes } = chart;
  const { selections } = lanes;
  selections.beginDrag(50, 150);
  lanes.blocksView.scrollable?.setLeftEdge(30);
  selections.onRecordingUpdate();
  lanes.blocksView.scrollable?.setLeftEdge(60);
  selections.onRecordingUpdate();
  expect(text()).toBe('0:500 - 0:800 in 1');
});
