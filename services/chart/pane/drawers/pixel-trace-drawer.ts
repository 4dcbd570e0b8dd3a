import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { DrawnChunk } from 'libs/chart-dataset/drawn-chunks';
import type { Signal } from 'libs/chart-dataset/signal';
import type { PixelContext } from './pixel-context';
import { runLengthFor } from './reduce-items';
import { kTraceWidth, type PlaceInBlock, SignalDrawer, type TracesLane } from './signal-drawer';
import { type DensePiece, type Pen, strokeDensePiece, strokeLine } from './stroke-line';

/** Values from here on are gaps, as those that are no numbers. */
const kGap = 3e38;

/** Without a graphics card, straight from the fetched items: of each run within a pixel only the extremes are drawn. */
export class PixelTraceDrawer extends SignalDrawer {
  /** How many items lie within a pixel of the canvas. */
  private runLength = 1;
  private pixelsPerItem = 1;
  /** In items, from the start of a run. */
  private middleOfRun = 0;
  private place: PlaceInBlock | undefined;
  private pen: Pen = { reach: 1, color: 0 };
  // From the top of the frame.
  private yOfZero = 0;
  private pixelsPerUnit = 1;
  /** The last one of the chunk that was drawn before this one. */
  private valueBefore = Number.NaN;
  private readonly piece = makePiece();
  private readonly nextPiece = makePiece();

  constructor(
    traceInfoAccess: TracesLane,
    signalIndex: number,
    dataAccess: DatasetDataAccess,
    private readonly context: PixelContext,
  ) {
    super(traceInfoAccess, signalIndex, dataAccess);
  }

  protected canDraw(): boolean {
    return true;
  }

  protected beginBlock(place: PlaceInBlock, { color: { r, g, b } }: Signal): void {
    const { context } = this;
    const { area, range, pixelsPerItem, devicePixelRatio } = place;
    context.limitTo(place.startClientPixel, place.columns, area);
    this.place = place;
    this.pixelsPerItem = pixelsPerItem;
    // The same runs as on a graphics card: others would have other extremes.
    const runLength = runLengthFor(1 / pixelsPerItem, place.areExtremes);
    this.runLength = runLength;
    this.middleOfRun = (place.areExtremes && runLength > 1 ? runLength : runLength - 1) / 2;
    this.pen = {
      reach: (kTraceWidth / 2) * devicePixelRatio + 0.5,
      color: (Math.round(b) << 16) | (Math.round(g) << 8) | Math.round(r),
    };
    this.pixelsPerUnit = Math.round(area.height) / (range.max - range.min);
    this.yOfZero = Math.round(area.topPix) - context.top + range.max * this.pixelsPerUnit;
    this.valueBefore = Number.NaN;
  }

  protected drawChunk(
    { chunk, nextChunkInBlock, chunkIndexInBlock }: DrawnChunk,
    startX: number,
    firstInRange: number,
    endInRange: number,
  ): number {
    const items = chunk?.get();
    const { place, runLength, context } = this;
    if (!place || !items?.length) return 0;
    const isFull = chunk?.getIsFull() ?? false;
    // A run that is not complete would have to be drawn again over what it was.
    const held = isFull ? items.length : items.length - (items.length % runLength);
    const first = firstInRange - (firstInRange % runLength);
    const end = Math.min(held, endInRange + runLength);
    const isLast = !place.isFilling && chunkIndexInBlock === place.numberOfChunks - 1;
    const behind = isLast ? items[items.length - 1] : nextChunkInBlock?.get()?.[0];
    const draw = place.pixelsPerItem >= 1 ? this.drawLine : this.drawDenseLine;
    draw.call(this, items, first, end, startX - context.left, behind ?? Number.NaN);
    return Math.max(0, held - runLength);
  }

  /** Also a single sample at the end is seen, since the last value is followed by itself. */
  private drawLine(items: Float32Array, first: number, end: number, startX: number, behind: number): void {
    const { pen, pixelsPerItem } = this;
    const { frame } = this.context;
    let x = 0;
    let y = Number.NaN;
    for (let i = first; i <= end; i++) {
      const nextX = startX + i * pixelsPerItem;
      const nextY = this.yOf(items[i] ?? behind);
      strokeLine(frame, x, y, nextX, nextY, pen);
      x = nextX;
      y = nextY;
    }
  }

  /** Run by run, each of which takes the line half the way to its neighbours. */
  private drawDenseLine(items: Float32Array, first: number, end: number, startX: number, behind: number): void {
    const { runLength, pixelsPerItem, pen } = this;
    const { frame } = this.context;
    let { piece, nextPiece: next } = this;
    let before = first > 0 ? (items[first - 1] as number) : this.valueBefore;
    let topBefore = Number.POSITIVE_INFINITY;
    let bottomBefore = Number.NEGATIVE_INFINITY;
    piece.width = next.width = runLength * pixelsPerItem;
    // A piece is drawn once the one behind it is known.
    for (let start = first; start < end + runLength; start += runLength) {
      const runEnd = Math.min(start + runLength, items.length);
      next.top = next.topNearby = Number.POSITIVE_INFINITY;
      next.bottom = next.bottomNearby = Number.NEGATIVE_INFINITY;
      if (start < end) {
        this.findPiece(next, items, start, runEnd, before, items[runEnd] ?? behind);
        next.x = startX + (start + this.middleOfRun) * pixelsPerItem;
        before = items[runEnd - 1] as number;
      }
      if (start > first && piece.top <= piece.bottom) {
        piece.topNearby = Math.min(topBefore, piece.top, next.top);
        piece.bottomNearby = Math.max(bottomBefore, piece.bottom, next.bottom);
        strokeDensePiece(frame, piece, pen);
      }
      topBefore = piece.top;
      bottomBefore = piece.bottom;
      [piece, next] = [next, piece];
    }
    this.valueBefore = end === items.length ? before : Number.NaN;
  }

  private findPiece(
    piece: DensePiece,
    items: Float32Array,
    start: number,
    end: number,
    before: number,
    after: number,
  ): void {
    let low = kGap;
    let high = -kGap;
    for (let i = start; i < end; i++) {
      const value = items[i] as number; // a gap is neither less nor more than anything
      if (value < low) low = value;
      if (value > high) high = value;
    }
    if (low > high) return;
    const from = halfWay(items[start] as number, before, low);
    const to = halfWay(items[end - 1] as number, after, high);
    piece.start = this.yOf(from);
    piece.end = this.yOf(to);
    piece.top = this.yOf(Math.max(high, from, to));
    piece.bottom = this.yOf(Math.min(low, from, to));
  }

  private yOf(value: number): number {
    return Math.abs(value) < kGap ? this.yOfZero - value * this.pixelsPerUnit : Number.NaN;
  }
}

/** From a value to its neighbour. Beside a gap the line ends at the value; within one, at what else there is. */
function halfWay(value: number, neighbour: number, other: number): number {
  if (!(Math.abs(value) < kGap)) return other;
  return Math.abs(neighbour) < kGap ? (value + neighbour) / 2 : value;
}

const makePiece = (): DensePiece => ({
  ...{ x: 0, width: 1, start: 0, end: 0, top: 0, bottom: 0 },
  ...{ topNearby: 0, bottomNearby: 0 },
});
