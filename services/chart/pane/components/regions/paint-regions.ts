/** Fills the regions of a lanes area on a canvas. */
import { rgbToHex } from 'libs/color/utility';
import { inPages } from 'libs/observable-extensions/in-pages';
import type { ChannelsRegions } from 'libs/varn-regions/lanes-regions';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';
import { type ContiguousChannelsCache, getPositioningForRegion } from 'libs/varn-regions/region-positioning';
import { computed, type IComputedValue } from 'mobx';

const kOpacity = 0.3;
/** In pixels: neighbours of one colour become one rectangle, so that no seam shows between them. */
const kMergedGap = 1;
/** In pixels: an overlap that cannot be seen. */
const kMergedOverlap = 0.5;

export interface PaintRecord {
  color: string;
  left: number;
  right: number;
  top: number;
  height: number;
}

/** Its left and right are exact, so that regular regions are either all apart or all one, wherever they fall among the pixels. */
export interface PlacedRecord extends PaintRecord {
  /** Where the region ends. It is shown at least one pixel wide, or a look at a whole night would show none that is short. */
  end: number;
}

/** In the order of the regions. */
export function makePlacedRecords(model: ChannelsRegions): IComputedValue<readonly PlacedRecord[]> {
  const { blocksView, lanes, regions } = model;
  const shared = computed(() => ({
    visibleIds: model.getVisibleChannelIds(),
    laneSignals: lanes.lanes.map(({ descriptor }) => descriptor?.signalIds ?? []),
    runs: new WeakMap() as ContiguousChannelsCache,
  }));
  const recordsOf = (region: ReadonlyRegion): PlacedRecord[] => {
    const { visibleIds, laneSignals, runs } = shared.get();
    const places = getPositioningForRegion(region, blocksView, regions, visibleIds, lanes.lanes, laneSignals, runs);
    if (places.length === 0) return [];
    const color = rgbToHex(region.displayColor);
    return places.map(({ left, width, top, height }) => ({
      color,
      left,
      right: left + Math.max(1, width),
      end: left + width,
      top: Math.trunc(top),
      height: Math.trunc(height),
    }));
  };
  return inPages(
    () => model.visibleRegions,
    page => mergeNeighbours(page.flatMap(recordsOf)),
  );
}

export function mergeNeighbours(records: readonly PlacedRecord[]): PlacedRecord[] {
  const merged: PlacedRecord[] = [];
  for (const record of records) {
    const last = merged.at(-1);
    const continuesLast =
      last &&
      last.color === record.color &&
      last.top === record.top &&
      last.height === record.height &&
      record.left > last.end - kMergedOverlap &&
      record.left <= last.right + kMergedGap;
    if (continuesLast) Object.assign(last, { right: record.right, end: record.end });
    else merged.push({ ...record });
  }
  return merged;
}

export const inWholePixels = ({ color, left, right, top, height }: PlacedRecord): PaintRecord => ({
  color,
  left: Math.trunc(left + 0.5),
  right: Math.trunc(right + 0.5),
  top,
  height,
});

/** The answer paints anew what has changed since the last time, also the size of the canvas. */
export function makeRegionsPainter(canvas: HTMLCanvasElement, model: ChannelsRegions): () => void {
  const all = makePlacedRecords(model);
  let painted: readonly PaintRecord[] = [];
  return () => {
    const context = canvas.getContext('2d');
    const records = mergeNeighbours(all.get()).map(inWholePixels);
    // A layer costs time with each frame, also one on which nothing is to be seen.
    canvas.style.visibility = records.length > 0 ? '' : 'hidden';
    if (!context || records.length === 0) return;
    const { clientWidth: width, clientHeight: height } = canvas;
    if (canvas.width !== width || canvas.height !== height) {
      // Which empties it.
      Object.assign(canvas, { width, height });
      painted = [];
    }
    const changed = findChanged(painted, records);
    painted = records;
    context.globalAlpha = kOpacity;
    context.clearRect(changed.left, 0, changed.right - changed.left, height);
    for (const record of records) {
      const left = Math.max(record.left, changed.left);
      const right = Math.min(record.right, changed.right);
      if (left >= right) continue;
      context.fillStyle = record.color;
      context.fillRect(left, record.top, right - left, record.height || height);
    }
  };
}

/** From the first to the last pixel on which the two lists differ. */
function findChanged(before: readonly PaintRecord[], after: readonly PaintRecord[]): { left: number; right: number } {
  const shorter = Math.min(before.length, after.length);
  let start = 0;
  while (start < shorter && areSame(before[start], after[start])) start++;
  let end = 0;
  while (end < shorter - start && areSame(before.at(-1 - end), after.at(-1 - end))) end++;
  const changed = [before, after].flatMap(records => records.slice(start, records.length - end));
  let [left, right] = [changed[0]?.left ?? 0, changed[0]?.right ?? 0];
  for (const record of changed) {
    left = Math.min(left, record.left);
    right = Math.max(right, record.right);
  }
  return { left, right };
}

const areSame = (a: PaintRecord | undefined, b: PaintRecord | undefined): boolean =>
  a?.left === b?.left && a?.right === b?.right && a?.top === b?.top && a?.height === b?.height && a?.color === b?.color;
