import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { DrawnChunk } from 'libs/chart-dataset/drawn-chunks';
import type { Signal } from 'libs/chart-dataset/signal';
import type { PixelContext } from './pixel-context';
import { runLengthFor } from './reduce-items';
import { isHeldToPresent, kTraceWidth, type PlaceInBlock, SignalDrawer, type TracesLane } from './signal-drawer';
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
  private isFull = false;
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

  protected drawChunk(drawn: DrawnChunk, startX: number, firstInRange: number, endInRange: number): number {
    const { chunk, nextChunkInBlock, chunkIndexInBlock } = drawn;
    const items = chunk?.get();
    const { place, runLength, context } = this;
    if (!place || !items?.length) return 0;
    const isFull = chunk?.getIsFull() ?? false;
    this.isFull = isFull;
    // A run that is not complete would have to be drawn again over what it was.
    const held = isFull ? items.length : items.length - (items.length % runLength);
    const first = firstInRange - (firstInRange % runLength);
    const end = Math.min(held, endInRange + runLength);
    const isLast = place.isFilling ? isHeldToPresent(place, drawn) : chunkIndexInBlock === place.numberOfChunks - 1;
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
    const { runLength, pixelsPerItem, pen, yOfZero, pixelsPerUnit } = this;
    const { frame } = this.context;
    // A narrow strip, as of a view that scrolls, is not worth the memory.
    const isMostOfIt = this.isFull && end - first > items.length / 2;
    const known = isMostOfIt ? runsOf(items, runLength) : undefined;
    let { piece, nextPiece: next } = this;
    let topBefore = Number.POSITIVE_INFINITY;
    let bottomBefore = Number.NEGATIVE_INFINITY;
    piece.width = next.width = runLength * pixelsPerItem;
    // A piece is drawn once the one behind it is known.
    for (let start = first; start < end + runLength; start += runLength) {
      next.top = next.topNearby = Number.POSITIVE_INFINITY;
      next.bottom = next.bottomNearby = Number.NEGATIVE_INFINITY;
      if (start < end) {
        const runEnd = Math.min(start + runLength, items.length);
        const isKnown = known && start > 0 && runEnd < items.length;
        const place = isKnown ? (start / runLength) * kValuesPerRun : 0;
        const values = isKnown ? known : run;
        if (!isKnown) {
          const before = start > 0 ? (items[start - 1] as number) : this.valueBefore;
          findRun(items, start, runEnd, before, items[runEnd] ?? behind, run, 0);
        }
        const high = values[place + 2] as number;
        if (!Number.isNaN(high)) {
          next.start = yOfZero - (values[place] as number) * pixelsPerUnit;
          next.end = yOfZero - (values[place + 1] as number) * pixelsPerUnit;
          next.top = yOfZero - high * pixelsPerUnit;
          next.bottom = yOfZero - (values[place + 3] as number) * pixelsPerUnit;
        }
        next.x = startX + (start + this.middleOfRun) * pixelsPerItem;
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
    this.valueBefore = end === items.length ? (items[end - 1] as number) : Number.NaN;
  }

  private yOf(value: number): number {
    return Math.abs(value) < kGap ? this.yOfZero - value * this.pixelsPerUnit : Number.NaN;
  }
}

/** Where the line enters and leaves the run, and its highest and lowest value on the way. */
const kValuesPerRun = 4;
/** Shorter ones are found as quickly as they are read. */
const kLeastKnownRun = 8;

const run = new Float32Array(kValuesPerRun);

interface KnownRuns {
  runLength: number;
  values: Float32Array;
}
/** Of full chunks. A zoom draws all that is in view with every frame, for the most part from runs of the same length. */
const knownRuns = new WeakMap<Float32Array, KnownRuns>();

/** The first and the last run depend on the chunks beside this one, and are not among them. */
function runsOf(items: Float32Array, runLength: number): Float32Array | undefined {
  if (runLength < kLeastKnownRun) return undefined;
  const known = knownRuns.get(items);
  if (known?.runLength === runLength) return known.values;
  const size = Math.ceil(items.length / runLength) * kValuesPerRun;
  const values = known && known.values.length >= size ? known.values : new Float32Array(size);
  for (let start = runLength, place = kValuesPerRun; start + runLength < items.length; start += runLength) {
    const end = start + runLength;
    findRun(items, start, end, items[start - 1] as number, items[end] as number, values, place);
    place += kValuesPerRun;
  }
  knownRuns.set(items, { runLength, values });
  return values;
}

function findRun(
  items: Float32Array,
  start: number,
  end: number,
  before: number,
  after: number,
  into: Float32Array,
  place: number,
): void {
  let low = kGap;
  let high = -kGap;
  for (let i = start; i < end; i++) {
    const value = items[i] as number; // a gap is neither less nor more than anything
    if (value < low) low = value;
    if (value > high) high = value;
  }
  const from = halfWay(items[start] as number, before, low);
  const to = halfWay(items[end - 1] as number, after, high);
  into[place] = from;
  into[place + 1] = to;
  into[place + 2] = low > high ? Number.NaN : Math.max(high, from, to);
  into[place + 3] = Math.min(low, from, to);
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
