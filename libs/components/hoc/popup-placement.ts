/** Where a popup opens: beside its anchor, on another side when it would not fit, and 20 pixels inside the window. */
import type { Theme } from 'app/theme/theme-interfaces';

/**
 * The first word names the side of the popup that faces its anchor: one that appears from the top hangs below the anchor,
 * one from the left stands at its right.
 */
export type AppearFrom =
  | 'top left'
  | 'top right'
  | 'top'
  | 'bottom left'
  | 'bottom right'
  | 'bottom'
  | 'left'
  | 'left top'
  | 'left bottom'
  | 'right'
  | 'right top'
  | 'right bottom'
  | 'center';

/** Pixels of the window, as all lengths here. */
export interface Box {
  top: number;
  left: number;
  width: number;
  height: number;
}

/**
 * Shaped like the browser's window, so that the window itself, or that of another document, can be
 * passed.
 */
interface WindowSize {
  readonly innerWidth: number;
  readonly innerHeight: number;
}

/**
 * Counted on both sides in popupMaxHeight, and once at the edge in question in
 * calculatePopupPosition.
 */
export const kWindowPadPixels = 20;

/**
 * The default is read at each call, so the result follows a window that was resized.
 */
export const popupMaxHeight = ({ innerHeight }: WindowSize = window): number => innerHeight - 2 * kWindowPadPixels;

const oneOf =
  (...sides: AppearFrom[]) =>
  (side: AppearFrom): boolean =>
    sides.includes(side);

/**
 * Plain left and right are neither top nor bottom, and the same holds for center, so
 * isAppearVertically is false for these three.
 */
export const isAppearFromTop = oneOf('left top', 'right top', 'top left', 'top', 'top right');
export const isAppearFromBottom = oneOf('left bottom', 'right bottom', 'bottom left', 'bottom', 'bottom right');
export const isAppearFromRight = oneOf('bottom right', 'right', 'right bottom', 'right top', 'top right');
export const isAppearVertically = (side: AppearFrom): boolean => isAppearFromTop(side) || isAppearFromBottom(side);

/**
 * These three groups serve the choice of a new side in calcWherePopupAppearsFrom and nothing else
 * here.
 */
const prefersTop = oneOf('top left', 'top right', 'top', 'left top');
const prefersBottom = oneOf('bottom left', 'bottom right', 'bottom', 'left bottom');
const prefersLeft = oneOf('top left', 'bottom left', 'left', 'left bottom', 'left top');

/** About where a popup of this size would lie. */
export function calcModalBoxFromWhereItAppearsFrom(
  { x, y }: { x: number; y: number },
  width: number,
  height: number,
  appearFrom: AppearFrom,
): Box {
  // The point is where the popup is hung up. calculatePopupPosition passes the anchor's centre, so
  // the estimate leaves out the anchor's size, the arrow and the offsets.
  const at = (left: number, top: number): Box => ({ left, top, width, height });
  switch (appearFrom) {
    case 'top right':
      return at(x - width, y);
    case 'top':
      return at(x - width / 2, y);
    case 'bottom left':
      return at(x, y - height);
    case 'bottom right':
      return at(x - width, y - height);
    case 'bottom':
      return at(x - width / 2, y - height);
    case 'left':
      return at(x, y - height / 2);
    case 'right':
    case 'right top':
    case 'right bottom':
      return at(x - width, y - height / 2);
    default:
      return at(x, y);
  }
}

/** The preferred side, or one on which the box stays in the window. */
export function calcWherePopupAppearsFrom(
  preferred: AppearFrom,
  { top, left, width, height }: Box,
  windowWidth: number,
  windowHeight: number,
): AppearFrom {
  // How far the box must move: positive when it leaves the window on the left or at the top.
  const adjustX = -Math.min(0, left) - Math.max(0, left + width - windowWidth);
  // A box at top 710 with a height of 300 in a window of 800 gives -(1010 - 800) = -210. When it
  // sticks out at both ends the two parts are set off against each other.
  const adjustY = -Math.min(0, top) - Math.max(0, top + height - windowHeight);

  // A box that leaves sideways gets a corner. One that sticks out 240 pixels on the right turns
  // from top left to top right, since its right edge is then the one at the anchor. The vertical
  // half keeps to the preference unless the height does not fit either.
  if (adjustX !== 0) {
    const hangs = adjustY === 0 ? prefersTop(preferred) : adjustY > 0;
    return `${hangs ? 'top' : 'bottom'} ${adjustX > 0 ? 'left' : 'right'}`;
  }
  // Too low, so the popup has to open upwards. Sides that already do are kept.
  if (adjustY < 0) {
    if (prefersBottom(preferred)) return preferred;
    // Has to come before the next test, which is true for these two as well and would move the
    // popup from beside the anchor to above it.
    if (preferred === 'left top' || preferred === 'left') return 'left bottom';
    if (prefersLeft(preferred)) return 'bottom left';
    return isAppearFromRight(preferred) ? 'bottom right' : 'bottom';
  }
  // Too high, so it has to hang down, from the left or right corner if the preferred side has one.
  if (adjustY > 0) {
    if (prefersLeft(preferred)) return 'top left';
    return isAppearFromRight(preferred) ? 'top right' : 'top';
  }
  return preferred;
}

export interface PopupPlacement {
  /** The place of the anchor, or one moved from it, within which the popup's edges are set. */
  positioningBox: Box;
  /**
   * Differs from the desired side at most when allowPopupToObscureAnchor is set.
   */
  calculatedAppearFrom: AppearFrom;
  /** The popup was pushed away from its anchor. */
  hideArrow: boolean;
  /**
   * To be added to the popup's own offsetX before the edges are calculated.
   */
  extraRequiredOffsetX: number;
}

interface PlacementOptions {
  /** Lets the popup take another side. */
  allowPopupToObscureAnchor: boolean;
  width: number;
  height: number;
}

export function calculatePopupPosition(
  anchor: Box,
  desiredAppearFrom: AppearFrom,
  { allowPopupToObscureAnchor, width, height }: PlacementOptions,
  { innerWidth, innerHeight }: WindowSize = window,
): PopupPlacement {
  // For center both names keep this one empty box, so the horizontal check below finds nothing to
  // correct.
  const box: Box = { top: 0, left: 0, width: 0, height: 0 };
  let popup: Box = box;
  const estimate = (side: AppearFrom) => {
    const center = { x: anchor.left + anchor.width / 2, y: anchor.top + anchor.height / 2 };
    return calcModalBoxFromWhereItAppearsFrom(center, width, height, side);
  };

  let side = desiredAppearFrom;
  if (side !== 'center') {
    // Copied because the box is moved below, while the anchor belongs to the caller.
    Object.assign(box, { top: anchor.top, left: anchor.left, width: anchor.width, height: anchor.height });
    popup = estimate(side);
    if (allowPopupToObscureAnchor) {
      side = calcWherePopupAppearsFrom(side, popup, innerWidth, innerHeight);
      // Estimated again, because the horizontal check below must see the popup on its new side.
      popup = estimate(side);
    }
  }

  let hideArrow = false;
  if (isAppearFromBottom(side)) {
    // A popup above its anchor needs its height and the padding there. With a height of 300 and an
    // anchor at 250, the box moves down to 320, and an arrow would no longer point at the anchor.
    if (kWindowPadPixels + height > box.top) {
      box.top = kWindowPadPixels + height;
      hideArrow = true;
    }
  } else if (box.top + box.height + height > innerHeight - kWindowPadPixels) {
    // For an anchor 20 high at 700 and a popup of 300, this gives 800 - 20 - 300 - 20 = 460. Plain
    // left and right keep their arrow.
    box.top = Math.min(innerHeight - kWindowPadPixels - height - box.height, box.top);
    hideArrow = isAppearVertically(side);
  }

  let extraRequiredOffsetX = 0;
  const beyondRight = popup.left + popup.width - (innerWidth - kWindowPadPixels);
  // On the left the box itself moves to the window's edge; on the right the popup is shifted by an
  // offset instead.
  if (popup.left < 0) box.left = 0;
  else if (beyondRight > 0) extraRequiredOffsetX = isAppearFromRight(side) ? beyondRight : -beyondRight;

  return { positioningBox: box, calculatedAppearFrom: side, hideArrow, extraRequiredOffsetX };
}

export type ArrowDirection = 'up' | 'down' | 'left' | 'right';

/** Towards the anchor. */
export function mapAppearFromToDirection(appearFrom: AppearFrom): ArrowDirection {
  // The second word does not matter for the arrow; top and center both end as up.
  const [side] = appearFrom.split(' ');
  if (side === 'bottom') return 'down';
  return side === 'left' || side === 'right' ? side : 'up';
}

interface ArrowSizeProps {
  small?: boolean;
  hasSmallArrow?: boolean;
  theme: Pick<Theme, 'popupArrowSize' | 'smallPopupArrowSize'>;
}

export const arrowSize = ({ small, hasSmallArrow, theme }: ArrowSizeProps): number =>
  small || hasSmallArrow ? theme.smallPopupArrowSize : theme.popupArrowSize;

export type PopupStyle = 'dropdown' | 'tooltip' | 'modal';

/**
 * Input of the four functions below, whose percentages refer to the positioning box: 100% from the
 * top is its lower edge.
 */
export interface PopupEdgeProps extends ArrowSizeProps {
  appearFrom: AppearFrom;
  offsetX?: number;
  offsetY?: number;
  expectedWidth?: number;
  expectedHeight?: number;
  popupStyle?: PopupStyle;
  positioningElementSize?: { w: number; h: number };
}

const pixels = (value: number): string => `${value}px`;
/** From the far edge of the anchor, with room for the arrow. */
const beyondArrow = (p: PopupEdgeProps): string => `calc(100% + ${arrowSize(p) / 2}px)`;
/**
 * An offset of 0 counts as none and leaves the edge free.
 */
const unlessZero = (value = 0): string => (value === 0 ? 'unset' : pixels(value));

export function calcTop(p: PopupEdgeProps): string {
  const { appearFrom, offsetY = 0, expectedHeight = 0 } = p;
  if (appearFrom === 'center') return `calc(50% - ${expectedHeight / 2}px)`;
  // The right bottom is not among these and gets a top as well as a bottom; edgesOf in popup.tsx
  // then drops the top.
  if (appearFrom === 'left bottom' || appearFrom.startsWith('bottom')) return 'unset';
  // A dropdown touches its anchor. Otherwise an arrow of 20 and an offsetY of 7 give 17 pixels.
  const gap = p.popupStyle === 'dropdown' ? 0 : arrowSize(p) / 2;
  return `calc(100% + ${offsetY + gap}px)`;
}

export function calcBottom(p: PopupEdgeProps): string {
  const { appearFrom, offsetY = 0, positioningElementSize } = p;
  if (appearFrom.startsWith('bottom')) return beyondArrow(p);
  if (appearFrom !== 'left bottom' && appearFrom !== 'right bottom') return 'unset';
  // Lines up the lower edges of popup and anchor. In a box 20 high with an offsetY of 7 this is 20
  // - 27 = -7, so the popup ends 7 pixels below the anchor.
  return `calc(100% - ${offsetY + (positioningElementSize?.h ?? 0)}px)`;
}

export function calcLeft(p: PopupEdgeProps): string {
  const { appearFrom, offsetX = 0, expectedWidth = 0 } = p;
  switch (appearFrom) {
    case 'center':
      return `calc(50% - ${expectedWidth / 2}px)`;
    case 'top right':
    case 'bottom right':
      return 'unset';
    case 'top':
    case 'bottom':
      // Puts the popup's middle at offsetX, counted from the box's left edge. To stand over the
      // middle of an anchor 80 wide, a popup of 300 needs an offset of 40, which gives -110.
      return pixels(offsetX - expectedWidth / 2);
    default:
      return appearFrom.startsWith('left') ? beyondArrow(p) : pixels(offsetX);
  }
}

/**
 * Counted from the right edge of the box, so a positive offset moves the popup to the left here,
 * unlike in calcLeft.
 */
export function calcRight(p: PopupEdgeProps): string {
  const { appearFrom, offsetX = 0 } = p;
  if (appearFrom.startsWith('right')) return beyondArrow(p);
  if (appearFrom === 'top right' || appearFrom === 'bottom right') return pixels(offsetX);
  // These sides get a left edge from calcLeft too, so with an offset both are set.
  return oneOf('top', 'bottom', 'left', 'left top')(appearFrom) ? unlessZero(offsetX) : 'unset';
}
