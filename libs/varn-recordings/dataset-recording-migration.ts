/** From a dataset to its recording. Models once held datasets where they now hold recordings. */
import type { Dataset } from 'libs/chart-dataset/dataset';
import { doHandleError } from 'libs/varn-errors/handle-error';
import { getProject } from 'libs/varn-project/project-access';
import type { Recording } from './recording';

interface ProjectWithRecordings {
  readonly recordings: { get(recordingId: string): object | undefined };
}

/** Nothing for a dataset that no recording of the project has, as those of previews. */
export function lookupRecordingFromDataset(
  dataset: Pick<Dataset, 'id'>,
  project: ProjectWithRecordings | undefined = getProject(),
): Recording | undefined {
  return project?.recordings.get(dataset.id) as Recording | undefined;
}

export interface DatasetHolder {
  getDataset(): Pick<Dataset, 'id'> | undefined;
  clearDataset(): void;
  setRecording(recording: Recording): void;
}

/** A model without a dataset stays as it is. */
export function migrateDatasetToRecording(
  recordings: ReadonlyMap<string, Recording>,
  { getDataset, clearDataset, setRecording }: DatasetHolder,
): void {
  const dataset = getDataset();
  if (!dataset) return;
  const recording = recordings.get(dataset.id);
  if (!recording) {
    const message = `Could not find recording that contains dataset ${dataset.id} during dataset-recording migration.`;
    doHandleError(new Error(message), { type: 'fatal' });
    return;
  }
  clearDataset();
  setRecording(recording);
}
