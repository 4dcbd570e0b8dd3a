/**
 * Ids of generated regions that are known by nothing but their place, and what becomes of those that the user removed when data
 * are deleted. Stored.
 */
import type { DeletedRange } from 'libs/chart-dataset/deleted-range';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { shiftRegion } from 'libs/varn-regions/shift-tick-pos';
import type { BlockRange } from './region-generator';

interface Stretch extends BlockRange {
  blockIndex: number;
}

const kPlace = /^L(\d+)\/(\d+)R\d+\/(\d+)$/;
const kRemoved = /^removed (\d+)\/(\d+)-(\d+)$/;

export const makePlaceId = (blockIndex: number, { left, right }: BlockRange): string =>
  `L${blockIndex}/${left}R${blockIndex}/${right}`;

const parse = (form: RegExp, id: string): Stretch | undefined => {
  const [blockIndex = 0, left = 0, right = 0] = form.exec(id)?.slice(1).map(Number) ?? [];
  return right > left ? { blockIndex, left, right } : undefined;
};

/** Data of removed regions in whose block regions begin elsewhere now. All that would show them again is left out. */
export const parseRemoved = (id: string): Stretch | undefined => parse(kRemoved, id);

/**
 * What stands for the id afterwards: the id for the same region in another block, else the data that are left of it. Other ids
 * stay, since they belong to something that moves by itself.
 */
export function followDeletion(id: string, deleted: DeletedRange, blockLengthsBefore: readonly number[]): string[] {
  const place = parse(kPlace, id);
  const removed = place ?? parseRemoved(id);
  if (!removed) return [id];
  const { blockIndex, left, right } = removed;
  const ends = { leftTickPos: makeTickPosition(blockIndex, left), rightTickPos: makeTickPosition(blockIndex, right) };
  const moved = shiftRegion(ends, blockLengthsBefore, deleted);
  if (!moved) return [];
  const parts = splitAtBlock(moved, deleted.leftTickPos);
  const [part] = parts;
  if (place && part?.left === left && part.right === right) return [makePlaceId(part.blockIndex, part)];
  return parts.map(rest => `removed ${rest.blockIndex}/${rest.left}-${rest.right}`);
}

/** A region lay in one block, which data deleted in its middle have split. */
function splitAtBlock(
  { left, right }: { left: TickPositionRecord; right: TickPositionRecord },
  split: TickPositionRecord,
): Stretch[] {
  const { blockIndex, offsetInBlock } = left;
  if (blockIndex === right.blockIndex) return [{ blockIndex, left: offsetInBlock, right: right.offsetInBlock }];
  return [
    { blockIndex, left: offsetInBlock, right: split.offsetInBlock },
    { blockIndex: right.blockIndex, left: 0, right: right.offsetInBlock },
  ];
}
