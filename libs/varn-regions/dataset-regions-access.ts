import type { Dataset } from 'libs/chart-dataset/dataset';
import type { DatasetRegions } from './dataset-regions';

/** The regions of a dataset with all that this library gives them. */
export const getDatasetRegions = (dataset: Pick<Dataset, 'regions'>): DatasetRegions =>
  dataset.regions as DatasetRegions;
