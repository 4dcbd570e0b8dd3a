import type { BlockPixelMapEvent } from 'libs/block-pixel-map/block-pixel-map';
import type { SamplingTickSource } from 'libs/block-pixel-map/recording-ticks-updater';
import {
  makeTickPosition,
  type TickPosition,
  TickPositionHelpers,
  type TickPositionRecord,
} from 'libs/chart-dataset/types';
import { calculateCompressionOnZoomButtonClick } from 'libs/chart-pane/zoom-scroll';
import { EventSource, type Listener } from 'libs/event-listeners/event-listeners';
import { object, Persistable, persistableClass, varnSerializable } from 'libs/persistence/index';
import { navigationAction, navigationUserAction } from 'libs/undohistory/navigation-history';
import { untrackedUserAction } from 'libs/undohistory/untracked-user-action';
import { computed, observable, observableRef, runInAction } from 'mobx';
import { BlocksView, type PixelSpan } from './blocks-view';
import type { ScrollDirection } from './calc-scroll';
import {
  AdjustLeftEdgeAction,
  DragZoomScrollAboutPointAction,
  MouseWheelZoomAboutPointAction,
  ScrollAction,
  SetLeftEdgeAction,
  ZoomAndScrollToTickAction,
} from './scroll-actions';
import { ScrollOrigin } from './scroll-origin';

/** A view this near the end of a recording that goes on follows it. */
export const AUTO_SCROLL_SNAP_ALLOWANCE_PIX = 10;
/** The part of the width that stays blank around a range that was brought into view. */
export const EXPAND_FRACTION = 0.2;

@persistableClass('ScrollableBlocksViewBaseState')
export class ScrollableBlocksViewBaseState extends Persistable {
  @varnSerializable() @observable accessor leftEdgeVirtualPixel = 0;
}

export type ScrollableEvent = { type: 'visible data changed' };
export class ScrollableNotifyEvents extends EventSource<ScrollableEvent> {}

const kVisibleDataChanged: ScrollableEvent = { type: 'visible data changed' };

/** What the user last wanted, and the block that was the newest one then. */
interface Following {
  readonly isOn: boolean;
  readonly since: SamplingTickSource | undefined;
}

interface ZoomedPlace {
  leftEdge: number;
  ticksPerPixel: number;
}

/**
 * A blocks view that shows a part of its recording, from its left edge on. It scrolls and zooms, and while the recording goes
 * on it follows the end of the data ("autoscroll") until the user leaves it.
 */
export class ScrollableBlocksViewBase extends BlocksView {
  @varnSerializable(object(ScrollableBlocksViewBaseState)) accessor state = new ScrollableBlocksViewBaseState();
  @observableRef private accessor following: Following = { isOn: true, since: undefined };
  /** Where the view began before it grew and had to begin earlier. Of use as long as nothing else has moved it. */
  private pushed: { readonly from: number; readonly to: ZoomedPlace } | undefined;
  /** By the scrollbar, the lanes or the overview. */
  userDragging = false;
  readonly eventNotifier = new ScrollableNotifyEvents();

  override get scrollable(): ScrollableBlocksViewBase | undefined {
    return this;
  }

  /** The virtual pixel at the left border. Taken as it is: `setLeftEdge` keeps it in the data. */
  get leftEdgeVirtualPixel(): number {
    return this.state.leftEdgeVirtualPixel;
  }
  set leftEdgeVirtualPixel(virtualPixel: number) {
    this.state.leftEdgeVirtualPixel = virtualPixel;
  }

  /** Whether the view keeps the newest data in sight. Each new block is followed, whatever the user did before. */
  @computed get autoScroll(): boolean {
    const { isOn, since } = this.following;
    return isOn || since !== this.dataset?.latestSampledBlock;
  }
  setAutoScroll(autoScroll: boolean): void {
    this.following = { isOn: autoScroll, since: this.dataset?.latestSampledBlock };
  }
  isRecordingAndAutoscroll(): boolean {
    return this.recording && this.autoScroll;
  }
  userDragStartedOrStopped(dragging: boolean): void {
    this.userDragging = dragging;
  }

  // Visible data

  initEventListeners(): void {
    this.blockPixelMap.register(this.onEvent);
  }
  registerScrollableEvents(listener: Listener<ScrollableEvent>): void {
    this.eventNotifier.register(listener);
  }
  unregisterScrollableEvents(listener: Listener<ScrollableEvent>): void {
    this.eventNotifier.unregister(listener);
  }

  /** A recording that goes on disturbs nobody who looks at older data. */
  readonly onEvent = ({ type }: BlockPixelMapEvent): void => {
    if (this.eventNotifier.listeners.length === 0) return;
    if (type === 'sampling block changed' && !this.isEndOfDataVisible()) return;
    this.eventNotifier.notify(kVisibleDataChanged).catch(error => console.error('A listener failed', error));
  };

  /** A view that follows the recording is told of its growth before it moves on to the new end. */
  private isEndOfDataVisible(): boolean {
    if (this.isRecordingAndAutoscroll()) return true;
    return TickPositionHelpers.isEqualTo(this.blockPixelMap.worldEndTickPosition, this.rightTickPos);
  }

  // Scrolling

  /**
   * A view that was full of data stays full: where they end, it begins earlier, until it is narrower again. So does one that
   * lies behind them, as after a recording that ended with the program, before its place was stored.
   */
  override setWidth(width: number): void {
    const worldLength = this.blockPixelMap.getWorldLengthInVirtualPixels();
    const wasFull = this.leftEdgeVirtualPixel + this.width <= worldLength;
    const isBehind = this.leftEdgeVirtualPixel >= worldLength;
    super.setWidth(width);
    if (!(wasFull || isBehind) || worldLength === 0) return;
    const { pushed, zoomedPlace } = this;
    const from = pushed && isSamePlace(pushed.to, zoomedPlace) ? pushed.from : zoomedPlace.leftEdge;
    runInAction(() => {
      this.leftEdgeVirtualPixel = from;
      this.stayInData();
    });
    this.pushed = { from, to: this.zoomedPlace };
  }

  /** Where the data end before the right border, the view begins earlier. */
  stayInData(): void {
    const { blockPixelMap, width } = this;
    const last = Math.max(blockPixelMap.getWorldLengthInVirtualPixels() - width, 0);
    if (blockPixelMap.constrainRightEdge && this.leftEdgeVirtualPixel > last) this.leftEdgeVirtualPixel = last;
  }

  setLeftEdge(virtualPixel: number, origin = ScrollOrigin.Programmatic): void {
    runInAction(() => {
      this.leftEdgeVirtualPixel = this.blockPixelMap.constrainLeftEdgeVirtualPixel(virtualPixel, this.width);
      this.updateWhetherIsAutoscrolling(origin);
    });
  }

  adjustLeftEdge(pixels: number): void {
    this.setLeftEdge(this.leftEdgeVirtualPixel + pixels);
  }

  updateWhetherIsAutoscrolling(origin = ScrollOrigin.Programmatic): void {
    if (!this.recording) {
      this.setAutoScroll(false);
      return;
    }
    const end = Math.floor(this.blockPixelMap.getWorldLengthInVirtualPixels() - this.width);
    const isAtEnd = this.leftEdgeVirtualPixel > end - AUTO_SCROLL_SNAP_ALLOWANCE_PIX;
    if (isAtEnd === this.autoScroll) return;
    if (isAtEnd || origin !== ScrollOrigin.Programmatic || this.userDragging) this.setAutoScroll(isAtEnd);
  }

  get autoscrolledLeftEdgeVirtualPixel(): number {
    if (!this.autoScroll) return this.leftEdgeVirtualPixel;
    return Math.max(0, this.blockPixelMap.getWorldLengthInVirtualPixels() - this.width);
  }

  // Zooming

  /** Brings the position under a client pixel. A view that follows a recording keeps the end of the data in place instead. */
  zoomAndScrollToTick(ticksPerPixel: number, position: TickPositionRecord, clientX: number): void {
    const { blockPixelMap, width } = this;
    runInAction(() => {
      let keepsEnd = false;
      if (ticksPerPixel === blockPixelMap.ticksPerPixel) {
        this.setAutoScroll(false);
      } else {
        blockPixelMap.setTicksPerPixel(ticksPerPixel, width);
        keepsEnd = this.isRecordingAndAutoscroll();
      }
      const leftEdge = keepsEnd
        ? blockPixelMap.getWorldLengthInVirtualPixels() - width
        : blockPixelMap.tickPosToVirtualPix(position) - clientX;
      this.leftEdgeVirtualPixel = blockPixelMap.constrainLeftEdgeVirtualPixel(leftEdge, width);
      this.updateWhetherIsAutoscrolling(ScrollOrigin.UserDriven);
    });
  }

  /** What is at a border of the data stays there. */
  zoomIn(): void {
    const { leftEdgeVirtualPixel, width } = this;
    let anchor = Math.floor(width / 2);
    if (leftEdgeVirtualPixel === 0) anchor = 0;
    else if (leftEdgeVirtualPixel + width >= this.blockPixelMap.getWorldLengthInVirtualPixels()) anchor = width;
    this.zoomByPreset('in', anchor);
  }

  zoomOut(): void {
    this.zoomByPreset('out', Math.floor(this.width / 2));
  }

  private zoomByPreset(direction: 'in' | 'out', clientX: number): void {
    const ticksPerPixel = calculateCompressionOnZoomButtonClick(direction, this.blockPixelMap.ticksPerPixel);
    this.zoomAndScrollToTick(ticksPerPixel, this.clientPixToTickPos(clientX), clientX);
  }

  /** About the middle of the view. */
  zoomTo(ticksPerPixel: number): void {
    const middle = Math.floor(this.width / 2);
    this.zoomAndScrollToTick(ticksPerPixel, this.clientPixToTickPos(middle), middle);
  }

  /** With blank space at both sides, also where there are no data. */
  zoomAndScrollToRange(left: TickPositionRecord, right: TickPositionRecord, expandFraction = EXPAND_FRACTION): void {
    const { blockPixelMap, width } = this;
    const blank = width * 0.5 * expandFraction;
    runInAction(() => {
      this.setAutoScroll(false);
      blockPixelMap.fitRangeInWindow(left, right, width - 2 * blank, width);
      const middle = (blockPixelMap.tickPosToVirtualPix(left) + blockPixelMap.tickPosToVirtualPix(right)) / 2;
      this.leftEdgeVirtualPixel = middle - width / 2;
    });
  }

  // The edges

  get leftBlock(): number {
    const block = this.blockPixelMap.virtualPixelToBlock(this.leftEdgeVirtualPixel);
    return this.leftEdgeVirtualPixel < this.blockPixelMap.getBlockDataStartPix(block) ? block - 1 : block;
  }

  /**
   * The block whose units are shown at the left border: over a header, that of the block before. Each lane asks for it, so it is
   * worked out once for all of them when the view moves.
   */
  @computed get blockContainingUnitsAtLeft(): number {
    const headerWidth = this.blockPixelMap.getBlockHeaderWidthPixels(this.leftBlock);
    return this.blockPixelMap.virtualPixelToBlock(this.leftEdgeVirtualPixel - headerWidth);
  }

  get leftTickPos(): TickPosition {
    return withoutHeader(this.virtualPixToTickPos(this.leftEdgeVirtualPixel));
  }

  get rightTickPos(): TickPosition {
    const right = withoutHeader(this.virtualPixToTickPos(this.leftEdgeVirtualPixel + this.width));
    return TickPositionHelpers.min(this.blockPixelMap.worldEndTickPosition, right);
  }

  /** The offsets in the block that are in view, if any are. */
  visibleRangeForBlock(blockIndex: number): { leftOffset: number; rightOffset: number } | undefined {
    const lastTick = this.blockPixelMap.getBlockLengthTicks(blockIndex) - 1;
    const left = Math.max(0, this.tickPosToClientPix(makeTickPosition(blockIndex, 0)));
    const right = Math.min(this.width, this.tickPosToClientPix(makeTickPosition(blockIndex, lastTick)));
    if (right <= left) return undefined;
    return {
      leftOffset: this.clientPixToTickPos(left).offsetInBlock,
      rightOffset: this.clientPixToTickPos(right).offsetInBlock,
    };
  }

  /** A range that only touches the view is not visible. */
  isRangeVisible({ left, right }: PixelSpan): boolean {
    return right > this.leftEdgeVirtualPixel && left < this.leftEdgeVirtualPixel + this.width;
  }

  // Client pixels

  clientPixelToVirtualPixel(clientX: number): number {
    return clientX + this.leftEdgeVirtualPixel;
  }
  getBlockLeftClientPixel(blockIndex: number): number {
    return this.blockPixelMap.getBlockLeftVirtualPixel(blockIndex) - this.leftEdgeVirtualPixel;
  }
  tickPositionFromClientPixel(clientX: number): TickPosition {
    return this.clientPixToTickPos(clientX);
  }
  override tickPosToClientPix(position: TickPositionRecord): number {
    return this.tickPosToVirtualPix(position) - this.leftEdgeVirtualPixel;
  }
  override clientPixToTickPos(clientX: number): TickPosition {
    return this.virtualPixToTickPos(this.clientPixelToVirtualPixel(clientX));
  }
  override virtualPixelRangeToClient({ left, right }: PixelSpan): PixelSpan {
    return { left: left - this.leftEdgeVirtualPixel, right: right - this.leftEdgeVirtualPixel };
  }

  override getDataLimitedClientToTickPosition(clientX: number): TickPosition {
    const x = Math.min(clientX, this.dataEndClientPixel);
    return this.blockPixelMap.virtualPixelToTickPositionForCursor(this.clientPixelToVirtualPixel(x));
  }
  override getDataLimitedClientPixel(cursorX: number): number {
    return Math.min(this.getContainerLimitedCursorClientX(cursorX), this.dataEndClientPixel);
  }
  override getDataLimitedVirtualPixel(cursorX: number): number {
    return this.clientPixelToVirtualPixel(this.getDataLimitedClientPixel(cursorX));
  }
  private get dataEndClientPixel(): number {
    return this.blockPixelMap.getWorldLengthInVirtualPixels() - this.leftEdgeVirtualPixel;
  }

  // What users do. Steps of the navigation, but for the wheel over the lanes, which nothing keeps.

  @navigationUserAction()
  uaSetLeftEdge(virtualPixel: number, origin = ScrollOrigin.Programmatic) {
    return new SetLeftEdgeAction(this, virtualPixel, origin);
  }
  @navigationUserAction()
  uaAdjustLeftEdge(delta: number) {
    return new AdjustLeftEdgeAction(this, delta);
  }
  @navigationUserAction()
  uaScroll(direction: ScrollDirection) {
    return new ScrollAction(this, direction);
  }
  @untrackedUserAction
  uaZoomAndScrollToTick(ticksPerPixel: number, position: TickPositionRecord, clientX: number) {
    return new ZoomAndScrollToTickAction(this, ticksPerPixel, position, clientX);
  }
  @navigationUserAction()
  uaMouseWheelZoomAboutPoint(delta: number, tickPos: TickPositionRecord) {
    return new MouseWheelZoomAboutPointAction(this, delta, tickPos);
  }
  @navigationUserAction()
  uaDragZoomScrollAboutPoint(deltaX: number, deltaY: number, clientX: number) {
    return new DragZoomScrollAboutPointAction(this, deltaX, deltaY, clientX);
  }
  @navigationAction(zoomStep(view => view.zoomIn()))
  uaHorizontalZoomIn(): void {}
  @navigationAction(zoomStep(view => view.zoomOut()))
  uaHorizontalZoomOut(): void {}

  get zoomedPlace(): ZoomedPlace {
    return { leftEdge: this.leftEdgeVirtualPixel, ticksPerPixel: this.blockPixelMap.ticksPerPixel };
  }
  /** As it was, also where scrolling would not lead. */
  restoreZoomedPlace({ leftEdge, ticksPerPixel }: ZoomedPlace): void {
    runInAction(() => {
      this.leftEdgeVirtualPixel = leftEdge;
      this.blockPixelMap.setTicksPerPixel(ticksPerPixel, this.width);
    });
  }
}

function zoomStep(zoom: (view: ScrollableBlocksViewBase) => void) {
  return {
    do(this: ScrollableBlocksViewBase): ZoomedPlace {
      const before = this.zoomedPlace;
      zoom(this);
      return before;
    },
    undo(this: ScrollableBlocksViewBase, before: ZoomedPlace): void {
      this.restoreZoomedPlace(before);
    },
  };
}

const isSamePlace = (one: ZoomedPlace, other: ZoomedPlace): boolean =>
  one.leftEdge === other.leftEdge && one.ticksPerPixel === other.ticksPerPixel;

function withoutHeader(position: TickPosition): TickPosition {
  position.offsetInBlock = Math.max(position.offsetInBlock, 0);
  return position;
}
