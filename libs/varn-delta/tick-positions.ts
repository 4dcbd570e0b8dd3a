import type { Dataset } from 'libs/chart-dataset/dataset';
import { TickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';

export const tickPositionFrom = (position: TickPositionRecord | undefined): TickPosition | undefined =>
  position && TickPosition.from(position);

export const roundedTickPosition = ({ blockIndex, offsetInBlock }: TickPositionRecord): TickPosition =>
  new TickPosition(blockIndex, Math.round(offsetInBlock));

/** For a place under the pointer, which may lie in the header of a block or behind the data. None without any data. */
export function getWholeTickInData(
  { blockIndex, offsetInBlock }: TickPositionRecord,
  { blockLengths }: Pick<Dataset, 'blockLengths'>,
): TickPosition | undefined {
  const length = blockLengths[blockIndex];
  if (length === undefined) return undefined;
  return roundedTickPosition({ blockIndex, offsetInBlock: Math.min(Math.max(0, offsetInBlock), length) });
}
