import { requireExists } from 'libs/utility/assert';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from './chunk';
import { type ChunkDescriptor, SamplesPerItem } from './dataset-interfaces';
import { DrawnChunks } from './drawn-chunks';
import { hitDiscardedData, isStillFilling } from './fetch-status';
import { Point } from './types';
import { getWebGlFactory, type WebGlFormatBase } from './web-gl-factory';

/** The block channel whose data is cached. */
interface ParentBlockChannel {
  readonly numberOfSamples: number;
  /** With those that nobody has fetched yet. */
  countSamplesInEngine(): number;
  getIsFilling(): boolean;
}

export type ChunkFetcher<Request = ChunkDescriptor> = (
  rangeStartItem: number,
  rangeLengthItems: number,
  samplesPerItem: SamplesPerItem,
  chunkIndex: number,
  chunk: Chunk | undefined,
) => Request;

/** Shared by all caches; made by the first one that draws, so that data can be read where nothing is drawn. */
let formats: WebGlFormatBase[] | undefined;

/**
 * What was fetched of one signal in one block at one level of detail: a row of chunks without gaps, never longer than the
 * samples known by now reach. Items may be given with a fraction.
 */
export class BlockChannelFormatCache {
  private readonly chunks: Chunk[] = [];
  private drawn = new DrawnChunks(this);

  constructor(
    private readonly parentBlockChan: ParentBlockChannel,
    private readonly samplesPerItem: SamplesPerItem = SamplesPerItem.k1To1,
  ) {}

  // Items, chunks and samples

  getSamplesPerItem(): SamplesPerItem {
    return this.samplesPerItem;
  }
  getTicksPerItem(samplesPerTick: number): number {
    return this.samplesPerItem / samplesPerTick;
  }
  getMaxChunkItems(): number {
    return NUMBER_OF_ITEMS_PER_CHUNK;
  }
  getFloatsPerItem(): number {
    return 1;
  }
  /** The line of a chunk leads to the first value of the next one. */
  getChunkOverLapAsItems(): number {
    return 1;
  }
  getNumberOfChunks(): number {
    return this.chunks.length;
  }
  chunkAt(index: number): Chunk | undefined {
    return this.chunks[index];
  }

  chunkFromItem(item: number): number {
    return Math.floor(item / NUMBER_OF_ITEMS_PER_CHUNK);
  }
  /** Of the last item before `endItem`. */
  chunkFromEndItem(endItem: number): number {
    return this.chunkFromItem(Math.max(0, endItem - 1));
  }
  chunkFromSample(sample: number): number {
    return Math.floor(sample / this.samplesPerItem / NUMBER_OF_ITEMS_PER_CHUNK);
  }
  chunkStartItem(chunkIndex: number): number {
    return chunkIndex * NUMBER_OF_ITEMS_PER_CHUNK;
  }
  chunkEndItem(chunkIndex: number): number {
    return this.chunkStartItem(chunkIndex + 1);
  }
  chunkStartSample(chunkIndex: number): number {
    return this.chunkStartItem(chunkIndex) * this.samplesPerItem;
  }
  chunkEndSample(chunkIndex: number): number {
    return this.chunkStartSample(chunkIndex + 1);
  }
  /** −1 when there are no samples. */
  getLastChunkIndexForSamples(samples: number): number {
    return this.chunkFromSample(samples - 1);
  }
  getLastChunkIndex(): number {
    return this.getLastChunkIndexForSamples(this.parentBlockChan.numberOfSamples);
  }
  numberOfChunksForNumberOfSamples(): number {
    return this.getLastChunkIndex() + 1;
  }

  getIsFilling(): boolean {
    return this.parentBlockChan.getIsFilling();
  }

  // Fetching

  /**
   * The chunks that lack data, worked out one by one as they are asked for. With the length −1 a filling block offers its
   * newest chunk again and again, until it is full or the block has ended. Once the samples go on behind it, the next one comes
   * along: they would have to wait for another answer.
   */
  getChunksToFetch<Request>(
    rangeStartItem: number,
    rangeLengthItems: number,
    _ticksPerPixel: number,
    chunkFetcher: ChunkFetcher<Request>,
  ): Generator<Request, void> {
    if (rangeLengthItems < -1) {
      console.warn(`Unexpected rangeLengthPix passed to getChunksToFetch: ${rangeLengthItems}`);
    }
    // One more on the left, so that the line into the first chunk can be drawn.
    const left = Math.max(this.chunkFromItem(rangeStartItem) - 1, 0);
    if (rangeLengthItems < 0 && this.getIsFilling()) return this.chunksWhileFilling(left, chunkFetcher);
    const right =
      rangeLengthItems < 0
        ? Math.max(0, this.chunks.length - 1)
        : this.chunkFromEndItem(rangeStartItem + rangeLengthItems);
    return this.chunksUpTo(left, rangeLengthItems ? right : -1, chunkFetcher);
  }

  private *chunksUpTo<Request>(left: number, right: number, chunkFetcher: ChunkFetcher<Request>) {
    if (!(right >= left)) return;
    const last = this.resizeIfNeeded(right, this.parentBlockChan.numberOfSamples);
    for (let index = left; index <= last; index++) {
      if (!this.chunks[index]?.getIsFull()) yield this.request(index, chunkFetcher);
    }
  }

  private *chunksWhileFilling<Request>(left: number, chunkFetcher: ChunkFetcher<Request>) {
    for (let index = left; ; ) {
      const isFull = this.chunks[index]?.getIsFull() ?? false;
      // A block may end exactly with a chunk, or without samples: the chunk behind its last one never gets full.
      if (!this.getIsFilling() && (isFull || index > this.getLastChunkIndex())) return;
      if (isFull) {
        index++;
        continue;
      }
      yield this.request(index, chunkFetcher);
      const isNextBegun =
        this.parentBlockChan.countSamplesInEngine() >= this.chunkEndSample(index) + this.samplesPerItem;
      if (isNextBegun && !this.chunks[index + 1]?.getIsFull()) yield this.request(index + 1, chunkFetcher);
    }
  }

  private request<Request>(index: number, chunkFetcher: ChunkFetcher<Request>): Request {
    const start = this.chunkStartItem(index);
    return chunkFetcher(start, NUMBER_OF_ITEMS_PER_CHUNK, this.samplesPerItem, index, this.chunks[index]);
  }

  /** Makes places up to a chunk, as far as the samples reach. Answers the last one made or asked for. */
  resizeIfNeeded(index: number, samplesInBlockChannel: number): number {
    const last = Math.min(index, this.getLastChunkIndexForSamples(samplesInBlockChannel));
    while (this.chunks.length <= last) this.chunks.push(new Chunk());
    return last;
  }

  /** The block channel knows its new number of samples by now. */
  receiveData(
    { chunk: fetched, chunkIndex }: ChunkDescriptor,
    blockChannelIsFilling: number,
  ): { chunk: Chunk | undefined; chunkIndex: number } {
    const handle = fetched?.getDataHandle();
    if (!handle) return { chunk: fetched, chunkIndex };

    const { numberOfSamples } = this.parentBlockChan;
    if (handle.obj && !handle.obj.isEmpty()) this.resizeIfNeeded(chunkIndex, numberOfSamples);
    const chunk = this.chunks[chunkIndex];
    const data = chunk && handle.obj;
    if (data && data.sizeAsFloats() > 0) {
      chunk.setDataHandle(handle);
      const isFilling = isStillFilling(blockChannelIsFilling) || this.getIsFilling();
      const isLast = chunkIndex === this.getLastChunkIndexForSamples(numberOfSamples);
      if (data.lengthUsedAsFloats() >= NUMBER_OF_ITEMS_PER_CHUNK || (!isFilling && isLast)) data.setFull(true);
    }
    if (hitDiscardedData(blockChannelIsFilling)) {
      if (data) chunk.clearWebGL();
      this.clearChunksBefore(chunkIndex);
    }
    return { chunk, chunkIndex };
  }

  /** Back to the newest one that was cleared before: those before it were cleared with it. */
  private clearChunksBefore(chunkIndex: number): void {
    for (let index = chunkIndex - 1; index >= 0; index--) {
      const chunk = this.chunks[index];
      if (chunk?.isCleared) return;
      chunk?.clear();
    }
  }

  // Reading

  accessPixelRangeItems(rangeStartItem: number, rangeEndItem: number): DrawnChunks {
    if (this.drawn.isBeingRead) this.drawn = new DrawnChunks(this);
    return this.drawn.begin(rangeStartItem, rangeEndItem);
  }

  anyIsInCache(rangeStartItem: number, rangeEndItem: number): boolean {
    const last = Math.min(this.chunkFromItem(rangeEndItem), this.chunks.length - 1);
    for (let index = Math.max(this.chunkFromItem(rangeStartItem), 0); index <= last; index++) {
      if (!this.chunks[index]?.isEmpty()) return true;
    }
    return false;
  }

  /** The item's place and value. Nothing where it was not fetched, and for a gap. */
  accessPixelDataValue(itemInBlock: number): Maybe<Point> {
    const item = Math.trunc(itemInBlock);
    const y = this.getFloatDataValue(item).unwrapOr(Number.NaN);
    return Number.isNaN(y) ? None() : Some(new Point(item, y));
  }
  /** Nothing where no chunk was fetched; NaN for a gap, and behind what a chunk has so far. */
  getFloatDataValue(itemInBlock: number): Maybe<number> {
    const index = this.chunkFromItem(itemInBlock);
    const chunk = this.chunks[index];
    if (!chunk || chunk.isEmpty()) return None();
    return Some(chunk.getFloatDataValue(Math.trunc(itemInBlock - this.chunkStartItem(index))));
  }

  // Drawing

  setContextToUseProgram(context: unknown): void {
    this.format.setContextToUseProgram(context);
  }
  getWebGlProgramInfo(): unknown {
    return this.format.getProgramInfo();
  }
  drawItems(startItem: number, numberOfItems: number): void {
    this.format.drawItems(startItem, numberOfItems);
  }

  private get format(): WebGlFormatBase {
    formats ??= getWebGlFactory()?.createWebGlFormats();
    return requireExists(formats?.[0], 'Signals are drawn before the window has its trace formats.');
  }
}
