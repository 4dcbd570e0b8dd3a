import type { YRange } from 'engine/protocol/types';
import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import type { Unit } from 'libs/chart-dataset/unit';
import { type RGB, rgbToCss } from 'libs/color/utility';
import { kDeltaUISymbol } from 'libs/utility/time';
import { fitTrackerYPositionsInLane, kReadoutHeightPix } from './label-places';
import {
  type AccessData,
  appendPositionWithinBlock,
  limitWorldXToDataEnd,
  lookupPixelXYInData,
  runSteps,
  startTracker,
  testSignalVisibility,
  testViewXAgainstViewport,
  transformViewXToWorldX,
  transformWorldXToViewX,
  type ViewX,
  type ViewY,
  type WorldX,
} from './position-tracker';

/** One digit more than can be seen in the lane; always as many, so that the text keeps its width. */
function writeValue(value: number, valuePerPixel: number): string {
  const text = value.toFixed(Math.min(20, 1 + Math.max(0, Math.ceil(-Math.log10(valuePerPixel)))));
  return text.replace('-', Number(text) === 0 ? '' : '−');
}

export interface TrackerInput {
  mouseX: ViewX;
  /** Of the view's left edge. */
  worldOffsetX: WorldX;
  worldLengthInVirtualPixels: WorldX;
  viewLeftX: ViewX;
  viewRightX: ViewX;
  pixMap: Pick<BlockPixelMap, 'virtualPixelToPixelPositionForCursor' | 'getBlockDataStartPix'>;
  channelTop: ViewY;
  channelHeight: number;
  accessData: AccessData;
  signalDisplayMode: number;
  signalUnit(blockIndex: number): Unit | undefined;
  yRangeInPrefixedUnits(blockIndex: number): YRange | undefined;
  signalColor(): RGB;
  /** The signal's value at the delta reference, where values of the block count from it. */
  anchor(blockIndex: number): number | 'late' | undefined;
  /** The signal's value under the pointer to the sample, where the data item may be the highest or lowest of many. */
  exactValue(): number | 'late' | undefined;
}

export interface Tracker {
  x: ViewX;
  y: ViewY;
  /** Of the top of the label. */
  labelY: ViewY;
  text: string;
  color: string;
}

/**
 * Where the pointer meets one trace, and what it says there: what is drawn, or the exact difference from the delta reference, as it is
 * told everywhere. Nothing while a value for that is late: the bare value would be another quantity.
 */
export function calculateTracker(input: TrackerInput): Tracker | undefined {
  const { worldOffsetX, channelTop, channelHeight } = input;
  const tracker = runSteps(startTracker(input.mouseX), [
    testSignalVisibility(input.signalDisplayMode),
    transformViewXToWorldX(worldOffsetX),
    limitWorldXToDataEnd(input.worldLengthInVirtualPixels),
    transformWorldXToViewX(worldOffsetX),
    testViewXAgainstViewport(input.viewLeftX, input.viewRightX),
    appendPositionWithinBlock(input.pixMap),
    lookupPixelXYInData(input.accessData),
    transformWorldXToViewX(worldOffsetX),
  ]);
  const range = tracker && input.yRangeInPrefixedUnits(tracker.blockIndex);
  if (!range || range.max === range.min) return undefined;

  const { dataValue, blockIndex, trackerX } = tracker;
  const anchor = input.anchor(blockIndex);
  const shown = anchor === undefined ? dataValue : input.exactValue();
  if (anchor === 'late' || typeof shown !== 'number') return undefined;
  const depth = ((range.max - dataValue) / (range.max - range.min)) * channelHeight;
  const y = channelTop + Math.min(Math.max(depth, 0), channelHeight);
  const unit = input.signalUnit(blockIndex)?.unitName;
  const valuePerPixel = Math.abs(range.max - range.min) / Math.max(1, channelHeight);
  const value = writeValue(shown - (anchor ?? 0), valuePerPixel);
  const texts = [anchor === undefined ? '' : kDeltaUISymbol, value, unit];
  return {
    // The last sample of a slow signal may lie left of the view.
    x: Math.max(trackerX, input.viewLeftX),
    y,
    labelY: y - kReadoutHeightPix / 2,
    text: texts.filter(Boolean).join(' '),
    color: rgbToCss(input.signalColor()),
  };
}

export function fixupTrackersInChannel(trackers: readonly Tracker[], laneTop: number, laneHeight: number): Tracker[] {
  const lowest = laneTop + laneHeight - kReadoutHeightPix;
  const inLane = trackers.map(({ labelY }) => Math.max(laneTop, Math.min(labelY, lowest)));
  const places = fitTrackerYPositionsInLane(laneTop, laneHeight, inLane);
  return trackers.map((tracker, i) => ({ ...tracker, labelY: places[i] as number }));
}
