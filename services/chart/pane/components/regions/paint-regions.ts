/** Fills the regions of a lanes area on a canvas. */
import { rgbToHex } from 'libs/color/utility';
import type { ChannelsRegions } from 'libs/varn-regions/lanes-regions';
import { type ContiguousChannelsCache, getPositioningForRegion } from 'libs/varn-regions/region-positioning';

const kOpacity = 0.3;
/** In pixels: neighbours of one colour become one rectangle, so that no seam shows between them. */
const kMergedGap = 1;

export interface PaintRecord {
  color: string;
  left: number;
  right: number;
  top: number;
  height: number;
}

/** In whole pixels, in the order of the regions. */
export function getPaintRecords(model: ChannelsRegions): PaintRecord[] {
  const { blocksView, lanes, regions } = model;
  const visibleIds = model.getVisibleChannelIds();
  const laneSignals = lanes.lanes.map(({ descriptor }) => descriptor?.signalIds ?? []);
  const runs: ContiguousChannelsCache = new Map();
  const records: PaintRecord[] = [];
  // Thousands of regions have few types, which give them their colours.
  const colors = new Map<string, string>();
  for (const region of model.visibleRegions) {
    const color = colors.get(region.typeId) ?? rgbToHex(region.displayColor);
    colors.set(region.typeId, color);
    const places = getPositioningForRegion(region, blocksView, regions, visibleIds, lanes.lanes, laneSignals, runs);
    for (const { left, width, top, height } of places) {
      const record = {
        color,
        left: Math.trunc(left + 0.5),
        right: Math.trunc(left + width + 0.5),
        top: Math.trunc(top),
        height: Math.trunc(height),
      };
      if (record.left !== record.right) records.push(record);
    }
  }
  return records;
}

export function mergeNeighbours(records: readonly PaintRecord[]): PaintRecord[] {
  const merged: PaintRecord[] = [];
  for (const record of records) {
    const last = merged.at(-1);
    const continuesLast =
      last &&
      last.color === record.color &&
      last.top === record.top &&
      last.height === record.height &&
      (record.left === last.right || record.left === last.right + kMergedGap);
    if (continuesLast) last.right = record.right;
    else merged.push({ ...record });
  }
  return merged;
}

export function paintRegions(canvas: HTMLCanvasElement, model: ChannelsRegions): void {
  const context = canvas.getContext('2d');
  if (!context) return;
  const records = mergeNeighbours(getPaintRecords(model));
  // A layer costs time with each frame, also one on which nothing is to be seen.
  canvas.style.visibility = records.length > 0 ? '' : 'hidden';
  if (records.length === 0) return;
  const { clientWidth: width, clientHeight: height } = canvas;
  if (canvas.width !== width) canvas.width = width;
  if (canvas.height !== height) canvas.height = height;
  context.globalAlpha = kOpacity;
  context.clearRect(0, 0, width, height);
  for (const record of records) {
    context.fillStyle = record.color;
    context.fillRect(record.left, record.top, record.right - record.left, record.height || height);
  }
}
