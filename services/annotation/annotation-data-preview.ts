/** A small chart of an annotation's signals that keeps the annotation in its middle. */
import { BlockPixelMapMode } from 'libs/block-pixel-map/block-pixel-map-mode';
import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { Dataset } from 'libs/chart-dataset/dataset';
import { clearRequestTimeout, type RequestTimeoutHandle, requestTimeout } from 'libs/utility/timing';
import type { Annotation } from 'libs/varn-annotations/annotation';
import { MainBlocksView } from 'libs/varn-channels/blocks-views/main-blocks-view';
import { kBlockSeparatorWidthPixels } from 'libs/varn-channels/blocks-views/with-channels-blocks-view';
import { DataPreviewBase } from 'libs/varn-data-preview/data-preview-base';
import {
  definePreviewChannelsModel,
  kDefaultPreviewChannelsOptions,
  type PreviewChannelsModel,
} from 'libs/varn-data-preview/preview-channels-model';
import { kCenterDataTimeoutMs } from 'libs/varn-data-preview/preview-constants';
import { DataPreviewDependenciesAccessImpl } from 'libs/varn-data-preview/preview-dependencies';
import { getUIStore } from 'libs/varn-state/ui-store-access';
import { compareStructural, reaction, when } from 'mobx';

/**
 * At 10 ticks to a pixel, 300 pixels inside one block span 3000 ticks.
 */
const kPreviewTicksPerPixel = 10;

/**
 * Both fall back to the real timer function and UI store when left out, so a caller can pass its
 * own timing or mouse state.
 */
interface PreviewOptions {
  requestTimeoutFunc?: typeof requestTimeout;
  uiStore?: { readonly currentMouseAction?: string } | undefined;
}

/** Stays where it is while data arrives. */
export class AnnotationBlocksView extends MainBlocksView {
  constructor(dataset?: Dataset) {
    super(dataset, {
      mode: BlockPixelMapMode.RoundDataPixelsUp,
      ticksPerPixel: kPreviewTicksPerPixel,
      blockHeaderTypesFunc: () => dataset?.blockHeaderTypes ?? [],
      blockHeaderWidthFunc: () => kBlockSeparatorWidthPixels,
    });
  }
  /**
   * Overridden to do nothing: a view that moved by itself would undo the position that
   * CenterDataOnAnnotation has set.
   */
  override lookAgain(): void {}
  override isRecordingAndAutoscroll(): boolean {
    return false;
  }
}

/** Waits until the annotation has come to rest, and for the end of any drag. */
export class CenterDataOnAnnotation {
  private pending: RequestTimeoutHandle | undefined;
  private stops: (() => void)[] = [];

  constructor(
    private readonly lanes: { readonly blocksView: BlocksView },
    private readonly annotation: Pick<Annotation, 'tickPos'>,
    private readonly options: PreviewOptions & { onDidCenterData?: () => void } = {},
  ) {}

  /**
   * Call it once before dispose: a second call would replace the stop functions and leave the
   * earlier reactions running.
   */
  init(): void {
    const { blocksView } = this.lanes;
    // The reaction compares written positions by structure, so an equal position in a new object
    // starts no timer. The when fires a single time, once the view has a width; later resizing
    // does not come through here.
    this.stops = [
      reaction(
        () => this.annotation.tickPos.write(),
        () => this.centerLater(),
        { equals: compareStructural },
      ),
      when(
        () => blocksView.width > 0,
        () => this.centerDataOnAnnotation(),
      ),
    ];
    // The reaction reports only later changes of the position, so the first centering is asked for
    // here.
    this.centerDataOnAnnotation();
  }
  dispose(): void {
    for (const stop of this.stops) stop();
    clearRequestTimeout(this.pending);
  }

  centerDataOnAnnotation(): void {
    const { uiStore = getUIStore(), onDidCenterData } = this.options;
    // During a drag the centering puts itself off by another timeout, and does so again until the
    // mouse action is something else.
    if (uiStore?.currentMouseAction === 'dragging') {
      this.centerLater();
      return;
    }
    const { scrollable } = this.lanes.blocksView;
    if (!scrollable) return;
    // Half a width to the left of the annotation puts it in the middle: at virtual pixel 5000, in
    // a view 400 wide, the left edge becomes 4800.
    scrollable.setLeftEdge(scrollable.tickPosToVirtualPix(this.annotation.tickPos) - scrollable.width / 2);
    onDidCenterData?.();
  }
  private centerLater(): void {
    const { requestTimeoutFunc = requestTimeout } = this.options;
    this.pending = requestTimeoutFunc(() => this.centerDataOnAnnotation(), kCenterDataTimeoutMs, this.pending);
  }
}

class AnnotationPreviewDependencies extends DataPreviewDependenciesAccessImpl {
  override makeChannels(): PreviewChannelsModel {
    const Model = definePreviewChannelsModel(kDefaultPreviewChannelsOptions);
    // The function is put on the finished instance, where it comes before one of the same name
    // from the class, so the preview gets the view that does not follow new data.
    return Object.assign(new Model(), { makeBlocksView: (dataset: Dataset) => new AnnotationBlocksView(dataset) });
  }
}

export class AnnotationDataPreviewModel extends DataPreviewBase {
  constructor(
    dataset: Dataset,
    readonly annotation: Annotation,
    private readonly previewOptions: PreviewOptions = {},
  ) {
    super(dataset, new AnnotationPreviewDependencies(), {
      hasTimeAxis: true,
      continuousAutoscale: true,
      previewFocus: { area: 'center-on-item' },
      interactive: true,
      fixedSize: true,
    });
  }
  override makeCenterOnItemScroller(): CenterDataOnAnnotation | undefined {
    const { main, annotation, previewOptions } = this;
    // Each centering may bring another stretch of the signals into view, so the lanes are scaled
    // again after it. Without main there is no scroller.
    const onDidCenterData = () => this.autoscaleLanes();
    return main && new CenterDataOnAnnotation(main, annotation, { ...previewOptions, onDidCenterData });
  }
}
