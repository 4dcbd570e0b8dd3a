import { SamplingRecordFlags } from 'engine/protocol/enums/sampling';
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { makeTickPosition, PixelPosition, type TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { calcZoomOutLimitation, ZoomConstants } from 'libs/chart-pane/zoom-scroll';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { NotifyEvents } from 'libs/event-listeners/with-events';
import { assert } from 'libs/utility/assert';
import { computed, observable, observableRef, runInAction } from 'mobx';
import { blockHeaderInPixels } from './block-header-width';
import { BlockPixelMapMode } from './block-pixel-map-mode';
import { BlockPixelMapState, isUsableTicksPerPixel } from './block-pixel-map-state';
import { type BlockHeaderWidthFunc, BlockStartPixels } from './block-start-pixels';
import type { RecordingTicksUpdater } from './recording-ticks-updater';
import * as TickRanges from './tick-ranges';

export const kMinTicksPerPixel = ZoomConstants.MIN_ZOOM;
export const kMaxTicksPerPixel = ZoomConstants.MAX_ZOOM;

/** Headers that would fill a window leave at least this part of it to the data. */
const kLeastDataPart = 0.1;

export interface BlockPixelMapDataset {
  /** In ticks. The block being sampled is the last one, as far as its data have arrived. */
  readonly blockLengths: readonly number[];
  readonly blockHeaderTypes: readonly BlockHeaderType[];
}

export interface BlockPixelMapOptions {
  /** This and the mode count only when a map is made. */
  ticksPerPixel?: number | undefined;
  mode?: BlockPixelMapMode | undefined;
  /** Without it the headers are those of the dataset. */
  blockHeaderTypesFunc?: (() => readonly BlockHeaderType[] | undefined) | undefined;
  blockHeaderWidthFunc?: BlockHeaderWidthFunc | undefined;
  recordingTicksUpdater?: RecordingTicksUpdater | undefined;
  recordingBlockIndex?: number | undefined;
  recordingBlockTicks?: number | undefined;
}

export type BlockPixelMapEvent = { type: 'compression changed' } | { type: 'sampling block changed' };

// One object each, for events that come with every frame.
const kCompressionChanged: BlockPixelMapEvent = { type: 'compression changed' };
const kSamplingBlockChanged: BlockPixelMapEvent = { type: 'sampling block changed' };

/**
 * Lays the blocks of a dataset side by side on one axis of virtual pixels, each after its header, and converts between that
 * axis and positions in the recording. Pixel 0 is the left edge of the first block. The block being sampled is as long as its
 * updater says, so that the axis grows evenly.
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
  recordingTicksUpdater: RecordingTicksUpdater | undefined;
  @observable accessor recordingBlockIndex: number | undefined;
  /** As displayed: may hold a fraction of a tick. */
  @observable accessor recordingBlockTicks: number | undefined;
  /** False while what is sampled is only monitored. */
  samplingBlockIsRecorded = true;
  @observable accessor numberOfNonSamplingTicks = 0;
  /** Keeps views from scrolling past the end of the data. */
  constrainRightEdge = true;
  @observableRef private accessor starts: BlockStartPixels;
  private maxTicksPerPixel = kMaxTicksPerPixel;
  private unregisterDataset: (() => void) | undefined;

  /** Without a dataset it is of use only after `init`. */
  constructor(dataset?: BlockPixelMapDataset, options: BlockPixelMapOptions = {}) {
    super();
    if (isUsableTicksPerPixel(options.ticksPerPixel)) this.state.ticksPerPixel = options.ticksPerPixel;
    if (options.mode) this.state.mode = options.mode;
    this.starts = new BlockStartPixels(this.mode, this.blockHeaderWidthFunc, this.ticksPerPixel, [], undefined);
    if (dataset) this.init(dataset, options);
  }

  // Setting up

  /** Ends a recording state, unless the options carry it on. */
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
    this.recordingTicksUpdater = options.recordingTicksUpdater;
    this.recordingBlockIndex = options.recordingBlockIndex;
    this.recordingBlockTicks = options.recordingBlockTicks;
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
      this.starts = new BlockStartPixels(mode, blockHeaderWidthFunc, ticksPerPixel, blockTicks, blockHeaderTypes);
      this.updateWorldTicks();
    });
  }

  clone(options?: BlockPixelMapOptions): BlockPixelMap {
    const { ticksPerPixel, mode, blockHeaderTypesFunc, blockHeaderWidthFunc } = this;
    const { recordingTicksUpdater, recordingBlockIndex, recordingBlockTicks } = this;
    return new BlockPixelMap(this.dataset, {
      ticksPerPixel,
      mode,
      // The default one asks this map's dataset, which may become another one.
      blockHeaderTypesFunc: blockHeaderTypesFunc === this.getDatasetHeaderTypes ? undefined : blockHeaderTypesFunc,
      blockHeaderWidthFunc,
      recordingTicksUpdater,
      recordingBlockIndex,
      recordingBlockTicks,
      ...options,
    });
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

  private updateWorldTicks(): void {
    const { blockTicks, recordingBlockIndex } = this;
    let total = 0;
    for (let i = 0; i < blockTicks.length; i++) if (i !== recordingBlockIndex) total += blockTicks[i] ?? 0;
    this.numberOfNonSamplingTicks = total;
  }

  // Compression

  get ticksPerPixel(): number {
    return this.state.ticksPerPixel;
  }
  /** Takes any positive number: see `setTicksPerPixel` for the limits. Others are ignored. */
  set ticksPerPixel(ticksPerPixel: number) {
    if (isUsableTicksPerPixel(ticksPerPixel)) {
      runInAction(() => {
        this.state.ticksPerPixel = ticksPerPixel;
        this.starts.ticksPerPixelChanged(ticksPerPixel, this.blockTicks, this.blockHeaderTypes);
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
    return (blockIndex === this.recordingBlockIndex && this.recordingBlockTicks) || this.blockTicks[blockIndex];
  }

  // All blocks together

  get ticksInLastBlock(): number {
    return this.blockTicks[this.starts.values.length - 1] ?? 0;
  }

  get worldLengthInTicks(): number {
    return this.numberOfNonSamplingTicks + (this.isRecording ? (this.recordingBlockTicks ?? 0) : 0);
  }

  getWorldLengthInVirtualPixels(): number {
    if (this.numberOfBlocks === 0) return 0;
    const { recordingBlockIndex, recordingBlockTicks } = this;
    const isGrowing = recordingBlockIndex !== undefined && recordingBlockTicks !== undefined;
    const block = isGrowing ? recordingBlockIndex : this.starts.values.length - 1;
    const ticks = isGrowing ? recordingBlockTicks : this.ticksInLastBlock;
    return this.getBlockDataStartPix(block) + this.starts.dataWidth(ticks, this.ticksPerPixel);
  }

  get worldEndTickPosition(): TickPosition {
    const { recordingBlockIndex } = this;
    if (this.numberOfBlocks === 0) return makeTickPosition();
    if (recordingBlockIndex !== undefined) return makeTickPosition(recordingBlockIndex, this.recordingBlockTicks ?? 0);
    const { blockTicks } = this;
    return makeTickPosition(blockTicks.length - 1, blockTicks.at(-1));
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

  // Recording. The dataset has the block already when it starts, and has dropped an unwanted one when it ends.

  get isRecording(): boolean {
    return this.recordingBlockIndex !== undefined;
  }
  get lastFilledBlockIndex(): number {
    return Math.max((this.recordingBlockIndex ?? 0) - 1, 0);
  }
  get lastFilledBlockTicks(): number {
    return this.recordingBlockIndex ? this.getBlockLengthTicks(this.recordingBlockIndex - 1) : 0;
  }

  onRecordStart(recordingTicksUpdater: RecordingTicksUpdater, recordFlags: number): void {
    runInAction(() => {
      this.samplingBlockIsRecorded = (recordFlags & SamplingRecordFlags.kOnlineNotRecordedMask) === 0;
      this.recordingBlockIndex = Math.max(this.numberOfBlocks - 1, 0);
      this.recordingBlockTicks = 0;
      // A view that comes late has counted the block among the others.
      this.updateWorldTicks();
    });
    this.recordingTicksUpdater = recordingTicksUpdater;
    recordingTicksUpdater.onRecordStart();
  }

  /** Between two blocks of a run there is nothing to update. */
  onRecordUpdate(): void {
    const { recordingTicksUpdater } = this;
    assert(recordingTicksUpdater, 'recordingUpdate() called before recordingStarted()');
    if (!recordingTicksUpdater || !this.isRecording) return;
    recordingTicksUpdater.onRecordUpdate();
    this.updateRecordingBlockLength(recordingTicksUpdater.getTicks());
  }

  private updateRecordingBlockLength(ticks: number): void {
    if (this.starts.values.length < this.numberOfBlocks) this.appendStart();
    this.recordingBlockTicks = ticks;
    void this.emit(kSamplingBlockChanged);
  }

  private appendStart(): void {
    const { lastFilledBlockIndex, lastFilledBlockTicks, ticksPerPixel } = this;
    this.starts.blockAppended(ticksPerPixel, lastFilledBlockTicks, this.blockHeaderTypes?.[lastFilledBlockIndex]);
    assert(this.starts.values.length === this.numberOfBlocks, 'The starts of the blocks do not match the blocks');
  }

  onRecordEnd(): void {
    const { recordingTicksUpdater, recordingBlockIndex } = this;
    if (recordingTicksUpdater && recordingBlockIndex !== undefined) {
      recordingTicksUpdater.onRecordStop();
      const isKept = recordingBlockIndex < this.numberOfBlocks;
      if (isKept) this.updateRecordingBlockLength(recordingTicksUpdater.getTicks());
    } else {
      console.warn('Attempting to clone pixmap for stop recording despite not currently recording');
    }
    runInAction(() => {
      this.recordingBlockIndex = undefined;
      this.recordingBlockTicks = undefined;
      this.starts.keepOnly(this.numberOfBlocks);
      // The block has its real length now, of which the display was a little short.
      this.updateWorldTicks();
    });
  }
}

const kNoBlocks: readonly number[] = [];
