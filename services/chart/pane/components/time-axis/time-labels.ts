import {
  getMajorIndicatorLabelsAndPositionsForDelta,
  type IndicatorLabel,
} from 'libs/graph-scale/beautiful-indicators';
import type { TimeAxisModel } from './models/time-axis';
import { kFontCharWidth } from './time-axis-constants';

/** Between two texts, in pixels. */
const kLeastGap = 6;

export interface TimeLabel extends IndicatorLabel {
  blockIndex: number;
}

/** The labels in view, from left to right, at pixels of the lanes area. Of two that would touch the left one stays, but a block always tells its start. */
export function getTimeLabels(axis: TimeAxisModel): TimeLabel[] {
  const { blockPixelMap, scrollable, width } = axis.lanes.blocksView;
  const leftEdge = scrollable?.leftEdgeVirtualPixel ?? 0;
  const first = Math.max(0, blockPixelMap.virtualPixelToBlock(leftEdge));
  const last = Math.min(blockPixelMap.virtualPixelToBlock(leftEdge + width), blockPixelMap.numberOfBlocks - 1);
  const labels: TimeLabel[] = [];
  let end = Number.NEGATIVE_INFINITY;
  for (let blockIndex = first; blockIndex <= last; blockIndex++) {
    for (const label of getLabelsOfBlock(axis, blockIndex, leftEdge).reverse()) {
      const halfWidth = (label.label.length * kFontCharWidth) / 2;
      if (label.position - halfWidth < end + kLeastGap) {
        if (labels.at(-1)?.blockIndex === blockIndex) continue;
        labels.pop();
      }
      end = label.position + halfWidth;
      labels.push({ ...label, blockIndex });
    }
  }
  return labels;
}

/** As many as tell neighbours apart that lie so many seconds apart. */
const getDecimalPlaces = (delta: number): number => Math.max(0, Math.ceil(-Math.log10(delta)));

/** From right to left. */
function getLabelsOfBlock(axis: TimeAxisModel, blockIndex: number, leftEdge: number): IndicatorLabel[] {
  const { dataset, blocksView } = axis.lanes;
  const { blockPixelMap, width } = blocksView;
  const start = blockPixelMap.getBlockDataStartPix(blockIndex) - leftEdge;
  const left = Math.max(0, start);
  const right = Math.min(width, start + blockPixelMap.getBlockDataWidthPixels(blockIndex));
  // A block that has just begun has no length yet.
  if (!(right > left)) return [];
  const { datasetSys } = dataset;
  const secondsPerPixel = datasetSys.secsPerTick(blockIndex) * blockPixelMap.ticksPerPixel;
  const timeAtStart = datasetSys.QelPositionToSeconds(blockIndex, 0, axis.timeMode);
  const delta = axis.getDeltaUnitsForBlockInPane(blockIndex);
  const labels = getMajorIndicatorLabelsAndPositionsForDelta(
    'horizontal',
    right - left,
    timeAtStart + (right - start) * secondsPerPixel,
    timeAtStart + (left - start) * secondsPerPixel,
    secondsPerPixel,
    delta,
    axis.isTimeOfDay ? 'time' : 'duration',
    getDecimalPlaces(delta),
  );
  return labels.map(label => ({ ...label, position: left + label.position }));
}
