/** Where events come from, and what lies in a range of them. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import { eventDataForSignalsInRange } from 'libs/chart-dataset/data-access';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, TickPositionHelpers, type TickPositionRecord } from 'libs/chart-dataset/types';
import { kEventStemHalfWidthPixels } from 'libs/events/channel-events';
import { Rect2d } from 'libs/geometry';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { EventsSource } from 'libs/varn-channels/interactivity/channels-events-state';

export const kEventStemWidthPixels = 2 * kEventStemHalfWidthPixels;

export interface ChannelEvent {
  readonly position: TickPositionRecord;
}
interface EventsRangeCalc {
  readonly rangeAccess?: unknown;
  readonly calculationCategory?: string;
  readonly events?: readonly ChannelEvent[];
}

/** What is in view and as much again on either side; of a view that does not scroll, everything. */
export function rangeForVisibleEventsToFetch({ blockPixelMap, scrollable, width }: BlocksView) {
  const range = { left: makeTickPosition(0, 0), right: blockPixelMap.worldEndTickPosition };
  if (!scrollable) return range;
  const { leftEdgeVirtualPixel } = scrollable;
  return {
    left: TickPositionHelpers.max(range.left, blockPixelMap.virtualPixToTickPos(leftEdgeVirtualPixel - width)),
    right: TickPositionHelpers.min(range.right, blockPixelMap.virtualPixToTickPos(leftEdgeVirtualPixel + 2 * width)),
  };
}

/** With those at the ends of the range. Only calculations on cycles have events. */
export async function rangeCalcEventsInRange(
  rangeCalc: EventsRangeCalc | undefined,
  left: TickPositionRecord,
  right: TickPositionRecord,
): Promise<readonly ChannelEvent[]> {
  if (rangeCalc?.calculationCategory !== 'Cyclic Measurements') return [];
  return (rangeCalc.events ?? []).filter(
    ({ position }) =>
      TickPositionHelpers.isGreaterThanOrEqualTo(position, left) &&
      TickPositionHelpers.isLessThanOrEqualTo(position, right),
  );
}

/** Between two positions of one block. One exactly at an end counts only where the block ends, too. */
export async function eventsInRange(
  dataset: Dataset,
  source: EventsSource,
  left: TickPositionRecord,
  right: TickPositionRecord,
): Promise<readonly ChannelEvent[]> {
  const found =
    source.type === 'channel'
      ? await eventDataForSignalsInRange(dataset, source.channel?.signalIds ?? [], left, right)
      : await rangeCalcEventsInRange(source.rangeCalc, left, right);
  const blockEnd = dataset.blockLengths[right.blockIndex] ?? 0;
  return found.filter(
    ({ position: { offsetInBlock: offset } }) =>
      (offset > left.offsetInBlock || left.offsetInBlock <= 0) &&
      (offset < right.offsetInBlock || right.offsetInBlock >= blockEnd),
  );
}

/** The lane that shows the events. */
export function channelForEventsSource(lanes: readonly ChannelView[], source: EventsSource) {
  if (source.type === 'channel') return lanes.find(({ descriptor }) => descriptor === source.channel);
  const id = source.rangeCalc.rangeAccess?.channel?.id;
  return id && lanes.find(lane => lane.hasSignalId(id));
}

/** Of the event's stem, in client pixels. */
export function eventRect(
  lanes: readonly ChannelView[],
  source: EventsSource,
  params: { tickPosToClientPix(position: TickPositionRecord): number },
  event: ChannelEvent,
): Rect2d | undefined {
  const lane = channelForEventsSource(lanes, source);
  if (!lane) return undefined;
  const left = params.tickPosToClientPix(event.position) - kEventStemHalfWidthPixels;
  const { topPixel: top, height = 0 } = lane;
  return Rect2d.from({ left, top, width: kEventStemWidthPixels, height }).unwrapOrUndefined();
}
