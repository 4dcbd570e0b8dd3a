import type { Dataset } from 'libs/chart-dataset/dataset';
import type { StandardAnnotations } from './standard-annotations';

/** The annotations of a dataset with all that this library gives them. */
export const getAnnotations = (dataset: Pick<Dataset, 'annotations'> | undefined): StandardAnnotations | undefined =>
  dataset?.annotations.unwrapOrUndefined() as StandardAnnotations | undefined;
