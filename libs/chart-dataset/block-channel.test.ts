import { QelEnumHRESULTs } from 'engine/protocol/enums';
import type { BlockChannelSys } from 'engine/protocol/types';
import { UnitSysImpl } from 'libs/zorbel/index';
import { expect, test } from 'vitest';
import { BlockChannel } from './block-channel';
import { Chunk, NUMBER_OF_ITEMS_PER_CHUNK } from './chunk';
import type { ChunkDescriptor } from './dataset-interfaces';
import { SignalId } from './signal-id';

const N = NUMBER_OF_ITEMS_PER_CHUNK;
const { kSFalse, kQelHRHitDiscardedData } = QelEnumHRESULTs;

class Samples implements BlockChannelSys {
  constructor(
    public count: number,
    readonly samplesPerTick = 1,
    readonly sampleAtTickZero = 0,
  ) {}
  numberOfSamples = () => this.count;
  getTickToSample = () => ({ samplesPerTick: this.samplesPerTick, sampleAtTickZero: this.sampleAtTickZero });
  getUnit = () => new UnitSysImpl();
  getDefaultYRange = () => ({ min: -10, max: 10, scaleToUnits: 1 });
  hasDataSys = () => this.count > 0;
  queryInterface = () => undefined;
  release = () => {};
}

const channelOf = (samples: Samples, isFilling = false) => new BlockChannel(samples, 0, new SignalId('0'), isFilling);

/** As many chunks as the sequence gives, up to a limit. */
function asked(channel: BlockChannel, start: number, length: number, limit = 9, ticksPerPixel = 1): ChunkDescriptor[] {
  const chunks: ChunkDescriptor[] = [];
  for (const chunk of channel.getChunksToFetch('', start, length, ticksPerPixel)) {
    if (chunks.push(chunk) === limit) break;
  }
  return chunks;
}
const indices = (chunks: ChunkDescriptor[]) => chunks.map(({ chunkIndex }) => chunkIndex);

function arrive(channel: BlockChannel, chunk: ChunkDescriptor, items: number, status: number, samples: number): void {
  chunk.chunk ??= new Chunk();
  const buffer = chunk.chunk.createOrReuseChunkData(N);
  chunk.chunk.getDataHandle()?.obj?.set(new Float32Array(buffer, 0, items));
  channel.receiveData(chunk, status, samples);
}

test.each([
  [1, 19.9, 1],
  [1, 20, 10],
  [1, 399, 10],
  [1, 400, 200],
  [1, 16_000, 8000],
  [0.1, 100, 1],
])('with %d samples per tick, %d ticks per pixel are shown with %d samples per item', (perTick, zoom, level) => {
  expect(channelOf(new Samples(10, perTick)).samplesPerItemForTicksPerPix(zoom)).toBe(level);
});

test('the line leads one item further than the view, but not beyond the data', () => {
  const channel = channelOf(new Samples(100));
  expect([50, 100, 101].map(pixel => channel.pixelToItemLimited(pixel, 1))).toEqual([51, 101, 100]);
  expect(indices(asked(channel, 50, 0))).toEqual([0]);
  expect(indices(asked(channel, 101, 50))).toEqual([]);
});

test('a plan begins one chunk early and leaves out what is full', () => {
  const channel = channelOf(new Samples(8 * N));
  const chunks = asked(channel, 3.5 * N, 2 * N);
  expect(indices(chunks)).toEqual([2, 3, 4, 5]);
  arrive(channel, chunks[2]!, N, kSFalse, 8 * N);
  expect(indices(asked(channel, 3.5 * N, 2 * N))).toEqual([2, 3, 5]);
  expect(indices(asked(channelOf(new Samples(0)), 0, N))).toEqual([]);
});

test('a filling block offers its newest chunk until it is full, then the next', () => {
  const samples = new Samples(0);
  const channel = channelOf(samples, true);
  const plan = channel.getChunksToFetch('', 0, -1, 1);
  const next = () => plan.next().value as ChunkDescriptor;
  expect([next().chunkIndex, next().chunkIndex]).toEqual([0, 0]);
  samples.count = N;
  arrive(channel, next(), N, 0, N);
  expect(next().chunkIndex).toBe(1);
});

test('once the samples go on behind its newest chunk, a filling block offers the next one along with it', () => {
  const samples = new Samples(N - 1);
  const channel = channelOf(samples, true);
  const plan = channel.getChunksToFetch('', 0, -1, 1);
  const next = () => (plan.next().value as ChunkDescriptor).chunkIndex;
  expect([next(), next()]).toEqual([0, 0]);
  samples.count = N + 1;
  expect([next(), next(), next()]).toEqual([1, 0, 1]);
});

test.each([
  { what: 'with a full chunk', count: N },
  { what: 'without samples', count: 0 },
  { what: 'within a chunk', count: N + 5 },
])('the plan for a filling block ends when the block ends $what', ({ count }) => {
  const samples = new Samples(count);
  const channel = channelOf(samples, true);
  const plan = channel.getChunksToFetch('', 0, -1, 1);
  let chunk = plan.next();
  channel.setIsFilling(false);
  for (let steps = 0; !chunk.done && steps < 9; steps++) {
    const { chunkIndex } = chunk.value;
    arrive(channel, chunk.value, Math.min(N, Math.max(0, count - chunkIndex * N)), kSFalse, count);
    chunk = plan.next();
  }
  expect(chunk.done).toBe(true);
});

test('finer data serve until those of a coarser level have come', () => {
  const channel = channelOf(new Samples(4000));
  const levelShown = () => channel.accessPixelRangeItems(0, 100, 40).format.getSamplesPerItem();
  const [fine] = asked(channel, 0, 4000);
  expect(levelShown()).toBe(10);
  arrive(channel, fine!, 4000, kSFalse, 4000);
  expect([levelShown(), channel.accessPixelRangeItems(0, 100, 40).ticksPerItem]).toEqual([1, 1]);
  const [coarse] = asked(channel, 0, 100, 1, 40);
  arrive(channel, coarse!, 400, kSFalse, 4000);
  expect(levelShown()).toBe(10);
});

test('a late answer does not shorten a block that grows', () => {
  const channel = channelOf(new Samples(100), true);
  channel.updateSamplesInBlockChannel(90);
  expect(channel.numberOfSamples).toBe(100);
  channel.setIsFilling(false);
  channel.updateSamplesInBlockChannel(90);
  expect(channel.numberOfSamples).toBe(90);
});

test('discarded data takes the older chunks along, back to those that went before', () => {
  const channel = channelOf(new Samples(9 * N), true);
  const chunks = asked(channel, 0, 8 * N);
  for (const chunk of chunks) arrive(channel, chunk, N, 0, 9 * N);
  const cache = channel.getOrCreateCache(1);
  const empty = () => [0, 1, 2, 3, 4, 5, 6, 7].filter(index => cache.chunkAt(index)?.isEmpty());
  arrive(channel, chunks[3]!, N, kQelHRHitDiscardedData, 9 * N);
  expect(empty()).toEqual([0, 1, 2]);
  for (const chunk of chunks.slice(0, 3)) arrive(channel, chunk, N, 0, 9 * N);
  arrive(channel, chunks[6]!, N, kQelHRHitDiscardedData, 9 * N);
  expect(empty()).toEqual([3, 4, 5]);
});

test('a value is that of the item in whose time the pixel lies, or of the trace where the block begins within it', () => {
  const samples = new Samples(3, 1, 0.25);
  const channel = channelOf(samples);
  const [chunk] = asked(channel, 0, 3);
  expect(channel.accessPixelDataValue(0, 1).isNone).toBe(true);
  arrive(channel, chunk!, 3, kSFalse, 3);
  chunk?.chunk?.get()?.set([4, 8, Number.NaN]);
  expect(channel.accessPixelDataValue(0, 1).unwrap()).toEqual({ x: 0, y: 5 });
  expect(channel.accessPixelDataValue(1.5, 1).unwrap()).toEqual({ x: 0.75, y: 8 });
  expect(channel.accessPixelDataValue(9, 1).isNone).toBe(true);
  chunk?.chunk?.get()?.set([4, Number.NaN]);
  expect(channel.accessPixelDataValue(0, 1).unwrap()).toEqual({ x: 0, y: 4 });

  // As where 43 ticks were deleted.
  const slow = channelOf(new Samples(3, 0.1, 4.3 - 4));
  const [slowChunk] = asked(slow, 0, 30);
  arrive(slow, slowChunk!, 3, kSFalse, 3);
  slowChunk?.chunk?.get()?.set([4, 8, 16]);
  expect([6, 7].map(tick => slow.accessPixelDataValue(tick, 1).unwrap().y)).toEqual([expect.closeTo(5.2), 8]);
});

test('only a chunk of the level in view covers pixels', () => {
  const channel = channelOf(new Samples(9 * N));
  const [chunk] = asked(channel, 1.5 * N, 10);
  expect(channel.getPixelRangeForChunk(chunk!, 2)).toEqual({ left: 0, right: N / 2 });
  expect(channel.getPixelRangeForChunk(chunk!, 20)).toEqual({ left: 0, right: 0 });
});

test('what is drawn of each chunk, also of one that is still to come', () => {
  const channel = channelOf(new Samples(2 * N + 10), true);
  const [first, , last] = asked(channel, 0, 3 * N);
  arrive(channel, first!, N, 0, 2 * N + 10);
  arrive(channel, last!, 10, 0, 2 * N + 10);
  const drawn = [...channel.accessPixelRangeItems(100, 2 * N - 95, 1)].map(one => [
    one.chunkIndexInBlock,
    one.chunkItemsInRange,
    one.chunkItems,
    one.nextChunkInBlock?.lengthUsedAsFloats(),
  ]);
  expect(drawn).toEqual([
    [0, N - 100, N, 0],
    [1, N, 0, 10],
    [2, 6, 10, undefined],
  ]);
});
