import type { BlockChannelFormatCache } from './block-channel-format-cache';
import { type Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from './chunk';

/** One chunk of the range to be drawn. Items count from the block's start. */
export interface DrawnChunk {
  rangeStartItemInBlock: number;
  chunkStartItemInBlock: number;
  /** To be drawn, of those that the chunk has or will have. */
  chunkItemsInRange: number;
  chunkItems: number;
  /** May be empty, and is absent behind the last one that the cache has. */
  chunk: Chunk | undefined;
  chunkIndexInBlock: number;
  /** Begins with the value to which this chunk's line leads. */
  nextChunkInBlock: Chunk | undefined;
  /** Room to be kept in graphics memory, while more will come. */
  webGLChunkSpaceAsFloats: number | undefined;
}

/**
 * Leads through the chunks of a range. Views are drawn many times a second, so the cache uses this object again once it was
 * read to the end.
 */
export class DrawnChunks implements IterableIterator<DrawnChunk> {
  ticksPerItem = 0;
  readonly iter = this;
  isBeingRead = false;
  private index = 0;
  private last = -1;
  private start = 0;
  private end = 0;

  constructor(readonly format: BlockChannelFormatCache) {}

  begin(startItem: number, endItem: number): this {
    this.isBeingRead = true;
    this.start = startItem;
    this.end = endItem;
    this.index = this.format.chunkFromItem(startItem);
    this.last = this.format.chunkFromItem(endItem);
    return this;
  }

  anyIsInCache(): boolean {
    return this.format.anyIsInCache(this.start, this.end);
  }

  [Symbol.iterator](): this {
    return this;
  }

  next(): IteratorResult<DrawnChunk> {
    if (!(this.index <= this.last)) return this.return();
    const { format, start, end, index } = this;
    const chunk = format.chunkAt(index);
    const chunkStart = index * NUMBER_OF_ITEMS_PER_CHUNK;
    const chunkItems = chunk?.lengthUsedAsFloats() ?? 0;
    const mostItems = chunkItems || NUMBER_OF_ITEMS_PER_CHUNK;
    if (chunkItems > 0) chunk?.getDataHandle()?.setUsed();
    const items = Math.ceil(Math.min(chunkStart + mostItems, end)) - Math.floor(Math.max(chunkStart, start));

    this.index++;
    const value = {
      rangeStartItemInBlock: start,
      chunkStartItemInBlock: chunkStart,
      chunkItemsInRange: Math.max(0, Math.min(items, mostItems)),
      chunkItems,
      chunk,
      chunkIndexInBlock: index,
      nextChunkInBlock: format.chunkAt(index + 1),
      webGLChunkSpaceAsFloats: format.getIsFilling() ? NUMBER_OF_ITEMS_PER_CHUNK + 1 : undefined,
    };
    return { done: false, value };
  }

  return(): IteratorResult<DrawnChunk> {
    this.isBeingRead = false;
    this.last = -1;
    return kDone;
  }
}

const kDone: IteratorResult<DrawnChunk> = { done: true, value: undefined };
