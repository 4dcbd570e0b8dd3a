/** Ways to share a height among lanes. Nothing is laid out here. All heights are in pixels. */
import { kMinChannelHeight } from '../channels-constants';

/** Fewer lanes have no usual height from which one could stand out. */
const kFewestHeightsForOutliers = 4;
const kOutlierFactor = 1.5;

export const sum = (heights: readonly number[]): number => heights.reduce((total, height) => total + height, 0);

/** The lanes that someone made much higher than the others. They stay so when lanes are added. */
export function indexOfChannelsThatCannotChange(lanes: readonly { readonly height: number | undefined }[]): number[] {
  const laidOut = lanes
    .flatMap(({ height }, index) => (height ? { height, index } : []))
    .sort((a, b) => a.height - b.height);
  if (laidOut.length < kFewestHeightsForOutliers) return [];
  const quantile = (part: number) => {
    const place = (laidOut.length - 1) * part;
    const [lower, upper] = [laidOut[Math.floor(place)].height, laidOut[Math.ceil(place)].height];
    return lower + (place - Math.floor(place)) * (upper - lower);
  };
  const [first, third] = [quantile(0.25), quantile(0.75)];
  const bound = third + kOutlierFactor * (third - first);
  // Equal heights differ by a pixel once they are whole.
  return laidOut.filter(({ height }) => height > bound + 1).map(({ index }) => index);
}

/** What is left of a height beside lanes that keep theirs. Those above a lane that is dragged upwards can be pressed together. */
export function areaToUpdateChannelHeights(
  dragDelta: number,
  totalHeight: number,
  fixedLanes: readonly number[],
  heights: readonly number[],
  draggingIndex: number,
): number {
  const isPressed = (lane: number) => dragDelta < 0 && lane < draggingIndex;
  return totalHeight - sum(fixedLanes.map(lane => (isPressed(lane) ? kMinChannelHeight : heights[lane])));
}

/** By how much the other lanes change when one of them does and the total stays. */
export const calculateChannelHeightsRatio = (total: number, height: number, changedHeight: number): number =>
  (total - changedHeight) / (total - height);

/**
 * Whole pixels that add up to the total, in the proportions of the heights before. No lane gets less than the least height, so
 * that the total may be exceeded.
 */
export function shareHeight(total: number, before: readonly number[], leastHeight: number): number[] {
  if (total <= leastHeight * before.length) return before.map(() => leastHeight);
  const exactBefore = withoutRounding(before);
  const totalBefore = sum(exactBefore);
  const shares = exactBefore.map(height => (totalBefore > 0 ? height / totalBefore : 1 / before.length) * total);

  // Each lane that has to be raised, the lowest first, takes from all that are left.
  let factor = 1;
  let rest = total;
  for (const share of shares.toSorted((a, b) => a - b)) {
    if (share * factor >= leastHeight) break;
    factor *= calculateChannelHeightsRatio(rest, share * factor, leastHeight);
    rest -= leastHeight;
  }
  return toWholePixels(shares.map(share => Math.max(leastHeight, share * factor)));
}

/** Heights that were equal differ by a pixel once they are whole. Taken as they are, they would part further each time. */
const withoutRounding = (heights: readonly number[]): number[] =>
  heights.map(height => {
    const alike = heights.filter(other => Math.abs(other - height) <= 1);
    return sum(alike) / alike.length;
  });

/** Rounds the borders instead of the heights, which keeps the total. */
function toWholePixels(heights: readonly number[]): number[] {
  const kRoundingError = 1e-6;
  let exactBottom = 0;
  let bottom = 0;
  return heights.map(height => {
    const top = bottom;
    exactBottom += height;
    bottom = Math.round(exactBottom + kRoundingError);
    return bottom - top;
  });
}

/**
 * While the separator below a lane is dragged: the lane follows the pointer, and those below share what is left of the height to
 * fill. In a stack that scrolls they keep their heights and move instead, as long as nothing stays empty.
 */
export function draggingChannelHeights(
  heightsAtStart: readonly number[],
  travel: number,
  draggingIndex: number,
  maxHeight: number,
  heightToFill: number,
): number[] {
  const above = heightsAtStart.slice(0, draggingIndex);
  const below = heightsAtStart.slice(draggingIndex + 1);
  const heightAtStart = heightsAtStart[draggingIndex];
  const wanted = Math.round(heightAtStart + travel);
  const height = Math.max(kMinChannelHeight, Math.min(wanted, Math.max(Math.floor(maxHeight), heightAtStart)));
  const left = heightToFill - sum(above) - height;
  const scrolls = sum(heightsAtStart) > heightToFill;
  return [...above, height, ...shareHeight(scrolls ? Math.max(left, sum(below)) : left, below, kMinChannelHeight)];
}
