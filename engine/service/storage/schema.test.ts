import { kItemsPerBin, kItemsPerChunk, kLevels } from 'engine/samples/levels';
import { kSamplesPerMoments } from 'engine/samples/moments';
import { expect, test } from 'vitest';
import { kApplicationId, kFileVersion, kItemsPerRow } from './schema';

// Every file holds these numbers or is laid out by them: what changes here makes the users' recordings unreadable.
test('files are laid out as they always were', () => {
  expect({ kApplicationId, kFileVersion }).toEqual({ kApplicationId: 0x56547866, kFileVersion: 1 });
  expect(kLevels).toEqual([1, 10, 200, 8000]);
  expect(kItemsPerChunk).toEqual({ 1: 64_000, 10: 32_000, 200: 16_000, 8000: 16_000 });
  expect({ kItemsPerRow, kSamplesPerMoments }).toEqual({ kItemsPerRow: 4000, kSamplesPerMoments: 4000 });
  expect(kItemsPerBin).toEqual({ 10: 20, 200: 40, 8000: 80 });
});
