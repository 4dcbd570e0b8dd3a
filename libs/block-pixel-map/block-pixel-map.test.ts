/*
 * Checks the layout, conversions, zooming and recording of a map against a small dataset held in
 * memory. Most tests build a fixed map with `mapOf`, whose headers of 5 pixels keep the expected
 * numbers easy to work out by hand. The recording tests change the dataset under a living map: a
 * block begins, the map is told how much of it to display, then the block ends. One test uses
 * repeatable random layouts to check that conversions can be reversed.
 */
import { BlockHeaderType } from 'libs/chart-dataset/block-header-type';
import { expect, test, vi } from 'vitest';
import {
  BlockPixelMap,
  type BlockPixelMapEvent,
  type BlockPixelMapOptions,
  kMinTicksPerPixel,
} from './block-pixel-map';
import { BlockPixelMapMode } from './block-pixel-map-mode';
import type { SamplingTickSource } from './recording-ticks-updater';

const { FirstBlockInDataset, Default } = BlockHeaderType;
/**
 * `toEqual` ignores object types, so these plain records can be compared with the positions that
 * the map returns.
 */
const at = (blockIndex: number, offsetInBlock: number) => ({ blockIndex, offsetInBlock });

/**
 * Lengths and header types must keep one entry per block, in the same order. Changes to them send
 * no event: a test calls `listener` itself where the map has to be told.
 */
class Blocks {
  blockHeaderTypes: BlockHeaderType[];
  fillingBlock: SamplingTickSource | undefined;
  listener: (event: { type: string }) => void = () => {};
  constructor(public blockLengths: number[]) {
    this.blockHeaderTypes = blockLengths.map((_, i) => (i === 0 ? FirstBlockInDataset : Default));
  }
  /**
   * The header type is pushed first, while the length list still tells whether this is the first
   * block. Pass the returned object itself to `display`: the map compares it with `fillingBlock`
   * by identity.
   */
  begin(length: number): SamplingTickSource {
    this.blockHeaderTypes.push(this.blockLengths.length === 0 ? FirstBlockInDataset : Default);
    this.blockLengths.push(length);
    this.fillingBlock = { block: this.blockLengths.length - 1, secsPerTick: 0.001, blockLength: length };
    return this.fillingBlock;
  }
  /**
   * A block that is not kept leaves both lists, so the next one gets its index again.
   */
  end(isKept = true): void {
    this.fillingBlock = undefined;
    if (isKept) return;
    this.blockHeaderTypes.pop();
    this.blockLengths.pop();
  }
  /**
   * Holds one listener: a second map on the same blocks takes the place of the first.
   */
  register(listener: (event: { type: string }) => void): void {
    this.listener = listener;
  }
  unregister(): void {
    this.listener = () => {};
  }
}

/**
 * Options come last, so a test can replace the header width. Without options a pixel is one tick.
 */
const mapOf = (lengths: number[], options: BlockPixelMapOptions = {}) =>
  new BlockPixelMap(new Blocks(lengths), { blockHeaderWidthFunc: () => 5, ...options });

test('blocks lie side by side, each after its header', () => {
  // 1000 / 3 is rounded up to 334 pixels and 500 / 3 to 167. The second block's data start at 334
  // + 5 = 339, and the axis ends at 339 + 167 = 506.
  const map = mapOf([1000, 500], { ticksPerPixel: 3 });
  expect(map.blockStartPixels).toEqual([0, 334]);
  expect([map.getBlockDataStartPix(0), map.getBlockDataStartPix(1)]).toEqual([0, 339]);
  expect(map.getWorldLengthInVirtualPixels()).toBe(506);
  // Pixel 336 is 3 pixels before the data at 339, and header pixels are not scaled. Pixel 340 is 1
  // pixel into the data, hence 3 ticks.
  expect(map.virtualPixToTickPos(336)).toEqual(at(1, -3));
  expect(map.virtualPixToTickPos(340)).toEqual(at(1, 3));
  expect(map.virtualPixToTickPos(333.5)).toEqual(at(0, 1000.5));
  expect(map.tickPosToVirtualPix(at(1, 3))).toBe(340);
  // The header is split at 2.5 pixels before the data: 336 is 3 away and goes to the block before,
  // 338 is 1 away and goes to the block after.
  expect(map.virtualPixelToTickPositionForCursor(336)).toEqual(at(0, 1000));
  expect(map.virtualPixelToTickPositionForCursor(338)).toEqual(at(1, 0));
  expect(map.virtualPixelToTickPositionForCursor(9999)).toEqual(at(1, 500));
  expect(map.getNumberOfBlocksInRange(300, 335)).toBe(2);
  // The end is exclusive, so the last pixel looked at is 333, still in the first block.
  expect(map.getNumberOfBlocksInRange(300, 334)).toBe(1);
  expect(mapOf([1000, 500], { ticksPerPixel: 3, mode: BlockPixelMapMode.FitToWindow }).blockStartPixels[1]).toBe(
    1000 / 3,
  );
});

test('every position maps to a pixel and back, over any blocks and compressions', () => {
  // Numbers that look random and are the same in every run.
  let seed = 1;
  // The products stay below 2 ** 53 and are therefore exact. The modulus is prime, so the seed
  // cannot become 0 and results lie strictly between 0 and 1.
  const random = () => {
    seed = (seed * 48271) % 2147483647;
    return seed / 2147483647;
  };
  for (let round = 0; round < 300; round++) {
    // The fourth power favours short blocks, and some may be empty: 0.5 gives 625,000 ticks, 0.01
    // gives none.
    const lengths = Array.from({ length: 1 + Math.floor(random() * 40) }, () => Math.floor(random() ** 4 * 1e7));
    const map = mapOf(lengths, {
      ticksPerPixel: 10 ** (random() * 7 - 1),
      mode: random() < 0.5 ? BlockPixelMapMode.RoundDataPixelsUp : BlockPixelMapMode.FitToWindow,
      blockHeaderWidthFunc: () => 73,
    });
    for (let i = 0; i < 30; i++) {
      const block = Math.floor(random() * lengths.length);
      const tick = Math.floor(random() * lengths[block]!);
      // True for empty blocks alone. Their data start where a following block starts, and that
      // pixel belongs to the later block.
      if (tick === lengths[block]) continue;
      const pixel = map.tickPosToVirtualPix(at(block, tick));
      const back = map.virtualPixToTickPos(pixel);
      // A pixel's number has only so many digits: far right, the last of them are worth more ticks.
      const precision = map.ticksPerPixel * (pixel + 1) * 1e-14;
      const distance = map.getRangeWidthInTicks(at(block, tick), back);
      expect(distance, `${block}:${tick} of ${lengths} at ${map.ticksPerPixel}`).toBeLessThanOrEqual(precision);
      expect(back.blockIndex).toBe(block);

      // May fall into a header or into the room added by rounding; both must survive the way there
      // and back.
      const anywhere = random() * map.getWorldLengthInVirtualPixels();
      expect(map.tickPosToVirtualPix(map.virtualPixToTickPos(anywhere))).toBeCloseTo(anywhere, 5);
      const cursor = map.virtualPixelToTickPositionForCursor(anywhere);
      expect(cursor.offsetInBlock).toBeGreaterThanOrEqual(0);
      expect(cursor.offsetInBlock).toBeLessThanOrEqual(lengths[cursor.blockIndex]!);
    }
  }
});

test('without blocks there is nothing to point at', () => {
  const map = mapOf([]);
  expect(map.getWorldLengthInVirtualPixels()).toBe(0);
  // The check for a negative pixel comes before the one for no blocks, hence 0 and not −1.
  expect([map.virtualPixelToBlock(0), map.virtualPixelToBlock(-1)]).toEqual([-1, 0]);
  expect(map.worldEndTickPosition.isValid()).toBe(false);
  expect(map.virtualPixToTickPos(3).isValid()).toBe(false);
  expect(map.virtualPixelToTickPositionForCursor(3).isValid()).toBe(false);
  expect(map.getBlockDataWidthPixels(0)).toBe(-1);
  expect(map.getNumberOfBlocksInRange(0, 100)).toBe(0);
});

test.each([
  ['moves over a border', at(1, 100), 'right', 300, [at(0, 800), at(1, 100)]],
  ['stays in the block that it fits', at(0, 900), 'left', 100, [at(0, 900), at(0, 1000)]],
  ['is moved back from the end', at(1, 400), 'left', 300, [at(1, 200), at(1, 500)]],
  ['is cut when the data are too short', at(0, 0), 'left', 5000, [at(0, 0), at(1, 500)]],
  ['may be empty', at(1, 7), 'right', 0, [at(1, 7), at(1, 7)]],
] as const)('a range of a given width %s', (_, anchor, side, width, [left, right]) => {
  // Moving back from the end: 400 + 300 passes 500 by 200, so the range becomes 200 to 500. Over
  // the border, 100 ticks come from the second block and 200 from the first.
  const map = mapOf([1000, 500]);
  expect(map.getTickPositionsFromRange(anchor, side, width)).toEqual({ leftTickPos: left, rightTickPos: right });
  // The exact distance is 99.6 + 100.6 = 200.2 ticks, but a whole number comes back. The later
  // position is given first.
  expect(map.getRangeWidthInTicks(at(1, 100.6), at(0, 900.4))).toBe(201);
});

test.each([
  { ask: 5000, width: 1000, gets: 1000, why: 'all of it covers a tenth of the window' },
  { ask: 0, width: 1000, gets: kMinTicksPerPixel, why: 'a tick is as wide as it may be' },
  { ask: 5000, width: 0, gets: 5000, why: 'no window, no such limit' },
])('zooming stops where $why', ({ ask, width, gets }) => {
  // A tenth of 1000 pixels is 100, and 100,000 ticks in 100 pixels make 1000 ticks per pixel.
  const map = mapOf([60_000, 40_000]);
  map.setTicksPerPixel(ask, width);
  expect(map.ticksPerPixel).toBe(gets);
});

test.each([0, -1, Number.NaN, Infinity])('a compression of %s is ignored, but told', ticksPerPixel => {
  const map = mapOf([1000], { ticksPerPixel: 4 });
  const events: BlockPixelMapEvent[] = [];
  map.register(event => void events.push(event));
  // Uses the setter, since `setTicksPerPixel` would first bring 0 or Infinity within the limits.
  map.ticksPerPixel = ticksPerPixel;
  expect(map.ticksPerPixel).toBe(4);
  expect(events).toEqual([{ type: 'compression changed' }]);
});

test('a range is fitted with the headers in it', () => {
  const map = mapOf([1000, 500]);
  // 100 ticks on each side of the border share 105 − 5 pixels: 200 / 100 = 2.
  map.fitRangeInWindow(at(0, 900), at(1, 100), 105, 150);
  expect(map.ticksPerPixel).toBe(2);
  // The header of the block in which the range starts lies outside it, so 300 ticks get all 100
  // pixels.
  map.fitRangeInWindow(at(1, 100), at(1, 400), 100, 150);
  expect(map.ticksPerPixel).toBe(3);
  // Less room than the headers need.
  map.fitRangeInWindow(at(0, 900), at(1, 100), 3, 150);
  expect(map.ticksPerPixel).toBe(100);
});

test.each([
  [[12_345], BlockPixelMapMode.RoundDataPixelsUp],
  [[1000, 500, 77_777, 3], BlockPixelMapMode.RoundDataPixelsUp],
  [[1000, 500, 77_777, 3], BlockPixelMapMode.FitToWindow],
])('all of %j fits the window', (lengths, mode) => {
  const map = mapOf(lengths, { mode });
  // Without rounding, three headers take 15 pixels and 79,280 ticks share the other 785, about 101
  // ticks per pixel.
  map.fitInWindow(800);
  expect(map.getWorldLengthInVirtualPixels()).toBeCloseTo(800, 6);
});

test('maps fitted by time have the same scale, whatever headers they have', () => {
  const scales = [[1000], [300, 300, 300]].map(lengths => {
    const map = mapOf(lengths);
    map.setMode(BlockPixelMapMode.RoundDataPixelsUp | BlockPixelMapMode.FitTimeToWindow);
    // The length is passed because the second map has only 900 ticks; both get 1000 / 500.
    map.fitInWindow(500, 1000);
    return map.ticksPerPixel;
  });
  expect(scales).toEqual([2, 2]);
});

test.each([
  { world: 506, pane: 600, ask: 200, gets: 0 },
  { world: 506, pane: 400, ask: 200, gets: 106 },
  { world: 506, pane: 400, ask: -20, gets: 0 },
  { world: 506, pane: 400, ask: 50.4, gets: 50 },
  { world: 506, pane: 400, ask: 200, gets: 200, free: true },
])('a left edge at $ask in a pane of $pane becomes $gets', ({ world, pane, ask, gets, free }) => {
  // One block without a header at one tick per pixel, so its ticks are the width of the axis. A
  // pane of 400 leaves 106 to scroll.
  const map = mapOf([world]);
  map.constrainRightEdge = !free;
  expect(map.constrainLeftEdgeVirtualPixel(ask, pane)).toBe(gets);
});

test('a block grows as it is displayed, and has its real length when it has ended', () => {
  const blocks = new Blocks([1000]);
  const map = new BlockPixelMap(blocks, { blockHeaderWidthFunc: () => 5 });
  const events = vi.fn();
  map.register(events);
  const block = blocks.begin(20);
  // To a map that nobody moves on, all that has arrived counts.
  expect(map.worldEndTickPosition).toEqual(at(1, 20));

  // The width is rounded up, the ticks are not: 1000 + 5 + 13 = 1018 pixels, but 1012.5 ticks.
  map.display(block, 12.5);
  expect(events).toHaveBeenCalledExactlyOnceWith({ type: 'sampling block changed' });
  expect(map.blockStartPixels).toEqual([0, 1000]);
  expect(map.worldEndTickPosition).toEqual(at(1, 12.5));
  expect([map.worldLengthInTicks, map.getWorldLengthInVirtualPixels()]).toEqual([1012.5, 1018]);
  expect(map.clone().worldEndTickPosition).toEqual(at(1, 12.5));

  // Once `fillingBlock` is gone the displayed amount no longer counts, and all 20 ticks do.
  blocks.end();
  expect([map.isRecording, map.worldLengthInTicks, map.getWorldLengthInVirtualPixels()]).toEqual([false, 1020, 1025]);
});

test('blocks that come and go while nobody looks lie in their places', () => {
  const blocks = new Blocks([]);
  const map = new BlockPixelMap(blocks, { blockHeaderWidthFunc: () => 5 });
  for (const isKept of [false, true, true, false, true]) {
    // Nothing reads the starts in this loop, so the map has to catch up on all blocks at once
    // afterwards.
    map.display(blocks.begin(40), 30);
    blocks.end(isKept);
  }
  // A new object, so the 30 displayed of an earlier block do not apply to it. Three kept blocks
  // and these 7 ticks make 127.
  blocks.begin(7);
  expect(map.blockStartPixels).toEqual([0, 40, 85, 130]);
  expect([map.worldLengthInTicks, map.recordingBlockIndex, map.recordingBlockTicks]).toEqual([127, 3, 7]);
});

test('deleted data move the blocks after them', () => {
  const blocks = new Blocks([1000, 500, 10]);
  const map = new BlockPixelMap(blocks, { blockHeaderWidthFunc: () => 5 });
  blocks.blockLengths[1] = 100;
  // The starts are cached and the number of blocks is unchanged, so without this event the third
  // block would stay at 1505 instead of 1105.
  blocks.listener({ type: 'data deleted' });
  expect(map.blockStartPixels).toEqual([0, 1000, 1105]);
  expect(map.worldLengthInTicks).toBe(1110);
});
