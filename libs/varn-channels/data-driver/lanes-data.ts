import { SysEventType } from 'engine/protocol/enums';
import type { SysEventData } from 'engine/protocol/event-data';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { type ChunkDescriptor, kBlockEndOffset, kPrototypeBlock } from 'libs/chart-dataset/dataset-interfaces';
import { isEmptyRange, PixelRangeSTL } from 'libs/chart-dataset/types';
import type { ModelEvent } from 'libs/event-listeners/event-listeners';
import { requireExists } from 'libs/utility/assert';
import { Canvas } from 'libs/varn-canvas/canvas';
import { makeCanvasFromElement } from 'libs/varn-canvas/canvas-access';
import { compareShallow, compareStructural, reaction } from 'mobx';
import type { ChannelDescriptor } from '../channel-descriptor';
import type { ChannelView } from '../channel-view';
import type { ChannelViewData } from '../channel-view-data';
import type { LanesData, LaneTraceDrawer } from '../channels-interfaces';
import { getChunksToFetchForPixelRange } from './chunks-to-fetch';
import { LanesCanvasImpl } from './lanes-canvas';
import { TimerFetcher } from './timer-fetcher';
import { Updater } from './updater';
import type { WebGlContextAccess } from './web-gl-context-access';

/** Arrivals of less than a pixel are collected for this long. */
export const kMinimumUpdatePeriodms = 250;
/** With every frame. */
export const kDefaultOfflineChartViewFetcherPeriodms = 0;
/** Not with every frame. */
export const kDefaultOfflineOverViewFetcherPeriodms = 17;
export const kMaxSamplingChartViewFetcherPeriodms = 0;
/** Its fetches take long, and must not keep the engine from those of the chart. */
const kMaxOverviewFetches = 2;
const kUnitRange = { min: 0, max: 1 };

/** The lanes whose traces are drawn. */
export interface LanesDataSource {
  readonly dataset: Dataset;
  readonly blocksView: BlocksView;
  readonly lanes: readonly ChannelView[];
  readonly widthPixels: number;
  readonly layoutInteractivity: { readonly channelsHeightPixels: number };
  readonly collection: { readonly descriptorsRef: { readonly all: readonly ChannelDescriptor[] } };
}

/**
 * Keeps the traces of a stack of lanes drawn: fetches what the view lacks, and draws again what has changed, as the view
 * moves, data arrive, or lanes and signals look different. Nothing is drawn before it has a canvas.
 *
 * Each lane knows which range of it is dirty. Ranges are in pixels of the page, from the left border of the lanes.
 */
export class LanesDataImpl implements LanesData {
  isOverview = false;
  suspended = false;
  lanesCanvas: LanesCanvasImpl | undefined;
  /** Stays from plan to plan, since it counts what is on its way. */
  fetcher: TimerFetcher | undefined;
  readonly dataUpdater = new Updater(this);
  private hasArrivals = false;
  registeredDataset: DatasetDataAccess | undefined;
  private disposers: (() => void)[] = [];
  private canvasDisposers: (() => void)[] = [];

  constructor(
    readonly lanesAccess: LanesDataSource,
    private readonly _webGLAccess: WebGlContextAccess | undefined,
  ) {}

  get dataAccess(): DatasetDataAccess {
    return this.lanesAccess.dataset.dataAccess;
  }
  get blocksView(): BlocksView {
    return requireExists(this.lanesAccess.blocksView, 'getMyChunksToFetch requires a blocksView');
  }
  get webGlAccess(): WebGlContextAccess {
    return requireExists(this._webGLAccess, 'Traces are drawn before the window has its graphics context.');
  }
  get lanesData(): ChannelViewData[] {
    return this.lanesAccess.lanes.map(({ data }) => data);
  }

  // Life

  /** Again when the lanes have got another dataset. */
  init(): void {
    this.registerWithDataset();
    this.setupReactions();
  }

  registerWithDataset(): void {
    this.unregisterWithDataset();
    this.registeredDataset = this.dataAccess;
    this.registeredDataset.registerReceiveDataCallback(this.receivedChannelPixelsData);
    this.fetcher?.kill();
    this.fetcher = undefined;
  }
  unregisterWithDataset(): void {
    this.registeredDataset?.unregisterReceiveDataCallback(this.receivedChannelPixelsData);
    this.registeredDataset = undefined;
  }

  /** What only a shown view needs goes; `resume` lays everything out and draws it anew. */
  suspend(): void {
    this.suspended = true;
    this.disposeReactions();
    this.lanesCanvas?.release();
  }
  resume(): void {
    this.suspended = false;
    this.setupReactions();
  }
  dispose(): void {
    this.disposeReactions();
    this.fetcher?.dispose();
    this.dataUpdater.dispose();
    this.unregisterWithDataset();
    this.disposeCanvas();
  }

  // The canvas

  /** The same one for the same element, which keeps its picture. */
  makeLanesCanvas(canvas: Canvas): LanesCanvasImpl {
    const { lanesCanvas } = this;
    if (canvas.element && lanesCanvas?.canvas.element === canvas.element) return lanesCanvas;
    const spare = canvas.element && makeCanvasFromElement(canvas.element.ownerDocument.createElement('canvas'));
    return new LanesCanvasImpl(this, this.lanesAccess, canvas, spare ?? new Canvas());
  }

  initCanvas(lanesCanvas: LanesCanvasImpl): void {
    this.disposeCanvas();
    this.lanesCanvas = lanesCanvas;
    if (this._webGLAccess) {
      this.canvasDisposers = [
        this._webGLAccess.getInstance().onRestored(() => this.fetchAndDraw(false)),
        onPixelRatioChange(() => this.onResize()),
      ];
    }
    this.onResize();
  }
  /** The page around it would stay in memory with it. */
  forgetCanvas(lanesCanvas: LanesCanvasImpl): void {
    if (lanesCanvas === this.lanesCanvas) this.disposeCanvas();
  }
  private disposeCanvas(): void {
    for (const dispose of this.canvasDisposers.splice(0)) dispose();
    this.lanesCanvas = undefined;
  }

  onResize(): void {
    if (this.suspended) return;
    const { lanes, widthPixels, layoutInteractivity } = this.lanesAccess;
    const { channelsHeightPixels } = layoutInteractivity;
    if (lanes.length === 0) this.lanesCanvas?.clear();
    if (!(widthPixels > 0 && channelsHeightPixels > 0)) return;
    // The plan that is being followed may have passed what is no longer in memory.
    this.fetcher?.kill();
    this.fetchData();
    this.invalidate(widthPixels);
    this.lanesCanvas?.resize(widthPixels, channelsHeightPixels);
    this.draw();
  }

  // Reactions

  setupReactions(): void {
    this.disposeReactions();
    const { lanesAccess } = this;
    const { dataset } = lanesAccess;
    dataset.registerSysEventObserver(this.onSysEvent);
    dataset.register(this.onDatasetEvent);
    const signals = <T>(read: (signal: ChannelView['signals'][number], lane: ChannelView) => T): T[][] =>
      lanesAccess.lanes.map(lane => lane.signals.map(signal => read(signal, lane)));
    const now = { fireImmediately: true, equals: compareStructural };
    this.disposers = [
      () => dataset.unregisterSysEventObserver(this.onSysEvent),
      () => dataset.unregister(this.onDatasetEvent),
      reaction(
        () => [
          lanesAccess.widthPixels,
          lanesAccess.layoutInteractivity.channelsHeightPixels,
          ...lanesAccess.lanes.flatMap(({ dataHeight, internalTopPixel }) => [dataHeight, internalTopPixel]),
        ],
        () => this.onResize(),
        now,
      ),
      reaction(
        // The colours change with the theme, too. Calculations are compared as objects.
        () => ({
          signals: signals(({ id, color }) => [id.zorbelId, color.r, color.g, color.b]),
          calculations: signals(({ calculation }) => calculation).flat(),
        }),
        () => this.fetchAndDraw(),
        {
          fireImmediately: true,
          equals: (a, b) => compareStructural(a.signals, b.signals) && compareShallow(a.calculations, b.calculations),
        },
      ),
      reaction(
        () => signals((signal, lane) => lane.transformRange(kUnitRange, signal, true)),
        () => this.fetchAndDraw(),
        { equals: compareStructural },
      ),
      reaction(
        () => signals(({ eventDisplayMode }) => eventDisplayMode),
        () => this.fetchAndDraw(!this.isFollowing),
        { equals: compareStructural },
      ),
      reaction(
        () => ({
          leftEdge: this.blocksView.scrollable?.leftEdgeVirtualPixel ?? 0,
          ticksPerPixel: this.blocksView.blockPixelMap.ticksPerPixel,
          sampledTicks: this.blocksView.blockPixelMap.recordingBlockTicks,
          isFollowing: this.isFollowing,
        }),
        (view, before) => {
          const isZoom = view.ticksPerPixel !== before?.ticksPerPixel;
          // It begins to follow where it was, perhaps hours before what is sampled, or behind the start of a new recording, and
          // leaps with the first data.
          const moved = view.leftEdge - (before?.leftEdge ?? 0);
          const hasLeapt = moved < 0 || moved > lanesAccess.widthPixels;
          const isNewView = view.isFollowing ? !before?.isFollowing || hasLeapt : moved !== 0;
          this.onViewChanged(isZoom || isNewView);
        },
        now,
      ),
    ];
  }

  disposeReactions(): void {
    for (const dispose of this.disposers.splice(0)) dispose();
  }

  /** While the view moves on with the data that come in, one plan goes on for all of them. */
  private get isFollowing(): boolean {
    return this.blocksView.scrollable?.isRecordingAndAutoscroll() === true;
  }

  /** The canvas finds out what it lacks. */
  private onViewChanged(needsNewPlan: boolean): void {
    if (needsNewPlan) this.fetcher?.kill();
    this.tryTo(() => {
      if (needsNewPlan || this.fetcher?.isFinished() !== false) this.fetchData();
    });
    // What is lacking is asked for at the end of this turn, and does not wait for the drawing.
    queueMicrotask(() => {
      if (!this.suspended) this.tryTo(() => this.drawOrReplan());
    });
  }

  private readonly onSysEvent = (_error: unknown, type: SysEventType, data?: object): void => {
    // Asked for at once: with the next frame it would be seen one frame later.
    this.fetcher?.wake();
    if (type !== SysEventType.kOnUpdateChannels) return;
    // What calculations add while sampling is drawn as the view goes on.
    const isAppended = (data as SysEventData<typeof type> | undefined)?.appended === true;
    if (!isAppended || !this.blocksView.blockPixelMap.isRecording) this.fetchAndDraw();
  };
  private readonly onDatasetEvent = ({ type }: ModelEvent): void => {
    if (type === 'data changed') this.fetchAndDraw();
  };

  // Fetching

  /** All lanes. Without `killExisting` a plan that is being followed goes on, and the new one comes after it. */
  fetchAndDraw(killExisting = true): void {
    if (killExisting) this.fetcher?.kill();
    this.tryTo(() => {
      this.fetchData();
      this.invalidate(this.lanesAccess.widthPixels);
      this.drawOrReplan();
    });
  }
  fullDraw(): void {
    this.fetchData();
    this.invalidate(this.lanesAccess.widthPixels);
    this.draw();
  }
  private drawOrReplan(): void {
    if (!this.draw()) this.fetcher?.kill();
  }
  private tryTo(work: () => void): void {
    try {
      work();
    } catch (error) {
      console.warn(error);
    }
  }

  readonly fetchData = (): void => {
    this.fetcher ??= new TimerFetcher(this.dataAccess);
    const { fetcher } = this;
    if (!fetcher.isFinished()) {
      fetcher.postponeFetch(this.fetchData);
      return;
    }
    const signals = this.lanesAccess.lanes.reduce((sum, { signalIds }) => sum + signalIds.length, 0);
    const { isFollowing } = this;
    const isLive = isFollowing || (this.isOverview && this.blocksView.blockPixelMap.isRecording);
    // Two chunks of each signal, where one ends and the next begins.
    const mostFetches = isFollowing ? 2 * signals : signals;
    fetcher.reset(
      this.getMyChunksToFetch(isLive),
      this.fetchPeriod,
      this.isOverview ? kMaxOverviewFetches : mostFetches,
      isLive,
    );
    fetcher.doFetch();
  };

  private get fetchPeriod(): number {
    const usual = this.isOverview ? kDefaultOfflineOverViewFetcherPeriodms : kDefaultOfflineChartViewFetcherPeriodms;
    if (!this.isFollowing) return usual;
    const secsPerPixel = this.blocksView.blockPixelMap.ticksPerPixel * this.dataAccess.secsPerTick(kPrototypeBlock);
    const period = TimerFetcher.fetcherPeriodms(secsPerPixel);
    return this.isOverview ? period : Math.min(period, kMaxSamplingChartViewFetcherPeriodms);
  }

  getMyChunksToFetch(isLive: boolean): Iterator<ChunkDescriptor> | undefined {
    const { widthPixels, collection } = this.lanesAccess;
    const { scrollable, blockPixelMap } = this.blocksView;
    if (!(widthPixels > 0)) return undefined;
    const left = scrollable?.leftEdgeVirtualPixel ?? 0;
    return getChunksToFetchForPixelRange(
      this.dataAccess,
      collection.descriptorsRef.all,
      left,
      // A view of older data needs nothing of what comes in, and the memory is for what can be seen.
      isLive ? kBlockEndOffset : widthPixels,
      blockPixelMap,
    );
  }

  /** The block that is being sampled is drawn as it grows, not here. */
  readonly receivedChannelPixelsData = (chunk: ChunkDescriptor): void => {
    const { blocksView } = this;
    const { blockPixelMap, scrollable } = blocksView;
    if (this.suspended || !this.lanesCanvas || chunk.blockIndex === blockPixelMap.recordingBlockIndex) return;
    const inBlock = this.dataAccess.getPixelRangeForChunk(chunk, blockPixelMap.ticksPerPixel);
    if (!inBlock) return;
    if (Number.isNaN(inBlock.left) || Number.isNaN(inBlock.right)) {
      console.warn('LaneDatas.receivedChannelPixelsData received NaN pixRange!');
      return;
    }
    if (isEmptyRange(inBlock)) return;
    const wasDirty = this.anyLaneDirty();
    const start = blockPixelMap.getBlockDataStartPix(chunk.blockIndex);
    const range = { left: start + inBlock.left, right: start + inBlock.right };
    if (scrollable && !scrollable.isRangeVisible(range)) {
      if (wasDirty) this.drawArrivals();
      return;
    }
    const { left, right } = blocksView.virtualPixelRangeToClient(range);
    const dirty = this.invalidateAndUpdateDirtyRegion(new PixelRangeSTL(left, right));
    if (dirty.right - dirty.left > 1) this.drawArrivals();
    else this.dataUpdater.triggerFutureUpdate(kMinimumUpdatePeriodms);
  };

  /** Those of all signals that have come together. With the next frame they would often be seen one frame later. */
  private drawArrivals(): void {
    if (this.hasArrivals) return;
    this.hasArrivals = true;
    queueMicrotask(() => {
      this.hasArrivals = false;
      this.update();
    });
  }

  /**
   * Up to where there are data of the block that is being sampled, from the left border of the lanes. What is dirty beyond has
   * to wait for them.
   */
  getEndOfData(): number {
    const { blockPixelMap, scrollable } = this.blocksView;
    const { recordingBlockIndex: block, ticksPerPixel } = blockPixelMap;
    if (block === undefined) return Number.POSITIVE_INFINITY;
    let end = 0;
    for (const { signalIds } of this.lanesAccess.lanes) {
      for (const id of signalIds) {
        const channel = this.dataAccess.getBlockChannel(block, id);
        if (channel) end = Math.max(end, channel.sampleToPixel(channel.numberOfSamples, ticksPerPixel));
      }
    }
    return blockPixelMap.getBlockDataStartPix(block) + end - (scrollable?.leftEdgeVirtualPixel ?? 0);
  }

  // Dirty ranges

  invalidate(width: number): void {
    this.invalidateRange(0, width);
  }
  invalidateRange(left: number, right: number): void {
    const range = new PixelRangeSTL(left, right);
    for (const { data } of this.lanesAccess.lanes) data.invalidateClientPixelRange(range);
  }
  invalidateAndUpdateDirtyRegion(range: PixelRangeSTL): PixelRangeSTL {
    this.invalidateRange(range.left, range.right);
    return this.dirtyUnion(1);
  }
  /** The lanes' picture was moved. */
  moveDirtyRanges(pixels: number): void {
    for (const { data } of this.lanesAccess.lanes) {
      if (!data.isDirty()) continue;
      const { left, right } = data.dirtyRangeClientPix;
      data.validateWholeClientPixelRange();
      data.invalidateClientPixelRange(new PixelRangeSTL(left + pixels, right + pixels));
    }
  }
  /** Adds the indices of the dirty lanes to the list, and marks all lanes clean. */
  validateWholeClientPixelRange(dirtyLanes?: number[]): void {
    this.lanesAccess.lanes.forEach(({ data }, index) => {
      if (data.isDirty()) dirtyLanes?.push(index);
      data.validateWholeClientPixelRange();
    });
  }
  /** Of all lanes together, in pixels of the canvas. */
  lanesDirtyClientRangePix(): PixelRangeSTL {
    return this.dirtyUnion(this.lanesCanvas?.getDevicePixelRatio() ?? 1);
  }
  anyLaneDirty(): boolean {
    return this.lanesAccess.lanes.some(({ data }) => data.isDirty());
  }

  private dirtyUnion(scale: number): PixelRangeSTL {
    const union = new PixelRangeSTL(Number.MAX_SAFE_INTEGER, 0);
    for (const { data } of this.lanesAccess.lanes) {
      union.left = Math.min(union.left, data.dirtyRangeClientPix.left);
      union.right = Math.max(union.right, data.dirtyRangeClientPix.right);
    }
    union.left *= scale;
    union.right *= scale;
    return union;
  }

  // Drawing

  private draw(): boolean {
    return this.lanesCanvas?.draw(this.webGlAccess) ?? true;
  }
  update(): void {
    if (!this.suspended && this.anyLaneDirty()) this.draw();
  }

  createTraceDrawer(lane: ChannelView, signalIndex: number): LaneTraceDrawer {
    return this.webGlAccess.createTraceDrawer(lane, signalIndex, this.dataAccess);
  }

  /** Start, width and number of pixels are in those of the canvas. True when some lane's fetches keep up. */
  drawLanesForBlock(
    startClientPixel: number,
    startVirtualPixel: number,
    pixelsToDraw: number,
    blockIndex: number,
    pixelOffsetInBlock: number,
    ticksPerPixel: number,
    dirtyLanes: readonly number[],
    lanesWidth: number,
  ): boolean {
    const ratio = this.lanesCanvas?.getDevicePixelRatio() ?? 1;
    let fetcherOk = false;
    for (const index of dirtyLanes) {
      const lane = this.lanesAccess.lanes[index];
      if (!lane) continue;
      lane.data.createDrawers(this, lane);
      const isOk = lane.data.drawForBlock(
        startClientPixel,
        startVirtualPixel,
        pixelsToDraw,
        blockIndex,
        pixelOffsetInBlock,
        ticksPerPixel,
        ratio,
        {
          height: lane.internalDataHeight * ratio,
          leftPix: 0,
          topPix: lane.internalTopPixel * ratio,
          width: lanesWidth,
        },
      );
      if (isOk) fetcherOk = true;
    }
    return fetcherOk;
  }
}

/** As when the window goes to another display. */
function onPixelRatioChange(listener: () => void): () => void {
  if (typeof matchMedia !== 'function') return () => {};
  let query: MediaQueryList;
  const watch = () => {
    query = matchMedia(`(resolution: ${devicePixelRatio}dppx)`);
    query.addEventListener('change', onChange, { once: true });
  };
  const onChange = () => {
    watch();
    listener();
  };
  watch();
  return () => query.removeEventListener('change', onChange);
}
