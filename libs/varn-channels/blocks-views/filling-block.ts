import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { type Maybe, None } from 'libs/utility/maybe';

/** For a view that was not there when the block began. Between two blocks of a run the dataset still knows the last one. */
export function getFillingBlockTickSource(dataset: Dataset): Maybe<SamplingTickSource> {
  const isFilling = dataset.nonSamplingBlockLengths.length < dataset.blockLengths.length;
  return isFilling ? dataset.samplingTickSource : None();
}
