/** Keeps the value labels of one lane apart. All places are pixels from the top of the first lane; a label has its top's. */

export const kReadoutHeightPix = 18;
export const kReadoutMarginPix = 2;
const kMinimumSpacing = kReadoutHeightPix + kReadoutMarginPix;
/** Moves, after which labels that still overlap stay so. */
const kMaximumMoves = 22;

export interface Gap {
  pos: number;
  height: number;
}

/** The stretches between labels, given from top to bottom, that are higher than a label with its margin. */
export function gapsFromOccupiedRanges(
  minimumGap: number,
  laneHeight: number,
  occupied: readonly number[],
  laneTop = 0,
): Gap[] {
  const gaps: Gap[] = [];
  let free = laneTop;
  for (const y of occupied) {
    if (y - free > minimumGap) gaps.push({ pos: free, height: y - free });
    free = y + minimumGap;
  }
  const bottom = laneTop + laneHeight;
  if (bottom - free > minimumGap) gaps.push({ pos: free, height: bottom - free });
  return gaps;
}

/** 0 for stretches that touch or overlap. */
export function distanceBetweenTwoSegments(a1: number, a2: number, b1: number, b2: number): number {
  return Math.max(0, Math.min(b1, b2) - Math.max(a1, a2), Math.min(a1, a2) - Math.max(b1, b2));
}

/** The lower one of the first two that are too close. Labels right below each other are not, whatever rounding says. */
export function firstOverlappingTracker(minimumSpacing: number, ys: readonly number[]): number | undefined {
  const index = ys.findIndex((y, i) => i > 0 && minimumSpacing - (y - (ys[i - 1] as number)) > 1e-6);
  return index < 0 ? undefined : index;
}

/** Moves labels down rather than up. Those for which there is no room stay where they are. */
export function fitTrackerYPositionsInLane(
  laneTop: number,
  laneHeight: number,
  ys: readonly number[],
  minimumSpacing = kMinimumSpacing,
): number[] {
  const labels = ys.map((y, index) => ({ y, index }));
  const sort = () => labels.sort((a, b) => a.y - b.y);
  sort();
  const placed = () => {
    const result = [...ys];
    for (const { y, index } of labels) result[index] = y;
    return result;
  };

  for (let moves = 0; moves < kMaximumMoves; moves++) {
    const label =
      labels[
        firstOverlappingTracker(
          minimumSpacing,
          labels.map(({ y }) => y),
        ) ?? -1
      ];
    if (!label) return placed();
    const others = labels.filter(other => other !== label).map(({ y }) => y);
    const gap = nearestGap(
      gapsFromOccupiedRanges(minimumSpacing, laneHeight, others, laneTop),
      label.y,
      minimumSpacing,
    );
    if (!gap) return placed();
    const bottom = gap.pos + gap.height;
    const isNearerToBottom = Math.abs(label.y - gap.pos) > Math.abs(label.y - bottom);
    label.y = isNearerToBottom ? bottom - minimumSpacing : gap.pos;
    sort();
  }
  console.error(`fitTrackerYPositionsInLane: the labels did not come to rest after ${kMaximumMoves} moves`);
  return placed();
}

function nearestGap(gaps: readonly Gap[], y: number, labelHeight: number): Gap | undefined {
  const distance = ({ pos, height }: Gap) => distanceBetweenTwoSegments(pos, pos + height, y, y + labelHeight);
  let nearest = gaps[0];
  for (const gap of gaps.slice(1)) {
    if (nearest && gap.pos > y && distance(gap) < distance(nearest)) nearest = gap;
  }
  return nearest;
}

/** From the pointer. */
const kLabelDistance = 9;

/** In pixels from the view's left border and the top of the first lane. */
export interface Box {
  readonly left: number;
  readonly right: number;
  readonly top: number;
  readonly bottom: number;
}

interface Readout {
  /** Of the pointer. */
  x: number;
  labelY: number;
  width: number;
}

interface ReadoutPlace {
  isAtLeft: boolean;
  /** From the pointer. */
  distance: number;
}

/** Beside the pointer, at the right where there is room, and clear of what is taken and of each other. */
export function placeReadouts<R extends Readout>(
  readouts: readonly R[],
  viewportWidth: number,
  taken: readonly Box[] = [],
): (R & ReadoutPlace)[] {
  const boxes = [...taken];
  return readouts.map(readout => {
    const { x, labelY: top, width } = readout;
    const bottom = top + kReadoutHeightPix;
    const beside = boxes.filter(box => box.top < bottom && top < box.bottom);
    const atRight = getFreeDistance(
      beside.map(({ left, right }) => ({ from: left - x, to: right - x })),
      width,
    );
    const atLeft = getFreeDistance(
      beside.map(({ left, right }) => ({ from: x - right, to: x - left })),
      width,
    );
    const fitsAtRight = x + atRight + width <= viewportWidth;
    const fitsAtLeft = x - atLeft - width >= 0;
    const isAtLeft = !fitsAtRight || (fitsAtLeft && atLeft < atRight);
    const distance = isAtLeft ? atLeft : atRight;
    const left = isAtLeft ? x - distance - width : x + distance;
    boxes.push({ left, right: left + width, top, bottom });
    return { ...readout, isAtLeft, distance };
  });
}

/** The least one at which a label of the width touches nothing. */
function getFreeDistance(stretches: readonly { from: number; to: number }[], width: number): number {
  let distance = kLabelDistance;
  for (const { from, to } of stretches.toSorted((a, b) => a.from - b.from)) {
    if (from < distance + width && distance < to) distance = to + kReadoutMarginPix;
  }
  return distance;
}
