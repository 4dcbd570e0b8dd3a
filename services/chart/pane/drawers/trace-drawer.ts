/*
 * Draws a signal's trace with WebGL, keeping the values of each chunk in a graphics buffer so that
 * redrawing can send just what is new. beginBlock sets the columns, viewport and scale for a run
 * of chunks, and drawChunk depends on that state. For each chunk, createOrUpdateWebGlChunk keeps,
 * extends or replaces the buffer, whose handle lives on the chunk itself; then the chunk's own
 * shift is set and its strokes are drawn.
 */
import { type Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { DrawnChunk } from 'libs/chart-dataset/drawn-chunks';
import type { Signal } from 'libs/chart-dataset/signal';
import type { RGB } from 'libs/color/utility';
import type { ProgramInfo } from 'twgl.js';
import { reducedLength, reduceItems, valueBehind } from './reduce-items';
import {
  isHeldToPresent,
  kTraceWidth,
  kUnsureItems,
  type PlaceInBlock,
  SignalDrawer,
  type TracesLane,
} from './signal-drawer';
import type { WebGlBufferHandle, WebGlBufferHolder } from './web-gl-buffers';
import type { WebGlContextImpl } from './web-gl-context';

export const rgbToWebGlColor = ({ r, g, b }: RGB): [number, number, number] => [r / 255, g / 255, b / 255];

/** Maps (x, y) to (sx · x + tx, sy · y + ty); column by column. */
export const scaleAndShift2D = (tx: number, ty: number, sx: number, sy: number): number[] => [
  ...[sx, 0, 0, 0],
  ...[0, sy, 0, 0],
  ...[0, 0, 1, 0],
  ...[tx, ty, 0, 1],
];

/**
 * Scratch space shared by all drawers: what it holds must be uploaded before another chunk is
 * reduced.
 */
const reducedItems = new Float32Array(NUMBER_OF_ITEMS_PER_CHUNK);

/** By the graphics card. */
export class TraceDrawer extends SignalDrawer {
  private width = 0;
  private place: PlaceInBlock | undefined;
  private uniforms = {
    transform: [] as number[],
    traceColor: [0, 0, 0],
    halfSize: [0, 0],
    origin: [0, 0],
    radius: 0,
    spread: 0,
    isDense: 0,
    isPaired: 0,
    /** In the chunk's buffer. Strokes look at the values beside theirs. */
    lastItem: 0,
  };

  constructor(
    traceInfoAccess: TracesLane,
    signalIndex: number,
    dataAccess: DatasetDataAccess,
    readonly webGlContext: WebGlContextImpl,
  ) {
    super(traceInfoAccess, signalIndex, dataAccess);
  }

  /**
   * The chunk in graphics memory, with as little as possible sent there. Its last value is followed by the first one of the
   * next chunk; at the end of the data by itself, so that a single sample is seen too.
   */
  createOrUpdateWebGlChunk(
    { nextChunkInBlock, chunkIndexInBlock, webGLChunkSpaceAsFloats }: DrawnChunk,
    chunk: Chunk | undefined,
    isFilling: boolean,
    numberOfChunks: number,
    overlap: number,
    reduction = 1,
  ): WebGlBufferHolder | undefined {
    const items = chunk?.get();
    if (!chunk || !items?.length) return undefined;
    const length = reducedLength(items.length, reduction, chunk.getIsFull());
    if (length === 0) return undefined;

    const { webGlContext } = this;
    const known = chunk.webGlBufferHandle as WebGlBufferHandle | undefined;
    // Values reduced by another factor stand for other items, so this buffer cannot be extended.
    // Releasing it empties the handle, and a new one is made below.
    if (known?.obj && known.obj.reduction !== reduction) webGlContext.releaseBuffer(known);
    const holder = known?.obj ?? undefined;
    const isLast = !isFilling && chunkIndexInBlock === numberOfChunks - 1;
    const next = isLast ? undefined : valueBehind(nextChunkInBlock, reduction);
    const lacksItems = !holder || holder.nonOverlappedDataLengthAsFloats < length;
    // Nothing is sent if the buffer has enough values and either has the one behind them or there
    // is none to add yet.
    if (known && holder && !lacksItems && (holder.hasOverlap || !(isLast || next?.length))) {
      known.setUsed();
      return holder;
    }

    // The room counted in reduced values, with the value behind kept apart: 1001 at reduction 4
    // gives 1000 / 4 + 1 = 251.
    const space = webGLChunkSpaceAsFloats && Math.ceil((webGLChunkSpaceAsFloats - 1) / reduction) + 1;
    const fits = holder !== undefined && holder.spaceAsFloats >= length + overlap;
    const data = reduction === 1 ? items : reducedItems.subarray(0, length);
    if (reduction > 1) {
      // What the buffer has already is not looked at, but for the value that may have to be repeated.
      const first = fits ? Math.min(holder.nonOverlappedDataLengthAsFloats, length - 2) : 0;
      // Slots before `first` may hold another chunk's values, which the update skips. With 100
      // values held and a length of 100, `first` is 98, so the last value is there to be repeated.
      reduceItems(items, reduction, first, length, reducedItems);
    }
    const behind = isLast ? data.subarray(length - 1) : next;
    const handle = fits
      ? webGlContext.updateWebGlBufferHandle(known as WebGlBufferHandle, data, overlap, behind)
      : webGlContext.createWebGlBufferHandle(data, overlap, behind, space);
    if (known && handle !== known) webGlContext.releaseBuffer(known);
    chunk.webGlBufferHandle = handle;
    // A new buffer is marked with reduction 1. Without this line the next call at a higher
    // reduction would release it and send everything again.
    if (handle.obj) handle.obj.reduction = reduction;
    handle.setUsed();
    return handle.obj ?? undefined;
  }

  copyOntoLayer(...place: Parameters<WebGlContextImpl['copyOntoLayer']>): void {
    this.webGlContext.copyOntoLayer(...place);
  }

  protected canDraw(): boolean {
    return this.webGlContext.hasContext();
  }

  protected beginBlock(place: PlaceInBlock, signal: Signal): void {
    const { webGlContext } = this;
    const { startClientPixel, columns, devicePixelRatio, area, range, pixelsPerItem, reduction, isPaired } = place;
    webGlContext.limitToColumns(startClientPixel, columns);
    const { left, bottom, width, height } = webGlContext.viewportForLane(area);
    this.width = width;
    this.place = place;
    // Clip space is 2 wide. At 800 pixels, 0.5 pixels per item and reduction 4, a value takes 2 ·
    // 4 · 0.5 / 800 = 0.005 of it, or 2 pixels.
    const scaleX = (2 * reduction * pixelsPerItem) / width;
    const scaleY = 2 / (range.max - range.min);
    this.uniforms = {
      transform: scaleAndShift2D(0, -1 - range.min * scaleY, scaleX, scaleY),
      traceColor: rgbToWebGlColor(signal.color),
      halfSize: [width / 2, height / 2],
      origin: [left, bottom],
      radius: (kTraceWidth / 2) * devicePixelRatio,
      spread: place.spread,
      isDense: place.isDense ? 1 : 0,
      isPaired: isPaired ? 1 : 0,
      lastItem: 0,
    };
  }

  /**
   * The range counts items, the buffer reduced values: at reduction 4, items 10 to 50 give first =
   * 2 and end = 14, one more than ceil(50 / 4), so that the final stroke has a point to lead to.
   * Answers how many items the buffer stands for, less the last kUnsureItems values.
   */
  protected drawChunk(item: DrawnChunk, startX: number, firstInRange: number, endInRange: number): number {
    const { webGlContext, uniforms, place } = this;
    if (!place) return 0;
    const { format, isFilling, numberOfChunks, reduction } = place;
    const overlap = format.getChunkOverLapAsItems();
    const isHeld = isHeldToPresent(place, item);
    const canGrow = isFilling && !isHeld;
    const holder = this.createOrUpdateWebGlChunk(item, item.chunk, canGrow, numberOfChunks, overlap, reduction);
    if (!holder) return 0;
    const held = holder.nonOverlappedDataLengthAsFloats;
    const first = Math.floor(firstInRange / reduction);
    const known = held + (holder.hasOverlap ? overlap : 0);
    const end = Math.min(known, Math.ceil(endInRange / reduction) + 1);
    uniforms.lastItem = known - 1;
    // Element 12 is the matrix's horizontal shift. A chunk that starts 200 pixels into a lane 800
    // wide gets 2 · 200 / 800 - 1 = -0.5.
    uniforms.transform[12] = (2 * (startX - place.area.leftPix)) / this.width - 1;
    format.setContextToUseProgram(webGlContext);
    const program = format.getWebGlProgramInfo() as ProgramInfo;
    webGlContext.setBuffersAndAttributes(program, holder.buffer);
    webGlContext.setUniforms(program, uniforms);
    format.drawItems(first, end - first);
    // Makes the next call write the value behind anew, if there is one, instead of keeping the one
    // drawn now.
    if (isHeld) holder.hasOverlap = false;
    return Math.max(0, held - kUnsureItems) * reduction;
  }
}

export const createTraceDrawer = (
  lane: TracesLane,
  signalIndex: number,
  dataAccess: DatasetDataAccess,
  context: WebGlContextImpl,
): TraceDrawer => new TraceDrawer(lane, signalIndex, dataAccess, context);
