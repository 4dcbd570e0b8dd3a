/*
 * Sets up the chart lane that previews a protocol's waveform. The lane takes all signals of the
 * dataset, and its ticks updater copies the block length of its source at each update, so what is
 * drawn depends on the data and not on elapsed time. The display methods zoom to a range that
 * starts at the first tick of block 0.
 */
import { SysTimeMode } from 'engine/protocol/enums';
import type { RecordingTicksUpdater, SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import { DatasetChannelDescriptors } from 'libs/varn-channels/dataset-channel-descriptors';
import { DataPreviewBase, type DataPreviewOptions } from 'libs/varn-data-preview/data-preview-base';
import type { StimulatorPreviewDataset } from './stimulator-preview-dataset';

const kPreviewOptions: DataPreviewOptions = {
  includeScrollbar: true,
  hasTimeAxis: true,
  timeMode: SysTimeMode.kFromStartOfBlock,
  interactive: true,
  continuousAutoscale: true,
};

/** Shows all that has arrived: a preview is made as fast as it is played, and by no other clock. */
export class FollowingRecordingTicksUpdater implements RecordingTicksUpdater {
  /**
   * Block length at the last update, and 0 before the first one.
   */
  private ticks = 0;

  constructor(private readonly source: SamplingTickSource) {}

  onRecordStart(): void {
    this.onRecordUpdate();
  }
  onRecordUpdate(): void {
    this.ticks = this.source.blockLength;
  }
  getTicks(): number {
    return this.ticks;
  }
}

/** The lane with the waveform of a protocol. */
export class StimulatorPreviewBase extends DataPreviewBase {
  constructor(dataset: StimulatorPreviewDataset) {
    super(dataset, undefined, kPreviewOptions);
    const descriptors = new DatasetChannelDescriptors(dataset, 'all signals');
    descriptors.onCreate();
    this.create(descriptors);
    this.main?.blocksView.setTicksUpdaterCreator(source => new FollowingRecordingTicksUpdater(source));
  }

  displayAllData(): void {
    this.displayFirstNTicks(this.dataset.blockLengths.reduce((sum, length) => sum + length, 0));
  }
  displayFirstNTicks(ticks: number): void {
    const left = { blockIndex: 0, offsetInBlock: 0 };
    // Offsets count from 0, so the range ends one before the count: 3000 ticks are 0 to 2999.
    this.main?.scrollable?.zoomAndScrollToRange(left, { blockIndex: 0, offsetInBlock: ticks - 1 }, 0);
  }
}
