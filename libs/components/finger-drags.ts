import { isOfFinger } from './presses';

/** For what can be dragged with the mouse: a finger drags it, too, and scrolls nothing there. A style sheet sees to the latter. */
export const kDraggedByFingers = { 'data-dragged-by-fingers': true };
const kDragged = '[data-dragged-by-fingers]';

/** A finger that only taps slides that far. The browser counts it as a tap, too. */
const kTapPixels = 15;

/** The browser makes mouse events of a tap alone. Those of a drag are made here, as the mouse has them. */
export function watchFingerDrags(page: Document): void {
  /** The press until the drag begins, and its last move from then on. */
  let latest: PointerEvent | undefined;
  let isDragging = false;
  const send = (types: string[], event: PointerEvent) => {
    for (const type of types) event.target?.dispatchEvent(new MouseEvent(type, event));
  };
  const press = (event: PointerEvent) => {
    if (!isOfFinger(event) || !event.isPrimary) return;
    latest = (event.target as Element).closest(kDragged) ? event : undefined;
    isDragging = false;
  };
  const move = (event: PointerEvent) => {
    if (!latest || event.pointerId !== latest.pointerId) return;
    if (!isDragging) {
      if (Math.hypot(event.clientX - latest.clientX, event.clientY - latest.clientY) <= kTapPixels) return;
      send(['mouseover', 'mousedown'], latest);
    }
    isDragging = true;
    latest = event;
    send(['mousemove'], event);
  };
  const end = ({ pointerId }: PointerEvent) => {
    if (!latest || pointerId !== latest.pointerId) return;
    // One that the browser ends by itself has no place.
    if (isDragging) send(['mouseup', 'click'], latest);
    latest = undefined;
  };
  page.addEventListener('pointerdown', press, true);
  page.addEventListener('pointermove', move, true);
  for (const type of ['pointerup', 'pointercancel'] as const) page.addEventListener(type, end, true);
  // A drag that has come back to its beginning would be a tap besides.
  const endTouch = (event: TouchEvent) => isDragging && event.cancelable && event.preventDefault();
  page.addEventListener('touchend', endTouch, { capture: true, passive: false });
}
