/** Where the recorded data end. A block that is only monitored is shown behind them and vanishes with its end. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';

export const tickPosInMonitoringBlock = ({ blockIndex }: TickPositionRecord, dataset: Dataset): boolean =>
  blockIndex >= dataset.recordedBlocks.length && blockIndex < dataset.blocks.length;

export const clientPixelInMonitoringBlock = (
  clientX: number,
  blocksView: Pick<BlocksView, 'clientPixToTickPos'>,
  dataset: Dataset,
): boolean => tickPosInMonitoringBlock(blocksView.clientPixToTickPos(clientX), dataset);

export function getTickPosLimitedToRecordedData<Position extends TickPositionRecord>(
  position: Position,
  dataset: Dataset,
): Position | TickPositionRecord {
  const end = endOfRecordedData(dataset);
  const isBeyond =
    end.blockIndex < position.blockIndex ||
    (end.blockIndex === position.blockIndex && end.offsetInBlock < position.offsetInBlock);
  return isBeyond ? end : position;
}

export const getClientPixelLimitedToRecordedData = (
  clientX: number,
  blocksView: Pick<BlocksView, 'tickPosToClientPix'>,
  dataset: Dataset,
): number => Math.min(clientX, blocksView.tickPosToClientPix(endOfRecordedData(dataset)));

function endOfRecordedData(dataset: Dataset): TickPositionRecord {
  const last = Math.max(0, dataset.recordedBlocks.length - 1);
  return makeTickPosition(last, dataset.blockLengths[last] ?? 0);
}
