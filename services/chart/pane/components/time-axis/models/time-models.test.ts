/*
 * Checks the texts, widths and positions that the time models give for a known recording, with
 * nothing drawn. Before each test a new engine records two blocks, and plain lanes are made around
 * their dataset. The tests assign a cursor position or a flag and then read the getters. This
 * works without observable lanes because MobX computes a value anew when it is read outside a
 * reaction.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import { recordBlock } from 'engine/testing/sample-into';
import { startEngine, type TestEngine } from 'engine/testing/start-engine';
import { Dataset } from 'libs/chart-dataset/dataset';
import { makeDatasetSys } from 'libs/chart-dataset/testing/recorded-dataset';
import { MainBlocksView } from 'libs/varn-channels/blocks-views/main-blocks-view';
import { OverviewBlocksView } from 'libs/varn-channels/blocks-views/overview-blocks-view';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { TimeAxisModel } from './index';
import type { LanesOverTime } from './time-base';

const { kFromStartOfBlock, kFromStartOfFile, kTimeOfDay } = SysTimeMode;

let engine: TestEngine;
let lanes: LanesOverTime & { isMouseOver: boolean };
beforeEach(async () => {
  engine = startEngine();
  const sys = await makeDatasetSys(engine);
  const channels = [{ value: () => 0 }];
  // The tests count on these lengths. At 10 ticks per pixel and no header, block 0 takes pixels 0
  // to 200 and block 1 starts at 200.
  await recordBlock(engine, sys, channels, 2000, { startUtc: 0 });
  await recordBlock(engine, sys, channels, 12_300, { startUtc: 2000 });
  const dataset = Dataset.fromSys(sys);
  const blocksView = new MainBlocksView(dataset, { ticksPerPixel: 10, blockHeaderWidthFunc: () => 0 });
  blocksView.setWidth(1000);
  const dataLaneAt = (y: number) => (y < 100 ? {} : undefined);
  lanes = { dataset, blocksView, isMouseOver: true, widthPixels: 1000, dataLaneAt };
});
afterEach(() => engine.stop());

test.each([
  { mode: kFromStartOfBlock, cursor: '0.5 s', end: '12.30 s', width: 60 },
  { mode: kFromStartOfFile, cursor: '2.5 s', end: '14.3 s', width: 100 },
  { mode: undefined, cursor: '0.5 s', end: '12.30 s', width: 60 },
])('times are written in mode $mode', ({ mode, cursor, end, width }) => {
  const { readout } = new TimeAxisModel(lanes, mode);
  lanes.blocksView.cursorPosition = { x: 250, y: 20 };
  // Pixel 250 is tick 2500, which is 500 ticks into block 1: 0.5 s from its start, 2.5 s from the
  // start of the file. Times from the block's start keep fixed decimals at the end, hence 12.30
  // beside 14.3.
  expect([readout.formattedTimeAtCursor, readout.formattedTimeAtEnd, readout.width]).toEqual([cursor, end, width]);
  expect(readout.formattedDateAtCursor).not.toBe('');
  lanes.isMouseOver = false;
  expect([readout.formattedTimeAtCursor, readout.formattedDateAtCursor]).toEqual(['', '']);
  // The end of the data does not depend on the pointer, so its text stays when the cursor's texts
  // go empty.
  expect(readout.formattedTimeAtEnd).toBe(end);
});

test.each([
  [10, 50, 10],
  [500, 500, 500],
  [990, 950, 990],
])('with the cursor at %i the text stands at %i', (x, text, tick) => {
  const { readout } = new TimeAxisModel(lanes, kTimeOfDay);
  lanes.blocksView.cursorPosition = { x, y: 20 };
  // Time of day takes 100 pixels, so the middle of the text is held between 50 and 950 while the
  // tick follows the cursor.
  expect([readout.textClientX, readout.tickClientX]).toEqual([text, tick]);
});

test('a delta reference in the block of the cursor makes the readout narrow', () => {
  const { readout } = new TimeAxisModel(lanes, kTimeOfDay);
  const widthAt = (x: number) => {
    lanes.blocksView.cursorPosition = { x, y: 20 };
    return readout.width;
  };
  Object.assign(lanes.dataset.deltaStart, { position: { blockIndex: 1, offsetInBlock: 100 } });
  // Pixel 100 lies in block 0, away from the reference, and pixel 300 in block 1 with it.
  expect([widthAt(100), widthAt(300)]).toEqual([100, 60]);
});

test('the readout shows over the data of lanes, and only in views that scroll', () => {
  const axis = new TimeAxisModel(lanes);
  lanes.blocksView.cursorPosition = { x: 10, y: 20 };
  expect(axis.showReadout).toBe(true);
  lanes.blocksView.cursorPosition = { x: 10, y: 200 };
  expect(axis.showReadout).toBe(false);
  const { readout } = new TimeAxisModel({ ...lanes, blocksView: new OverviewBlocksView(lanes.dataset) });
  // The error comes as a text is read, not from the constructor.
  expect(() => readout.formattedTimeAtEnd).toThrow('non-scrollable');
});

test('labels are round times apart', () => {
  // At 0.01 s per pixel, labels 1 s apart stand 100 pixels from each other.
  expect(new TimeAxisModel(lanes).getDeltaUnitsForBlockInPane(0)).toBe(1);
});
