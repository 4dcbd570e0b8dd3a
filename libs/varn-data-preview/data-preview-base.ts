import type { SysTimeMode } from 'engine/protocol/enums';
import { BlocksViewScrollbar } from 'libs/blocks-view/blocks-view-scrollbar';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { TickPositionHelpers } from 'libs/chart-dataset/types';
import { runUntrackedUserAction } from 'libs/undohistory/index';
import { PromiseWithResolve } from 'libs/utility/promise';
import type { ChannelDescriptorList } from 'libs/varn-channels/channel-descriptors-interfaces';
import {
  AutoScaleForPreviewAction,
  SetDefaultScaleForPreviewAction,
  SetYRangeForPreviewAction,
} from 'libs/varn-channels/channel-scale-actions';
import type { LaneUserActionHandler } from 'libs/varn-channels/channels-interfaces';
import { observableRef, runInAction } from 'mobx';
import type { ContinuousAutoscalerImpl } from './continuous-autoscaler';
import type { PreviewChannelsModel } from './preview-channels-model';
import { kMinPreviewHeightPixels, kPreviewOverviewHeight } from './preview-constants';
import { DataPreviewDependenciesAccessImpl } from './preview-dependencies';
import type { PreviewLanesScrollerImpl } from './preview-lanes-scroller';
import { SamplingUpdates } from './sampling-updates';

/** Changes of scales in a preview cannot be undone: nothing of them is kept. */
export const makeDataPreviewUserActionHandler =
  (): LaneUserActionHandler =>
  (...[type, lane, inputs]) => {
    if (type === 'set-y-range') runUntrackedUserAction(new SetYRangeForPreviewAction(lane, inputs));
    else if (type === 'set-default-scale') runUntrackedUserAction(new SetDefaultScaleForPreviewAction(lane));
    else if (type === 'set-auto-scale') runUntrackedUserAction(new AutoScaleForPreviewAction(lane, inputs));
  };

interface CenteringScroller {
  init(): void;
  dispose(): void;
}

/** An option is off unless it is given. They are read when the preview is created, and at each resize. */
export interface DataPreviewOptions {
  includeOverview?: boolean;
  includeScrollbar?: boolean;
  hasTimeAxis?: boolean;
  /** Of its time axis, in place of that of the project: data that nobody has recorded have no time of day. */
  timeMode?: SysTimeMode;
  /** The preview can be moved on slowly to the end of its data. */
  hasRevealScroll?: boolean;
  continuousAutoscale?: boolean;
  previewFocus?: { area: 'center-on-item' | 'end-of-data'; itemToCenterOn?: () => object | undefined };
  /** The view hands on every size that it is told of. */
  fixedSize?: boolean;
  /** The pointer scrolls and zooms. */
  interactive?: boolean;
  hasCursorTrackers?: boolean;
}

export const kDefaultPreviewOptions: Readonly<DataPreviewOptions> = {};

/**
 * A small chart of some signals in a panel. It costs nothing until it is created. With a device manager, which samples into the
 * dataset, it follows the sampling.
 */
export class DataPreviewBase {
  readonly options: DataPreviewOptions;
  @observableRef accessor main: PreviewChannelsModel | undefined;
  overview: PreviewChannelsModel | undefined;
  scrollbar: BlocksViewScrollbar | undefined;
  timeAxis: object | undefined;
  revealScroller: PreviewLanesScrollerImpl | undefined;
  continuousAutoscaler: ContinuousAutoscalerImpl | undefined;
  centerOnItemScroller: CenteringScroller | undefined;
  samplingUpdates: SamplingUpdates | undefined;
  /** Set by previews that follow the layout of what they stand in. */
  protected resizeReactionDisposer: (() => void) | undefined;
  private readonly userActionHandler = makeDataPreviewUserActionHandler();
  private readonly initialSize = new PromiseWithResolve<void>();

  constructor(
    readonly dataset: Dataset,
    readonly dependencies = new DataPreviewDependenciesAccessImpl(),
    options: DataPreviewOptions = {},
    readonly deviceManager?: object,
  ) {
    this.options = { ...kDefaultPreviewOptions, ...options };
  }

  /** Once. */
  create(descriptors: ChannelDescriptorList): void {
    const { dataset, dependencies, options, userActionHandler } = this;
    const main = dependencies.makeChannels();
    main.setDependencies(dataset, descriptors, userActionHandler);
    if (options.includeOverview) {
      this.overview = dependencies.makeOverviewChannels();
      this.overview.setDependencies(dataset, descriptors, userActionHandler);
    }
    if (options.includeScrollbar) this.scrollbar = new BlocksViewScrollbar(main.blocksView);
    if (options.hasTimeAxis) this.timeAxis = dependencies.makeTimeAxis(main, options.timeMode);
    if (options.hasRevealScroll) this.revealScroller = dependencies.makeLanesScroller(main);
    runInAction(() => {
      this.main = main;
    });
    if (options.continuousAutoscale) {
      this.continuousAutoscaler = dependencies.makeContinuousAutoscaler(main, () => this.autoscaleLanes());
      this.continuousAutoscaler.init();
    }
    if (options.previewFocus?.area === 'center-on-item') {
      this.centerOnItemScroller = this.makeCenterOnItemScroller();
      this.centerOnItemScroller?.init();
    }
    if (this.deviceManager) this.samplingUpdates = new SamplingUpdates(dataset, main.recordingUpdates);
  }

  /** Previews that keep something in their middle say how. */
  makeCenterOnItemScroller(): CenteringScroller | undefined {
    return undefined;
  }

  /** To the size of the area with the lanes and their headers, in pixels. */
  resize(width: number, height: number): void {
    const { main, overview } = this;
    if (!main) return;
    const showsSignals = (main.lanes[0]?.signals.length ?? 0) > 0;
    const channelsWidth = showsSignals ? Math.max(0, Math.floor(width) - main.headerWidth) : 0;
    main.resize(channelsWidth, Math.floor(height));
    const { scrollable } = main;
    if (this.options.previewFocus?.area === 'end-of-data' && scrollable) {
      scrollable.setLeftEdge(scrollable.blockPixelMap.getWorldLengthInVirtualPixels() - channelsWidth);
    }
    overview?.resize(channelsWidth, kPreviewOverviewHeight);
    this.initialSize.resolve();
  }

  /** To the room in a container, less what else stands there. */
  layoutResize(
    { dimensions }: { readonly dimensions: { readonly w: number; readonly h: number } },
    padWithinParentW = 0,
    padWithinParentH = 0,
  ): void {
    const { w, h } = dimensions;
    if (Number.isNaN(w) || Number.isNaN(h)) return;
    this.main?.resize(w - padWithinParentW, Math.max(h - padWithinParentH, kMinPreviewHeightPixels));
    this.overview?.resize(w - padWithinParentW, kPreviewOverviewHeight);
  }

  /** Sampling begins after it: a time axis that has no width yet would be zoomed into single samples. */
  waitForInitialSize(): Promise<void> {
    return this.initialSize.promise;
  }

  /** Over what can be seen. */
  autoscaleLanes(): void {
    const { leftTickPos: left, rightTickPos: right } = this.main?.scrollable ?? {};
    if (!left || !right || !TickPositionHelpers.isValid(left) || !TickPositionHelpers.isValid(right)) return;
    if (TickPositionHelpers.isLessThan(left, right)) this.main?.autoscaleAll(left, right);
  }

  dispose(): void {
    this.samplingUpdates?.dispose();
    this.samplingUpdates = undefined;
    this.main?.dispose();
    this.overview?.dispose();
    this.scrollbar?.dispose();
    this.resizeReactionDisposer?.();
    this.continuousAutoscaler?.dispose();
    this.revealScroller?.dispose();
    this.centerOnItemScroller?.dispose();
  }
}
