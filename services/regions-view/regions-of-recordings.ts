import type { Dataset } from 'libs/chart-dataset/dataset';
import type { RecordingHolder } from 'libs/varn-project/recording-interfaces';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';

/** The recordings of a project, as far as their regions go. */
export interface RecordingsWithRegions {
  readonly openedRecordings: readonly Pick<Recording, 'id' | 'dataset'>[];
  readonly recordingHolders: readonly Pick<RecordingHolder, 'recording' | 'storage'>[];
}

export const datasetsOf = ({ openedRecordings }: RecordingsWithRegions): Dataset[] =>
  openedRecordings.map(({ dataset }) => dataset);

/** In the order of the recordings, and in each in its own order. */
export const allRegionsOf = (recordings: RecordingsWithRegions): ReadonlyRegion[] =>
  datasetsOf(recordings).flatMap(dataset => getDatasetRegions(dataset).allRegions);

/** The files of their recordings hold the types of regions, and have no line of what changes these. */
export function noteChange(regions: readonly ReadonlyRegion[], { recordingHolders }: RecordingsWithRegions): void {
  const datasets = new Set<unknown>(regions.map(({ dataset }) => dataset));
  for (const holder of recordingHolders) {
    if (!holder.recording || !datasets.has(holder.recording.dataset)) continue;
    if (!holder.storage?.rootStorage.isReadOnly) holder.storage?.noteChange();
  }
}
