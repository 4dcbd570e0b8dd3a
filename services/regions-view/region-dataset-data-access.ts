/*
 * Translates between a region's pixels and block index and those of its recording, then leaves the
 * work to the recording's data access. Windows and chunks are converted on the way in by toSource
 * and toSourceChunk; on the way out, pixel positions lose the same shift again and arriving chunks
 * are relabelled by retarget. Where the region begins and how long it is are asked of the
 * RegionDataset at each call, so nothing has to be updated here when the region moves. The one
 * thing kept is the map of wrapped callbacks.
 */
import { DatasetDataAccess, type PixelDataAnswer } from 'libs/chart-dataset/data-access';
import { ChunkDescriptor } from 'libs/chart-dataset/dataset-interfaces';
import type { DrawnChunks } from 'libs/chart-dataset/drawn-chunks';
import type { SignalId } from 'libs/chart-dataset/signal-id';
import { PixelPosition, PixelRangeSTL, Point } from 'libs/chart-dataset/types';
import type { Maybe } from 'libs/utility/maybe';
import type { RegionDataset } from './region-dataset';

/**
 * Taken from the base method's signature, so that it follows when that changes.
 */
type ReceiveDataCallback = Parameters<DatasetDataAccess['registerReceiveDataCallback']>[0];

/**
 * Reads the samples of a region through the recording's own data access: what the chart has fetched serves the region, and the
 * other way round. Pixels count from the start of the region.
 */
export class RegionDatasetDataAccess extends DatasetDataAccess {
  /**
   * From a view's callback to the wrapper that was registered at the recording. Unregistering
   * needs the same function object again, and the view knows only its own.
   */
  private readonly callbacks = new Map<ReceiveDataCallback, ReceiveDataCallback>();

  /**
   * RegionDataset creates this object in a field initialiser, before its constructor body has set
   * the id, signals and sys. None of these can be read here yet; the source getter puts the lookup
   * off until a call needs it.
   */
  constructor(private readonly regionDataset: RegionDataset) {
    super(regionDataset);
  }

  private get source(): DatasetDataAccess {
    return this.regionDataset.origin.dataAccess;
  }

  /**
   * The descriptors come unchanged from the recording's generator, which was given the recording's
   * block. That is why getDataChunk can pass them on without translating them.
   */
  override *getChunksToFetchInBlock(
    blockIndex: number,
    signalIds: readonly SignalId[],
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): Generator<ChunkDescriptor, void> {
    const { block, start, length } = this.toSource(blockIndex, rangeStartPix, rangeLengthPix, ticksPerPixel);
    // One signal at a time: the chunks of the first id are yielded before the second is asked for,
    // and a consumer that stops early causes no work for the rest.
    for (const id of signalIds) yield* this.source.getChunksToFetchInBlock(block, [id], start, length, ticksPerPixel);
  }
  override accessPixelRangeItems(
    blockIndex: number,
    signalId: SignalId,
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): DrawnChunks | undefined {
    // The window is translated but the answer is not: its items still count from the start of the
    // recording's block. For a region that begins at tick 205, pixel 900 at one tick per pixel
    // gives items from 1105.
    const { block, start, length } = this.toSource(blockIndex, rangeStartPix, rangeLengthPix, ticksPerPixel);
    return this.source.accessPixelRangeItems(block, signalId, start, length, ticksPerPixel);
  }
  override accessPixelDataValue(
    signalId: SignalId,
    { blockIndex, offsetInBlock }: PixelPosition,
    ticksPerPixel: number,
  ): Maybe<Point> {
    const block = this.regionDataset.getRegionBlockIndex(blockIndex);
    // The shift is added for the lookup and taken off the x of the answer. With a shift of 205,
    // pixel 10 is looked up at 215 and a point found at x 215 comes back at 10; y stays as it is.
    const shift = this.getShift(block, ticksPerPixel);
    return this.source
      .accessPixelDataValue(signalId, new PixelPosition(block, offsetInBlock + shift), ticksPerPixel)
      .map(({ x, y }) => new Point(x - shift, y));
  }

  override getDataChunk(chunkDescriptor: ChunkDescriptor): Promise<ChunkDescriptor> | undefined {
    return this.source.getDataChunk(chunkDescriptor);
  }
  override getPixelsDataImpl(
    blockIndex: number,
    ...rest: Parameters<DatasetDataAccess['getPixelsDataImpl']> extends [number, ...infer Rest] ? Rest : never
  ): Promise<PixelDataAnswer> {
    return this.source.getPixelsDataImpl(this.regionDataset.getRegionBlockIndex(blockIndex), ...rest);
  }
  override receiveData(chunk: ChunkDescriptor, blockChannelIsFilling: number, samplesInBlockChannel: number): void {
    this.source.receiveData(this.toSourceChunk(chunk), blockChannelIsFilling, samplesInBlockChannel);
  }
  override getPixelRangeForChunk(chunk: ChunkDescriptor, ticksPerPixel: number): PixelRangeSTL | undefined {
    // The chunk may name block 0 of the region or the block of the recording; toSourceChunk leads
    // both to the same place. A chunk that begins before the region gets a negative left edge: 0
    // becomes -205 with a shift of 205.
    const target = this.toSourceChunk(chunk);
    const range = this.source.getPixelRangeForChunk(target, ticksPerPixel);
    const shift = this.getShift(target.blockIndex, ticksPerPixel);
    return range && new PixelRangeSTL(range.left - shift, range.right - shift);
  }

  /** Always of the whole region. */
  override getAutoscaledRangeImpl(signalId: SignalId): Promise<{ max: number; min: number }> {
    // Both ends are positions in the recording already, so no shift is added. The right one may
    // lie in a later block than the one that is shown.
    const { start: left, region } = this.regionDataset;
    const { rightTickPos: right } = region;
    return this.source.getAutoscaledRangeImpl(
      signalId,
      left.blockIndex,
      left.offsetInBlock,
      right.blockIndex,
      right.offsetInBlock,
    );
  }

  /** Of the chunks that arrive in the recording, views hear of those in the region's block, which is their first one. */
  override registerReceiveDataCallback(callback: ReceiveDataCallback): void {
    const onChunk: ReceiveDataCallback = chunk => {
      // Compared at each arrival, so a region that has moved is followed. Signals are not
      // compared: a chunk of a signal outside the region is passed on too if it is in this block.
      // Only dataset id and block index are rewritten; the item range still counts from the
      // recording's block.
      if (chunk.blockIndex === this.regionDataset.getRegionBlockIndex(0))
        callback(retarget(chunk, this.regionDataset.id, 0));
    };
    // There is room for one wrapper per callback, so a callback is to be unregistered before it is
    // registered again.
    this.callbacks.set(callback, onChunk);
    this.source.registerReceiveDataCallback(onChunk);
  }
  override unregisterReceiveDataCallback(callback: ReceiveDataCallback): void {
    // A callback that was never registered has no wrapper, and nothing happens.
    const onChunk = this.callbacks.get(callback);
    if (onChunk) this.source.unregisterReceiveDataCallback(onChunk);
    this.callbacks.delete(callback);
  }
  /** The chart may wait for them. */
  override cancelAllOutstandingFetches(): void {}

  override getEventTextureImpl(): never {
    throw new Error();
  }
  override getEventDataImpl(): never {
    throw new Error();
  }
  override applyDataCalculationAndWaitForFirstResult(): never {
    throw new Error();
  }
  override calculateMeanOfSelection(): never {
    throw new Error('RegionsDataset: calculateMeanOfSelection not implemented');
  }

  /** A window of the region as one of the recording. It ends with the region. */
  private toSource(blockIndex: number, start: number, length: number, ticksPerPixel: number) {
    const block = this.regionDataset.getRegionBlockIndex(blockIndex);
    const regionTicks = this.regionDataset.blockLengths[blockIndex] ?? 0;
    // Compared in ticks, cut in pixels. In a region of 1000 ticks at 2 ticks per pixel, a window
    // from 400 with length 200 would end at tick 1200, so its length becomes 1000 / 2 - 400 = 100.
    const isCut = (start + length) * ticksPerPixel > regionTicks;
    return {
      block,
      start: start + this.getShift(block, ticksPerPixel),
      length: isCut ? regionTicks / ticksPerPixel - start : length,
    };
  }
  /** In pixels: the region may begin inside the block. */
  private getShift(sourceBlock: number, ticksPerPixel: number): number {
    // Expects the block index of the recording, not that of the region. The result is not rounded:
    // 205 ticks at 2 per pixel are 102.5 pixels.
    const { blockIndex, offsetInBlock } = this.regionDataset.start;
    return sourceBlock === blockIndex ? offsetInBlock / ticksPerPixel : 0;
  }
  private toSourceChunk(chunk: ChunkDescriptor): ChunkDescriptor {
    return retarget(chunk, this.regionDataset.origin.id, this.regionDataset.getRegionBlockIndex(chunk.blockIndex));
  }
}

/**
 * Builds a new descriptor instead of changing the given one, which other listeners of the
 * recording may hold as well. The samples in chunk.chunk are handed on as the same object.
 */
const retarget = (chunk: ChunkDescriptor, datasetId: string, blockIndex: number): ChunkDescriptor =>
  new ChunkDescriptor(
    datasetId,
    blockIndex,
    chunk.channelId,
    chunk.rangeStartItem,
    chunk.rangeLengthItems,
    chunk.samplesPerItem,
    chunk.chunkIndex,
    chunk.chunk,
  );
