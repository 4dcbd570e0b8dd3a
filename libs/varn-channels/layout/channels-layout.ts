/**
 * Stacks the lanes: from the top, each below the one before, with a gap where the subject changes. Besides what was stored, lane
 * heights come from here alone. All lengths are in pixels.
 */
import { subjectDescriptorsAreEqual } from 'libs/chart-dataset/dataset-interfaces';
import { action } from 'mobx';
import type { ChannelViewBase, LaneStack } from '../channel-view-base';
import { areaToUpdateChannelHeights, indexOfChannelsThatCannotChange, shareHeight, sum } from './lane-heights';

/** Lanes beside one that keeps its height are not pressed lower than this when more are added: the stack scrolls instead. */
export const kMinChannelHeightForScrollBarInvocation = 50;
/** A stack that is higher than the visible height by more than this part was meant to scroll. */
export const kFittingTolerance = 0.1;

const startsSubject = (lanes: readonly ChannelViewBase[], index: number): boolean =>
  index > 0 && !subjectDescriptorsAreEqual(lanes[index - 1].subject, lanes[index].subject);

function placeLanes(
  stack: LaneStack,
  subjectsGap: number,
  heightOf: (lane: ChannelViewBase, index: number) => number,
): void {
  let top = 0;
  stack.lanes.forEach((lane, index) => {
    if (startsSubject(stack.lanes, index)) top += subjectsGap;
    const height = heightOf(lane, index);
    lane.setTopPixel(top, stack);
    lane.setHeight(height, stack);
    top += height;
  });
}

/** Lanes that have heights take the places that follow from them. */
export const placeLanesAgain = action((stack: LaneStack, subjectsGap: number): void =>
  placeLanes(stack, subjectsGap, ({ height }) => height ?? 0),
);

/** Without the gaps, in whole pixels. */
export const getHeightToFill = (
  { lanes }: Pick<LaneStack, 'lanes'>,
  visibleHeight: number,
  subjectsGap: number,
): number => Math.floor(visibleHeight - lanes.filter((_, index) => startsSubject(lanes, index)).length * subjectsGap);

const countSubjects = (lanes: readonly ChannelViewBase[]): number =>
  lanes.filter(
    ({ subject }, index) => lanes.findIndex(lane => subjectDescriptorsAreEqual(lane.subject, subject)) === index,
  ).length;

/**
 * Equal heights, which fill the visible height unless they would be less than the least one. One gap is left for each further
 * subject: a subject whose lanes are apart makes the stack higher.
 */
export const resetChannelsLayout = action(
  (stack: LaneStack, visibleHeight: number, subjectsGap: number, minHeight: number): void => {
    const gaps = Math.max(0, countSubjects(stack.lanes) - 1) * subjectsGap;
    const ideal = (visibleHeight - gaps) / stack.lanes.length;
    const rounded = Math.round(ideal);
    let excess = 0;
    placeLanes(stack, subjectsGap, () => {
      excess += rounded - ideal;
      const paidBack = Math.trunc(excess);
      excess -= paidBack;
      return Math.max(0, Math.max(minHeight, rounded) - paidBack);
    });
  },
);

/** One height for each lane. */
export const draggingChannelsLayout = action(
  (heights: readonly number[], stack: LaneStack, subjectsGap: number, minHeight: number): void => {
    const { length } = stack.lanes;
    if (length === 0) return;
    if (heights.length !== length) throw new Error(`There are ${heights.length} heights for ${length} lanes`);
    placeLanes(stack, subjectsGap, (_, index) => Math.max(minHeight, heights[index]));
  },
);

/** The others keep their heights. Nothing happens for a height of 0, as before the lanes area has its size. */
export const maximizeChannelsLayout = action(
  (maximized: ChannelViewBase, height: number, stack: LaneStack, subjectsGap: number): void => {
    if (height === 0) return;
    placeLanes(stack, subjectsGap, lane => (lane === maximized ? height : (lane.height ?? 0)));
  },
);

/** Of the lanes that have a height. */
const getAverage = (heights: readonly number[]): number =>
  Math.round(sum(heights) / heights.filter(height => height > 0).length) || 0;

/** Of the channel of a lane, which stays the same when others come or go. */
export const keyOf = ({ descriptor }: Pick<ChannelViewBase, 'descriptor'>): string => descriptor?.key ?? '';

/**
 * For a new visible height or other lanes. The lanes fill the height in the proportions that the user has given them, which they do
 * not show while some are as low as they can be, or else in those that they have; lanes of a stack that scrolls keep their heights
 * as long as they fill it. Lanes that the user has given no height count as the others on average, and leave those that stand out as
 * high as these are without them.
 */
export const fitChannelsLayoutToHeight = action(
  (
    stack: LaneStack,
    visibleHeight: number,
    minHeight: number,
    subjectsGap: number,
    wasNotFitting: boolean,
    heightsSetByHand: Readonly<Record<string, number>> = {},
  ): void => {
    const { lanes } = stack;
    if (lanes.length === 0 || !(visibleHeight > 0)) return;
    const heightToFill = getHeightToFill(stack, visibleHeight, subjectsGap);
    const present = lanes.map(({ height }) => height || 0);
    const setByHand = lanes.map(lane => heightsSetByHand[keyOf(lane)] || 0);
    const hasNewLanes = present.includes(0);
    const average = getAverage(present) || minHeight;
    const heights = present.map((height, index) => height || setByHand[index] || average);

    // Where the last lane is new, the stack has no height by which one could tell that it scrolls.
    const scrolls = wasNotFitting || (hasNewLanes && sum(present) > heightToFill * (1 + kFittingTolerance));
    if (scrolls && sum(heights) >= heightToFill) {
      placeLanes(stack, subjectsGap, (_, index) => Math.max(minHeight, heights[index]));
      return;
    }

    // What followed from the present heights would change them further each time that lanes come and go.
    const given = sum(setByHand) > 0 ? setByHand : present;
    const usual = getAverage(given) || minHeight;
    const proportions = given.map(height => height || usual);
    const kept = given.includes(0) ? indexOfChannelsThatCannotChange(given.map(height => ({ height }))) : [];
    for (const index of kept) heights[index] = Math.round((given[index] * heightToFill) / sum(given));
    const others = [...lanes.keys()].filter(index => !kept.includes(index));
    const shares = shareHeight(
      areaToUpdateChannelHeights(0, heightToFill, kept, heights, 0),
      others.map(index => proportions[index]),
      hasNewLanes && kept.length > 0 ? kMinChannelHeightForScrollBarInvocation : minHeight,
    );
    others.forEach((lane, index) => {
      heights[lane] = shares[index];
    });
    placeLanes(stack, subjectsGap, (_, index) => heights[index]);
  },
);

/** The lanes at the separator below the given one. */
export function findTopAndBottomChannelsFromSeparator<Lane>(
  top: Lane | undefined,
  lanes: readonly Lane[],
): { top: Lane; bottom: Lane } {
  const index = top === undefined ? -1 : lanes.indexOf(top);
  const bottom = index < 0 ? undefined : lanes[index + 1];
  if (top === undefined || bottom === undefined) throw new Error('Unable to find top or bottom lane');
  return { top, bottom };
}
