import { BlockPixelMap, type BlockPixelMapOptions } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import { BlocksView, type TicksUpdaterCreator } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, type TickPosition } from 'libs/chart-dataset/types';
import { isEventSource } from 'libs/event-listeners/event-listeners';
import { persistableClass } from 'libs/persistence/index';
import { runInAction } from 'mobx';
import { makeChunkyRecordingTicksUpdater } from './chunky-recording-ticks-updater';

/** How far a recording may outgrow the strip before all of it is drawn again, smaller. */
const kMinimumSamplingPixelsToFetch = 20;

/** Neither headers nor rounding: with any number of blocks, a part of the strip is that part of the time. */
const kDefaultOptions: BlockPixelMapOptions = {
  mode: BlockPixelMapMode.FitToWindow,
  blockHeaderWidthFunc: () => 0,
};

/** The time axis of an overview: always the whole recording. A change of its scale draws all traces again, so it is rare. */
@persistableClass('OverviewBlocksView')
export class OverviewBlocksView extends BlocksView {
  readonly leftBlock = 0;
  readonly blockContainingUnitsAtLeft = 0;
  /** The length of the recording for which the scale was made. */
  private fittedTicks = 0;
  override ticksUpdaterCreator: TicksUpdaterCreator = makeChunkyRecordingTicksUpdater;
  private unregisterDataset: (() => void) | undefined;

  constructor(dataset?: Dataset) {
    super();
    this.blockPixelMap = new BlockPixelMap(undefined, kDefaultOptions);
    if (dataset) this.init(dataset);
  }

  override init(dataset: Dataset, options?: BlockPixelMapOptions): void {
    this.dispose();
    this.dataset = dataset;
    this.blockPixelMap.init(dataset, { ...kDefaultOptions, ...options });
    if (!isEventSource(dataset)) return;
    dataset.register(this.onDatasetEvent);
    this.unregisterDataset = () => dataset.unregister(this.onDatasetEvent);
  }

  override dispose(): void {
    this.unregisterDataset?.();
    this.unregisterDataset = undefined;
    this.blockPixelMap.dispose();
  }

  // After the map, which listens first.
  private readonly onDatasetEvent = (): void => {
    if (!this.recording) this.lookAgain();
  };

  private fit(): void {
    this.blockPixelMap.fitInWindow(this.width);
    this.fittedTicks = this.blockPixelMap.worldLengthInTicks;
  }

  override setWidth(width: number): void {
    super.setWidth(width);
    this.fit();
  }

  get leftTickPos(): TickPosition {
    return makeTickPosition(0, 0);
  }
  get rightTickPos(): TickPosition {
    return makeTickPosition();
  }
  numberOfVisibleBlocks(): number {
    return this.blockPixelMap.numberOfBlocks;
  }
  override getDataLimitedClientToTickPosition(): TickPosition {
    return makeTickPosition(0, 0);
  }

  /** The strip has no cursor. */
  override get cursorPosition(): { x: number; y: number } {
    return { x: 0, y: 0 };
  }
  override set cursorPosition(_position: { x: number; y: number }) {}

  // Sampling

  override lookAgain(): void {
    const { blockPixelMap, width } = this;
    // Drawn once for both.
    runInAction(() => {
      const growing = this.getGrowingBlock();
      growing?.updater.onRecordUpdate();
      if (growing) blockPixelMap.display(growing.block, growing.updater.getTicks());
      const isOutgrown = growing
        ? blockPixelMap.getWorldLengthInVirtualPixels() - width >= kMinimumSamplingPixelsToFetch
        : blockPixelMap.worldLengthInTicks !== this.fittedTicks;
      if (isOutgrown) this.fit();
    });
  }
  override onRecordingUpdateVerySlow(): void {
    this.lookAgain();
  }
}
