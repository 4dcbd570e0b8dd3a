/*
 * Ties a preview chart of a dataset to the two edges of a region. `make` prepares channels for the
 * given signals and creates the preview with them, and the scroller made here centres the data on
 * the edges. Just the edges are required, so a caller can pass an object whose getters look them
 * up afresh.
 */
import type { Dataset } from 'libs/chart-dataset/dataset';
import type { Signal } from 'libs/chart-dataset/signal';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { CenterDataOnRegion } from 'libs/varn-data-preview/center-data-on-region';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import type { ReadonlyRegion } from 'libs/varn-regions/readonly-region';

/** Asked for its ends again and again. */
type Ends = Pick<ReadonlyRegion, 'leftTickPos' | 'rightTickPos'>;

/** A small chart of a region's signals that keeps the region in its middle. */
export class RegionDataPreviewModel extends DataPreviewBase {
  constructor(
    dataset: Dataset,
    private readonly region: Ends,
  ) {
    super(dataset, undefined, {
      hasTimeAxis: true,
      continuousAutoscale: true,
      previewFocus: { area: 'center-on-item' },
      interactive: true,
      fixedSize: true,
    });
  }
  /**
   * Use this rather than the constructor, which sets up no channels. The descriptors go through
   * `onCreate` before the preview receives them.
   */
  static make(dataset: Dataset, region: Ends, signals: readonly Signal[]): RegionDataPreviewModel {
    const descriptors = new DatasetChannelDescriptors(dataset, signals);
    descriptors.onCreate();
    const preview = new RegionDataPreviewModel(dataset, region);
    preview.create(descriptors);
    return preview;
  }
  override makeCenterOnItemScroller(): CenterDataOnRegion | undefined {
    const { main, region } = this;
    // Gives undefined as long as there is no `main`. The scroller gets the region object itself,
    // not a copy of its positions, so moved edges can be noticed.
    return main && new CenterDataOnRegion(main, region, () => this.autoscaleLanes());
  }
}
