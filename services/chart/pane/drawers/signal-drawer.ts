import type { BlockChannel } from 'libs/chart-dataset/block-channel';
import { NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import { SamplesPerItem } from 'libs/chart-dataset/dataset-interfaces';
import type { DrawnChunk, DrawnChunks } from 'libs/chart-dataset/drawn-chunks';
import type { Signal } from 'libs/chart-dataset/signal';
import { isEventDisplayModeOn, SignalEventDisplayModeFlags } from 'libs/chart-dataset/signal-events-display';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { PixelRangeSTL } from 'libs/chart-dataset/types';
import type { ChannelView } from 'libs/varn-channels/channel-view';
import type { ClientArea, LaneTraceDrawer } from 'libs/varn-channels/channels-interfaces';
import { reductionFor } from './reduce-items';

/** Behind by ten chunks, a running fetch would never catch up with what has to be drawn. */
export const kItemsThresholdForKillingFetcher = 10 * NUMBER_OF_ITEMS_PER_CHUNK;
/** In pixels of the page, as everything on it. */
export const kTraceWidth = 1.25;
/** What is meant to lie on the border of a pixel may miss it by so much. */
export const kOnBorder = 0.01;
/** Beside a column of pixels, thinner lines are not seen. */
export const kLeastSeen = 0.2;
/** In pixels of the canvas. Lines that turn back or jump so far within a pixel fill its column. */
export const kLeastTurn = 1;
/** How a stroke looks depends on the items that follow, so the last ones are drawn again when more is known. */
export const kUnsureItems = 4;
/** A stroke is seen beside its end too, so what lies a little outside the range is drawn along. */
const kMarginPixels = 2;

/** What remains to be drawn, in client pixels. */
export class DirtyPixelRange extends PixelRangeSTL {
  samplesPerItem = SamplesPerItem.k1To1;
  /** False when fetching has to be planned afresh. */
  fetcherOk = true;
}

/** The lane as its drawers need it. */
export type TracesLane = Pick<ChannelView, 'signals' | 'channelYRangeInPrefixedUnits'>;

/** Where a signal's part of a block goes. */
export interface PlaceInBlock {
  startClientPixel: number;
  /** Of the canvas. */
  columns: number;
  offsetInBlock: number;
  ticksPerPixel: number;
  devicePixelRatio: number;
  area: ClientArea;
  /** At the bottom and the top of the lane. */
  range: { min: number; max: number };
  /** Of the canvas. */
  pixelsPerItem: number;
  /** The line may go up and down within a pixel. */
  isDense: boolean;
  /** So many items are drawn as one. */
  reduction: number;
  /** Two in a row are the extremes of a run that is no wider than a pixel, and belong into one column. */
  isPaired: boolean;
  /** How much further than one item the second extreme stands from the first, so that they are where the run begins and ends. */
  spread: number;
  format: DrawnChunks['format'];
  isFilling: boolean;
  numberOfChunks: number;
}

/**
 * Draws one signal of a lane, block by block, from what was fetched of it. It asks the lane for signal, colour and range each
 * time, keeps nothing itself, and never waits: what lacks data is answered as still to be drawn.
 */
export abstract class SignalDrawer implements LaneTraceDrawer {
  constructor(
    readonly traceInfoAccess: TracesLane,
    readonly signalIndex: number,
    readonly dataAccess: DatasetDataAccess,
  ) {}

  protected abstract canDraw(): boolean;
  /** Once for each block, before its chunks. */
  protected abstract beginBlock(place: PlaceInBlock, signal: Signal): void;
  /**
   * A part of the chunk, whose first item stands at `startX` of the lanes' canvas. Answers up to which of its items the line
   * can be drawn by now.
   */
  protected abstract drawChunk(item: DrawnChunk, startX: number, firstInRange: number, endInRange: number): number;

  get signal(): Signal | undefined {
    return this.traceInfoAccess.signals[this.signalIndex];
  }
  get signalId(): SignalId | undefined {
    return this.signal?.id;
  }

  /** At the bottom and the top of the lane. */
  signalDataYRangeInPrefixedUnits(blockIndex: number) {
    const { signal } = this;
    return signal && this.traceInfoAccess.channelYRangeInPrefixedUnits(blockIndex, signal).unwrapOrUndefined();
  }

  /** Columns and the area are in pixels of the canvas, the block's offset in those of the page. */
  drawInBlock(
    startClientPixel: number,
    _startVirtualPixel: number,
    columns: number,
    blockIndex: number,
    offsetInBlock: number,
    ticksPerPixel: number,
    devicePixelRatio: number,
    area: ClientArea,
  ): DirtyPixelRange {
    const undrawn = new DirtyPixelRange();
    const { signal, dataAccess } = this;
    if (!signal || !this.canDraw()) return undrawn;
    if (!isEventDisplayModeOn(SignalEventDisplayModeFlags.Trace, signal.eventDisplayMode)) return undrawn;
    const channel = dataAccess.getBlockChannel(blockIndex, signal.id);
    if (!channel) return undrawn;

    const width = columns / devicePixelRatio;
    const left = Math.max(0, offsetInBlock - kMarginPixels);
    const right = offsetInBlock + width + kMarginPixels;
    const isFilling = channel.getIsFilling();
    const chunks = dataAccess.accessPixelRangeItems(blockIndex, signal.id, left, right - left, ticksPerPixel);
    undrawn.samplesPerItem = channel.samplesPerItemForTicksPerPix(ticksPerPixel);

    const missing = new PixelRangeSTL(Number.POSITIVE_INFINITY, Number.NEGATIVE_INFINITY);
    if (chunks) {
      const range = this.signalDataYRangeInPrefixedUnits(blockIndex);
      if (range && range.max !== range.min) {
        const pixelsPerItem = (chunks.ticksPerItem / ticksPerPixel) * devicePixelRatio;
        const areExtremes = pixelsPerItem <= 0.5 && chunks.format.getSamplesPerItem() !== SamplesPerItem.k1To1;
        const reduction = reductionFor(1 / pixelsPerItem);
        const place = {
          ...{ startClientPixel, columns, offsetInBlock, ticksPerPixel, devicePixelRatio, area, range, isFilling },
          ...{ pixelsPerItem, isDense: pixelsPerItem < 1, reduction, isPaired: areExtremes || reduction > 1 },
          spread: areExtremes ? 1 : 1 - 1 / reduction,
          format: chunks.format,
          numberOfChunks: chunks.format.numberOfChunksForNumberOfSamples(),
        };
        this.beginBlock(place, signal);
        this.drawChunks(chunks, channel, place, missing);
      } else chunks.return();
    } else if (isFilling || channel.numberOfSamples > 0) {
      widen(missing, offsetInBlock, offsetInBlock + width);
    }
    if (isFilling) {
      const needed = dataAccess.newItemsNeeded(blockIndex, signal.id, offsetInBlock, ticksPerPixel);
      undrawn.fetcherOk = needed <= kItemsThresholdForKillingFetcher;
      const known = channel.sampleToPixel(channel.numberOfSamples, ticksPerPixel);
      if (known < offsetInBlock + width) widen(missing, known, offsetInBlock + width);
    }
    const blockStart = startClientPixel / devicePixelRatio - offsetInBlock;
    const missingLeft = Math.max(missing.left, offsetInBlock);
    const missingRight = Math.min(missing.right, offsetInBlock + width);
    if (missingLeft < missingRight) {
      undrawn.left = blockStart + missingLeft;
      undrawn.right = blockStart + missingRight;
    }
    return undrawn;
  }

  private drawChunks(
    chunks: DrawnChunks,
    channel: BlockChannel,
    { startClientPixel, offsetInBlock, ticksPerPixel, devicePixelRatio }: PlaceInBlock,
    missing: PixelRangeSTL,
  ): void {
    const samplesPerItem = chunks.format.getSamplesPerItem();
    for (const item of chunks) {
      const { chunk, chunkStartItemInBlock, rangeStartItemInBlock, chunkItemsInRange } = item;
      if (chunkItemsInRange === 0) continue;
      const firstInRange = Math.floor(Math.max(rangeStartItemInBlock - chunkStartItemInBlock, 0));
      const endInRange = firstInRange + chunkItemsInRange;
      const toPixel = (place: number) =>
        channel.sampleToPixel((chunkStartItemInBlock + place) * samplesPerItem, ticksPerPixel);
      const startX = startClientPixel + (toPixel(0) - offsetInBlock) * devicePixelRatio;
      const end = this.drawChunk(item, startX, firstInRange, endInRange);
      if (!chunk?.getIsFull() && end < endInRange) widen(missing, toPixel(end), toPixel(endInRange));
    }
  }
}

/**
 * The line of a slow signal leads on from its last sample at the level of that, up to the present. The next sample takes the
 * place of what is drawn so.
 */
export const isHeldToPresent = (
  { isFilling, isDense, numberOfChunks }: PlaceInBlock,
  { chunkIndexInBlock }: DrawnChunk,
): boolean => isFilling && !isDense && chunkIndexInBlock === numberOfChunks - 1;

function widen(range: PixelRangeSTL, left: number, right: number): void {
  range.left = Math.min(range.left, left);
  range.right = Math.max(range.right, right);
}
