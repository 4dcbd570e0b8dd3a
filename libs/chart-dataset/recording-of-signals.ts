import type { Dataset } from './dataset';
import type { RecordingOfDataset } from './dataset-types';
import { requireRecordingOfDataset } from './recording-lookup';

/** Recordings hold whole datasets, of which the value types of this folder know only a part. */
export interface RecordingOfSignals extends RecordingOfDataset {
  readonly dataset: Dataset;
}

export const recordingOf = (dataset: Dataset, errorText?: string): RecordingOfSignals =>
  requireRecordingOfDataset(dataset, errorText) as RecordingOfSignals;
