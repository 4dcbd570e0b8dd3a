/*
 * Checks where popups are put in a window of 1000 by 800, without drawing any. The first tests
 * cover the choice of side and the moves that keep a popup inside, the later ones the CSS lengths
 * that follow from a side. Window and theme are passed in as plain objects, so the results do not
 * depend on the test environment.
 */
import { expect, test } from 'vitest';
import {
  type AppearFrom,
  calcBottom,
  calcLeft,
  calcRight,
  calcTop,
  calculatePopupPosition,
  mapAppearFromToDirection,
  popupMaxHeight,
} from './popup-placement';

const view = { innerWidth: 1000, innerHeight: 800 };
const anchor = (left: number, top: number) => ({ left, top, width: 80, height: 20 });

/**
 * What a row leaves out is expected to be unchanged: the wanted side, the anchor's own top, a
 * visible arrow and no extra offset.
 */
interface Case {
  at: [left: number, top: number];
  wants: AppearFrom;
  size: [width: number, height: number];
  /**
   * Passed as allowPopupToObscureAnchor; without it the side is kept and the popup is moved
   * instead.
   */
  isFree?: boolean;
  gets?: AppearFrom;
  top?: number;
  hideArrow?: boolean;
  offset?: number;
}

// In the first row the anchor's centre is at 140, 710, so a popup 300 high would end at 1010 and
// turns to the bottom. The second keeps its side and moves up to 800 - 20 - 300 - 20 = 460. In the
// fourth the popup would reach from 940 to 1240, which is 260 past the 980 allowed.
test.each<Case>([
  { at: [100, 700], wants: 'top left', size: [300, 300], isFree: true, gets: 'bottom left' },
  { at: [100, 700], wants: 'top left', size: [300, 300], top: 460, hideArrow: true },
  { at: [900, 100], wants: 'top left', size: [300, 200], isFree: true, gets: 'top right' },
  { at: [900, 100], wants: 'top left', size: [300, 200], offset: -260 },
  { at: [400, 250], wants: 'bottom', size: [300, 300], top: 320, hideArrow: true },
  { at: [400, 100], wants: 'bottom', size: [300, 300], isFree: true, gets: 'top' },
  { at: [400, 700], wants: 'left', size: [100, 300], isFree: true, gets: 'left bottom' },
  { at: [0, 700], wants: 'right', size: [100, 300], isFree: true, gets: 'bottom left' },
])('a popup of $size at $at that wants $wants', ({ at, wants, size: [width, height], isFree, ...expected }) => {
  const place = anchor(...at);
  const options = { allowPopupToObscureAnchor: isFree ?? false, width, height };
  expect(calculatePopupPosition(place, wants, options, view)).toEqual({
    positioningBox: { ...place, top: expected.top ?? place.top },
    calculatedAppearFrom: expected.gets ?? wants,
    hideArrow: expected.hideArrow ?? false,
    extraRequiredOffsetX: expected.offset ?? 0,
  });
});

// The size and the anchor near the corner would force a move from any other side.
test('in the middle of the window there is no anchor to keep to', () => {
  const options = { allowPopupToObscureAnchor: true, width: 2000, height: 100 };
  expect(calculatePopupPosition(anchor(900, 790), 'center', options, view)).toMatchObject({
    positioningBox: { top: 0, left: 0, width: 0, height: 0 },
    calculatedAppearFrom: 'center',
  });
});

/**
 * Half the arrow of 20 pixels plus the offsetY of 7. The other length has no offset in it.
 */
const below = 'calc(100% + 17px)';
const beyond = 'calc(100% + 10px)';

// For the top, the left edge is 30 - 300 / 2 = -120. For the left bottom, 27 is the offset of 7
// plus the anchor's height of 20.
test.each<[AppearFrom, string[]]>([
  ['top left', [below, 'unset', '30px', 'unset']],
  ['top right', [below, 'unset', 'unset', '30px']],
  ['top', [below, 'unset', '-120px', '30px']],
  ['bottom', ['unset', beyond, '-120px', '30px']],
  ['left', [below, 'unset', beyond, '30px']],
  ['left bottom', ['unset', 'calc(100% - 27px)', beyond, 'unset']],
  ['right bottom', [below, 'calc(100% - 27px)', '30px', beyond]],
  ['center', ['calc(50% - 100px)', 'unset', 'calc(50% - 150px)', 'unset']],
])('the top, bottom, left and right edge of a popup that appears from the %s', (appearFrom, edges) => {
  const theme = { popupArrowSize: 20, smallPopupArrowSize: 14 };
  const size = { expectedWidth: 300, expectedHeight: 200, positioningElementSize: { w: 80, h: 20 } };
  const props = { appearFrom, theme, offsetX: 30, offsetY: 7, ...size };
  expect([calcTop, calcBottom, calcLeft, calcRight].map(edge => edge(props))).toEqual(edges);
});

test('the arrow points at the anchor, and no popup is higher than the window', () => {
  const sides: AppearFrom[] = ['top right', 'bottom', 'left bottom', 'right', 'center'];
  expect(sides.map(mapAppearFromToDirection)).toEqual(['up', 'down', 'left', 'right', 'up']);
  expect(popupMaxHeight(view)).toBe(760);
});
