import { BlockPixelMap, type BlockPixelMapOptions } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import type { BlocksViewEvent } from 'libs/blocks-view/blocks-view';
import { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { persistableClass } from 'libs/persistence/index';
import { runInAction } from 'mobx';

const kDefaultOptions: BlockPixelMapOptions = { mode: BlockPixelMapMode.RoundDataPixelsUp };

/**
 * The time axis of a chart's lanes and of previews. While a block is sampled it moves on with every frame and keeps the newest
 * data at its right border; it stands still while the user drags it.
 */
@persistableClass('MainBlocksView')
export class MainBlocksView extends withNotifyEvents<BlocksViewEvent>()(ScrollableBlocksViewBase) {
  /** The newest block, once it is over and the view has been there. */
  private followedToEnd: SamplingTickSource | undefined;
  private mapOptions = kDefaultOptions;

  constructor(dataset?: Dataset, options?: BlockPixelMapOptions) {
    super();
    if (!dataset) return;
    this.blockPixelMap = new BlockPixelMap(undefined, { ...kDefaultOptions, ...options });
    this.init(dataset, options);
  }

  /** Options given before stay in force: lanes set their view up again with some of them alone. */
  override init(dataset: Dataset, options?: BlockPixelMapOptions): void {
    // A new view stands where it was put, and owes nothing to what was recorded before.
    if (dataset !== this.dataset) this.followedToEnd = dataset.latestSampledBlock;
    this.dataset = dataset;
    this.mapOptions = { ...this.mapOptions, ...options };
    this.blockPixelMap.init(dataset, this.mapOptions);
    this.initEventListeners();
  }

  override dispose(): void {
    this.blockPixelMap.dispose();
  }

  setMode(mode: BlockPixelMapMode): void {
    this.blockPixelMap.setMode(mode);
  }

  // Sampling

  override lookAgain(): void {
    runInAction(() => {
      const growing = this.getGrowingBlock();
      // Also while the user drags, or all of that time would be added at its end.
      growing?.updater.onRecordUpdate();
      if (growing && this.userDragging) return;
      if (growing) this.blockPixelMap.display(growing.block, growing.updater.getTicks());
      this.followRecording();
    });
  }
  override onRecordingUpdate(): void {
    this.lookAgain();
  }
  override onRecordingUpdateSlow(): void {
    this.getGrowingBlock()?.updater.udpateScrollRate?.();
  }

  /** What ended while nobody looked is followed to its end, once: then the user is free to go elsewhere. */
  private followRecording(): void {
    const { latestSampledBlock } = this.dataset ?? {};
    if (!this.recording && this.followedToEnd === latestSampledBlock) return;
    this.followedToEnd = this.recording ? undefined : latestSampledBlock;
    this.leftEdgeVirtualPixel = this.autoscrolledLeftEdgeVirtualPixel;
    // What was only monitored is gone by now.
    if (!this.recording) this.stayInData();
  }
}
