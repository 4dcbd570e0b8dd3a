/*
 * Tests how chunks of values become writes to graphics memory, how dense items are thinned out
 * first, and how the WebGL context treats its canvas. A fake WebGL object records the uploads, so
 * what a draw did is checked as a list of places, each with the values written from there on. What
 * a draw sends depends on the draws before it, so the steps within a test must keep their order;
 * splice(0) empties the record between them.
 */
import { Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from 'libs/chart-dataset/chunk';
import type { DrawnChunk } from 'libs/chart-dataset/drawn-chunks';
import { Canvas } from 'libs/varn-canvas/canvas';
import { partialImpl } from 'libs/varn-testing/partial-impl';
import { expect, test } from 'vitest';
import { reducedLength, reduceItems, reductionFor } from './reduce-items';
import { rgbToWebGlColor, scaleAndShift2D, TraceDrawer } from './trace-drawer';
import { reclaimWebGlChunks } from './web-gl-buffers';
import { WebGlContextImpl } from './web-gl-context';

/** Graphics memory as plain arrays, in which each value stands once, behind two places that stay empty. */
class FakeGl {
  written: [place: number, ...values: number[]][] = [];
  private bound: { values: number[] } | undefined;
  isContextLost = () => false;
  createBuffer = () => ({ values: [] });
  deleteBuffer = () => {};
  scissor = () => {};
  viewport = () => {};
  /**
   * As in WebGL, an upload goes to the buffer bound last; the target is ignored.
   */
  bindBuffer = (_: number, buffer: { values: number[] }) => {
    this.bound = buffer;
  };
  bufferData = () => {};
  /**
   * A value takes four floats, which is 16 bytes, and only the first float is kept. The two empty
   * places in front are taken off, so a byte offset of 32 is place 0 and 64 is place 2.
   */
  bufferSubData = (_: number, offset: number, data: Float32Array) => {
    const values = [...data].filter((__, i) => i % 4 === 0);
    const place = offset / 16 - 2;
    this.written.push([place, ...values]);
    values.forEach((value, i) => {
      if (this.bound) this.bound.values[place + i] = value;
    });
  };
}

class FakeCanvas extends Canvas {
  constructor(private readonly gl: FakeGl | null) {
    super();
  }
  override getContext(): never {
    return this.gl as never;
  }
}

function open() {
  const gl = new FakeGl();
  const context = new WebGlContextImpl(new FakeCanvas(gl));
  const drawer = new TraceDrawer(partialImpl({ signals: [] }), 0, partialImpl({}), context);
  return { gl, context, drawer };
}

/**
 * Writes from the start of the chunk's memory, which is reused once it exists. A chunk that grows
 * is therefore given its earlier values again, together with the new ones.
 */
function fill(chunk: Chunk, values: number[], isFull = false): void {
  const buffer = chunk.get()?.buffer ?? chunk.createOrReuseChunkData(100);
  const data = new Float32Array(buffer, 0, values.length);
  data.set(values);
  chunk.getDataHandle()?.obj?.set(data);
  chunk.getDataHandle()?.obj?.setFull(isFull);
}

const item = (chunkIndexInBlock: number, nextChunkInBlock?: Chunk, isFilling = false) =>
  partialImpl<DrawnChunk>({
    chunkIndexInBlock,
    nextChunkInBlock,
    webGLChunkSpaceAsFloats: isFilling ? NUMBER_OF_ITEMS_PER_CHUNK + 1 : undefined,
  });

// The second fill repeats 1 and 2, yet only 3 and 4 are sent, to place 2, and a draw without news
// sends nothing. Once a next chunk has a value, that value is added behind the four, at place 4,
// and again only once.
test('while a chunk fills, only what is new is sent', () => {
  const { gl, drawer } = open();
  const chunk = new Chunk();
  const draw = (next?: Chunk) => drawer.createOrUpdateWebGlChunk(item(0, next, true), chunk, true, 1, 1);
  expect(draw()).toBeUndefined();
  fill(chunk, [1, 2]);
  const holder = draw();
  fill(chunk, [1, 2, 3, 4]);
  expect(draw()).toBe(holder);
  draw();
  expect(gl.written).toEqual([
    [0, 1, 2],
    [2, 3, 4],
  ]);
  expect(holder).toMatchObject({ hasOverlap: false, nonOverlappedDataLengthAsFloats: 4 });

  const next = new Chunk();
  fill(next, [9]);
  draw(next);
  draw(next);
  expect(gl.written.slice(2)).toEqual([[4, 9]]);
});

// The first number of each write is the place, so the value 0 goes to place 0 and once more to
// place 1. The repeated value is the overlap, which the length of 1 leaves out.
test('the last value of a finished block is there twice, and buffers that were taken away are made again', () => {
  const { gl, drawer } = open();
  const chunk = new Chunk();
  fill(chunk, [0], true);
  const draw = () => drawer.createOrUpdateWebGlChunk(item(0), chunk, false, 1, 1);
  expect(draw()).toMatchObject({ hasOverlap: true, nonOverlappedDataLengthAsFloats: 1 });
  const first = gl.written.splice(0);
  expect(first).toEqual([
    [0, 0],
    [1, 0],
  ]);
  reclaimWebGlChunks();
  draw();
  expect(gl.written).toEqual(first);
});

/**
 * The overrides only pass the call on; declared public here, they can be called from the test.
 */
class OpenDrawer extends TraceDrawer {
  override beginBlock(...args: Parameters<TraceDrawer['beginBlock']>) {
    super.beginBlock(...args);
  }
  override drawChunk(...args: Parameters<TraceDrawer['drawChunk']>) {
    return super.drawChunk(...args);
  }
}

// An item is 1000 pixels wide and the area only 100, so a lone 5 is written twice to give the line
// an end. The 6 then overwrites the held copy at place 1 and is itself held at place 2, until the
// first value of the next chunk, 7, takes that place.
test('a signal that is slower than the pixels is held at its last value, until the next one comes', () => {
  const gl = new FakeGl();
  const utility = { setUniforms: () => {}, setBuffersAndAttributes: () => {} };
  const drawer = new OpenDrawer(
    partialImpl({ signals: [] }),
    0,
    partialImpl({}),
    new WebGlContextImpl(new FakeCanvas(gl), utility as never),
  );
  const format = {
    getChunkOverLapAsItems: () => 1,
    setContextToUseProgram: () => {},
    getWebGlProgramInfo: () => ({}),
    drawItems: () => {},
  };
  const chunk = new Chunk();
  const draw = (numberOfChunks: number, next?: Chunk) => {
    const place = { startClientPixel: 0, columns: 100, offsetInBlock: 0, ticksPerPixel: 1, devicePixelRatio: 1 };
    const area = { leftPix: 0, topPix: 0, width: 100, height: 50 };
    const block = {
      isFilling: true,
      numberOfChunks,
      pixelsPerItem: 1000,
      ...{ isDense: false, reduction: 1, isPaired: false, spread: 0 },
      range: { min: 0, max: 1 },
    };
    drawer.beginBlock(
      { ...place, ...block, area, format: format as never },
      partialImpl({ color: { r: 0, g: 0, b: 0 } }),
    );
    drawer.drawChunk({ ...item(0, next, true), chunk }, 0, 0, 2);
    return gl.written.splice(0);
  };
  fill(chunk, [5]);
  expect(draw(1)).toEqual([
    [0, 5],
    [1, 5],
  ]);
  fill(chunk, [5, 6], true);
  expect(draw(1)).toEqual([
    [1, 6],
    [2, 6],
  ]);
  const next = new Chunk();
  fill(next, [7]);
  expect(draw(2, next)).toEqual([[2, 7]]);
});

// With a reduction of 2, each run of four items leaves two. 1, 5, 3, 2 become 1 and 5, while the 7
// waits until its run is complete; 7, 8, 6, 9 then become 6 and 9, and the 4 waits. Another
// reduction makes what was sent useless, so all nine items are sent from place 0.
test('dense items are reduced to their extremes, step by step as they arrive', () => {
  const { gl, drawer } = open();
  const chunk = new Chunk();
  const draw = (reduction: number) =>
    drawer.createOrUpdateWebGlChunk(item(0, undefined, true), chunk, true, 1, 1, reduction);
  fill(chunk, [1, 5, 3, 2, 7]);
  draw(2);
  fill(chunk, [1, 5, 3, 2, 7, 8, 6, 9, 4]);
  draw(2);
  expect(gl.written.splice(0)).toEqual([
    [0, 1, 5],
    [2, 6, 9],
  ]);
  draw(1); // another zoom
  expect(gl.written).toEqual([[0, 1, 5, 3, 2, 7, 8, 6, 9, 4]]);
});

// The last case has a run of only one item, 5, which fills both of its places, so five items give
// a length of four.
test.each([
  ['in the order in which they occur', [4, 1, 2, 3], [4, 1]],
  ['without gaps', [Number.NaN, 2, 1, Number.NaN], [2, 1]],
  ['a gap when there is nothing else', [Number.NaN, Number.NaN, Number.NaN, Number.NaN], [Number.NaN, Number.NaN]],
  ['also of a run that is cut short', [1, 2, 3, 4, 5], [1, 4, 5, 5]],
])('reduced items are the extremes, %s', (_, items, expected) => {
  const length = reducedLength(items.length, 2, true);
  const reduced = new Float32Array(length);
  reduceItems(Float32Array.from(items), 2, 0, length, reduced);
  expect([...reduced]).toEqual(expected);
});

// Two items are the least that can show both extremes of a pixel. For 80 items per pixel the
// reduction must thus be above 20 and at most 40.
test('there are always some items for each pixel, but never many', () => {
  for (const perPixel of [2, 3, 10, 39.9, 80]) {
    const drawn = perPixel / reductionFor(perPixel);
    expect(drawn).toBeGreaterThanOrEqual(2);
    expect(drawn).toBeLessThan(4);
  }
  expect(reductionFor(0.1)).toBe(1);
});

// Fractions are cut off, and each side is judged by itself: 5000 is taken although the height that
// comes with it is refused.
test('the canvas only grows, and refuses sizes that cannot be meant', () => {
  const { context } = open();
  const size = () => [context.canvas().width, context.canvas().height];
  context.resizeBiggerIfNeeded(800, 600.7);
  context.resizeBiggerIfNeeded(400, 300);
  expect(size()).toEqual([800, 600]);
  context.resizeBiggerIfNeeded(5000, 2 ** 31);
  context.resizeBiggerIfNeeded(10_000_000, 100);
  expect(size()).toEqual([5000, 600]);
});

// Both calls must return without throwing, although there is nothing to draw with.
test('without WebGL there is no context, and frames do nothing', () => {
  const context = new WebGlContextImpl(new FakeCanvas(null));
  context.prepareForNewFrame();
  context.copyOntoLayer(new Canvas(), 0, 10, { leftPix: 0, topPix: 0, width: 10, height: 10 });
  expect([context.initialisedOk(), context.hasContext()]).toEqual([false, false]);
});

// The matrix is stored column by column, with the shift from index 12 on. The first two arguments
// are the shift and the last two the scale: the point (10, 10) goes to 10 * 3 + 1 = 31 and 10 * 4
// + 2 = 42.
test('colours and places as the graphics card takes them', () => {
  expect(rgbToWebGlColor({ r: 255, g: 128, b: 0 })).toEqual([1, 128 / 255, 0]);
  const matrix = scaleAndShift2D(1, 2, 3, 4);
  const map = (row: number) => 10 * matrix[row]! + 10 * matrix[4 + row]! + matrix[12 + row]!;
  expect([map(0), map(1)]).toEqual([31, 42]);
});
