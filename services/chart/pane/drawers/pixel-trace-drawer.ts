import { type Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import type { DatasetDataAccess } from 'libs/chart-dataset/data-access';
import type { DrawnChunk } from 'libs/chart-dataset/drawn-chunks';
import type { Signal } from 'libs/chart-dataset/signal';
import type { PixelContext } from './pixel-context';
import { reducedLength, reduceItems, valueBehind } from './reduce-items';
import {
  isHeldToPresent,
  kLeastTurn,
  kOnBorder,
  kTraceWidth,
  kUnsureItems,
  type PlaceInBlock,
  SignalDrawer,
  type TracesLane,
} from './signal-drawer';
import { ColumnFiller, type Pen, strokeLine } from './stroke-line';

/** Values from here on are gaps, as those that are no numbers. */
const kGap = 3e38;
/** In pixels. What lies further outside the lane is drawn as if it were there. */
const kFarthest = 1e6;
/** In pixels. Every other one of such short strokes is covered by the ends of those beside it. */
const kShortWay = 0.25;

/** Without a graphics card: the same strokes, worked out in the same way (`web-gl-formats.ts`), on the pixels of a frame. */
export class PixelTraceDrawer extends SignalDrawer {
  private place: PlaceInBlock | undefined;
  private pen: Pen = { reach: 1, color: 0 };
  // From the top of the frame.
  private yOfZero = 0;
  private pixelsPerUnit = 1;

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
    const { area, range, devicePixelRatio } = place;
    context.limitTo(place.startClientPixel, place.columns, area);
    this.place = place;
    this.pen = {
      reach: (kTraceWidth / 2) * devicePixelRatio + 0.5,
      color: (Math.round(b) << 16) | (Math.round(g) << 8) | Math.round(r),
    };
    this.pixelsPerUnit = Math.round(area.height) / (range.max - range.min);
    this.yOfZero = Math.round(area.topPix) - context.top + range.max * this.pixelsPerUnit;
  }

  protected drawChunk(drawn: DrawnChunk, startX: number, firstInRange: number, endInRange: number): number {
    const { chunk, nextChunkInBlock, chunkIndexInBlock } = drawn;
    const { place } = this;
    const items = chunk?.get();
    if (!place || !chunk || !items?.length) return 0;
    const { reduction } = place;
    const length = reducedLength(items.length, reduction, chunk.getIsFull());
    if (length === 0) return 0;
    const first = Math.floor(firstInRange / reduction);
    const last = Math.min(length, Math.ceil(endInRange / reduction));
    const values = reduction === 1 ? items : reducedItemsOf(chunk, items, reduction, first, last);
    const isLast = place.isFilling ? isHeldToPresent(place, drawn) : chunkIndexInBlock === place.numberOfChunks - 1;
    const behind = isLast ? values[length - 1] : valueBehind(nextChunkInBlock, reduction)?.[0];
    const end = Math.min(last, behind === undefined ? length - 1 : length);
    this.findHeights(values, length, behind ?? Number.NaN, first - kItemsBefore, end + kItemsBehind);
    this.drawStrokes(first, end, startX - this.context.left, place);
    return Math.max(0, length - kUnsureItems) * reduction;
  }

  /** Into `heights`; no numbers where there is nothing. Behind the chunk there is only the value to which its line leads. */
  private findHeights(values: Float32Array, length: number, behind: number, first: number, end: number): void {
    const { yOfZero, pixelsPerUnit } = this;
    for (let item = first, place = 0; item < end; item++, place++) {
      const value = item < 0 || item > length ? Number.NaN : item < length ? (values[item] as number) : behind;
      heights[place] =
        Math.abs(value) < kGap
          ? Math.max(-kFarthest, Math.min(kFarthest, yOfZero - value * pixelsPerUnit))
          : Number.NaN;
    }
  }

  private drawStrokes(
    first: number,
    last: number,
    startX: number,
    { isDense, isPaired, spread, reduction, pixelsPerItem }: PlaceInBlock,
  ): void {
    const { pen } = this;
    const { frame } = this.context;
    const columns = new ColumnFiller(frame, pen);
    const width = reduction * pixelsPerItem;
    const xOf = (item: number) => startX + (item + (item % 2) * spread) * width;
    const columnOf = (item: number) =>
      Math.floor(startX + (isPaired ? item - (item & 1) + (1 + spread) / 2 : item) * width + kOnBorder);
    const areClose = isPaired || width <= 0.5;
    for (let item = first, place = kItemsBefore; item < last; item++, place++) {
      const start = heights[place] as number;
      const end = heights[place + 1] as number;
      const way = end - start;
      if (Number.isNaN(start) || (areClose && item % 2 === 1 && Math.abs(way) < kShortWay)) continue;
      if (Number.isNaN(end)) {
        const x = xOf(item);
        strokeLine(frame, x, start, x, start, pen); // may be the only one between gaps
        continue;
      }
      if (isDense) {
        // Upwards and downwards alike: as if the way led to larger numbers.
        const side = way < 0 ? -1 : 1;
        const from = side * start;
        const to = side * end;
        const before = or(side * (heights[place - 1] as number), from);
        const earlier = or(side * (heights[place - 2] as number), before);
        const after = or(side * (heights[place + 2] as number), to);
        const later = or(side * (heights[place + 3] as number), after);
        const length = to - from;
        const turn = Math.min(length, Math.max(before - from, to - after));
        const beyond = Math.max(0, from - Math.min(before, earlier)) + Math.max(0, Math.max(after, later) - to);
        if (turn >= kLeastTurn || length - beyond >= kLeastTurn) {
          const column = columnOf(item);
          const endColumn = columnOf(item + 1);
          columns.fill(column, start, start);
          if (column === endColumn) columns.fill(column, end, end);
          else {
            // The way to a column belongs to it, but for heights that the one before reaches anyway.
            let reached = from;
            if (columnOf(item - 1) === column) reached = Math.max(reached, before);
            if (columnOf(item - 2) === column) reached = Math.max(reached, earlier);
            columns.fill(endColumn, side * Math.min(reached, to), end);
          }
          continue;
        }
      }
      strokeLine(frame, xOf(item), start, xOf(item + 1), end, pen);
    }
    columns.end();
  }
}

/** Around the strokes of a part, as many values decide how they look. */
const kItemsBefore = 2;
const kItemsBehind = 3;
const heights = new Float64Array(kItemsBefore + NUMBER_OF_ITEMS_PER_CHUNK + kItemsBehind);

const or = (y: number, other: number): number => (Number.isNaN(y) ? other : y);

const reducedItems = new Float32Array(NUMBER_OF_ITEMS_PER_CHUNK);
/** Of full chunks. A zoom draws all that is in view with every frame, for the most part reduced in the same way. */
const knownReductions = new WeakMap<Float32Array, { reduction: number; values: Float32Array }>();

/** Valid from the first to the last one and around them, until the next call. */
function reducedItemsOf(
  chunk: Chunk,
  items: Float32Array,
  reduction: number,
  first: number,
  last: number,
): Float32Array {
  const length = reducedLength(items.length, reduction, chunk.getIsFull());
  // A narrow strip, as of a view that scrolls, is not worth the memory.
  if (!chunk.getIsFull() || last - first < length / 16) {
    reduceItems(
      items,
      reduction,
      Math.max(0, first - kItemsBefore),
      Math.min(length, last + kItemsBehind),
      reducedItems,
    );
    return reducedItems;
  }
  const known = knownReductions.get(items);
  if (known?.reduction === reduction) return known.values;
  const values = new Float32Array(length);
  reduceItems(items, reduction, 0, length, values);
  knownReductions.set(items, { reduction, values });
  return values;
}
