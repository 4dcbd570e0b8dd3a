import { SamplingRecordFlags } from 'engine/protocol/enums/sampling';
import { BlockPixelMap, type BlockPixelMapOptions } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import type { RecordingTicksUpdater, SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import type { BlocksViewEvent } from 'libs/blocks-view/blocks-view';
import { ScrollableBlocksViewBase } from 'libs/blocks-view/scrollable-blocks-view-base';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { withNotifyEvents } from 'libs/event-listeners/with-events';
import { persistableClass } from 'libs/persistence/index';
import type { Maybe } from 'libs/utility/maybe';
import { runInAction } from 'mobx';
import { getFillingBlockTickSource } from './filling-block';

const kDefaultOptions: BlockPixelMapOptions = { mode: BlockPixelMapMode.RoundDataPixelsUp };

/**
 * The time axis of a chart's lanes and of previews. While a block is sampled it moves on with every frame and keeps the newest
 * data at its right border; it stands still while the user drags it.
 */
@persistableClass('MainBlocksView')
export class MainBlocksView extends withNotifyEvents<BlocksViewEvent>()(ScrollableBlocksViewBase) {
  recordingTicksUpdater: RecordingTicksUpdater | undefined;
  lastSamplingRecordFlags: number = SamplingRecordFlags.kOnlineRecordFlagsNil;
  private mapOptions = kDefaultOptions;

  constructor(dataset?: Dataset, options?: BlockPixelMapOptions) {
    super();
    if (!dataset) return;
    this.blockPixelMap = new BlockPixelMap(undefined, { ...kDefaultOptions, ...options });
    this.init(dataset, options);
  }

  /** Options given before stay in force: lanes set their view up again with some of them alone. */
  override init(dataset: Dataset, options?: BlockPixelMapOptions): void {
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

  override onRecordingStarted(tickSource: Maybe<SamplingTickSource>, recordFlags: number): void {
    const source = tickSource.unwrapOrUndefined();
    if (!source) return;
    const updater = this.ticksUpdaterCreator(source);
    runInAction(() => {
      this.recordingTicksUpdater = updater;
      this.blockPixelMap.onRecordStart(updater, recordFlags);
      this.setAutoScroll(true);
      this.recording = true;
      this.lastSamplingRecordFlags = recordFlags;
    });
  }

  override onRecordingUpdate(): void {
    runInAction(() => {
      this.startLate();
      if (this.userDragging) return;
      if (this.blockPixelMap.isRecording) this.blockPixelMap.onRecordUpdate();
      this.followRecording();
    });
  }

  /** For a view that was set up in the middle of a block. */
  protected startLate(): void {
    if (this.blockPixelMap.recordingTicksUpdater) return;
    this.onRecordingStarted(getFillingBlockTickSource(this.dataset), this.lastSamplingRecordFlags);
    // Or the view would show the start of the block until the next correction.
    this.recordingTicksUpdater?.udpateScrollRate?.();
  }

  onRecordingUpdateSlow(): void {
    this.recordingTicksUpdater?.udpateScrollRate?.();
  }
  onRecordingUpdateVerySlow(): void {}

  override onRecordEnd(_dataset?: Dataset, _info?: object): void {
    runInAction(() => {
      this.blockPixelMap.onRecordEnd();
      this.followRecording();
    });
  }

  override onRecordingStopped(_dataset?: Dataset, _info?: object): void {
    runInAction(() => {
      this.recording = false;
      this.followRecording();
    });
  }

  private followRecording(): void {
    this.leftEdgeVirtualPixel = this.autoscrolledLeftEdgeVirtualPixel;
  }
}
