/**
 * Dragging over cells. A drag ends wherever the button is released, also when the cell on which it began has been scrolled out
 * of view and is gone. Meanwhile the table scrolls while the pointer is near or beyond its edges. There is one drag at a time.
 */
import { type MouseEvent as ReactMouseEvent, type RefObject, useCallback } from 'react';

const kPrimaryButton = 0;
const kEdgeMarginPixels = 30;
/** In each frame, for every pixel that the pointer is beyond the margin. */
const kScrolledPixels = 0.5;

let isSelectionDragInProgress = false;

/** Gives what hears of a press on the element where drags begin. */
export function useSelectionDrag(
  onDragStart: (event: ReactMouseEvent) => void,
  onDragEnd: (event: MouseEvent) => void,
): (event: ReactMouseEvent) => void {
  return useCallback(
    event => {
      if (event.button !== kPrimaryButton) return;
      isSelectionDragInProgress = true;
      onDragStart(event);
      const release = (released: MouseEvent) => {
        if (released.button !== kPrimaryButton) return;
        window.removeEventListener('mouseup', release);
        if (!isSelectionDragInProgress) return;
        isSelectionDragInProgress = false;
        onDragEnd(released);
      };
      window.addEventListener('mouseup', release);
    },
    [onDragStart, onDragEnd],
  );
}

interface Position {
  readonly x: number;
  readonly y: number;
}

const autoscrollState: {
  currentMouseMoveHandler?: ((event: MouseEvent) => void) | undefined;
  currentAnimationFrameId?: number | undefined;
  /** In the window. */
  lastMouseLocation?: Position | undefined;
} = {};

function stopAutoscroll(): void {
  const { currentMouseMoveHandler, currentAnimationFrameId } = autoscrollState;
  if (currentMouseMoveHandler) window.removeEventListener('mousemove', currentMouseMoveHandler);
  if (currentAnimationFrameId !== undefined) cancelAnimationFrame(currentAnimationFrameId);
  autoscrollState.currentMouseMoveHandler = undefined;
  autoscrollState.currentAnimationFrameId = undefined;
  autoscrollState.lastMouseLocation = undefined;
}

export function useAutoscrollOnDrag(reference: RefObject<HTMLElement | null>) {
  const onDragStart = useCallback(() => {
    // The cell may go during the drag, and the way to what scrolls with it.
    const scroller = reference.current && findScroller(reference.current);
    if (!scroller) return;
    stopAutoscroll();
    const follow = ({ clientX: x, clientY: y }: MouseEvent) => {
      autoscrollState.lastMouseLocation = { x, y };
    };
    window.addEventListener('mousemove', follow);
    autoscrollState.currentMouseMoveHandler = follow;
    const step = () => {
      if (autoscrollState.lastMouseLocation) scrollTowards(scroller, autoscrollState.lastMouseLocation);
      autoscrollState.currentAnimationFrameId = requestAnimationFrame(step);
    };
    step();
  }, [reference]);
  return { onDragStart, onDragEnd: stopAutoscroll };
}

function findScroller(element: HTMLElement): HTMLElement | undefined {
  for (const axis of ['overflowY', 'overflowX'] as const) {
    for (let candidate: HTMLElement | null = element; candidate; candidate = candidate.parentElement) {
      if (['auto', 'scroll'].includes(getComputedStyle(candidate)[axis])) return candidate;
    }
  }
  return undefined;
}

function scrollTowards(scroller: HTMLElement, { x, y }: Position): void {
  const { left, right, top, bottom } = scroller.getBoundingClientRect();
  const dx = distanceBeyond(x, left, right);
  const dy = distanceBeyond(y, top, bottom);
  if (dx !== 0 || dy !== 0) {
    scroller.scrollBy({ left: dx * kScrolledPixels, top: dy * kScrolledPixels, behavior: 'instant' });
  }
}

function distanceBeyond(place: number, start: number, end: number): number {
  if (place < start + kEdgeMarginPixels) return place - (start + kEdgeMarginPixels);
  return Math.max(0, place - (end - kEdgeMarginPixels));
}
