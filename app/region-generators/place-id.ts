/**
 * Ids of generated regions that are known by nothing but their place. They are stored where a region is left out, so the place
 * has to follow when data before it are deleted.
 */
import { type DeletedRange, shiftTickPosAfterDeletedRange } from 'libs/chart-dataset/deleted-range';
import { makeTickPosition, TickPositionHelpers } from 'libs/chart-dataset/types';
import type { BlockRange } from './region-generator';

const kForm = /^L(\d+)\/(\d+)R\d+\/(\d+)$/;

export const makePlaceId = (blockIndex: number, { left, right }: BlockRange): string =>
  `L${blockIndex}/${left}R${blockIndex}/${right}`;

/**
 * The id for the same data afterwards; nothing when some of them are gone. Other ids stay: they belong to something that moves by
 * itself.
 */
export function followDeletion(
  id: string,
  deleted: DeletedRange,
  blockLengthsBefore: readonly number[],
): string | undefined {
  const numbers = kForm.exec(id)?.slice(1).map(Number);
  if (!numbers) return id;
  const [blockIndex = 0, left = 0, right = 0] = numbers;
  if (!TickPositionHelpers.isGreaterThan(makeTickPosition(blockIndex, right), deleted.leftTickPos)) return id;
  const start = makeTickPosition(blockIndex, left);
  if (TickPositionHelpers.isLessThan(start, deleted.rightTickPos)) return undefined;
  const moved = shiftTickPosAfterDeletedRange(start, blockLengthsBefore, deleted);
  const offset = moved.offsetInBlock;
  return makePlaceId(moved.blockIndex, { left: offset, right: offset + right - left });
}
