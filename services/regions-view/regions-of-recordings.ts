import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Recording } from 'libs/varn-recordings/recording';
import { getDatasetRegions } from 'libs/varn-regions/dataset-regions-access';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';

/** The recordings of a project, as far as their regions go. */
export interface RecordingsWithRegions {
  readonly openedRecordings: readonly Pick<Recording, 'id' | 'dataset'>[];
}

export const datasetsOf = ({ openedRecordings }: RecordingsWithRegions): Dataset[] =>
  openedRecordings.map(({ dataset }) => dataset);

/** In the order of the recordings, and in each in its own order. */
export const allRegionsOf = (recordings: RecordingsWithRegions): ReadonlyRegion[] =>
  datasetsOf(recordings).flatMap(dataset => getDatasetRegions(dataset).allRegions);
