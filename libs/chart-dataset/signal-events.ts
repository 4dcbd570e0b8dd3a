/** Events of several signals over several blocks: as marks for each lane, and as a list. */
import { blockTickRangesForRange } from './block-range-queries';
import type { Dataset } from './dataset';
import { isEventDisplayModeOn, SignalEventDisplayModeFlags } from './signal-events-display';
import type { SignalId } from './signal-id';
import type { TickPositionRecord } from './types';

/** The lanes in which events are drawn. */
interface EventLanes {
  readonly lanes: readonly { hasSignalId(signalId: SignalId): boolean }[];
  readonly blocksView: {
    readonly blockPixelMap: { readonly ticksPerPixel: number; getBlockDataStartPix(blockIndex: number): number };
    /** Absent in a view that does not scroll. */
    readonly scrollable?: { readonly leftEdgeVirtualPixel: number };
  };
}

/**
 * Fills a texture with a row of `stride` bytes for each lane. The first request for a lane empties its row, and the others
 * are sent when that is done: the engine answers in any order.
 */
export async function eventTextureForSignalsInRange(
  { dataAccess, blockLengths }: Dataset,
  { lanes, blocksView }: EventLanes,
  signalIds: readonly SignalId[],
  left: TickPositionRecord,
  right: TickPositionRecord,
  stride: number,
  texture: Uint8Array,
): Promise<void> {
  const { blockPixelMap, scrollable } = blocksView;
  // The later requests wait for the first, and the view may scroll meanwhile: all must count from the same place.
  const { ticksPerPixel } = blockPixelMap;
  const leftEdge = (scrollable?.leftEdgeVirtualPixel ?? 0) + 0.5;
  const rowOf = (lane: number) => texture.subarray(lane * stride, (lane + 1) * stride);
  const clearing: (() => Promise<void>)[] = [];
  const appending: (() => Promise<void>)[] = [];
  const updated = new Set<number>();
  for (const { blockIndex, startOffset, endOffset } of blockTickRangesForRange(blockLengths, left, right)) {
    const blockStart = blockPixelMap.getBlockDataStartPix(blockIndex);
    for (const signalId of signalIds) {
      if (signalId.zorbelId === undefined) continue;
      lanes.forEach((lane, index) => {
        if (!lane.hasSignalId(signalId)) return;
        const isFirst = !updated.has(index);
        updated.add(index);
        (isFirst ? clearing : appending).push(() =>
          dataAccess.getEventTextureImpl(
            signalId,
            isFirst,
            blockIndex,
            blockStart,
            1 / ticksPerPixel,
            leftEdge,
            startOffset,
            endOffset,
            rowOf(index),
          ),
        );
      });
    }
  }
  lanes.forEach((_, index) => {
    if (!updated.has(index)) rowOf(index).fill(0);
  });
  await Promise.all(clearing.map(send => send()));
  await Promise.all(appending.map(send => send()));
}

/** Block by block, and in a block signal by signal. */
export async function eventDataForSignalsInRange(
  { dataAccess, blockLengths, signals }: Dataset,
  signalIds: readonly SignalId[],
  left: TickPositionRecord,
  right: TickPositionRecord,
  onlyVisible = true,
) {
  const showsEvents = (signalId: SignalId) =>
    isEventDisplayModeOn(SignalEventDisplayModeFlags.EventMarkers, signals.get(signalId)?.eventDisplayMode ?? 0);
  const asked = signalIds.filter(
    signalId => signalId.zorbelId !== undefined && (!onlyVisible || showsEvents(signalId)),
  );
  const answers = await Promise.all(
    blockTickRangesForRange(blockLengths, left, right).flatMap(({ blockIndex, startOffset, endOffset }) =>
      asked.map(signalId => dataAccess.getEventDataImpl(signalId, blockIndex, startOffset, endOffset)),
    ),
  );
  return answers.flatMap(({ events }) => events);
}

export const eventDataInRange = (
  dataset: Dataset,
  signalId: SignalId,
  left: TickPositionRecord,
  right: TickPositionRecord,
) => eventDataForSignalsInRange(dataset, [signalId], left, right, false);
