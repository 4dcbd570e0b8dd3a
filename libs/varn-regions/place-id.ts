/**
 * Ids of generated regions that are known by nothing but their place, and what becomes of those that the user removed when data
 * are deleted. Stored.
 */
import type { DeletedRange } from 'libs/chart-dataset/deleted-range';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { shiftRegion } from './shift-tick-pos';

/** Ticks from the start of a block. */
export interface BlockRange {
  left: number;
  right: number;
}

interface Stretch extends BlockRange {
  blockIndex: number;
  /** Of the region that was removed, in ticks. */
  regionLength: number;
}

const kPlace = /^L(\d+)\/(\d+)R\d+\/(\d+)$/;
const kRemoved = /^removed (\d+)\/(\d+)-(\d+) of (\d+)$/;

export const makePlaceId = (blockIndex: number, { left, right }: BlockRange): string =>
  `L${blockIndex}/${left}R${blockIndex}/${right}`;

const parse = (form: RegExp, id: string): Stretch | undefined => {
  const [blockIndex = 0, left = 0, right = 0, regionLength = right - left] = form.exec(id)?.slice(1).map(Number) ?? [];
  return right > left ? { blockIndex, left, right, regionLength } : undefined;
};

/** Where a region is that is known by nothing but that. */
export const parsePlace = (id: string): Stretch | undefined => parse(kPlace, id);

/** Data of removed regions in whose block regions begin elsewhere now. */
export const parseRemoved = (id: string): Stretch | undefined => parse(kRemoved, id);

/**
 * Whether the region would show them again. Not every one that has some of them does: those that overlap had them before, too. What was
 * removed from regions of one length says nothing of others, as after a change of the generator's settings. Rounding may make a tick of
 * difference.
 */
export const showsRemoved = ({ left, right, own }: BlockRange & { own?: BlockRange }, removed: Stretch): boolean =>
  own !== undefined &&
  own.left < removed.right &&
  own.right > removed.left &&
  Math.abs(right - left - removed.regionLength) <= 1;

/**
 * What stands for the id afterwards: the id for the same region in another block, else the data that are left of it. Other ids
 * stay, since they belong to something that moves by itself.
 */
export function followDeletion(id: string, deleted: DeletedRange, blockLengthsBefore: readonly number[]): string[] {
  const place = parsePlace(id);
  const removed = place ?? parseRemoved(id);
  if (!removed) return [id];
  const { blockIndex, left, right, regionLength } = removed;
  const ends = { leftTickPos: makeTickPosition(blockIndex, left), rightTickPos: makeTickPosition(blockIndex, right) };
  const moved = shiftRegion(ends, blockLengthsBefore, deleted);
  if (!moved) return [];
  const parts = splitAtBlock(moved, deleted.leftTickPos);
  const [part] = parts;
  if (place && part?.left === left && part.right === right) return [makePlaceId(part.blockIndex, part)];
  return parts.map(rest => `removed ${rest.blockIndex}/${rest.left}-${rest.right} of ${regionLength}`);
}

/** A region lay in one block, which data deleted in its middle have split. */
function splitAtBlock(
  { left, right }: { left: TickPositionRecord; right: TickPositionRecord },
  split: TickPositionRecord,
): (BlockRange & { blockIndex: number })[] {
  const { blockIndex, offsetInBlock } = left;
  if (blockIndex === right.blockIndex) return [{ blockIndex, left: offsetInBlock, right: right.offsetInBlock }];
  return [
    { blockIndex, left: offsetInBlock, right: split.offsetInBlock },
    { blockIndex: right.blockIndex, left: 0, right: right.offsetInBlock },
  ];
}
