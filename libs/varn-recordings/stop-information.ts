import type { Dataset } from 'libs/chart-dataset/dataset';
import type { StopInformation } from './recording-interfaces';

/** What listeners hear when recording or sampling into a dataset has ended. */
export function getStopInformation({ id, datasetSys }: Dataset): StopInformation {
  const recordedBlockIndex = datasetSys.numberOfBlocksSys - 1;
  return {
    datasetId: id,
    isHardwareFailure: false,
    recordedBlockIndex,
    recordedTicks: datasetSys.getBlockLengthTicks(recordedBlockIndex),
  };
}
