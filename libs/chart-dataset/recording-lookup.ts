/** The way from a dataset to its recording. Recordings stand above this library: they give the way here as they load. */
import type { Dataset } from './dataset';
import type { RecordingOfDataset } from './dataset-types';

type Lookup = (dataset: Pick<Dataset, 'id'>) => RecordingOfDataset | undefined;

let findRecording: Lookup = () => undefined;

/** The returned function restores the way before. */
export function setRecordingLookup(lookup: Lookup): () => void {
  const before = findRecording;
  findRecording = lookup;
  return () => {
    findRecording = before;
  };
}

/** Not so for a preview, nor while its recording is being made or opened. */
export const belongsToProject = (dataset: Dataset): boolean => findRecording(dataset)?.dataset === dataset;

export function requireRecordingOfDataset(
  dataset: Pick<Dataset, 'id'>,
  errorText = 'cannot find recording for dataset',
): RecordingOfDataset {
  const recording = findRecording(dataset);
  if (!recording) throw new Error(errorText);
  return recording;
}
