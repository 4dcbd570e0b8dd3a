import type { BlocksView } from 'libs/blocks-view/blocks-view';
import type { ScrollDirection } from 'libs/blocks-view/calc-scroll';
import { calculateNewCompressionOnMouseWheel } from 'libs/chart-pane/zoom-scroll';
import { boundingClientRectOrEmpty } from 'libs/components/container-rect';
import { hasChannelsInteractivity } from 'libs/varn-channels/interactivity/with-channels-interactivity';
import { isStill } from 'libs/varn-dom/still-hand';
import type { PointerEvent, MouseEvent as ReactMouseEvent } from 'react';

/** Places are in pixels from the corner of the events container. */
export interface LanesGestureProps {
  lanes: { readonly blocksView: BlocksView } & object;
  /** These three answer whether the press was taken. */
  onMouseDown?(x: number, y: number): unknown;
  onDragStart?(x: number, y: number): unknown;
  /** With Shift held: a change of what is selected. */
  onCombineSelect?(x: number, y: number): unknown;
  onDrag?(x: number, y: number, event: MouseEvent): void;
  /** With the place of the pointer when the hand was still, so that it was only a click. */
  onDragFinish?(clickedAt?: { x: number; y: number }): void;
  onMouseMove?(x: number, y: number): void;
  onMouseLeave?(): void;
  onMouseUp?(x: number, y: number): void;
  onMouseClick?(event: ReactMouseEvent, x: number, y: number): void;
  onDoubleClick?(x: number, y: number): void;
  /** With each frame while a drag is held beyond the left or right border. */
  onAutoscroll?(direction: ScrollDirection): void;
}

export interface LanesGestureState {
  /** Ctrl was held at the press: the drag moves the view. */
  isScrollingOrZooming: boolean;
  isDragging: boolean;
  didDrag: boolean;
  /** The next click only ends a drag. */
  skipNextClick: boolean;
  autoScrolling: 'none' | ScrollDirection;
}

const kSecondaryButton = 2;

/**
 * Tells apart what the pointer does over lanes, or over a bar that shares their time scale. Moving and zooming the view is done
 * here, and everything else is handed on. A drag begins once the hand is no longer still: a click changes nothing, however far the
 * view has scrolled below it. Moves wait for the next frame, press or release. Released in the middle of a drag, it ends the drag.
 */
export class LanesGestures {
  state: LanesGestureState = {
    isScrollingOrZooming: false,
    isDragging: false,
    didDrag: false,
    skipNextClick: false,
    autoScrolling: 'none',
  };
  private container: HTMLElement | undefined;
  /** Until the hand has left that place. */
  private pressedAt: { clientX: number; clientY: number } | undefined;
  private waitingMove: { event: MouseEvent; frame: number } | undefined;
  private autoscrollFrame: number | undefined;

  constructor(
    private props: LanesGestureProps,
    private readonly onStateChanged: () => void,
  ) {}

  setProps(props: LanesGestureProps): void {
    this.props = props;
  }

  /** The `ref` of the events container. */
  readonly attach = (container: HTMLDivElement): (() => void) => {
    this.container = container;
    // React's own wheel events are passive: they could not keep the page from scrolling.
    container.addEventListener('wheel', this.onWheel, { passive: false });
    return () => {
      container.removeEventListener('wheel', this.onWheel);
      this.container = undefined;
    };
  };

  release(): void {
    this.dropMove();
    if (this.autoscrollFrame !== undefined) cancelAnimationFrame(this.autoscrollFrame);
    this.autoscrollFrame = undefined;
    if (this.state.isDragging) this.props.onDragFinish?.();
    if (this.state.isScrollingOrZooming) this.scrollable?.userDragStartedOrStopped(false);
  }

  /** For a component that starts or ends a drag by itself. */
  readonly setDragging = (isDragging: boolean): void => this.setState({ isDragging });

  private get blocksView(): BlocksView {
    return this.props.lanes.blocksView;
  }
  private get scrollable() {
    return this.blocksView.scrollable;
  }
  private setState(change: Partial<LanesGestureState>): void {
    const before = this.state;
    this.state = { ...before, ...change };
    if (Object.entries(change).some(([name, value]) => before[name as keyof LanesGestureState] !== value)) {
      this.onStateChanged();
    }
  }
  private placeOf({ clientX, clientY }: { clientX: number; clientY: number }): { x: number; y: number } {
    const { left, top } = boundingClientRectOrEmpty(this.container);
    return { x: clientX - left, y: clientY - top };
  }

  // Presses

  /** Moves and the release beyond the border belong to the drag as well. */
  readonly capturePointer = ({ pointerId }: PointerEvent): void => this.container?.setPointerCapture?.(pointerId);

  readonly press = (event: ReactMouseEvent): void => {
    // The move to here is no part of a drag, and a menu asks at once what lies under the pointer.
    this.takeMove();
    this.followPointer(this.placeOf(event));
    if (event.button === kSecondaryButton) return;
    const { props } = this;
    const { clientX, clientY } = event;
    this.pressedAt = { clientX, clientY };
    const { x, y } = this.placeOf(event);
    let isTaken = props.onMouseDown?.(x, y);
    if (event.ctrlKey) {
      if (!this.state.isScrollingOrZooming) this.scrollable?.userDragStartedOrStopped(true);
      this.setState({ isScrollingOrZooming: true });
    } else if (event.shiftKey) {
      isTaken = props.onCombineSelect?.(x, y);
      this.setState({ didDrag: true, isDragging: this.state.isDragging || !isTaken });
      if (!isTaken) isTaken = props.onDragStart?.(x, y);
    } else {
      this.setState({ isDragging: true });
      isTaken = props.onDragStart?.(x, y) || isTaken;
    }
    if (isTaken) event.stopPropagation();
  };

  readonly letGo = (event: ReactMouseEvent): void => {
    this.takeMove(); // or a quick drag would lose its end
    if (this.state.didDrag) this.autoscroll();
    const { isDragging, didDrag, isScrollingOrZooming } = this.state;
    const { x, y } = this.placeOf(event);
    this.setState({
      skipNextClick: isScrollingOrZooming || didDrag,
      isScrollingOrZooming: false,
      isDragging: false,
      didDrag: false,
      autoScrolling: 'none',
    });
    if (isDragging) this.props.onDragFinish?.(didDrag ? undefined : { x, y });
    if (isScrollingOrZooming) this.scrollable?.userDragStartedOrStopped(false);
    if (!isDragging) this.props.onMouseUp?.(x, y);
  };

  readonly click = (event: ReactMouseEvent): void => {
    if (this.state.skipNextClick) {
      this.setState({ skipNextClick: false });
      return;
    }
    const { x, y } = this.placeOf(event);
    this.props.onMouseClick?.(event, x, y);
  };

  readonly doubleClick = (event: ReactMouseEvent): void => {
    const { x, y } = this.placeOf(event);
    this.props.onDoubleClick?.(x, y);
  };

  // Moves

  /** Also without a move, when what lay over the lanes goes away. */
  readonly enter = (event: ReactMouseEvent): void => {
    this.followPointer(this.placeOf(event));
    this.setMouseOver(true);
  };
  readonly leave = (): void => {
    // A move from before would tell of a place where the pointer no longer is.
    if (!this.state.isDragging) this.dropMove();
    this.setMouseOver(false);
    this.props.onMouseLeave?.();
  };
  private setMouseOver(isOver: boolean): void {
    const { lanes } = this.props;
    if (hasChannelsInteractivity(lanes)) lanes.setMouseOver(isOver);
    this.blocksView.mouseIsOver = isOver;
  }

  readonly move = ({ nativeEvent }: ReactMouseEvent): void => {
    this.takeMove(); // Two in one frame are rare, and a drag adds up how far each of them went.
    this.waitingMove = { event: nativeEvent, frame: requestAnimationFrame(this.takeMove) };
  };
  private readonly takeMove = (): void => {
    const { event } = this.waitingMove ?? {};
    this.dropMove();
    if (event) this.onMove(event);
  };
  private dropMove(): void {
    if (this.waitingMove) cancelAnimationFrame(this.waitingMove.frame);
    this.waitingMove = undefined;
  }

  private onMove(event: MouseEvent): void {
    if (!this.blocksView.mouseIsOver) return;
    const place = this.placeOf(event);
    this.followPointer(place);
    if (this.state.isScrollingOrZooming) this.scrollable?.uaAdjustLeftEdge(event.movementX);
    else if (this.state.isDragging) this.drag(place, event);
    else this.props.onMouseMove?.(place.x, place.y);
  }

  private followPointer(place: { x: number; y: number }): void {
    const { width, height } = boundingClientRectOrEmpty(this.container);
    if (place.x >= 0 && place.x <= width && place.y >= 0 && place.y <= height) this.blocksView.cursorPosition = place;
  }

  private drag(place: { x: number; y: number }, event: MouseEvent): void {
    if (event.movementX === 0 && event.movementY === 0) return;
    const { pressedAt } = this;
    if (pressedAt && isStill(event.clientX - pressedAt.clientX, event.clientY - pressedAt.clientY)) return;
    this.pressedAt = undefined;
    this.blocksView.cursorPosition = place;
    const { left, right } = boundingClientRectOrEmpty(this.container);
    const autoScrolling = event.clientX > right ? 'right' : event.clientX < left ? 'left' : 'none';
    this.setState({ didDrag: true, autoScrolling });
    if (autoScrolling === 'none') this.props.onDrag?.(place.x, place.y, event);
    else this.autoscrollFrame ??= requestAnimationFrame(this.autoscroll);
  }

  private readonly autoscroll = (): void => {
    this.autoscrollFrame = undefined;
    const { autoScrolling } = this.state;
    if (autoScrolling === 'none' || !this.blocksView.hasData) return;
    this.props.onAutoscroll?.(autoScrolling);
    this.autoscrollFrame = requestAnimationFrame(this.autoscroll);
  };

  // The wheel

  private readonly onWheel = (event: WheelEvent): void => {
    const { scrollable } = this;
    if (!scrollable) return;
    event.preventDefault();
    const { deltaY } = event;
    // A trackpad tells of both directions at once; only the stronger one was meant.
    const deltaX = Math.abs(event.deltaX) > Math.abs(deltaY) ? event.deltaX : 0;
    if (deltaX !== 0) scrollable.uaAdjustLeftEdge(deltaX);
    else if (event.shiftKey) scrollable.uaAdjustLeftEdge(deltaY);
    else if (!event.ctrlKey) {
      const { x } = this.placeOf(event);
      const { blockPixelMap, leftEdgeVirtualPixel } = scrollable;
      const underPointer = blockPixelMap.virtualPixToTickPos(leftEdgeVirtualPixel + x);
      const ticksPerPixel = calculateNewCompressionOnMouseWheel(deltaY, blockPixelMap.ticksPerPixel);
      scrollable.uaZoomAndScrollToTick(ticksPerPixel, underPointer, x);
    }
  };
}
