import type { BlockChannelSys, UnitSys, YRange } from 'engine/protocol/types';
import { type Maybe, None, Some } from 'libs/utility/maybe';
import { observableRef, runInAction } from 'mobx';
import { BlockChannelFormatCache, type ChunkFetcher } from './block-channel-format-cache';
import type { Chunk } from './chunk';
import { ChunkDescriptor, kItemsPerZorbelPix, SamplesPerItem } from './dataset-interfaces';
import type { DrawnChunks } from './drawn-chunks';
import { isStillFilling } from './fetch-status';
import type { SignalId } from './signal-id';
import { PixelRangeSTL, Point } from './types';
import { Unit } from './unit';
import { unitNameOf } from './with-unit-settings';

/** The engine's object, made from dataset, block and channel. */
export { BlockChannelSysImpl as BlockChannelSysWrapperImpl } from 'libs/zorbel/index';

const kLevels = [SamplesPerItem.k1To1, SamplesPerItem.k20To1, SamplesPerItem.k400To1, SamplesPerItem.k16000To1];

let lastCachesId = 0;

/**
 * One signal in one block. Keeps what drawing asks for often, so that the engine is not called for it, and the chunks
 * fetched at each of four levels of detail.
 *
 * Ticks, samples, items and pixels are counted from the block's start and may have fractions. A sample lasts until the next
 * one. Samples of slow signals may be fewer than ticks, and the block may begin within the first of them.
 */
export class BlockChannel {
  /** For tests: every zoom reads plain samples. */
  static forceFormat1To1 = false;

  /** As the engine had it when it was last asked. */
  @observableRef private accessor scale: { readonly unitSys: UnitSys; readonly defaultYRange: YRange };
  samplesPerTick = 1;
  sampleAtTickZero = 0;
  /** As far as is known here: the engine may have more while the block fills. */
  numberOfSamples = 0;
  /** Another one whenever all that was fetched became void: answers to requests from before are too. */
  cachesId = ++lastCachesId;
  private madeUnit: Unit | undefined;
  private formatCaches: (BlockChannelFormatCache | undefined)[] = [];
  private lastValue: Maybe<Point> = None();

  constructor(
    readonly blockChannelSys: BlockChannelSys,
    readonly blockIndex: number,
    readonly channelId: SignalId,
    private isFilling = false,
  ) {
    this.scale = this.readScale();
    this.refreshSamples();
  }

  /** Also when nobody has fetched them yet. Those of a calculated signal count from the first sample of its source on. */
  get hasSamples(): boolean {
    return this.numberOfSamples > 0 || (this.isFilling && this.hasDataSys());
  }
  countSamplesInEngine(): number {
    return this.blockChannelSys.numberOfSamples();
  }

  /** Reads everything anew but what was fetched. */
  refresh(): void {
    runInAction(() => {
      this.scale = this.readScale();
      this.madeUnit = undefined;
    });
    this.refreshSamples();
  }

  release(): void {
    orElse(undefined, () => this.blockChannelSys.release());
  }

  hasDataSys(): boolean {
    return orElse(false, () => this.blockChannelSys.hasDataSys());
  }
  getTickToSample(): { samplesPerTick: number; sampleAtTickZero: number } {
    return orElse({ samplesPerTick: 1, sampleAtTickZero: 0 }, () => this.blockChannelSys.getTickToSample());
  }
  getUnit(): UnitSys {
    return this.blockChannelSys.getUnit();
  }
  getDefaultYRangeFromSys(): YRange {
    return this.blockChannelSys.getDefaultYRange();
  }

  /** Made when somebody sees it: a recording may have thousands of blocks. */
  get unit(): Unit {
    const { unitSys } = this.scale;
    this.madeUnit ??= new Unit(unitSys);
    return this.madeUnit;
  }
  get unitName(): string {
    return unitNameOf(this.scale.unitSys.getTwoPointConversionValues());
  }
  /** In the unit shown. */
  get defaultYRange(): YRange {
    return this.scale.defaultYRange;
  }
  unprefixedUnitName(): string {
    return this.unit.unprefixedUnitName;
  }

  getIsFilling(): boolean {
    return this.isFilling;
  }
  setIsFilling(isFilling: boolean): void {
    this.isFilling = isFilling;
    if (!isFilling) this.numberOfSamples = this.blockChannelSys.numberOfSamples();
  }
  /** Answers come in any order: while the block fills, a late one takes nothing back. */
  updateSamplesInBlockChannel(samplesInBlockChannel: number): void {
    this.numberOfSamples = this.isFilling
      ? Math.max(this.numberOfSamples, samplesInBlockChannel)
      : samplesInBlockChannel;
  }

  private readScale() {
    return { unitSys: this.getUnit(), defaultYRange: this.getDefaultYRangeFromSys() };
  }
  private refreshSamples(): void {
    const { samplesPerTick, sampleAtTickZero } = this.getTickToSample();
    this.numberOfSamples = this.blockChannelSys.numberOfSamples();
    this.samplesPerTick = samplesPerTick;
    this.sampleAtTickZero = sampleAtTickZero;
  }

  // Positions

  tickToSample(tick: number): number {
    return tick * this.samplesPerTick + this.sampleAtTickZero;
  }
  sampleToTick(sample: number): number {
    return (sample - this.sampleAtTickZero) / this.samplesPerTick;
  }
  sampleToPixel(sample: number, ticksPerPixel: number): number {
    return this.sampleToTick(sample) / ticksPerPixel;
  }
  pixelToItem(
    pixel: number,
    ticksPerPixel: number,
    samplesPerItem = this.samplesPerItemForTicksPerPix(ticksPerPixel),
  ): number {
    return this.tickToSample(pixel * ticksPerPixel) / samplesPerItem;
  }
  /** One item further, to which the line from the last visible one leads, but not beyond the data. */
  pixelToItemLimited(
    pixel: number,
    ticksPerPixel: number,
    samplesPerItem = this.samplesPerItemForTicksPerPix(ticksPerPixel),
  ): number {
    const sample = this.tickToSample(pixel * ticksPerPixel);
    return sample > this.numberOfSamples ? this.numberOfSamples / samplesPerItem : sample / samplesPerItem + 1;
  }

  // Levels

  getCacheIndexSamplesPerItem(samplesPerItem: number): number {
    if (BlockChannel.forceFormat1To1) return 0;
    let level = kLevels.length - 1;
    while (level > 0 && samplesPerItem < (kLevels[level] as number)) level--;
    return level;
  }
  /** Coarse enough that a pixel never covers many items, and fine enough that it covers two. */
  getCacheIndexSamplesPerPixel(samplesPerPixel: number): number {
    return this.getCacheIndexSamplesPerItem(samplesPerPixel / kItemsPerZorbelPix);
  }
  samplesPerItemForTicksPerPix(ticksPerPixel: number): SamplesPerItem {
    return kLevels[this.levelFor(ticksPerPixel)] as SamplesPerItem;
  }

  getCacheForTicksPerPix(ticksPerPixel: number): BlockChannelFormatCache | undefined {
    return this.formatCaches[this.levelFor(ticksPerPixel)];
  }
  getOrCreateCache(ticksPerPixel: number): BlockChannelFormatCache {
    return this.cacheAt(this.levelFor(ticksPerPixel));
  }
  getOrCreateCacheSamplesPerItem(samplesPerItem: number): BlockChannelFormatCache {
    return this.cacheAt(this.getCacheIndexSamplesPerItem(samplesPerItem));
  }
  clearAllCaches(): void {
    this.formatCaches = [];
    this.cachesId = ++lastCachesId;
  }

  private levelFor(ticksPerPixel: number): number {
    return this.getCacheIndexSamplesPerPixel(ticksPerPixel * this.samplesPerTick);
  }
  private cacheAt(level: number): BlockChannelFormatCache {
    const existing = this.formatCaches[level];
    if (existing) return existing;
    const cache = new BlockChannelFormatCache(this, kLevels[level]);
    this.formatCaches[level] = cache;
    return cache;
  }

  // Fetching

  chunkFetcher(datasetId: string): ChunkFetcher {
    return (rangeStartItem, rangeLengthItems, samplesPerItem, chunkIndex, chunk) =>
      new ChunkDescriptor(
        datasetId,
        this.blockIndex,
        this.channelId,
        rangeStartItem,
        rangeLengthItems,
        samplesPerItem,
        chunkIndex,
        chunk,
      );
  }

  /** With the length −1 the sequence goes on for as long as the block fills. */
  *getChunksToFetch(
    datasetId: string,
    rangeStartPix: number,
    rangeLengthPix: number,
    ticksPerPixel: number,
  ): Generator<ChunkDescriptor, void> {
    if (Number.isNaN(rangeStartPix) || Number.isNaN(rangeLengthPix)) {
      console.warn('rangeStartPix or rangeLengthPix are NaNs!');
    }
    const start = this.pixelToItem(rangeStartPix, ticksPerPixel);
    let length = rangeLengthPix;
    if (rangeLengthPix >= 0) {
      length = this.pixelToItemLimited(rangeStartPix + rangeLengthPix, ticksPerPixel) - start;
      if (length <= 0) return;
    }
    const cache = this.getOrCreateCache(ticksPerPixel);
    const lacking = () => cache.getChunksToFetch(start, length, ticksPerPixel, this.chunkFetcher(datasetId));
    for (const chunk of lacking()) {
      if (length > 0) chunk.allInView = lacking;
      yield chunk;
    }
  }

  receiveData(
    chunkDescriptor: ChunkDescriptor,
    blockChannelIsFilling: number,
    samplesInBlockChannel: number,
  ): { chunk: Chunk | undefined; chunkIndex: number } {
    this.updateSamplesInBlockChannel(samplesInBlockChannel);
    this.setIsFilling(isStillFilling(blockChannelIsFilling));
    const cache = this.getOrCreateCacheSamplesPerItem(chunkDescriptor.samplesPerItem);
    return cache.receiveData(chunkDescriptor, blockChannelIsFilling);
  }

  /** How many samples the engine has beyond those known here, when the view is already past these; else 0. */
  newItemsNeeded(rangeStartPix: number, ticksPerPixel: number): number {
    const beyond =
      this.pixelToItem(rangeStartPix, ticksPerPixel) - this.pixelToItemLimited(rangeStartPix, ticksPerPixel);
    return this.isFilling && beyond > 1 ? this.blockChannelSys.numberOfSamples() - this.numberOfSamples : 0;
  }

  // Reading

  anyIsInCache(rangeStartPix: number, rangeLengthPix: number, ticksPerPixel: number): boolean {
    return this.anyIsIn(this.getOrCreateCache(ticksPerPixel), rangeStartPix, rangeLengthPix, ticksPerPixel);
  }
  private anyIsIn(cache: BlockChannelFormatCache, startPix: number, lengthPix: number, ticksPerPixel: number): boolean {
    const samplesPerItem = cache.getSamplesPerItem();
    return cache.anyIsInCache(
      this.pixelToItem(startPix, ticksPerPixel, samplesPerItem),
      this.pixelToItemLimited(startPix + lengthPix, ticksPerPixel, samplesPerItem),
    );
  }

  /**
   * To be read through before the next range is asked for. After a step to a coarser level the finer data, which show the same,
   * serve until the others have come.
   */
  accessPixelRangeItems(rangeStartPix: number, rangeLengthPix: number, ticksPerPixel: number): DrawnChunks {
    const wanted = this.getOrCreateCache(ticksPerPixel);
    const finer = this.formatCaches[this.levelFor(ticksPerPixel) - 1];
    const isFinerShown =
      finer &&
      !this.anyIsIn(wanted, rangeStartPix, rangeLengthPix, ticksPerPixel) &&
      this.anyIsIn(finer, rangeStartPix, rangeLengthPix, ticksPerPixel);
    const cache = isFinerShown ? finer : wanted;
    const samplesPerItem = cache.getSamplesPerItem();
    const items = cache.accessPixelRangeItems(
      this.pixelToItem(rangeStartPix, ticksPerPixel, samplesPerItem),
      this.pixelToItemLimited(rangeStartPix + rangeLengthPix, ticksPerPixel, samplesPerItem),
    );
    items.ticksPerItem = cache.getTicksPerItem(this.samplesPerTick);
    return items;
  }

  /**
   * The item in whose time the pixel lies, at the pixel where it begins. Where the block begins within the item, that is the
   * point of the trace there. The same object for as long as that is the same.
   */
  accessPixelDataValue(pixelInBlock: number, ticksPerPixel: number): Maybe<Point> {
    const cache = this.getOrCreateCache(ticksPerPixel);
    const sample = Math.min(Math.max(this.tickToSample(pixelInBlock * ticksPerPixel), 0), this.numberOfSamples - 1);
    // Behind deleted data the place of a sample has been rounded.
    const samplesPerItem = cache.getSamplesPerItem();
    const value = cache.accessPixelDataValue(Math.floor((sample + 1e-9) / samplesPerItem)).unwrapOrUndefined();
    if (!value) return None();
    let { y } = value;
    let x = this.sampleToPixel(value.x * samplesPerItem, ticksPerPixel);
    if (x < 0) {
      const next = cache.getFloatDataValue(value.x + 1).unwrapOr(Number.NaN);
      const part = this.sampleAtTickZero / samplesPerItem - value.x;
      if (!Number.isNaN(next)) y += (next - y) * part;
      x = 0;
    }
    const last = this.lastValue.unwrapOrUndefined();
    if (last?.x !== x || last.y !== y) this.lastValue = Some(new Point(x, y));
    return this.lastValue;
  }

  /** Empty for a chunk of another level than the zoom's. */
  getPixelRangeForChunk({ samplesPerItem, chunkIndex }: ChunkDescriptor, ticksPerPixel: number): PixelRangeSTL {
    const cache = this.getCacheForTicksPerPix(ticksPerPixel);
    if (cache?.getSamplesPerItem() !== samplesPerItem) return new PixelRangeSTL();
    return new PixelRangeSTL(
      this.sampleToPixel(cache.chunkStartSample(chunkIndex), ticksPerPixel),
      this.sampleToPixel(cache.chunkEndSample(chunkIndex), ticksPerPixel),
    );
  }
}

/** The engine's objects of a recording that is being closed may be gone. */
function orElse<T>(fallback: T, read: () => T): T {
  try {
    return read();
  } catch (error) {
    console.warn(error);
    return fallback;
  }
}
