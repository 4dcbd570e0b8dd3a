/** Where the recorded data end. A block that is only monitored is shown behind them and vanishes with its end. */
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';

const isMonitoring = ({ deviceManagerRef }: Dataset): boolean => deviceManagerRef?.isMonitoring ?? false;

export const tickPosInMonitoringBlock = ({ blockIndex }: TickPositionRecord, dataset: Dataset): boolean =>
  isMonitoring(dataset) && blockIndex === dataset.blocks.length - 1;

export const clientPixelInMonitoringBlock = (
  clientX: number,
  blocksView: Pick<BlocksView, 'clientPixToTickPos'>,
  dataset: Dataset,
): boolean => isMonitoring(dataset) && tickPosInMonitoringBlock(blocksView.clientPixToTickPos(clientX), dataset);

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
  const last = Math.max(0, dataset.blocks.length - (isMonitoring(dataset) ? 2 : 1));
  return makeTickPosition(last, dataset.blockLengths[last] ?? 0);
}
