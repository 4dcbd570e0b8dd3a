/** The way from the views of a dataset to its samples. */
import { type Maybe, None } from 'libs/utility/maybe';
import { PromiseWithResolve } from 'libs/utility/promise';
import type { BlockChannel } from './block-channel';
import type { BlockPixelRange } from './block-pixel-ranges';
import { Chunk } from './chunk';
import { DataQueries, isAlive, zorbelIdOf } from './data-queries';
import type { Dataset } from './dataset';
import { type ChunkDescriptor, kBytesPerFloat } from './dataset-interfaces';
import type { DrawnChunks } from './drawn-chunks';
import { hitDiscardedData } from './fetch-status';
import { FetchesTracker } from './fetches-tracker';
import type { SignalId } from './signal-id';
import type { PixelPosition, PixelRangeSTL, Point } from './types';

export { adjustBlockWidthIfFilling, getBlockRanges } from './block-pixel-ranges';
export { eventDataForSignalsInRange, eventDataInRange, eventTextureForSignalsInRange } from './signal-events';

export interface PixelDataAnswer {
  itemsReturned: number;
  /** The engine's status word. */
  blockChannelIsFilling: number;
  samplesInBlockChannel: number;
}

type ReceiveDataCallback = (chunkDescriptor: ChunkDescriptor) => void;

/** Of all datasets of the window: a chunk that two views need is fetched once. */
export const anyOutstandingFetches = new FetchesTracker();

/**
 * Plans what a view lacks, fetches it, tells everybody who listens, and gives what was fetched. An answer is taken only for
 * the chunks that it was asked for: not after a cancel, and not when the block channel's data were changed meanwhile.
 */
export class DatasetDataAccess extends DataQueries<Dataset> {
  private receiveDataCallbacks: ReceiveDataCallback[] = [];
  private outstandingFetches = 0;
  private fetchesDone: PromiseWithResolve | undefined;

  // Planning

  /** The chunks that lack data, worked out as they are taken: one of each signal in turn, so that files are read in order. */
  *getChunksToFetch(
    blockRanges: Iterable<BlockPixelRange>,
    signalIds: readonly SignalId[],
    ticksPerPixel: number,
  ): Generator<ChunkDescriptor, void> {
    for (const { blockIndex, left, width } of blockRanges) {
      yield* this.getChunksToFetchInBlock(blockIndex, signalIds, left, width, ticksPerPixel);
    }
  }

  /** With the length −1 the sequence goes on for as long as the block fills. */
  *getChunksToFetchInBlock(
    blockIndex: number,
    signalIds: readonly SignalId[],
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): Generator<ChunkDescriptor, void> {
    let sequences = signalIds.flatMap(signalId => {
      const channel = this.getBlockChannel(blockIndex, signalId);
      return channel?.getChunksToFetch(this.dataset.id, rangeStartPix, rangeLengthPix, ticksPerPixel) ?? [];
    });
    while (sequences.length > 0) {
      const ended = new Set<object>();
      for (const sequence of sequences) {
        const { done, value } = sequence.next();
        if (done) ended.add(sequence);
        else yield value;
      }
      if (ended.size > 0) sequences = sequences.filter(sequence => !ended.has(sequence));
    }
  }

  // Fetching

  /** Nothing when no fetch was started: the chunk is on its way, or the signal or the dataset is not there. */
  getDataChunk(chunkDescriptor: ChunkDescriptor): Promise<ChunkDescriptor> | undefined {
    const { blockIndex, channelId, samplesPerItem, chunkIndex, rangeStartItem, rangeLengthItems } = chunkDescriptor;
    if (channelId.zorbelId === undefined || !isAlive(this.dataset)) return undefined;
    const channel = this.getBlockChannel(blockIndex, channelId);
    if (!channel) return undefined;
    // Datasets may share an id, as a preview does with its origin. No two of them share the caches of a channel.
    const { cachesId } = channel;
    const key = `${fetchKey(chunkDescriptor)}@${cachesId}`;
    const token = anyOutstandingFetches.beginFetch(key);
    if (!token) return undefined;

    // The plan may be older than what the cache holds by now.
    const cache = channel.getOrCreateCacheSamplesPerItem(samplesPerItem);
    cache.resizeIfNeeded(chunkIndex, channel.numberOfSamples);
    const chunk = cache.chunkAt(chunkIndex) ?? new Chunk();
    // A locked buffer is one that a cancelled fetch has yet to write into: it is left to that fetch.
    const isKept = chunk.sizeAsFloats() >= rangeLengthItems && !chunk.getDataHandle()?.isLocked();
    const offset = isKept ? chunk.lengthUsedAsFloats() : 0;
    const buffer = (isKept && chunk.get()?.buffer) || chunk.createOrReuseChunkData(rangeLengthItems);
    const handle = chunk.getDataHandle();
    handle?.lock();

    const isCurrent = () =>
      anyOutstandingFetches.finishedFetch(key, token) &&
      this.getBlockChannel(blockIndex, channelId)?.cachesId === cachesId;
    const length = rangeLengthItems - offset;
    return this.getPixelsDataImpl(
      blockIndex,
      channelId,
      rangeStartItem + offset,
      length,
      samplesPerItem,
      offset,
      buffer,
    ).then(
      ({ itemsReturned, blockChannelIsFilling, samplesInBlockChannel }) => {
        handle?.unlock();
        if (!isCurrent()) return chunkDescriptor;
        if (handle?.obj) {
          const data = new Float32Array(buffer, 0, offset + itemsReturned);
          // What lies before a gap of discarded data is gone too.
          if (itemsReturned > 0 && hitDiscardedData(blockChannelIsFilling))
            data.fill(data[offset] as number, 0, offset);
          handle.obj.set(data);
        } else {
          console.warn('doFetch: unexpected null chunkDataHandle.obj - discarding data!');
        }
        chunkDescriptor.chunk = chunk;
        this.receiveData(chunkDescriptor, blockChannelIsFilling, samplesInBlockChannel);
        return chunkDescriptor;
      },
      error => {
        handle?.unlock();
        anyOutstandingFetches.finishedFetch(key, token);
        throw (error as { Error?: unknown })?.Error ?? error;
      },
    );
  }

  /** The engine writes the items into the buffer, from an offset on. */
  getPixelsDataImpl(
    blockIndex: number,
    signalId: SignalId,
    rangeStartItem: number,
    rangeLengthItems: number,
    samplesPerItem: ChunkDescriptor['samplesPerItem'],
    offsetInChunkFloats: number,
    chunkDataBuffer: ArrayBuffer,
  ): Promise<PixelDataAnswer> {
    const window = new Uint8Array(
      chunkDataBuffer,
      offsetInChunkFloats * kBytesPerFloat,
      rangeLengthItems * kBytesPerFloat,
    );
    this.outstandingFetches++;
    return new Promise((resolve, reject) =>
      this.sys.getPixelsDataSys(
        blockIndex,
        zorbelIdOf(signalId),
        rangeStartItem,
        rangeLengthItems,
        samplesPerItem,
        window,
        (error, answer) => {
          if (answer) resolve(answer);
          else reject(error);
          this.onFetchFinished();
        },
      ),
    );
  }

  receiveData(chunkDescriptor: ChunkDescriptor, blockChannelIsFilling: number, samplesInBlockChannel: number): void {
    const channel = this.getBlockChannel(chunkDescriptor.blockIndex, chunkDescriptor.channelId);
    if (!channel) return;
    channel.receiveData(chunkDescriptor, blockChannelIsFilling, samplesInBlockChannel);
    for (const callback of [...this.receiveDataCallbacks]) {
      try {
        callback(chunkDescriptor);
      } catch (error) {
        console.warn(error);
      }
    }
  }

  /** Called with every chunk that arrives, whoever fetched it. */
  registerReceiveDataCallback(callback: ReceiveDataCallback): void {
    this.receiveDataCallbacks.push(callback);
  }
  unregisterReceiveDataCallback(callback: ReceiveDataCallback): void {
    this.receiveDataCallbacks = this.receiveDataCallbacks.filter(other => other !== callback);
  }

  /** Nothing when all requests of this dataset are answered. */
  dataFetchesDone(): Promise<void> | undefined {
    if (this.outstandingFetches === 0) return undefined;
    this.fetchesDone ??= new PromiseWithResolve();
    return this.fetchesDone.promise;
  }
  getOutstandingFetches(): number {
    return this.outstandingFetches;
  }
  /** Of every dataset: what is on its way is dropped when it comes, and may be asked for again at once. */
  cancelAllOutstandingFetches(): void {
    anyOutstandingFetches.cancelAll();
  }

  private onFetchFinished(): void {
    this.outstandingFetches--;
    if (this.outstandingFetches > 0) return;
    this.fetchesDone?.resolve();
    this.fetchesDone = undefined;
  }

  // Reading. Pixels count from the start of the block's data.

  /** To be read through before the next range of the signal is asked for; nothing when nothing of it was fetched yet. */
  accessPixelRangeItems(
    blockIndex: number,
    signalId: SignalId,
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): DrawnChunks | undefined {
    const items = this.getBlockChannel(blockIndex, signalId)?.accessPixelRangeItems(
      rangeStartPix,
      rangeLengthPix,
      ticksPerPixel,
    );
    if (items?.anyIsInCache()) return items;
    items?.return();
    return undefined;
  }

  accessPixelDataValue(signalId: SignalId, position: PixelPosition, ticksPerPixel: number): Maybe<Point> {
    const channel = this.dataset.signals.has(signalId)
      ? this.getBlockChannelForPixelIfInCache(signalId, position, ticksPerPixel)
      : undefined;
    return channel?.accessPixelDataValue(position.offsetInBlock, ticksPerPixel) ?? None();
  }

  getBlockChannelIfInCache(
    blockIndex: number,
    signalId: SignalId,
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): BlockChannel | undefined {
    return this.dataset
      .getBlock(blockIndex)
      ?.getBlockChannelIfAnyIsInCache(signalId, rangeStartPix, rangeLengthPix, ticksPerPixel);
  }

  getBlockChannelForPixelIfInCache(
    signalId: SignalId,
    { blockIndex, offsetInBlock }: PixelPosition,
    ticksPerPixel: number,
  ): BlockChannel | undefined {
    return this.getBlockChannelIfInCache(blockIndex, signalId, offsetInBlock, 1, ticksPerPixel);
  }

  newItemsNeeded(blockIndex: number, signalId: SignalId, rangeStartPix: number, ticksPerPixel: number): number {
    return this.dataset.getBlock(blockIndex)?.getBlockChannelItemsNeeded(signalId, rangeStartPix, ticksPerPixel) ?? 0;
  }

  getPixelRangeForChunk(chunkDescriptor: ChunkDescriptor, ticksPerPixel: number): PixelRangeSTL | undefined {
    const { blockIndex, channelId } = chunkDescriptor;
    return this.getBlockChannel(blockIndex, channelId)?.getPixelRangeForChunk(chunkDescriptor, ticksPerPixel);
  }

  getBlockChannel(blockIndex: number, signalId: SignalId): BlockChannel | undefined {
    return this.dataset.getBlockChannel(blockIndex, signalId);
  }

  blockChannelHasData(signalId: SignalId, blockIndex: number): boolean {
    return (this.getBlockChannel(blockIndex, signalId)?.numberOfSamples ?? 0) > 0;
  }
}

const fetchKey = ({ datasetId, blockIndex, channelId, samplesPerItem, chunkIndex }: ChunkDescriptor): string =>
  `${datasetId}b${blockIndex}c${channelId.zorbelId}z${samplesPerItem}i${chunkIndex}`;
