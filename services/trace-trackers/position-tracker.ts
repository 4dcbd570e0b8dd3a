/**
 * The steps from the pointer to the data under it. Each takes a tracker and yields it with more known of it, or nothing where
 * there is nothing to track. There are three kinds of pixels: across the visible data ("view x"), across the whole recording
 * ("world x"), and down the lanes ("view y").
 */
import type { BlockPixelMap } from 'libs/block-pixel-map/block-pixel-map';
import { isEventDisplayModeOn, SignalEventDisplayModeFlags } from 'libs/chart-dataset/signal-events-display';

declare const kKind: unique symbol;
type PixelOf<Kind extends string> = number & { readonly [kKind]?: Kind };
export type ViewX = PixelOf<'view x'>;
export type WorldX = PixelOf<'world x'>;
export type ViewY = PixelOf<'view y'>;

export const viewX = (pixel: number): ViewX => pixel;
export const worldX = (pixel: number): WorldX => pixel;
export const viewY = (pixel: number): ViewY => pixel;

export interface PositionTracker {
  trackerX: ViewX;
  worldX: WorldX;
  blockIndex: number;
  /** Where the data of that block begins. */
  blockLeftWorldX: WorldX;
  dataValue: number;
}

/** What the first step begins with. */
export const startTracker = (trackerX: ViewX): PositionTracker => ({
  trackerX,
  worldX: 0,
  blockIndex: -1,
  blockLeftWorldX: 0,
  dataValue: Number.NaN,
});

export type TrackerStep = (tracker: PositionTracker) => PositionTracker | undefined;

/** Ends with the first step that yields nothing. */
export function runSteps(tracker: PositionTracker, steps: readonly TrackerStep[]): PositionTracker | undefined {
  let current: PositionTracker | undefined = tracker;
  for (const step of steps) {
    current = step(current);
    if (!current) return undefined;
  }
  return current;
}

export const testSignalVisibility =
  (eventDisplayMode: number): TrackerStep =>
  tracker =>
    isEventDisplayModeOn(SignalEventDisplayModeFlags.Trace, eventDisplayMode) ? tracker : undefined;

export const testViewXAgainstViewport =
  (left: ViewX, right: ViewX): TrackerStep =>
  tracker =>
    left <= tracker.trackerX && tracker.trackerX < right ? tracker : undefined;

export const transformViewXToWorldX =
  (offset: WorldX): TrackerStep =>
  tracker =>
    offset >= 0 ? { ...tracker, worldX: tracker.trackerX + offset } : undefined;

export const limitWorldXToDataEnd =
  (worldLength: WorldX): TrackerStep =>
  tracker =>
    worldLength === 0 ? undefined : { ...tracker, worldX: Math.min(tracker.worldX, worldLength - 1) };

export const appendPositionWithinBlock =
  (map: Pick<BlockPixelMap, 'virtualPixelToPixelPositionForCursor' | 'getBlockDataStartPix'>): TrackerStep =>
  tracker => {
    const { blockIndex } = map.virtualPixelToPixelPositionForCursor(tracker.worldX);
    return { ...tracker, blockIndex, blockLeftWorldX: map.getBlockDataStartPix(blockIndex) };
  };

export type AccessData = (position: {
  blockIndex: number;
  offsetInBlock: number;
}) => { x: number; y: number } | undefined;

/** From here on the tracker stands where the data item begins. */
export const lookupPixelXYInData =
  (accessData: AccessData): TrackerStep =>
  tracker => {
    const { blockIndex, blockLeftWorldX } = tracker;
    const found = accessData({ blockIndex, offsetInBlock: tracker.worldX - blockLeftWorldX });
    return found && { ...tracker, worldX: found.x + blockLeftWorldX, dataValue: found.y };
  };

export const transformWorldXToViewX =
  (offset: WorldX): TrackerStep =>
  tracker => ({ ...tracker, trackerX: tracker.worldX - offset });
