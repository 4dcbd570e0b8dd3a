import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { makeTickPosition, PixelPosition, type TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { calcZoomOutLimitation, ZoomConstants } from 'libs/chart-pane/zoom-scroll';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import { assert } from 'libs/utility/assert';
import { computed, observableRef, runInAction } from 'mobx';
import { blockHeaderInPixels } from './block-header-width';
import { BlockPixelMapMode } from './block-pixel-map-mode';
import { BlockPixelMapState, isUsableTicksPerPixel } from './block-pixel-map-state';
import { type BlockHeaderWidthFunc, BlockStartPixels } from './block-start-pixels';
import type { SamplingTickSource } from './recording-ticks-updater';
import * as TickRanges from './tick-ranges';

export const kMinTicksPerPixel = ZoomConstants.MIN_ZOOM;
export const kMaxTicksPerPixel = ZoomConstants.MAX_ZOOM;

/** Headers that would fill a window leave at least this part of it to the data. */
const kLeastDataPart = 0.1;

export interface BlockPixelMapDataset {
  /** In ticks. The block being sampled is the last one, as far as its data have arrived. */
  readonly blockLengths: readonly number[];
  readonly blockHeaderTypes: readonly BlockHeaderType[];
  /** While a block is being sampled. */
  readonly fillingBlock?: SamplingTickSource | undefined;
}

export interface BlockPixelMapOptions {
  /** This and the mode count only when a map is made. */
  ticksPerPixel?: number | undefined;
  mode?: BlockPixelMapMode | undefined;
  /** Without it the headers are those of the dataset. */
  blockHeaderTypesFunc?: (() => readonly BlockHeaderType[] | undefined) | undefined;
  blockHeaderWidthFunc?: BlockHeaderWidthFunc | undefined;
}

/** So much of a block that is being sampled. */
interface DisplayedTicks {
  readonly block: SamplingTickSource;
  readonly ticks: number;
}

export type BlockPixelMapEvent = { type: 'compression changed' } | { type: 'sampling block changed' };

// One object each, for events that come with every frame.
const kCompressionChanged: BlockPixelMapEvent = { type: 'compression changed' };
const kSamplingBlockChanged: BlockPixelMapEvent = { type: 'sampling block changed' };

/**
 * Lays the blocks of a dataset side by side on one axis of virtual pixels, each after its header, and converts between that
 * axis and positions in the recording. Pixel 0 is the left edge of the first block. Which blocks there are, and which of them is
 * being sampled, the dataset is asked each time. Of that one the map may display less than has arrived, so that the axis can grow
 * evenly.
 *
 * A position with a negative offset lies in the header of its block, that many pixels (not ticks) before the data. Where there
 * is nothing to answer, positions are invalid and pixels are −1.
 */
export class BlockPixelMap extends NotifyEvents<BlockPixelMapEvent>() {
  @observableRef accessor dataset: BlockPixelMapDataset | undefined;
  readonly state = new BlockPixelMapState();
  private readonly getDatasetHeaderTypes = () => this.dataset?.blockHeaderTypes;
  blockHeaderTypesFunc: NonNullable<BlockPixelMapOptions['blockHeaderTypesFunc']> = this.getDatasetHeaderTypes;
  blockHeaderWidthFunc: BlockHeaderWidthFunc = blockHeaderInPixels;
  @observableRef private accessor displayed: DisplayedTicks | undefined;
  /** Keeps views from scrolling past the end of the data. */
  constrainRightEdge = true;
  @observableRef private accessor cachedStarts: BlockStartPixels;
  private maxTicksPerPixel = kMaxTicksPerPixel;
  private unregisterDataset: (() => void) | undefined;

  /** Without a dataset it is of use only after `init`. */
  constructor(dataset?: BlockPixelMapDataset, options: BlockPixelMapOptions = {}) {
    super();
    if (isUsableTicksPerPixel(options.ticksPerPixel)) this.state.ticksPerPixel = options.ticksPerPixel;
    if (options.mode) this.state.mode = options.mode;
    this.cachedStarts = new BlockStartPixels(this.mode, this.blockHeaderWidthFunc, this.ticksPerPixel, [], undefined);
    if (dataset) this.init(dataset, options);
  }

  // Setting up

  init(dataset: BlockPixelMapDataset, options?: BlockPixelMapOptions): void {
    assert(dataset, 'A block pixel map is set up without a dataset');
    runInAction(() => {
      this.setOptions(options);
      this.dataset = dataset;
      this.registerDataset(dataset);
      this.initCache();
    });
  }

  setOptions(options: BlockPixelMapOptions = {}): void {
    this.blockHeaderTypesFunc = options.blockHeaderTypesFunc ?? this.getDatasetHeaderTypes;
    this.blockHeaderWidthFunc = options.blockHeaderWidthFunc ?? blockHeaderInPixels;
  }

  registerDataset(dataset: object): void {
    this.dispose();
    if (!isEventSource(dataset)) return;
    dataset.register(this.onDatasetEvent);
    this.unregisterDataset = () => dataset.unregister(this.onDatasetEvent);
  }

  /** Stops following the dataset. */
  dispose(): void {
    this.unregisterDataset?.();
    this.unregisterDataset = undefined;
  }

  initCache(): void {
    runInAction(() => {
      const { mode, blockHeaderWidthFunc, ticksPerPixel, blockTicks, blockHeaderTypes } = this;
      this.cachedStarts = new BlockStartPixels(mode, blockHeaderWidthFunc, ticksPerPixel, blockTicks, blockHeaderTypes);
    });
  }

  clone(options?: BlockPixelMapOptions): BlockPixelMap {
    const { ticksPerPixel, mode, blockHeaderTypesFunc, blockHeaderWidthFunc } = this;
    const clone = new BlockPixelMap(this.dataset, {
      ticksPerPixel,
      mode,
      // The default one asks this map's dataset, which may become another one.
      blockHeaderTypesFunc: blockHeaderTypesFunc === this.getDatasetHeaderTypes ? undefined : blockHeaderTypesFunc,
      blockHeaderWidthFunc,
      ...options,
    });
    clone.displayed = this.displayed;
    return clone;
  }

  setMode(mode: BlockPixelMapMode): void {
    this.state.mode = mode;
    this.initCache();
  }

  /** For a dataset whose blocks have got other lengths without an event. */
  onWorldLengthChanged(): void {
    this.initCache();
  }

  private readonly onDatasetEvent = ({ type }: ModelEvent): void => {
    if (type === 'init sys complete' || type === 'data changed' || type === 'data deleted') this.initCache();
  };

  // Compression

  get ticksPerPixel(): number {
    return this.state.ticksPerPixel;
  }
  /** Takes any positive number: see `setTicksPerPixel` for the limits. Others are ignored. */
  set ticksPerPixel(ticksPerPixel: number) {
    if (isUsableTicksPerPixel(ticksPerPixel)) {
      runInAction(() => {
        this.state.ticksPerPixel = ticksPerPixel;
        this.cachedStarts.ticksPerPixelChanged(ticksPerPixel, this.blockTicks, this.blockHeaderTypes);
      });
    }
    void this.emit(kCompressionChanged);
  }

  get mode(): BlockPixelMapMode {
    return this.state.mode;
  }

  /** The nearest compression that a window of this width allows. */
  setTicksPerPixel(ticksPerPixel: number, windowWidth: number): void {
    const most = this.getMaxTicksPerPixel(windowWidth);
    // A recording of a few ticks allows none: it is shown as large as any other.
    this.ticksPerPixel = Math.max(Math.min(ticksPerPixel, most), this.getMinTicksPerPixel(windowWidth));
  }

  getMinTicksPerPixel(_windowWidth?: number): number {
    return kMinTicksPerPixel;
  }

  getMaxTicksPerPixel(windowWidth: number): number {
    const ticks = this.worldLengthInTicks;
    if (ticks < 1 || !(windowWidth > 0)) return this.maxTicksPerPixel;
    return Math.min(this.maxTicksPerPixel, calcZoomOutLimitation(ticks, windowWidth));
  }

  setMaxTicksPerPixel(ticksPerPixel: number): void {
    this.maxTicksPerPixel = ticksPerPixel;
  }

  /** Lets the range, with the headers in it, fill `rangeWidth` pixels as far as the limits allow. */
  fitRangeInWindow(left: TickPositionRecord, right: TickPositionRecord, rangeWidth: number, windowWidth: number): void {
    const { blockTicks } = this;
    const last = Math.min(right.blockIndex, blockTicks.length - 1);
    let ticks = 0;
    let headers = 0;
    for (let block = Math.max(left.blockIndex, 0); block <= last; block++) {
      const start = block === left.blockIndex ? left.offsetInBlock : 0;
      const end = block === right.blockIndex ? right.offsetInBlock : (blockTicks[block] ?? 0);
      ticks += end - start;
      if (block > left.blockIndex) headers += this.getBlockHeaderWidthPixels(block);
    }
    this.setTicksPerPixel(ticks / Math.max(rangeWidth - headers, 1), windowWidth);
  }

  /** Lets all there is, or so many ticks, fill the window, however far that zooms out. */
  fitInWindow(windowWidth: number, tickLength = this.worldLengthInTicks): void {
    let ticksPerPixel = tickLength / windowWidth;
    // What rounding adds depends on the compression. It settles at once where nothing is rounded.
    for (let round = 0; round < 4; round++) {
      const besideTime = this.getPixelsBesideTime(tickLength, ticksPerPixel);
      const fitting = tickLength / Math.max(windowWidth - besideTime, windowWidth * kLeastDataPart);
      if (fitting === ticksPerPixel) break;
      ticksPerPixel = fitting;
    }
    this.ticksPerPixel = Math.min(ticksPerPixel, this.maxTicksPerPixel);
  }

  /** What headers and rounding take in the first so many ticks. */
  private getPixelsBesideTime(tickLength: number, ticksPerPixel: number): number {
    if (this.mode & BlockPixelMapMode.FitTimeToWindow) return 0;
    const { starts } = this;
    const blockTicks = this.blockTicks.slice();
    const headerTypes = this.blockHeaderTypes?.slice();
    let pixels = 0;
    let ticksBefore = 0;
    for (let block = 0; block < blockTicks.length && ticksBefore < tickLength; block++) {
      const ticks = blockTicks[block] ?? 0;
      pixels += starts.headerWidth(block, headerTypes) + starts.dataWidth(ticks, ticksPerPixel) - ticks / ticksPerPixel;
      ticksBefore += ticks;
    }
    return pixels;
  }

  // Blocks

  /** Computed, since the lengths change with all that arrives: what only counts them is not drawn for that. */
  @computed get numberOfBlocks(): number {
    return this.blockTicks.length;
  }
  get blockTicks(): readonly number[] {
    return this.dataset?.blockLengths ?? kNoBlocks;
  }
  get blockHeaderTypes(): readonly BlockHeaderType[] | undefined {
    return this.blockHeaderTypesFunc();
  }
  get blockStartPixels(): readonly number[] {
    return this.starts.values;
  }
  /** With those of all blocks that have begun since somebody last asked. */
  private get starts(): BlockStartPixels {
    this.cachedStarts.setCount(this.numberOfBlocks, this);
    return this.cachedStarts;
  }

  /** With its header. An index past the blocks gives the end of the last one. */
  getBlockLeftVirtualPixel(blockIndex: number): number {
    if (blockIndex <= 0) return 0;
    const { values } = this.starts;
    const start = values[blockIndex];
    if (start !== undefined) return start;
    // Also a block that has just begun.
    const last = values.length - 1;
    const width = this.starts.dataWidth(this.blockTicks[last] ?? 0, this.ticksPerPixel);
    return (values[last] ?? 0) + this.getBlockHeaderWidthPixels(last) + width;
  }

  getBlockHeaderWidthPixels(blockIndex: number): number {
    return blockIndex <= 0 ? 0 : this.starts.headerWidth(blockIndex, this.blockHeaderTypes);
  }

  getBlockHeaderType(blockIndex: number): BlockHeaderType {
    const types = this.blockHeaderTypes;
    if (blockIndex === 0 || !types) return BlockHeaderType.FirstBlockInDataset;
    if (blockIndex >= types.length) {
      assert(false, `There is no header type for block ${blockIndex}: there are ${types.length}`);
    }
    return types[blockIndex] ?? BlockHeaderType.Default;
  }

  blockScaleChanged(blockIndex: number): boolean {
    return this.getBlockHeaderType(blockIndex) === BlockHeaderType.ScaleChanged;
  }

  getBlockDataStartPix(blockIndex: number): number {
    return this.getBlockLeftVirtualPixel(blockIndex) + this.getBlockHeaderWidthPixels(blockIndex);
  }

  getBlockDataWidthPixels(blockIndex: number): number {
    const ticks = this.getDisplayedTicks(blockIndex);
    return ticks === undefined ? -1 : ticks / this.ticksPerPixel;
  }

  /** As the dataset has it, also while the block is sampled. */
  getBlockLengthTicks(blockIndex: number): number {
    return this.blockTicks[blockIndex] ?? 0;
  }

  private getDisplayedTicks(blockIndex: number): number | undefined {
    if (!(blockIndex >= 0 && blockIndex < this.numberOfBlocks)) return undefined;
    return blockIndex === this.recordingBlockIndex ? this.recordingBlockTicks : this.blockTicks[blockIndex];
  }

  // All blocks together

  get worldLengthInTicks(): number {
    const { recordingBlockIndex, recordingBlockTicks = 0 } = this;
    // Copied at once: item by item, an observable list is read a hundred times slower.
    const finished = this.blockTicks.slice(0, recordingBlockIndex);
    return finished.reduce((sum, ticks) => sum + ticks, recordingBlockTicks);
  }

  getWorldLengthInVirtualPixels(): number {
    const last = this.numberOfBlocks - 1;
    if (last < 0) return 0;
    const ticks = this.getDisplayedTicks(last) ?? 0;
    return this.getBlockDataStartPix(last) + this.starts.dataWidth(ticks, this.ticksPerPixel);
  }

  get worldEndTickPosition(): TickPosition {
    const last = this.numberOfBlocks - 1;
    return last < 0 ? makeTickPosition() : makeTickPosition(last, this.getDisplayedTicks(last));
  }

  getRangeWidthInTicks(a: TickPositionRecord, b: TickPositionRecord): number {
    return TickRanges.getRangeWidthInTicks(a, b, this.blockTicks);
  }

  getTickPositionsFromRange(anchorTickPos: TickPositionRecord, anchorSide: TickRanges.AnchorSide, widthTicks: number) {
    return TickRanges.getTickPositionsFromRange(anchorTickPos, anchorSide, widthTicks, this.blockTicks);
  }

  // Pixels and positions

  /** 0 for a negative pixel; of blocks that start at the same pixel, the last one. */
  virtualPixelToBlock(virtualPix: number): number {
    if (virtualPix < 0) return 0;
    if (this.numberOfBlocks === 0) return -1;
    const { values } = this.starts;
    let low = 0;
    let high = values.length;
    while (low < high) {
      const middle = (low + high) >>> 1;
      if ((values[middle] as number) > virtualPix) high = middle;
      else low = middle + 1;
    }
    return low - 1;
  }

  /** Behind a block's data, or behind all data, the offset is larger than the block. */
  virtualPixToTickPos(virtualPix: number): TickPosition {
    if (this.numberOfBlocks === 0) return makeTickPosition();
    const block = this.virtualPixelToBlock(virtualPix);
    const pixels = virtualPix - this.getBlockDataStartPix(block);
    return makeTickPosition(block, pixels < 0 ? pixels : pixels * this.ticksPerPixel);
  }

  tickPosToVirtualPix({ blockIndex, offsetInBlock }: TickPositionRecord): number {
    if (!(blockIndex >= 0 && blockIndex < this.starts.values.length)) return -1;
    const pixels = offsetInBlock < 0 ? offsetInBlock : offsetInBlock / this.ticksPerPixel;
    return this.getBlockDataStartPix(blockIndex) + pixels;
  }

  /** Where a cursor at the pixel points: always in the data, from a header to the nearer side of it. */
  virtualPixelToPixelPositionForCursor(virtualPix: number): PixelPosition {
    if (this.numberOfBlocks === 0) return new PixelPosition(-1, 0);
    const block = this.virtualPixelToBlock(virtualPix);
    const pixels = virtualPix - this.getBlockDataStartPix(block);
    if (pixels >= 0) return new PixelPosition(block, Math.min(pixels, this.getBlockDataWidthPixels(block)));
    if (block === 0 || -pixels < this.getBlockHeaderWidthPixels(block) / 2) return new PixelPosition(block, 0);
    return new PixelPosition(block - 1, this.getBlockDataWidthPixels(block - 1));
  }

  virtualPixelToTickPositionForCursor(virtualPix: number): TickPosition {
    const { blockIndex, offsetInBlock } = this.virtualPixelToPixelPositionForCursor(virtualPix);
    const ticks = this.getDisplayedTicks(blockIndex);
    if (ticks === undefined) return makeTickPosition();
    // Never a hair behind the end.
    return makeTickPosition(blockIndex, Math.min(offsetInBlock * this.ticksPerPixel, ticks));
  }

  /** The end is one past the last pixel. */
  getNumberOfBlocksInRange(leftVirtualPixel: number, endVirtualPixel: number): number {
    if (this.numberOfBlocks === 0) return 0;
    return this.virtualPixelToBlock(endVirtualPixel - 1) - this.virtualPixelToBlock(leftVirtualPixel) + 1;
  }

  /** Data that do not fill the pane stay at its left; else they fill it. */
  constrainLeftEdgeVirtualPixel(newLeftEdgeVirtualPixel: number, paneWidthPixels: number): number {
    const wholePixel = Math.max(Math.round(newLeftEdgeVirtualPixel), 0);
    if (!this.constrainRightEdge) return wholePixel;
    return Math.min(wholePixel, Math.max(this.getWorldLengthInVirtualPixels() - paneWidthPixels, 0));
  }

  // The block that is being sampled

  get isRecording(): boolean {
    return this.dataset?.fillingBlock !== undefined;
  }
  get recordingBlockIndex(): number | undefined {
    return this.dataset?.fillingBlock?.block;
  }
  /** As displayed: may hold a fraction of a tick. All that has arrived, unless `display` was told otherwise. */
  get recordingBlockTicks(): number | undefined {
    const { displayed } = this;
    const block = this.dataset?.fillingBlock;
    if (!block) return undefined;
    return displayed?.block === block ? displayed.ticks : this.getBlockLengthTicks(block.block);
  }

  /** So much of the block that is being sampled. Its end ends this, too. */
  display(block: SamplingTickSource, ticks: number): void {
    this.displayed = { block, ticks };
    void this.emit(kSamplingBlockChanged);
  }
}

const kNoBlocks: readonly number[] = [];
