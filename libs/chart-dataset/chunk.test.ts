/*
 * Checks how chunk data reuse their buffer, and that a chunk which lost its data answers like a
 * new one. The chunks draw on the pool shared by the module, which a test can empty by hand.
 */
import { expect, test } from 'vitest';
import { Chunk, ChunkData, chunkDataDiscarder } from './chunk';

test('chunk data keeps a buffer that is large enough, and is empty in either case', () => {
  const data = new ChunkData(4);
  const { buffer } = data.get();
  data.set(new Float32Array(buffer, 0, 2));
  data.setFull(true);
  data.setEmpty(3);
  // Three floats fit into the four there are, so the buffer stays.
  expect([data.get().buffer === buffer, data.isEmpty(), data.getIsFull(), data.sizeAsFloats()]).toEqual([true, true, false, 4]); // biome-ignore format: one row
  data.setEmpty(5);
  expect([data.isEmpty(), data.sizeAsFloats()]).toEqual([true, 5]);
});

test('a chunk whose data was taken back or cleared is as one that was never fetched', () => {
  const chunk = new Chunk();
  const asNew = () => [chunk.isEmpty(), chunk.getIsFull(), chunk.lengthUsedAsFloats(), chunk.back(), chunk.get()];
  // Taken before the first fill, as the measure for later states.
  const unfetched = asNew();
  const fill = () => {
    const buffer = chunk.createOrReuseChunkData(2);
    chunk.getDataHandle()?.obj?.set(new Float32Array(buffer));
  };
  fill();
  chunkDataDiscarder.reclaimBlocksForTesting();
  expect(asNew()).toEqual(unfetched);
  fill();
  chunk.clear();
  expect(asNew()).toEqual(unfetched);
  // The chunk was cleared before, so this second clear returns early and both floats stay.
  fill();
  chunk.clear();
  expect(chunk.lengthUsedAsFloats()).toBe(2); // once in its life
});
