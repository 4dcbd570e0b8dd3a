import { SamplingRecordFlags } from 'engine/protocol/enums/sampling';
import { BlockPixelMap, type BlockPixelMapOptions } from 'libs/block-pixel-map/block-pixel-map';
import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { makeTickPosition, type TickPosition } from 'libs/chart-dataset/types';
import { isEventSource, type ModelEvent } from 'libs/event-listeners/event-listeners';
import { persistableClass } from 'libs/persistence/index';
import type { Maybe } from 'libs/utility/maybe';
import { runInAction } from 'mobx';
import { makeChunkyRecordingTicksUpdater } from './chunky-recording-ticks-updater';
import { getFillingBlockTickSource } from './filling-block';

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
  private readonly onDatasetEvent = ({ type }: ModelEvent): void => {
    if (type === 'data deleted') this.fit();
  };

  private fit(): void {
    this.blockPixelMap.fitInWindow(this.width);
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

  override onRecordingStarted(tickSource: Maybe<SamplingTickSource>, recordFlags: number): void {
    tickSource.map(source => this.blockPixelMap.onRecordStart(makeChunkyRecordingTicksUpdater(source), recordFlags));
  }

  onRecordingUpdateSlow(): void {}

  onRecordingUpdateVerySlow(): void {
    const { blockPixelMap, dataset, width } = this;
    if (!blockPixelMap.recordingTicksUpdater) {
      this.onRecordingStarted(getFillingBlockTickSource(dataset), SamplingRecordFlags.kOnlineRecordFlagsNil);
    }
    if (!blockPixelMap.isRecording) return;
    // Drawn once for both.
    runInAction(() => {
      blockPixelMap.onRecordUpdate();
      if (blockPixelMap.getWorldLengthInVirtualPixels() - width >= kMinimumSamplingPixelsToFetch) this.fit();
    });
  }

  override onRecordEnd(_dataset?: Dataset, _info?: object): void {
    this.blockPixelMap.onRecordEnd();
    this.fit();
  }
  override onRecordingStopped(_dataset?: Dataset, _info?: object): void {
    this.fit();
  }
}
