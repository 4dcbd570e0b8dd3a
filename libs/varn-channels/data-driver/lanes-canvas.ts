import { PixelRangeSTL } from 'libs/chart-dataset/types';
import type { Canvas } from 'libs/varn-canvas/canvas';
import { calcBlockDrawParams } from './block-draw-params';
import type { LanesDataImpl, LanesDataSource } from './lanes-data';
import type { DrawingContext, WebGlContextAccess } from './web-gl-context-access';

/** What the picture shows, apart from the traces themselves. */
interface Shown {
  ratio: number;
  ticksPerPixel: number;
  /** In pixels of the canvas. */
  leftEdge: number;
  worldEnd: number;
  lastBlock: number;
  lastBlockStart: number;
}

/** Strokes reach a little beyond the data to which they belong. */
const kMarginPixels = 2;

/**
 * The picture of all traces. When the view has moved, what can still be seen is moved along, and only the rest is drawn; so
 * scrolling and following a recording cost a narrow strip for each frame. The picture moves by whole pixels of the display,
 * which keeps it sharp.
 */
export class LanesCanvasImpl {
  private shown: Shown | undefined;
  /** The first column behind everything that was drawn. */
  private emptyFrom = 0;
  /** In pixels of the page. */
  private size = { width: 0, height: 0 };

  constructor(
    private readonly lanesData: LanesDataImpl,
    private readonly lanesAccess: LanesDataSource,
    readonly canvas: Canvas,
    /** Never shown. */
    private readonly spare: Canvas,
  ) {}

  getDevicePixelRatio(): number {
    return globalThis.devicePixelRatio || 1;
  }

  /** In pixels of the page. */
  resize(width: number, height: number): void {
    const { canvas } = this;
    this.size = { width, height };
    const ratio = this.getDevicePixelRatio();
    const [columns, rows] = [Math.round(width * ratio), Math.round(height * ratio)];
    if (canvas.width === columns && canvas.height === rows) return;
    canvas.width = columns;
    canvas.height = rows;
    if (canvas.element) {
      canvas.element.style.width = `${columns / ratio}px`;
      canvas.element.style.height = `${rows / ratio}px`;
    }
    this.shown = undefined;
    this.emptyFrom = 0;
  }

  /** Gives the memory of its pictures back, until `resize` lays it out again. */
  release(): void {
    this.resize(0, 0);
    this.spare.width = 0;
    this.spare.height = 0;
  }

  /** Lanes are cleaned as they are drawn, and nobody draws those that are gone. */
  clear(): void {
    const { canvas } = this;
    canvas.clearRect(0, 0, canvas.width ?? 0, canvas.height ?? 0);
    this.shown = undefined;
    this.emptyFrom = 0;
  }

  /** What is dirty. False when the running fetches lag too far behind. */
  draw(access: WebGlContextAccess): boolean {
    const context = access.getInstance();
    // The page may be zoomed, or go to another display, before anybody says so.
    if (this.size.width > 0) this.resize(this.size.width, this.size.height);
    const width = this.canvas.width ?? 0;
    if (!context.hasContext() || width === 0) return true;
    const shown = this.followView(width);
    const dirtyRange = this.lanesData.lanesDirtyClientRangePix();
    const left = Math.max(0, Math.floor(dirtyRange.left));
    const dirtyRight = Math.min(width, Math.ceil(dirtyRange.right));
    const right = Math.min(dirtyRight, this.getEndOfData(dirtyRight, shown.ratio));
    const dirtyLanes: number[] = [];
    this.lanesData.validateWholeClientPixelRange(dirtyLanes);
    if (right < dirtyRight) {
      const waiting = new PixelRangeSTL(Math.max(left, right) / shown.ratio, dirtyRight / shown.ratio);
      for (const index of dirtyLanes) this.lanesAccess.lanes[index]?.data.invalidateClientPixelRange(waiting);
    }
    if (left >= right) return true;
    this.emptyFrom = Math.max(this.emptyFrom, right);
    let fetcherOk = true;
    for (const run of this.runsOf(dirtyLanes, context.maxHeight)) {
      if (!this.drawRun(context, run, left, right, shown)) fetcherOk = false;
    }
    return fetcherOk;
  }

  /**
   * In pixels of the canvas. Beyond, no lane has data yet, and once that part is empty it costs nothing until some arrive:
   * a view that follows a recording draws no more than what is new.
   */
  private getEndOfData(dirtyRight: number, ratio: number): number {
    const end = Math.max(0, Math.ceil((this.lanesData.getEndOfData() + kMarginPixels) * ratio));
    if (end >= dirtyRight) return end;
    if (end < this.emptyFrom) this.canvas.clearRect(end, 0, this.emptyFrom - end, this.canvas.height ?? 0);
    this.emptyFrom = Math.min(this.emptyFrom, end);
    return end;
  }

  /** Lanes one below the other, each run no higher than the graphics card can draw. */
  private runsOf(dirtyLanes: readonly number[], maxHeight: number): number[][] {
    const runs: number[][] = [];
    for (const index of dirtyLanes) {
      const run = runs.at(-1);
      const { top } = this.spanOf(run?.[0] ?? index, index);
      const { bottom } = this.spanOf(index, index);
      if (run?.at(-1) === index - 1 && bottom - top <= maxHeight) run.push(index);
      else runs.push([index]);
    }
    return runs;
  }

  /** In pixels of the canvas. */
  private spanOf(first: number, last: number): { top: number; bottom: number } {
    const ratio = this.getDevicePixelRatio();
    const { lanes } = this.lanesAccess;
    const [top, end] = [lanes[first], lanes[last]];
    const bottom = (end?.internalTopPixel ?? 0) + (end?.internalDataHeight ?? 0);
    return { top: Math.floor((top?.internalTopPixel ?? 0) * ratio), bottom: Math.ceil(bottom * ratio) };
  }

  private drawRun(context: DrawingContext, run: number[], left: number, right: number, shown: Shown): boolean {
    const { top, bottom } = this.spanOf(run[0] as number, run.at(-1) as number);
    const { ratio, leftEdge, ticksPerPixel } = shown;
    const { blockPixelMap } = this.lanesAccess.blocksView;
    const width = this.canvas.width ?? 0;
    const columns = right - left;
    const height = bottom - top;
    if (height <= 0) return true;
    context.resizeBiggerIfNeeded(width, height);
    context.prepareForNewFrame({ leftPix: left, topPix: top, width: columns, height });

    const withSignals = run.filter(index => (this.lanesAccess.lanes[index]?.signals.length ?? 0) > 0);
    const leftVirtual = (leftEdge + left) / ratio;
    const lastBlock = Math.min(
      blockPixelMap.virtualPixelToBlock(leftVirtual + columns / ratio),
      blockPixelMap.numberOfBlocks - 1,
    );
    let fetcherOk = true;
    if (withSignals.length > 0) {
      for (let block = Math.max(0, blockPixelMap.virtualPixelToBlock(leftVirtual)); block <= lastBlock; block++) {
        const place = calcBlockDrawParams(
          blockPixelMap.getBlockDataStartPix(block),
          blockPixelMap.getBlockDataWidthPixels(block),
          left / ratio,
          leftVirtual,
          columns / ratio,
          ratio,
        );
        if (!place || place.numPixToDraw <= 0) continue;
        const { startClientPix, startVPix, numPixToDraw, offsetXPixInBlock: offset } = place;
        const isOk = this.lanesData.drawLanesForBlock(
          startClientPix,
          startVPix,
          numPixToDraw,
          block,
          offset,
          ticksPerPixel,
          withSignals,
          width,
        );
        if (!isOk) fetcherOk = false;
      }
    }
    context.copyOntoLayer(this.canvas, left, columns, { leftPix: 0, topPix: top, width, height });
    return fetcherOk;
  }

  /** Moves the picture to where the view is now, and makes dirty what it lacks there. */
  private followView(width: number): Shown {
    const before = this.shown;
    const { blocksView } = this.lanesAccess;
    const { blockPixelMap } = blocksView;
    const ratio = this.getDevicePixelRatio();
    const lastBlock = blockPixelMap.numberOfBlocks - 1;
    const now: Shown = {
      ratio,
      ticksPerPixel: blockPixelMap.ticksPerPixel,
      leftEdge: Math.round((blocksView.scrollable?.leftEdgeVirtualPixel ?? 0) * ratio),
      worldEnd: blockPixelMap.getWorldLengthInVirtualPixels(),
      lastBlock,
      lastBlockStart: lastBlock < 0 ? 0 : blockPixelMap.getBlockDataStartPix(lastBlock),
    };
    this.shown = now;
    const moved = before ? now.leftEdge - before.leftEdge : 0;
    const isSameWorld =
      before?.ratio === ratio &&
      before.ticksPerPixel === now.ticksPerPixel &&
      before.lastBlock <= lastBlock &&
      (before.lastBlock < 0 || blockPixelMap.getBlockDataStartPix(before.lastBlock) === before.lastBlockStart);
    if (!before || !isSameWorld || Math.abs(moved) >= width) {
      this.lanesData.invalidate(width / ratio);
      return now;
    }
    if (moved !== 0) {
      this.movePicture(-moved);
      this.emptyFrom = Math.min(Math.max(0, this.emptyFrom - moved), width);
      this.lanesData.moveDirtyRanges(-moved / ratio);
      const gap = moved > 0 ? { left: width - moved, right: width } : { left: 0, right: -moved };
      this.lanesData.invalidateRange(gap.left / ratio, gap.right / ratio);
    }
    if (before.worldEnd !== now.worldEnd) {
      const leftVirtual = now.leftEdge / ratio;
      const start = Math.min(before.worldEnd, now.worldEnd) - leftVirtual - kMarginPixels;
      const end = Math.max(before.worldEnd, now.worldEnd) - leftVirtual + kMarginPixels;
      if (end > 0 && start < width / ratio) this.lanesData.invalidateRange(Math.max(0, start), end);
    }
    return now;
  }

  /** By way of another canvas: one that is drawn onto itself has to be read back first, which takes longer than all else. */
  private movePicture(columns: number): void {
    const { canvas, spare } = this;
    if (spare.width !== canvas.width) spare.width = canvas.width ?? 0;
    if (spare.height !== canvas.height) spare.height = canvas.height ?? 0;
    replacePicture(spare, canvas, 0);
    replacePicture(canvas, spare, columns);
  }
}

function replacePicture(target: Canvas, source: Canvas, x: number): void {
  const context = target.getContext('2d');
  if (!context) return;
  context.globalCompositeOperation = 'copy'; // nothing of the old picture stays below
  target.drawImageAtLocation(source, x, 0);
  context.globalCompositeOperation = 'source-over';
}
