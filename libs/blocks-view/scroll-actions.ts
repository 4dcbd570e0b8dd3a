/**
 * The ways in which users move a view that scrolls. Each takes what it needs from the view when it is made, does its step and
 * can put the view back where it was.
 */
import { makeTickPosition, type TickPositionRecord } from 'libs/chart-dataset/types';
import { calculateNewCompressionOnMouseWheel } from 'libs/chart-pane/zoom-scroll';
import { NavigationUserAction } from 'libs/undohistory/navigation-history';
import { UntrackedUserAction } from 'libs/undohistory/untracked-user-action';
import { calcScroll, type ScrollDirection } from './calc-scroll';
import { ScrollOrigin } from './scroll-origin';
import type { ScrollableBlocksViewBase } from './scrollable-blocks-view-base';

/** Part of the compression for each pixel dragged. */
const kDragZoomPerPixel = 0.005;
/** However far a single movement goes, it zooms in by no more than this. */
const kLeastDragZoom = 0.1;

/**
 * Must be made before the view moves, as the constructor reads the place that `undo` returns to.
 * Both directions go through `setLeftEdge`, which constrains the pixel and, by the origin, decides
 * anew whether a recording is followed.
 */
export class SetLeftEdgeAction extends NavigationUserAction {
  readonly originalVirtualPixel: number;

  constructor(
    readonly blocksView: ScrollableBlocksViewBase,
    readonly virtualPixel: number,
    readonly origin = ScrollOrigin.Programmatic,
  ) {
    super();
    this.originalVirtualPixel = blocksView.leftEdgeVirtualPixel;
  }

  do(): void {
    this.blocksView.setLeftEdge(this.virtualPixel, this.origin);
  }
  undo(): void {
    this.blocksView.setLeftEdge(this.originalVirtualPixel, this.origin);
  }
}

export class AdjustLeftEdgeAction extends SetLeftEdgeAction {
  constructor(
    blocksView: ScrollableBlocksViewBase,
    readonly delta: number,
  ) {
    // The target is fixed here, not in `do`: from 300, a delta of -50 means 250, even if the view
    // has moved in between.
    super(blocksView, blocksView.leftEdgeVirtualPixel + delta);
  }
}

export class ScrollAction extends SetLeftEdgeAction {
  constructor(
    blocksView: ScrollableBlocksViewBase,
    readonly direction: ScrollDirection,
  ) {
    // One step left from 4 asks for -6; constraining it is left to `setLeftEdge`.
    super(blocksView, calcScroll(direction, blocksView.leftEdgeVirtualPixel));
  }
}

/**
 * Keeps no earlier place, so unlike the zooms below it has nothing to go back to.
 */
export class ZoomAndScrollToTickAction extends UntrackedUserAction {
  constructor(
    readonly blocksView: ScrollableBlocksViewBase,
    readonly ticksPerPixel: number,
    readonly position: TickPositionRecord,
    readonly clientXPix: number,
  ) {
    super();
  }

  do(): void {
    this.blocksView.zoomAndScrollToTick(this.ticksPerPixel, this.position, this.clientXPix);
  }
}

/**
 * Stores left edge and compression together, since a virtual pixel stands for another tick once
 * the compression changes. Subclasses supply only `do`.
 */
abstract class ZoomAction extends NavigationUserAction {
  private readonly original: ScrollableBlocksViewBase['zoomedPlace'];

  constructor(readonly blocksView: ScrollableBlocksViewBase) {
    super();
    this.original = blocksView.zoomedPlace;
  }

  undo(): void {
    // Puts the edge back unconstrained and leaves the following of a recording as it is.
    this.blocksView.restoreZoomedPlace(this.original);
  }
}

/** Brings the position to the middle of the view, wherever the pointer was. */
export class MouseWheelZoomAboutPointAction extends ZoomAction {
  constructor(
    blocksView: ScrollableBlocksViewBase,
    readonly delta: number,
    readonly tickPos: TickPositionRecord,
  ) {
    super(blocksView);
  }

  do(): void {
    const { blocksView, delta, tickPos } = this;
    // The compression is read when the step runs, so a run after `undo` starts from the restored
    // value.
    const ticksPerPixel = calculateNewCompressionOnMouseWheel(delta, blocksView.blockPixelMap.ticksPerPixel);
    blocksView.zoomAndScrollToTick(ticksPerPixel, tickPos, Math.floor(blocksView.width / 2));
  }
}

export class DragZoomScrollAboutPointAction extends ZoomAction {
  constructor(
    blocksView: ScrollableBlocksViewBase,
    readonly deltaX: number,
    readonly deltaY: number,
    readonly clientXPix: number,
  ) {
    super(blocksView);
  }

  do(): void {
    const { blocksView, deltaX, deltaY, clientXPix } = this;
    // Dragging by 100 pixels gives 1.5, more ticks per pixel; by -100 it gives 0.5. From -180 on
    // the floor of 0.1 holds, which keeps the factor above zero.
    const zoom = Math.max(1 + deltaY * kDragZoomPerPixel, kLeastDragZoom);
    // Looked up before the zoom, while pixels still have the old compression. With a pointer at
    // 100 and a delta of 30, what was at 130 comes to 100.
    const { blockIndex, offsetInBlock } = blocksView.tickPositionFromClientPixel(clientXPix + deltaX);
    const target = makeTickPosition(blockIndex, offsetInBlock);
    // Without vertical movement the factor is 1 and the compression stays equal, which the view
    // treats as a mere scroll.
    blocksView.zoomAndScrollToTick(blocksView.blockPixelMap.ticksPerPixel * zoom, target, clientXPix);
  }
}
